/** The guide of one source, as it was loaded, with what is looked up in it. */

import { MINUTE } from '../../config/durations';
import type { GuideChannelFilter } from './guide-filter';
import type { GuideData, Programme } from './guide-types';

/** One guide channel as the mapping picker searches it. */
export interface MappingDocument {
  readonly channelId: string;
  readonly name: string;
  /** Lower case. */
  readonly fields: string[];
}

export class SourceGuide {
  /** It couldn't be renewed, and its programmes may be over. */
  refreshFailed = false;
  private idsByName: Map<string, string[]> | null = null;
  private documents: MappingDocument[] | null = null;
  private shifted: { minutes: number; programmes: GuideData['programmes'] } | null = null;

  constructor(
    readonly data: GuideData,
    /** When it was loaded. */
    readonly timestamp: number,
    /** Null when it was loaded whole. */
    readonly filter: GuideChannelFilter | null,
    /** It lacks something: the next refresh loads it whatever its age. */
    readonly needsRefresh: boolean,
  ) {}

  get hasProgrammes(): boolean {
    return Object.values(this.data.programmes).some(({ length }) => length > 0);
  }

  get programmeCount(): number {
    return Object.values(this.data.programmes).reduce((sum, { length }) => sum + length, 0);
  }

  /** The guide channels of that name (in lower case), in the guide's order. */
  idsCalled(name: string): readonly string[] {
    this.idsByName ??= this.readNames();
    return this.idsByName.get(name) ?? [];
  }

  get mappingDocuments(): readonly MappingDocument[] {
    this.documents ??= Object.entries(this.data.channels).map(([channelId, { name, aliases = [] }]) => ({
      channelId,
      name,
      fields: [channelId, name, ...aliases].map((text) => text.toLowerCase()),
    }));
    return this.documents;
  }

  /** All programmes moved by so many minutes. Lists that stay where they are are shared. */
  programmesAt(minutes: number): GuideData['programmes'] {
    if (minutes === 0) return this.data.programmes;
    if (this.shifted?.minutes !== minutes) {
      const programmes: GuideData['programmes'] = Object.create(null);
      for (const [id, list] of Object.entries(this.data.programmes))
        programmes[id] = shiftProgrammes(list, minutes);
      this.shifted = { minutes, programmes };
    }
    return this.shifted.programmes;
  }

  private readNames(): Map<string, string[]> {
    const idsByName = new Map<string, string[]>();
    for (const [id, { name, aliases = [] }] of Object.entries(this.data.channels)) {
      for (const text of [name, ...aliases].map((text) => text.toLowerCase())) {
        const ids = idsByName.get(text);
        if (!ids) idsByName.set(text, [id]);
        else if (!ids.includes(id)) ids.push(id);
      }
    }
    return idsByName;
  }
}

export function shiftProgrammes(list: readonly Programme[], minutes: number): Programme[] {
  const shift = minutes * MINUTE;
  return list.map((programme) => ({
    ...programme,
    start: programme.start + shift,
    stop: programme.stop + shift,
  }));
}
