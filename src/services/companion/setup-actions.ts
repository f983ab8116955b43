/** What the viewer can change on the setup page of the television's own service. */

import { isRecord } from '../json-values';
import { mergePushedSource } from '../sources/merge-pushed-source';
import type { PlaylistSource } from '../sources/playlist-source';

/** Each type's fields, all of them needed. */
const FIELDS = {
  playlist: { url: 'string', name: 'string' },
  xtream: { serverUrl: 'string', username: 'string', password: 'string' },
  epg: { url: 'string' },
  'remove-source': { sourceId: 'string' },
  'set-source-enabled': { sourceId: 'string', enabled: 'boolean' },
  /** Settled by the service itself. */
  'online-subtitles': {},
} as const;

type Fields = typeof FIELDS;
type Value<Name> = Name extends 'boolean' ? boolean : string;

export type SetupAction = {
  [Type in keyof Fields]: { id: number; type: Type } & {
    [Field in keyof Fields[Type]]: Value<Fields[Type][Field]>;
  };
}[keyof Fields];

/** Copies of what is stored. */
export interface SetupDraft {
  sources: PlaylistSource[];
  epgUrl: string;
}

export function isSetupAction(value: unknown): value is SetupAction {
  if (!isRecord(value) || typeof value.type !== 'string' || !Object.hasOwn(FIELDS, value.type)) return false;
  const fields = Object.entries(FIELDS[value.type as keyof Fields]);
  return fields.every(([field, type]) => typeof value[field] === type);
}

/** Fails for an address that names no host, and changes nothing then. */
export function applySetupAction(draft: SetupDraft, action: SetupAction): void {
  const { sources } = draft;
  switch (action.type) {
    case 'playlist':
    case 'xtream':
      mergePushedSource(sources, action);
      break;
    case 'epg':
      draft.epgUrl = action.url;
      break;
    case 'remove-source':
      draft.sources = sources.filter(({ id, source }) => id !== action.sourceId || source === 'upload');
      break;
    case 'set-source-enabled': {
      const source = sources.find(({ id }) => id === action.sourceId);
      if (source && action.enabled) delete source.enabled;
      else if (source) source.enabled = false;
    }
  }
}
