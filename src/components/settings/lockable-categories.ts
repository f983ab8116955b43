/** What the parental lock can hide: the groups of live channels, and the categories of an account's films and series. */

import {
  type CatalogCategory,
  type CatalogKind,
  getCatalogIndex,
} from '../../services/catalog/catalog-index';
import { categoryPrefs, lockedOverrideIds, setCategoriesLocked } from '../../services/catalog/category-prefs';
import { readIndexHead } from '../../services/catalog/stored-index';
import { channelCustomization, displayGroupKey } from '../../services/channels/channel-customization';
import { channelStore } from '../../services/channels/channel-store';
import { groupDisplayName } from '../../services/channels/group-label';
import { activeXtreamAccount } from '../../services/sources/xtream-accounts';
import type { ChecklistOption } from '../toolkit/checklist-picker';

export interface LockableCategories {
  lockedIds(): string[];
  nameOf(id: string): string;
  /** Reads what is stored, so that `nameOf` knows it. Never fails. */
  readNames?(): Promise<void>;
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
  const note = (accountId: string, categories: readonly CatalogCategory[]) => {
    for (const { id, name } of categories) names.set(`${accountId}|${id}`, name);
  };
  return {
    lockedIds: () => {
      const account = activeXtreamAccount();
      return account ? lockedOverrideIds(categoryPrefs(account.id, kind)) : [];
    },
    nameOf: (id) => names.get(`${activeXtreamAccount()?.id}|${id}`) ?? id,
    readNames: async () => {
      const account = activeXtreamAccount();
      if (account) note(account.id, (await readIndexHead(account.id, kind)).head?.categories ?? []);
    },
    list: async () => {
      const account = activeXtreamAccount();
      if (!account) return [];
      const { categories } = await getCatalogIndex(account, kind);
      note(account.id, categories);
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
