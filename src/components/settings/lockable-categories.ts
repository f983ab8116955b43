/** What the parental lock can hide: the groups of live channels, and the categories of an account's films and series. */

import { type CatalogKind, getCatalogIndex } from '../../services/catalog/catalog-index';
import { categoryPrefs, lockedOverrideIds, setCategoriesLocked } from '../../services/catalog/category-prefs';
import { channelCustomization, displayGroupKey } from '../../services/channels/channel-customization';
import { channelStore } from '../../services/channels/channel-store';
import { groupDisplayName } from '../../services/channels/group-label';
import { activeXtreamAccount } from '../../services/sources/xtream-accounts';
import type { ChecklistOption } from '../toolkit/checklist-picker';

export interface LockableCategories {
  lockedIds(): string[];
  nameOf(id: string): string;
  /** All that can be locked now; others may be locked too. Fails when they can't be had. */
  list(): Promise<ChecklistOption[]>;
  change(locked: readonly string[], unlocked: readonly string[]): void;
}

const liveGroups: LockableCategories = {
  lockedIds: () => channelCustomization.lockedGroupKeys(),
  nameOf: (key) => groupDisplayName(channelCustomization.groupLabel(key)),
  list: async () => {
    const keys = new Set(channelStore.allChannels.map(displayGroupKey));
    return channelCustomization
      .sortGroupKeys([...keys])
      .map((key) => ({ value: key, label: liveGroups.nameOf(key) }));
  },
  change: (locked, unlocked) => {
    if (unlocked.length) channelCustomization.setGroupsLocked(unlocked, false);
    if (locked.length) channelCustomization.setGroupsLocked(locked, true);
    channelStore.applyCustomization();
  },
};

/** Those of the account that the viewer uses; without one there is nothing to lock. */
function catalogCategories(kind: CatalogKind): LockableCategories {
  /** Known once they were listed: by account and id. */
  const names = new Map<string, string>();
  return {
    lockedIds: () => {
      const account = activeXtreamAccount();
      return account ? lockedOverrideIds(categoryPrefs(account.id, kind)) : [];
    },
    nameOf: (id) => names.get(`${activeXtreamAccount()?.id}|${id}`) ?? id,
    list: async () => {
      const account = activeXtreamAccount();
      if (!account) return [];
      const { categories } = await getCatalogIndex(account, kind);
      for (const { id, name } of categories) names.set(`${account.id}|${id}`, name);
      return categories.map(({ id, name }) => ({ value: id, label: name }));
    },
    change: (locked, unlocked) => {
      const account = activeXtreamAccount();
      if (!account) return;
      setCategoriesLocked(account.id, kind, unlocked, false);
      setCategoriesLocked(account.id, kind, locked, true);
    },
  };
}

export const LOCKABLE = {
  live: liveGroups,
  movies: catalogCategories('movies'),
  series: catalogCategories('series'),
};

export type LockKind = keyof typeof LOCKABLE;
