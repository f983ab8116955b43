/** One index for each list view that searches its items. */
import { buildPackedIndex, type PackedIndex, searchPackedIndex } from '../services/search/field-search';
import { buildNameIndex, type NameIndex, searchNameIndex } from '../services/search/name-search';
import type { IndexAnswer, SearchPositions } from './search-service';

export type ListSearchOwner = 'sidebar' | 'epg-grid';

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
  /** Long lists come in parts: these follow what the session already has. */
  continues?: boolean;
}

export interface ListQueryRequest extends ListSession {
  query: string;
}

type ListIndex = { mode: 'fields'; index: PackedIndex } | { mode: 'names'; index: NameIndex<NamedPosition> };

interface NamedPosition {
  name: string;
  position: number;
}

interface SearchedList {
  sessionId: number;
  mode: ListSearchMode;
  /** Until the first query, when all are there and become the index. */
  documents: string[][];
  index: ListIndex | null;
}

export class ListSearchService {
  private readonly lists = new Map<ListSearchOwner, SearchedList>();

  /** Replaces the owner's earlier index, unless it continues it. */
  index({ owner, sessionId, mode, documents, continues }: ListIndexRequest): IndexAnswer {
    const list = this.lists.get(owner);
    if (!continues) this.lists.set(owner, { sessionId, mode, documents, index: null });
    else if (list?.sessionId === sessionId) list.documents.push(...documents);
    else return { accepted: false };
    return { accepted: true };
  }

  /** All matches; null when the session's index is gone. */
  query({ owner, sessionId, query }: ListQueryRequest): SearchPositions | null {
    const list = this.lists.get(owner);
    if (list?.sessionId !== sessionId) return null;
    if (!list.index) {
      list.index = buildListIndex(list);
      list.documents = [];
    }
    const { mode, index } = list.index;
    if (mode === 'fields') {
      const { items, hasMore } = searchPackedIndex(index, query, index.valueStart.length - 1);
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

function buildListIndex({ mode, documents }: SearchedList): ListIndex {
  if (mode === 'fields') return { mode, index: buildPackedIndex(documents) };
  return {
    mode,
    index: buildNameIndex(documents.map(([name = ''], position) => ({ name, position }))),
  };
}
