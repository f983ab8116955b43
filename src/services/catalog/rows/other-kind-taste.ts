/** Who likes certain series likes films of the same kind, too, and the other way round. */

import type { PlaylistSource } from '../../sources/playlist-source';
import { StorageService } from '../../storage/storage-service';
import { tmdbResolver } from '../../tmdb/title-facts';
import type { CatalogKind } from '../catalog-entry';
import { getCatalogIndex } from '../catalog-index';
import { groupAndEnrichTitles } from '../title-enrichment';
import { visibleIndexEntries } from '../visible-index';
import { type TasteSource, tasteSources } from './recommendations';

/**
 * Applied to the history before its titles are looked up, so copies, disliked titles and those
 * missing from the catalogue use up places, and fewer sources may come out.
 */
const OTHER_KIND_TITLES = 8;
/**
 * Numbers that stand for themselves in both directions.
 */
const SHARED_GENRES = [16, 35, 80, 99, 18, 10751, 9648, 37].map((id): [number, number[]] => [id, [id]]);
/** Which genres stand for one of the other kind. */
const GENRES_FROM_OTHER_KIND: Readonly<Record<CatalogKind, ReadonlyMap<number, readonly number[]>>> = {
  movies: new Map([
    ...SHARED_GENRES,
    [10759, [28, 12]],
    [10762, [10751, 16]],
    [10765, [878, 14]],
    [10768, [10752]],
  ]),
  series: new Map([
    ...SHARED_GENRES,
    [28, [10759]],
    [12, [10759]],
    [14, [10765]],
    [878, [10765]],
    [10752, [10768]],
    [53, [9648]],
    [27, [9648]],
  ]),
};

/** What was watched last of the other kind, as sources for titles of `kind`. */
export async function otherKindTasteSources(
  account: PlaylistSource,
  kind: CatalogKind,
  signal?: AbortSignal,
): Promise<TasteSource[]> {
  const otherKind = kind === 'movies' ? 'series' : 'movies';
  const history = StorageService.getWatchHistory(account.id, otherKind).slice(0, OTHER_KIND_TITLES);
  // Spares loading the other kind's index when there is nothing to look up in it.
  if (history.length === 0) return [];
  const index = await getCatalogIndex(account, otherKind, { signal });
  // Only the watched entries are grouped and enriched, not the whole other catalogue.
  const watched = new Set(history.map(({ itemId }) => itemId));
  const { groups } = await groupAndEnrichTitles(
    visibleIndexEntries(index, account.id).filter(({ id }) => watched.has(id)),
    tmdbResolver(otherKind, { cacheOnly: true }),
  );
  const opinions = StorageService.getTitleOpinions(account.id, otherKind);
  return tasteSources(history, groups, opinions).map(({ entry, group }) => {
    // Genres without a counterpart drop out. For `movies`, [18, 10765] becomes [18, 878, 14]; for
    // `series`, [28, 12] gives 10759 twice, and the set below keeps one. Twice would make
    // `affinitiesTo` count that shared genre double.
    const genres = group.genres.flatMap((genre) => GENRES_FROM_OTHER_KIND[kind].get(genre) ?? []);
    // Films and series are numbered separately in TMDB, so with its own number kept, a source
    // could be given the recommendations of an unrelated title of `kind`.
    return { entry, group: { ...group, genres: [...new Set(genres)], tmdbId: '' } };
  });
}
