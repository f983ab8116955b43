/** Finds guide channels for the channel editor, where the viewer maps a channel to one of them. */
import type { IndexAnswer, SearchPositions } from './search-service';

/** One guide channel to choose from. */
export interface MappingSearchEntry {
  id: string;
  channelId: string;
  name: string;
  /** The texts it is found by. */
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

interface MappingDocument extends MappingSearchEntry {
  normalizedFields: string[];
}

const SOURCE_COST = 1000;

export class MappingSearchService {
  private readonly lists = new Map<string, { sessionId: number; documents: MappingDocument[] }>();

  /** Replaces the owner's earlier index. */
  index({ owner, sessionId, documents }: MappingIndexRequest): IndexAnswer {
    this.lists.set(owner, {
      sessionId,
      documents: documents.map((entry) => ({
        ...entry,
        normalizedFields: entry.fields.map((field) => field.toLowerCase()),
      })),
    });
    return { accepted: true };
  }

  /** All matches; null when the session's index is gone. */
  query({ owner, sessionId, query, selectedId }: MappingQueryRequest): SearchPositions | null {
    const list = this.lists.get(owner);
    if (list?.sessionId !== sessionId) return null;
    const text = query.trim().toLowerCase();
    const matches = list.documents.flatMap((document, position) => {
      const score = document.id === selectedId ? -1 : matchScore(document, text);
      return score === null ? [] : { document, position, score };
    });
    const { compare } = new Intl.Collator();
    matches.sort(
      (a, b) =>
        a.score - b.score ||
        compare(a.document.name, b.document.name) ||
        compare(a.document.channelId, b.document.channelId),
    );
    return { indices: matches.map(({ position }) => position), hasMore: false };
  }

  release({ owner, sessionId }: MappingSession): IndexAnswer {
    const accepted = this.lists.get(owner)?.sessionId === sessionId;
    if (accepted) this.lists.delete(owner);
    return { accepted };
  }
}

/** The lower, the better; null without a match. */
function matchScore({ normalizedFields, sourceIndex }: MappingDocument, text: string): number | null {
  const sourceCost = sourceIndex * SOURCE_COST;
  if (!text) return sourceCost;
  const places = normalizedFields.map((field) => field.indexOf(text)).filter((at) => at >= 0);
  if (!places.length) return null;
  const first = Math.min(...places);
  const fit = normalizedFields.includes(text) ? 0 : first === 0 ? 100 : 200;
  return fit + first + sourceCost;
}
