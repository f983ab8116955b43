/** Gives titles what the film database knows of them, and finds out where a provider names the wrong title. */

import { CONFIG } from '../../config/config';
import { createInputYield, runGeneratorAsync, visitAll } from '../timing/input-yield';
import { sortInSteps } from '../timing/sort-in-steps';
import type { TitleFactsProvider } from '../tmdb/title-facts';
import type { TmdbTitleRecord } from '../tmdb/title-record';
import type { SearchHit } from '../tmdb/tmdb-requests';
import type { CatalogIndexEntry } from './catalog-entry';
import { groupTitles, saveTmdbCorrection, type TitleGroup, titlesByVersionId } from './title-group';
import { bestVersionName, cleanTitleName, compareKey, yearInName } from './title-names';

/** Searches that somebody has to answer, in one call. */
const SEARCH_REPAIR_LIMIT = 25;
/** A name inside another says that they are the same title only when it is this long. */
const LEAST_PART_OF_NAME = 8;

/** What searching for a title brought, so that nobody searches again: its number, or nothing. */
const searched = new Map<string, string>();

/** Fills the titles in place; those that have their facts are left alone. Fails when the provider of facts does. */
export async function enrichTitles(
  groups: readonly TitleGroup[],
  facts: TitleFactsProvider | null,
): Promise<readonly TitleGroup[]> {
  if (!facts) return groups;
  const ids = new Set<string>();
  await visitAll(groups, ({ tmdbId, canonicalName }) => {
    if (tmdbId && !canonicalName) ids.add(tmdbId);
  });
  if (ids.size === 0) return groups;
  const records = await facts.resolve([...ids]);
  const cutoff = unreleasedCutoff(new Date());
  const rejected: TitleGroup[] = [];
  await visitAll(groups, (group) => {
    const record = records.get(group.tmdbId);
    if (!record || group.canonicalName) return;
    if (acceptsTmdbYear(group.versions, record)) {
      applyTitleFacts(group, record, cutoff);
    } else {
      group.rejectedTmdbId = group.tmdbId;
      group.tmdbId = '';
      rejected.push(group);
    }
  });
  await searchRepairTitles(rejected, facts);
  await addLocalAndOriginalTitles(groups, facts);
  return groups;
}

/**
 * Looks by name for titles whose number turned out to be another title's; those in `first` before the others, and at
 * last copies that went to a title with the same number. Answers how many were found: the next grouping has them right.
 */
export async function repairRejectedTitles(
  groups: readonly TitleGroup[],
  facts: TitleFactsProvider,
  first: ReadonlySet<TitleGroup> = new Set(),
): Promise<number> {
  if (!facts.search) return 0;
  const rejected = groups.filter(({ rejectedTmdbId, tmdbId }) => rejectedTmdbId && !tmdbId);
  const isFirst = (group: TitleGroup) => first.has(group);
  const strangers: TitleGroup[] = [];
  await visitAll(groups, (group) => strangers.push(...strangersIn(group)));
  return searchRepairTitles(
    [...rejected.filter(isFirst), ...rejected.filter((group) => !isFirst(group)), ...strangers],
    facts,
  );
}

/**
 * Titles in the viewer's language and in their own, of the most popular ones first. Answers how many names are new.
 */
export async function addLocalAndOriginalTitles(
  groups: readonly TitleGroup[],
  facts: TitleFactsProvider,
): Promise<number> {
  const known = groups.filter(({ tmdbId, canonicalName }) => tmdbId && canonicalName);
  const localTitles = await facts.localTitles?.(await idsByPopularity(known));
  const foreign = known.filter(({ originalLanguage }) => originalLanguage && originalLanguage !== 'en');
  const originalTitles = await facts.originalTitles(await idsByPopularity(foreign));
  let changes = 0;
  await visitAll(known, (group) => {
    const local = localTitles?.get(group.tmdbId);
    if (local && local !== group.canonicalName && local !== group.localName) {
      group.localName = local;
      group.displayName = local;
      changes += 1;
    }
    const original = originalTitles.get(group.tmdbId);
    if (original && original !== group.canonicalName && original !== group.originalName) {
      group.originalName = original;
      changes += 1;
    }
  });
  return changes;
}

/** The title's other names, joined by " / "; empty when there are none. */
export function titleAliases(group: TitleGroup | undefined, shownName: string): string {
  const names = new Set([group?.localName, group?.canonicalName, group?.originalName]);
  return [...names].filter((name) => name && name !== shownName).join(' / ');
}

/** `aliases` has the `titleAliases` of each entry, in their order. */
export async function groupAndEnrichTitles(
  entries: readonly CatalogIndexEntry[],
  facts: TitleFactsProvider | null,
): Promise<{ groups: readonly TitleGroup[]; aliases: readonly string[] }> {
  const groups = await runGeneratorAsync(groupTitles(entries), createInputYield());
  await enrichTitles(groups, facts);
  const byVersion = titlesByVersionId(groups);
  const aliases: string[] = [];
  await visitAll(entries, ({ id, name }) => aliases.push(titleAliases(byVersion.get(id), name)));
  return { groups, aliases };
}

