/** The names under which an account's films or series are found: the provider's, and those that the film database knows. */

import type { CatalogIndexEntry, CatalogKind } from '../catalog/catalog-entry';
import { getCatalogIndex } from '../catalog/catalog-index';
import { cachedGenreCatalog } from '../catalog/rows/genre-catalog';
import { groupAndEnrichTitles, titleAliases } from '../catalog/title-enrichment';
import { type TitleGroup, titlesByVersionId } from '../catalog/title-group';
import { visibleIndexEntries } from '../catalog/visible-index';
import { createLogger } from '../log/logger';
import type { PlaylistSource } from '../sources/playlist-source';
import { visitAll } from '../timing/input-yield';
import { tmdbResolver } from '../tmdb/title-facts';

/** One copy of a title. */
export interface SearchedTitle {
  /**
   * The database's alias comes first where there is one; the provider's name then moves to
   * `alias`. Without one, the provider's name stands here and `alias` is empty.
   */
  name: string;
  /** Another name, or empty. */
  alias: string;
  /**
   * Shared by the copies of one group, so several results can lead to the same title.
   */
  title: TitleGroup;
}

const log = createLogger('Search');

/** Every copy that the viewer may see. Fails when the provider's list can't be had, or isn't wanted any more. */
export async function readSearchedTitles(
  account: PlaylistSource,
  kind: CatalogKind,
  signal: AbortSignal,
): Promise<SearchedTitle[]> {
  const startedAt = performance.now();
  const index = await getCatalogIndex(account, kind, { signal });
  const entries = visibleIndexEntries(index, account.id);
  const readAt = performance.now();
  // Groups that are already cached for these entries spare the costly grouping; only without them
  // does `groupEntries` run.
  const known = cachedGenreCatalog(entries);
  const titles = titlesByVersionId(known?.groups ?? (await groupEntries(entries, kind)));
  // `groupEntries` isn't given the signal, so an abort during the grouping shows only here.
  signal.throwIfAborted();
  const groupedAt = performance.now();
  const searched: SearchedTitle[] = [];
  await visitAll(entries, ({ id, name }) => {
    const title = titles.get(id);
    // An abort doesn't stop the visit, it only makes the remaining steps empty. The check after it
    // then throws, so a list cut short never reaches the caller. Entries without a group are left
    // out.
    if (!title || signal.aborted) return;
    const others = titleAliases(title, name);
    searched.push({ name: others || name, alias: others && name, title });
  });
  signal.throwIfAborted();
  log.info(
    'Search catalog kind loaded',
    'event=search.catalog.loaded',
    ...[`kind=${kind}`, `entries=${entries.length}`, `readMs=${Math.round(readAt - startedAt)}`],
    ...[`groupMs=${Math.round(groupedAt - readAt)}`, `namesMs=${Math.round(performance.now() - groupedAt)}`],
    `reusedGroups=${known ? 'yes' : 'no'}`,
  );
  return searched;
}

async function groupEntries(
  entries: readonly CatalogIndexEntry[],
  kind: CatalogKind,
): Promise<readonly TitleGroup[]> {
  try {
    // With `cacheOnly` the resolver is asked to use only what is cached.
    return (await groupAndEnrichTitles(entries, tmdbResolver(kind, { cacheOnly: true }))).groups;
  } catch (error) {
    log.warn(
      'Canonical title resolution failed; provider names remain searchable',
      'event=tmdb.resolve.failed',
      error,
    );
    // Without a resolver the titles are still grouped. If this fails too, the error goes to the
    // caller.
    return (await groupAndEnrichTitles(entries, null)).groups;
  }
}
