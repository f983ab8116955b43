/** One index for each list view that searches its items. */
import { buildPackedIndex, type PackedIndex, searchPackedIndex } from '../services/search/field-search';
import { buildNameIndex, type NameIndex, searchNameIndex } from '../services/search/name-search';
import type { IndexAnswer, SearchPositions } from './search-service';

export type ListSearchOwner = 'sidebar' | 'epg-grid' | 'search';

/** "names" searches the first text of an item only, and ranks like titles. */
export type ListSearchMode = 'fields' | 'names';

export interface ListSession {
  owner: ListSearchOwner;
  sessionId: number;
}

export interface ListIndexRequest extends ListSession {
  mode: ListSearchMode;
  /** For each item its texts. */
  documents: string[][];
}

export interface ListQueryRequest extends ListSession {
  query: string;
}

type ListIndex = { mode: 'fields'; index: PackedIndex } | { mode: 'names'; index: NameIndex<NamedPosition> };

interface NamedPosition {
  name: string;
  position: number;
}

export class ListSearchService {
  private readonly lists = new Map<ListSearchOwner, { sessionId: number; list: ListIndex }>();

  /** Replaces the owner's earlier index. */
  index({ owner, sessionId, mode, documents }: ListIndexRequest): IndexAnswer {
    this.lists.set(owner, { sessionId, list: buildListIndex(mode, documents) });
    return { accepted: true };
  }

  /** All matches; null when the session's index is gone. */
  query({ owner, sessionId, query }: ListQueryRequest): SearchPositions | null {
    const entry = this.lists.get(owner);
    if (entry?.sessionId !== sessionId) return null;
    const { mode, index } = entry.list;
    if (mode === 'fields') {
      const { items, hasMore } = searchPackedIndex(index, query, index.count);
      return { indices: items, hasMore };
    }
    const { items, hasMore } = searchNameIndex(index, query, index.items.length);
    return { indices: items.map(({ position }) => position), hasMore };
  }

  release({ owner, sessionId }: ListSession): IndexAnswer {
    const accepted = this.lists.get(owner)?.sessionId === sessionId;
    if (accepted) this.lists.delete(owner);
    return { accepted };
  }
}

function buildListIndex(mode: ListSearchMode, documents: readonly string[][]): ListIndex {
  if (mode === 'fields') return { mode, index: buildPackedIndex(documents) };
  return {
    mode,
    index: buildNameIndex(documents.map(([name = ''], position) => ({ name, position }))),
  };
}
