/** Finds guide channels for the channel editor, where the viewer maps a channel to one of them. */
import type { IndexAnswer, SearchPositions } from './search-service';

/** A guide channel as the viewer chooses it. */
export interface MappingCandidate {
  id: string;
  channelId: string;
  name: string;
  /** Name of the guide that it is from. */
  sourceName: string;
}

/** One guide channel to choose from. */
export interface MappingSearchEntry extends MappingCandidate {
  /** The texts it is found by, in lower case. */
  fields: string[];
  /** Position of its guide among the guides; earlier ones come first. */
  sourceIndex: number;
}

export interface MappingSession {
  owner: 'epg-mapping';
  sessionId: number;
}

export interface MappingIndexRequest extends MappingSession {
  documents: MappingSearchEntry[];
}

export interface MappingQueryRequest extends MappingSession {
  query: string;
  /** The present choice; always listed, and first. */
  selectedId: string;
}

const SOURCE_COST = 1000;

/** The documents by name. To compare names takes long, so it is done once for all searches. */
export class MappingIndex {
  private readonly byName: { document: MappingSearchEntry; position: number }[];

  constructor(documents: readonly MappingSearchEntry[]) {
    const { compare } = new Intl.Collator();
    this.byName = documents
      .map((document, position) => ({ document, position }))
      .sort(
        ({ document: a }, { document: b }) => compare(a.name, b.name) || compare(a.channelId, b.channelId),
      );
  }

  /** Positions of all matches, best first. */
  search(query: string, selectedId: string): number[] {
    const text = query.trim().toLowerCase();
    const matches: { position: number; score: number }[] = [];
    for (const { document, position } of this.byName) {
      const score = document.id === selectedId ? -1 : matchScore(document, text);
      if (score !== null) matches.push({ position, score });
    }
    return matches.sort((a, b) => a.score - b.score).map(({ position }) => position);
  }
}

export class MappingSearchService {
  private readonly indexes = new Map<string, { sessionId: number; index: MappingIndex }>();

  /** Replaces the owner's earlier index. */
  index({ owner, sessionId, documents }: MappingIndexRequest): IndexAnswer {
    this.indexes.set(owner, { sessionId, index: new MappingIndex(documents) });
    return { accepted: true };
  }

  /** All matches; null when the session's index is gone. */
  query({ owner, sessionId, query, selectedId }: MappingQueryRequest): SearchPositions | null {
    const held = this.indexes.get(owner);
    if (held?.sessionId !== sessionId) return null;
    return { indices: held.index.search(query, selectedId), hasMore: false };
  }

  release({ owner, sessionId }: MappingSession): IndexAnswer {
    const accepted = this.indexes.get(owner)?.sessionId === sessionId;
    if (accepted) this.indexes.delete(owner);
    return { accepted };
  }
}

/** The lower, the better; null without a match. */
function matchScore({ fields, sourceIndex }: MappingSearchEntry, text: string): number | null {
  const sourceCost = sourceIndex * SOURCE_COST;
  if (!text) return sourceCost;
  let first = Number.POSITIVE_INFINITY;
  let isWhole = false;
  for (const field of fields) {
    const at = field.indexOf(text);
    if (at < 0) continue;
    first = Math.min(first, at);
    isWhole ||= field.length === text.length;
  }
  if (first === Number.POSITIVE_INFINITY) return null;
  const fit = isWhole ? 0 : first === 0 ? 100 : 200;
  return fit + first + sourceCost;
}
