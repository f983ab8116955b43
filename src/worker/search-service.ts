/** The index of the search screen: channels, programmes, films and series of one search session. */
import { buildPackedIndex, type PackedIndex, searchPackedIndex } from '../services/search/field-search';
import { buildNameIndexSlices, type NameIndex, searchNameIndex } from '../services/search/name-search';

export interface SearchIndexRequest {
  sessionId: number;
  /** Begins the session, with empty lists. */
  reset?: boolean;
  /** For each item its texts. */
  channels?: string[][];
  programmes?: string[][];
  movies?: string[];
  movieAliases?: string[];
  /** Popularity, aligned with the names. */
  movieRanks?: number[];
  series?: string[];
  seriesAliases?: string[];
  seriesRanks?: number[];
}

export interface SearchQueryRequest {
  sessionId: number;
  query: string;
  /** Most results for each list. */
  limit: number;
  scope?: 'all' | 'live' | 'movies' | 'series';
  /** Search films and series too. */
  includeCatalog?: boolean;
}

/** Positions in the indexed list, best first. */
export interface SearchPositions {
  indices: number[];
  hasMore: boolean;
}

export type SearchAnswer = Record<'channels' | 'programmes' | CatalogKind, SearchPositions>;

export interface IndexAnswer {
  accepted: boolean;
}

type CatalogKind = 'movies' | 'series';

const NOTHING: SearchPositions = { indices: [], hasMore: false };

export class SearchService {
  private session: number | null = null;
  private live = emptyLive();
  private catalog = emptyCatalog();
  /** A build that another of its kind overtook is dropped. */
  private readonly builds: Record<CatalogKind, number> = { movies: 0, series: 0 };

  async index(request: SearchIndexRequest): Promise<IndexAnswer> {
    const { sessionId, channels, programmes } = request;
    if (request.reset) {
      this.session = sessionId;
      this.live = emptyLive();
      this.catalog = emptyCatalog();
    }
    if (sessionId !== this.session) return { accepted: false };
    if (channels) this.live.channels = buildPackedIndex(channels);
    if (programmes) this.live.programmes = buildPackedIndex(programmes);
    const accepted =
      (await this.indexNames(
        'movies',
        sessionId,
        request.movies,
        request.movieAliases,
        request.movieRanks,
      )) &&
      (await this.indexNames(
        'series',
        sessionId,
        request.series,
        request.seriesAliases,
        request.seriesRanks,
      ));
    return { accepted };
  }

  /** Null when the session's index is gone. */
  query({ sessionId, query, limit, scope = 'all', includeCatalog }: SearchQueryRequest): SearchAnswer | null {
    if (sessionId !== this.session) return null;
    const live = (index: PackedIndex) =>
      scope === 'all' || scope === 'live' ? positions(searchPackedIndex(index, query, limit)) : NOTHING;
    const catalog = (kind: CatalogKind) =>
      includeCatalog && (scope === 'all' || scope === kind)
        ? positions(searchNameIndex(this.catalog[kind], query, limit))
        : NOTHING;
    return {
      channels: live(this.live.channels),
      programmes: live(this.live.programmes),
      movies: catalog('movies'),
      series: catalog('series'),
    };
  }

  /** False when the session ended during the build, which serves other requests in between. */
  private async indexNames(
    kind: CatalogKind,
    session: number,
    names?: string[],
    aliases?: string[],
    ranks?: number[],
  ): Promise<boolean> {
    if (!names) return true;
    const build = ++this.builds[kind];
    const index = await buildNameIndexSlices(names, aliases, ranks);
    if (session !== this.session) return false;
    if (build === this.builds[kind]) this.catalog[kind] = index;
    return true;
  }
}

function emptyLive(): Record<'channels' | 'programmes', PackedIndex> {
  return { channels: buildPackedIndex([]), programmes: buildPackedIndex([]) };
}

function emptyCatalog(): Record<CatalogKind, NameIndex<number>> {
  const empty: NameIndex<number> = { items: [], values: [], aliases: null, ranking: null, words: null };
  return { movies: empty, series: empty };
}

function positions({ items, hasMore }: { items: number[]; hasMore: boolean }): SearchPositions {
  return { indices: items, hasMore };
}
