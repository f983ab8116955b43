/** The index of the search screen: channels, programmes, films and series of one search session. */
import {
  buildPackedIndex,
  type PackedIndex,
  packedIndexSteps,
  searchPackedIndex,
} from '../services/search/field-search';
import { buildNameIndexSlices, type NameIndex, searchNameIndex } from '../services/search/name-search';
import { runInTurns } from '../services/timing/page-turns';

export interface SearchIndexRequest {
  sessionId: number;
  /** Begins the session, with empty lists. */
  reset?: boolean;
  /** Long lists come in parts. Until the last is there, the list before is searched. */
  continues?: boolean;
  hasMore?: boolean;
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

export type SearchAnswer = Record<ListName, SearchPositions>;

export interface IndexAnswer {
  accepted: boolean;
}

export type ListName = keyof SearchIndexes;

interface SearchIndexes {
  channels: PackedIndex;
  programmes: PackedIndex;
  movies: NameIndex<number>;
  series: NameIndex<number>;
}

/** The parts of a list that have come so far. */
interface Arriving {
  /** Of channels and programmes. */
  documents: string[][];
  names: string[];
  aliases: string[];
  ranks: number[];
}

const NOTHING: SearchPositions = { indices: [], hasMore: false };

export class SearchService {
  private session: number | null = null;
  private lists = emptyLists();
  /** A build that another of its list overtook is dropped. */
  private readonly builds: Record<ListName, number> = { channels: 0, programmes: 0, movies: 0, series: 0 };
  private arriving = new Map<ListName, Arriving>();

  async index(request: SearchIndexRequest): Promise<IndexAnswer> {
    const { sessionId, continues, hasMore } = request;
    if (request.reset) {
      this.session = sessionId;
      this.lists = emptyLists();
      this.arriving = new Map();
    }
    if (sessionId !== this.session) return { accepted: false };
    const given = partsOf(request);
    for (const [list, part] of given) {
      if (!continues) this.arriving.set(list, part);
      else this.append(list, part);
    }
    if (hasMore) return { accepted: true };
    for (const [list] of given) {
      if (!(await this.build(list, sessionId))) return { accepted: false };
    }
    return { accepted: true };
  }

  /** Null when the session's index is gone. */
  query({ sessionId, query, limit, scope = 'all', includeCatalog }: SearchQueryRequest): SearchAnswer | null {
    if (sessionId !== this.session) return null;
    const { channels, programmes, movies, series } = this.lists;
    const live = (index: PackedIndex) =>
      scope === 'all' || scope === 'live' ? positions(searchPackedIndex(index, query, limit)) : NOTHING;
    const catalog = (kind: ListName, index: NameIndex<number>) =>
      includeCatalog && (scope === 'all' || scope === kind)
        ? positions(searchNameIndex(index, query, limit))
        : NOTHING;
    return {
      channels: live(channels),
      programmes: live(programmes),
      movies: catalog('movies', movies),
      series: catalog('series', series),
    };
  }

  private append(list: ListName, part: Arriving): void {
    const arrived = this.arriving.get(list)!;
    for (const item of part.documents) arrived.documents.push(item);
    for (const name of part.names) arrived.names.push(name);
    for (const alias of part.aliases) arrived.aliases.push(alias);
    for (const rank of part.ranks) arrived.ranks.push(rank);
  }

  /** False when the session ended during the build, which serves other requests in between. */
  private async build(list: ListName, session: number): Promise<boolean> {
    const arrived = this.arriving.get(list)!;
    this.arriving.delete(list);
    const build = ++this.builds[list];
    const index = await indexParts(list, arrived);
    if (session !== this.session) return false;
    if (build === this.builds[list]) Object.assign(this.lists, { [list]: index });
    return true;
  }
}

function indexParts(list: ListName, { documents, names, aliases, ranks }: Arriving) {
  return list === 'movies' || list === 'series'
    ? buildNameIndexSlices(names, aliases, ranks)
    : runInTurns(packedIndexSteps(documents));
}

function partsOf(request: SearchIndexRequest): [ListName, Arriving][] {
  const { channels, programmes, movies, series } = request;
  const none = { documents: [], names: [], aliases: [], ranks: [] };
  const { movieAliases = [], movieRanks = [], seriesAliases = [], seriesRanks = [] } = request;
  const parts: [ListName, Arriving | undefined][] = [
    ['channels', channels && { ...none, documents: channels }],
    ['programmes', programmes && { ...none, documents: programmes }],
    ['movies', movies && { ...none, names: movies, aliases: movieAliases, ranks: movieRanks }],
    ['series', series && { ...none, names: series, aliases: seriesAliases, ranks: seriesRanks }],
  ];
  return parts.filter((part): part is [ListName, Arriving] => part[1] !== undefined);
}

function emptyLists(): SearchIndexes {
  const empty: NameIndex<number> = { items: [], values: [], aliases: null, ranking: null, words: null };
  return {
    channels: buildPackedIndex([]),
    programmes: buildPackedIndex([]),
    movies: empty,
    series: empty,
  };
}

function positions({ items, hasMore }: { items: number[]; hasMore: boolean }): SearchPositions {
  return { indices: items, hasMore };
}
