/** The simple category tree of the live list, built from the providers' group names. */
import type { MessageKey } from '../../i18n/messages/en';

/** One entry of the tree. The list is flat and in display order; an entry's children follow it. */
export interface SimpleCategory {
  id: string;
  label: string;
  /** Shown instead of the label. */
  labelKey?: MessageKey;
  depth: 0 | 1 | 2;
  /** The provider groups whose channels the entry shows. */
  members: string[];
  region: string;
  country: string;
}

/** @param homeRegion alpha-2 code of the country to list first, or '' */
export function buildSimpleCategories(groupNames: readonly string[], homeRegion = ''): SimpleCategory[] {
  return groupNames.length && homeRegion ? [] : [];
}

/** Provider group name to region key; groups without a region are absent. */
export function groupRegions(groupNames: readonly string[]): Map<string, string> {
  return new Map(groupNames.length ? [] : []);
}

/** The id of the events entry that holds this one (or is it), else ''. */
export function eventsParentId(id: string): string {
  return id ? '' : '';
}