/** The last day, as YYYYMMDD, on which a title counts as out: many are there some weeks before their date. */
function unreleasedCutoff(now: Date): number {
  const day = new Date(now.getFullYear(), now.getMonth(), now.getDate() + CONFIG.TMDB.UNRELEASED_AFTER_DAYS);
  return day.getFullYear() * 10_000 + (day.getMonth() + 1) * 100 + day.getDate();
}

function applyTitleFacts(group: TitleGroup, record: TmdbTitleRecord, cutoff: number): void {
  const { title, discoveryVersion: _version, ...facts } = record;
  Object.assign(group, facts, { canonicalName: title, displayName: title });
  if (record.releaseDate > cutoff) group.unreleased = true;
}

/** Copies that name a clearly earlier year than the film database are another title, unless it is called the same. */
function acceptsTmdbYear(
  versions: TitleGroup['versions'],
  { title, year }: Pick<TmdbTitleRecord, 'title' | 'year'>,
): boolean {
  if (!year) return true;
  const years = versions.map(({ name }) => yearInName(name)).filter(Boolean);
  if (years.length === 0 || years.some((other) => year - other <= 1)) return true;
  const wanted = compareKey(title);
  return wanted !== '' && versions.some(({ name }) => compareKey(cleanTitleName(name)) === wanted);
}

/** Copies whose number is right for the others in their group only, as titles of their own: one for each year. */
function strangersIn(group: TitleGroup): TitleGroup[] {
  const { tmdbId, versions, canonicalName: title, year } = group;
  if (!title || versions.length < 2) return [];
  const strangers = versions.filter((version) => !acceptsTmdbYear([version], { title, year }));
  const years = new Set(strangers.map(({ name }) => yearInName(name)));
  return Array.from(years, (own) => ({
    ...{ ...group, tmdbId: '', rejectedTmdbId: tmdbId },
    versions: strangers.filter(({ name }) => yearInName(name) === own),
  }));
}

/** Answers how many were found. A title whose copies name no year isn't searched for: too many share a name. */
async function searchRepairTitles(groups: readonly TitleGroup[], facts: TitleFactsProvider): Promise<number> {
  const { kind, search } = facts;
  if (!search) return 0;
  const found = new Map<TitleGroup, string>();
  let searches = 0;
  const pause = createInputYield();
  for (const group of groups) {
    await pause();
    const name = bestVersionName(group.versions);
    const year = group.versions.map((version) => yearInName(version.name)).find(Boolean);
    if (!name || !year) continue;
    const key = `${kind}|${compareKey(name)}|${year}`;
    let id = searched.get(key);
    if (id === undefined) {
      if (searches >= SEARCH_REPAIR_LIMIT) continue;
      const { hits, cached } = await search(name, year).catch(() => ({ hits: [], cached: false }));
      if (!cached) searches += 1;
      id = pickSearchHit(hits, name, year);
      searched.set(key, id);
    }
    if (id && id !== group.rejectedTmdbId) found.set(group, id);
  }
  if (found.size === 0) return 0;
  const records = await facts.resolve([...new Set(found.values())]);
  const cutoff = unreleasedCutoff(new Date());
  let repaired = 0;
  for (const [group, id] of found) {
    const record = records.get(id);
    if (!record || !acceptsTmdbYear(group.versions, record)) continue;
    group.tmdbId = id;
    applyTitleFacts(group, record, cutoff);
    saveTmdbCorrection(group, id);
    repaired += 1;
  }
  return repaired;
}

/** The number of the hit that is the title, or empty. */
export function pickSearchHit(hits: readonly SearchHit[], title: string, year: number): string {
  const wanted = compareKey(title);
  if (!wanted) return '';
  const candidates = hits
    .filter((hit) => hit.year > 0 && Math.abs(hit.year - year) <= 1)
    .map(({ id, title }) => ({ id, name: compareKey(title) }));
  const same = candidates.find(({ name }) => name === wanted);
  if (same) return same.id;
  const similar = candidates.filter(
    ({ name }) =>
      Math.min(name.length, wanted.length) >= LEAST_PART_OF_NAME &&
      (name.includes(wanted) || wanted.includes(name)),
  );
  return similar.length === 1 ? similar[0]!.id : '';
}

/** Each number once. */
async function idsByPopularity(groups: readonly TitleGroup[]): Promise<string[]> {
  const titles = new Map<string, TitleGroup>();
  await visitAll(groups, (group) => {
    if (!titles.has(group.tmdbId)) titles.set(group.tmdbId, group);
  });
  const byPopularity = (a: TitleGroup, b: TitleGroup) => b.popularity - a.popularity;
  const sorted = await runGeneratorAsync(sortInSteps([...titles.values()], byPopularity), createInputYield());
  return sorted.map(({ tmdbId }) => tmdbId);
}
