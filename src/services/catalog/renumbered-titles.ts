/**
 * Providers give their films and series other numbers, and an account may become another provider's. What the viewer
 * filed under a title's former number is found by its name.
 */

import { deleteCatalogCache, readCatalogCache, writeCatalogCache } from '../cache/category-caches';
import { StorageService } from '../storage/storage-service';
import type { ResumePoint } from '../storage/user-data-records';
import { eachInTurns, runInTurns } from '../timing/page-turns';
import type { XtreamEpisode, XtreamSeriesInfo } from '../xtream/xtream-records';
import type { CatalogIndexEntry, CatalogIndexRecord, CatalogKind } from './catalog-entry';

type Title = Pick<CatalogIndexEntry, 'id' | 'name' | 'categoryId' | 'dedupKey'>;

/** Where the titles of an index that was deleted stay until the next one is there. */
function formerTitlesKey(accountId: string, kind: CatalogKind): string {
  return `${accountId}|former_titles|${kind}`;
}

export async function keepFiledTitles(
  accountId: string,
  kind: CatalogKind,
  titles: readonly Title[],
): Promise<void> {
  if (titles.length) await writeCatalogCache(formerTitlesKey(accountId, kind), titles, null);
}

/** Those that something of the viewer's belongs to, as they were in the last index. */
export async function readFiledTitles(
  accountId: string,
  kind: CatalogKind,
  index: CatalogIndexRecord | null,
): Promise<Title[]> {
  const filed = StorageService.getFiledTitleIds(accountId, kind);
  if (!filed.size) return [];
  if (!index) return (await readCatalogCache<Title[]>(formerTitlesKey(accountId, kind)))?.data ?? [];
  const titles: Title[] = [];
  const collect = ({ id, name, categoryId, dedupKey }: Title) => {
    if (filed.has(id)) titles.push({ id, name, categoryId, dedupKey });
  };
  await runInTurns(eachInTurns(index.entries, collect));
  return titles;
}

/** @param former the index before, if there was one */
export async function followRenumbered(
  accountId: string,
  former: CatalogIndexRecord | null,
  { kind, entries, hiddenIds }: CatalogIndexRecord,
): Promise<void> {
  const titles = await readFiledTitles(accountId, kind, former);
  const wanted = titles.filter(({ categoryId }) => !hiddenIds?.includes(categoryId));
  if (wanted.length) {
    StorageService.moveTitles(accountId, kind, await runInTurns(findRenumbered(wanted, entries)));
  }
  if (!former && titles.length) await deleteCatalogCache(formerTitlesKey(accountId, kind));
}

/** From what their numbers were to what they are now. The copy of the same name is the best one. */
function* findRenumbered(
  former: readonly Title[],
  entries: readonly Title[],
): Generator<void, Map<string, string>> {
  const wanted = new Set(former.map(({ dedupKey }) => dedupKey));
  const ids = new Map(former.map((title) => [title.id, title]));
  const copies = new Map<string, Title[]>();
  yield* eachInTurns(entries, (entry) => {
    const before = ids.get(entry.id);
    if (before && (before.dedupKey === entry.dedupKey || before.name === entry.name)) ids.delete(entry.id);
    if (!wanted.has(entry.dedupKey)) return;
    copies.set(entry.dedupKey, [...(copies.get(entry.dedupKey) ?? []), entry]);
  });
  const found = new Map<string, string>();
  for (const { id, name, dedupKey } of ids.values()) {
    const candidates = copies.get(dedupKey) ?? [];
    const next = candidates.find((entry) => entry.name === name) ?? candidates[0];
    if (next) found.set(id, next.id);
  }
  return found;
}

/** The episode that goes on there, also when it has another number at the provider by now. */
export function resumedEpisode(
  { itemId, searchMeta }: Pick<ResumePoint, 'itemId' | 'searchMeta'>,
  { episodesBySeason }: XtreamSeriesInfo,
): XtreamEpisode | undefined {
  const episodes = [...episodesBySeason.values()].flat();
  const known = episodes.find(({ id }) => id === itemId);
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
