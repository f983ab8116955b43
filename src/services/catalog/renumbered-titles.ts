/**
 * Providers give their films and series other numbers, and an account may become another provider's. What the viewer
 * filed under a title's former number is found by its name.
 */

import { asRecord, isString, isText, recordsOf } from '../json-values';
import { StorageService } from '../storage/storage-service';
import type { ResumePoint } from '../storage/user-data-records';
import { eachInTurns, runInTurns } from '../timing/page-turns';
import type { XtreamEpisode, XtreamSeriesInfo } from '../xtream/xtream-records';
import { type CatalogIndexEntry, type CatalogIndexRecord, type CatalogKind, titleKey } from './catalog-entry';
import { episodeBadge, episodeTitleAfterCode } from './episode-names';
import { missingCategories } from './index-freshness';

type Title = Pick<CatalogIndexEntry, 'id' | 'name' | 'categoryId' | 'dedupKey'>;

/** What a title is filed under that the account's provider lacks. */
const TITLE_KEY = /^(tmdb|title):/;

/** The titles of an index that was deleted, until the next one is whole: by account and kind. */
const FORMER_TITLES = 'former_titles';

function formerTitles(): Record<string, unknown> {
  return asRecord(StorageService.get<unknown>(FORMER_TITLES, {}));
}

export function keepFiledTitles(accountId: string, kind: CatalogKind, titles: readonly Title[]): void {
  const { [`${accountId}|${kind}`]: former, ...others } = formerTitles();
  if (titles.length) StorageService.set(FORMER_TITLES, { ...others, [`${accountId}|${kind}`]: titles });
  else if (former) StorageService.set(FORMER_TITLES, others);
}

function readFormerTitles(accountId: string, kind: CatalogKind): Title[] {
  const titles = recordsOf(formerTitles()[`${accountId}|${kind}`]) as unknown as Title[];
  return titles.filter(({ id, name, dedupKey }) => isText(id) && isString(name) && isText(dedupKey));
}

/** Those that something of the viewer's belongs to, as they were when last seen. */
export async function readFiledTitles(
  accountId: string,
  kind: CatalogKind,
  index: CatalogIndexRecord | null,
): Promise<Title[]> {
  const titles = [...(await findFiledTitles(accountId, kind, index)), ...readFormerTitles(accountId, kind)];
  return [...new Map(titles.map((title) => [title.id, title])).values()];
}

async function findFiledTitles(
  accountId: string,
  kind: CatalogKind,
  index: CatalogIndexRecord | null,
): Promise<Title[]> {
  const filed = StorageService.getFiledTitleIds(accountId, kind);
  if (!filed.size) return [];
  const titles = [...filed]
    .filter((id) => TITLE_KEY.test(id))
    .map((id): Title => ({ id, name: '', categoryId: '', dedupKey: id }));
  const collect = ({ id, name, categoryId, dedupKey }: Title) => {
    if (filed.has(id)) titles.push({ id, name, categoryId, dedupKey });
  };
  await runInTurns(eachInTurns(index?.entries ?? [], collect));
  return titles;
}

/** @param previous the index before, if there was one */
export async function followRenumbered(
  accountId: string,
  previous: CatalogIndexRecord | null,
  record: CatalogIndexRecord,
): Promise<void> {
  const { kind, entries, hiddenIds } = record;
  const former = readFormerTitles(accountId, kind);
  const titles = [...(await findFiledTitles(accountId, kind, previous)), ...former];
  if (!titles.length) return;
  const isChanged = !previous || former.length > 0;
  // Of another provider's account nothing is known of what was hidden.
  const wanted = isChanged ? titles : titles.filter(({ categoryId }) => !hiddenIds?.includes(categoryId));
  const moved = await runInTurns(findRenumbered(wanted, entries, isChanged));
  StorageService.moveTitles(accountId, kind, moved);
  if (!former.length) return;
  const ids = new Set(entries.map(({ id }) => id));
  const awaited = missingCategories(record).length
    ? former.filter(({ id }) => !moved.has(id) && !ids.has(id))
    : [];
  keepFiledTitles(accountId, kind, awaited);
}

/**
 * From what their numbers were to what they are now. Only another provider's copy may have another name: the one that
 * the viewer chose may be back tomorrow.
 * @param isChanged the account has: perhaps to a provider that lacks some titles, and has others under their numbers.
 * Those are filed under their own keys until a provider has them.
 */
function* findRenumbered(
  former: readonly Title[],
  entries: readonly Title[],
  isChanged: boolean,
): Generator<void, Map<string, string>> {
  // Not every provider knows the titles' numbers in the film database.
  const keysOf = ({ id, name, dedupKey }: Title) =>
    isChanged && name ? [dedupKey, titleKey('', name, id)] : [dedupKey];
  const wanted = new Set(former.flatMap(keysOf));
  const ids = new Map(former.map((title) => [title.id, title]));
  const { size } = ids;
  const taken = new Set<string>();
  const copies = new Map<string, Title[]>();
  yield* eachInTurns(entries, (entry) => {
    const before = ids.get(entry.id);
    const keys = keysOf(entry);
    if (before && (before.name === entry.name || keysOf(before).some((key) => keys.includes(key)))) {
      ids.delete(entry.id);
    } else if (before) taken.add(entry.id);
    for (const key of keys) if (wanted.has(key)) copies.set(key, [...(copies.get(key) ?? []), entry]);
  });
  const isOtherProvider = isChanged && taken.size > size - ids.size;
  const found = new Map<string, string>();
  for (const title of ids.values()) {
    const candidates = keysOf(title).flatMap((key) => copies.get(key) ?? []);
    const any = isChanged || !title.name ? candidates[0] : undefined;
    const next = candidates.find(({ name }) => name === title.name) ?? any;
    if (next) found.set(title.id, next.id);
    else if (isOtherProvider && TITLE_KEY.test(title.dedupKey)) found.set(title.id, title.dedupKey);
  }
  return found;
}

/** The episode that goes on there, also when it has another number at the provider by now. */
export function resumedEpisode(
  point: Pick<ResumePoint, 'itemId' | 'kind' | 'name' | 'searchMeta'>,
  { episodesBySeason }: XtreamSeriesInfo,
): XtreamEpisode | undefined {
  const { itemId, searchMeta } = point;
  const episodes = [...episodesBySeason.values()].flat();
  const known = episodes.find(({ id }) => id === itemId);
  const title = episodeBadge(point)?.title;
  if (known && title && episodeTitleAfterCode(known.title) === title) return known; // wherever it stands by now
  const inPlace = episodes.filter(
    ({ season, episode }) => season === searchMeta?.season && episode === searchMeta.episode,
  );
  return inPlace.length === 1 ? inPlace[0] : known;
}

export function followRenumberedEpisodes(accountId: string, seriesId: string, info: XtreamSeriesInfo): void {
  const moved = new Map<string, string>();
  for (const point of StorageService.getResumeList(accountId)) {
    if (point.watchlistOwner?.itemId !== seriesId) continue;
    const { id = point.itemId } = resumedEpisode(point, info) ?? {};
    if (id !== point.itemId) moved.set(point.itemId, id);
  }
  StorageService.moveTitles(accountId, 'episodes', moved);
}
