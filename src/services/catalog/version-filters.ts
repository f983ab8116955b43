/** Which copies of a title are 4K, which have its original language, and the rows that a filter leaves of a home. */

import { canonicalLanguage, toIso6391 } from '../languages/iso-639';
import type { VersionFactsRecord } from '../storage/user-data-records';
import { YIELD_BATCH } from '../timing/input-yield';
import { runGeneratorSync } from '../timing/page-turns';
import { resolutionTier } from '../tracks/stream-labels';
import type { CatalogCategory, CatalogIndexEntry } from './catalog-entry';
import type { CatalogRow } from './rows/catalog-row';
import type { TitleGroup } from './title-group';
import { prefixLanguage } from './title-names';

/** What is known of a copy's file; null when it was never read. */
export type FactsOfCopy = (copy: CatalogIndexEntry) => VersionFactsRecord | null;

/** The copies that a filter leaves of each title, by the title's key. A title without any isn't in it. */
export type KeptVersions = ReadonlyMap<string, readonly CatalogIndexEntry[]>;

/** Whether copies have the title's original language; "unknown" while one that may have it was never read. */
export type OriginalAudio = 'match' | 'none' | 'unknown';

/** A row with fewer titles than this is not worth its place; ranks and what goes on are. */
const MIN_RAIL_TITLES = 6;

const UHD_NAME = /(?<![a-z0-9])(?:4k|uhd|2160p|3840p)(?![a-z0-9])/i;
/** Superscripts and letters like them: some providers write "ᵁᴴᴰ". */
const RAISED_SIGNS = /[\u00B2\u00B3\u00B9\u02B0-\u02FF\u1D2C-\u1DBF\u2070-\u209F]/;

/** For names of copies and of categories. */
export function isUhdName(name: string): boolean {
  return UHD_NAME.test(name) || (RAISED_SIGNS.test(name) && UHD_NAME.test(name.normalize('NFKC')));
}

export function uhdCategoryIds(categories: readonly CatalogCategory[]): ReadonlySet<string> {
  return new Set(categories.filter(({ name }) => isUhdName(name)).map(({ id }) => id));
}

/** The measured picture decides; names and categories promise more than they hold. */
export function isUhdVersion(
  { name }: Pick<CatalogIndexEntry, 'name'>,
  isInUhdCategory: boolean,
  facts: VersionFactsRecord | null,
): boolean {
  if (facts && (facts.width || facts.height))
    return resolutionTier(facts.width, facts.height)?.tier === 'uhd';
  return isInUhdCategory || isUhdName(name);
}

/** Each title's 4K copies, and one in its original language when they lack it. A generator for long lists. */
export function* narrowGroupVersions(
  groups: readonly TitleGroup[],
  categories: readonly CatalogCategory[],
  factsOf: FactsOfCopy,
): Generator<void, KeptVersions> {
  const uhdCategories = uhdCategoryIds(categories);
  const kept = new Map<string, readonly CatalogIndexEntry[]>();
  let done = 0;
  for (const { key, versions, originalLanguage } of groups) {
    const uhd = versions.filter((copy) =>
      isUhdVersion(copy, uhdCategories.has(copy.categoryId), factsOf(copy)),
    );
    if (uhd.length > 0) {
      const original = canonicalLanguage(originalLanguage);
      const isOriginal = (copy: CatalogIndexEntry) => versionHasAudioLanguage(copy, original, factsOf);
      // None of the 4K copies has it, so the one found is another.
      if (original && !uhd.some(isOriginal)) uhd.push(...versions.filter(isOriginal).slice(0, 1));
      kept.set(key, uhd);
    }
    if (++done % YIELD_BATCH === 0) yield;
  }
  return kept;
}

/** The same at once. */
export function fourKTitleVersions(
  groups: readonly TitleGroup[],
  categories: readonly CatalogCategory[],
  factsOf: FactsOfCopy,
): KeptVersions {
  return runGeneratorSync(narrowGroupVersions(groups, categories, factsOf));
}

/** By its measured sound, else by the code in its name. */
function versionHasAudioLanguage(copy: CatalogIndexEntry, language: string, factsOf: FactsOfCopy): boolean {
  const measured = factsOf(copy)?.audioLanguages ?? [];
  return measured.length > 0 ? includesLanguage(measured, language) : prefixLanguage(copy.name) === language;
}

export function audioLanguageMatch(
  originalLanguage: string,
  versions: readonly CatalogIndexEntry[],
  factsOf: FactsOfCopy,
): OriginalAudio {
  const language = canonicalLanguage(originalLanguage);
  if (!language) return 'unknown';
  const measured = versions.map((copy) => factsOf(copy)?.audioLanguages ?? []);
  if (measured.some((languages) => includesLanguage(languages, language))) return 'match';
  return measured.every(({ length }) => length > 0) ? 'none' : 'unknown';
}

/** Gives a title with only the copies that a filter keeps; the same object each time, and itself when it keeps all. */
export function narrowedGroupMapper(kept: KeptVersions): (group: TitleGroup) => TitleGroup {
  const narrowed = new Map<string, TitleGroup>();
  return (group) => {
    const versions = kept.get(group.key);
    if (!versions?.length || versions.length === group.versions.length) return group;
    let copy = narrowed.get(group.key);
    if (copy?.versions.length !== versions.length) {
      copy = { ...group, versions: [...versions] };
      narrowed.set(group.key, copy);
    }
    return copy;
  };
}

/** The rows with only the titles that a filter keeps. Rows that are left with too few go. */
export function filterRails(
  rows: readonly CatalogRow[],
  keeps: (title: TitleGroup) => boolean,
  narrow: (title: TitleGroup) => TitleGroup = (title) => title,
): CatalogRow[] {
  return rows.flatMap(({ id, name, titles, prefixes, titleLimit, resumeEntries }) => {
    const kept = titles.filter(keeps);
    const least = prefixes || resumeEntries ? 1 : MIN_RAIL_TITLES;
    if (kept.length < least) return [];
    return {
      ...{ id, name, titles: kept.map(narrow) },
      ...(prefixes && {
        prefixes: titles.flatMap((title, place) => (keeps(title) ? (prefixes[place] ?? '') : [])),
      }),
      ...(titleLimit && { titleLimit }),
      ...(resumeEntries && { resumeEntries }),
    };
  });
}

function includesLanguage(measured: readonly string[], language: string): boolean {
  return measured.some((tag) => canonicalLanguage(toIso6391(tag)) === language);
}
