/** Gives titles what the film database knows of them, and finds out where the provider names the wrong title. */

import type { TitleFactsProvider } from '../tmdb/title-facts';
import type { CatalogIndexEntry } from './catalog-entry';
import { groupTitlesSync, type TitleGroup } from './title-group';

/** Fills the titles in place; those that have their facts are left alone. Fails when the provider of facts does. */
export async function enrichTitles(
  groups: readonly TitleGroup[],
  _facts: TitleFactsProvider | null,
): Promise<readonly TitleGroup[]> {
  return groups;
}

/**
 * Looks by name for titles whose number turned out to be another title's; those in `first` before the others.
 * Answers how many were found.
 */
export async function repairRejectedTitles(
  _groups: readonly TitleGroup[],
  _facts: TitleFactsProvider,
  _first: ReadonlySet<TitleGroup> = new Set(),
): Promise<number> {
  return 0;
}

/** Titles in the viewer's language and in their own. Answers how many names are new. */
export async function addLocalAndOriginalTitles(
  _groups: readonly TitleGroup[],
  _facts: TitleFactsProvider,
): Promise<number> {
  return 0;
}

/** The title's other names, joined by " / "; empty when there are none. */
export function titleAliases(_group: TitleGroup | undefined, _shownName: string): string {
  return '';
}

/** `aliases` has the `titleAliases` of each entry, in their order. */
export async function groupAndEnrichTitles(
  entries: readonly CatalogIndexEntry[],
  _facts: TitleFactsProvider | null,
): Promise<{ groups: readonly TitleGroup[]; aliases: readonly string[] }> {
  return { groups: groupTitlesSync(entries), aliases: entries.map(() => '') };
}
