/** What is filed under the numbers of films and series moves along when their provider gives them others. */

import { asRecord, isRecord } from '../../json-values';
import type { UserData } from '../user-data';
import type { DatasetName, DatasetValue } from '../user-datasets';

const DATASETS = [
  'watchlist',
  'watchHistory',
  'resume',
  'onlineSubPicks',
  'audioPrefs',
  'subtitlePrefs',
  'subtitleOffsets',
] as const satisfies DatasetName[];

/** What the kinds are called in the keys of records: "account|vod|7", and "vod:account:vod:7" for choices of tracks. */
const KINDS = { movies: ['vod', 'movies'], series: ['series'], episodes: ['episode'] } as const;
export type FiledKind = keyof typeof KINDS;

export function movedTitles(data: UserData) {
  /** Episodes have numbers of their own, but know that of their series. */
  const mapAll = (accountId: string, kind: FiledKind, map: (id: string) => string): void => {
    const prefixes = KINDS[kind].flatMap((name) => [`${accountId}|${name}|`, `vod:${accountId}:${name}:`]);
    const next = <Value>(key: string, value: Value): readonly [string, Value] => {
      const prefix = prefixes.find((one) => key.startsWith(one));
      if (prefix !== undefined) {
        const before = key.slice(prefix.length);
        const id = map(before);
        if (id === before) return [key, value];
        return [prefix + id, isRecord(value) && 'itemId' in value ? { ...value, itemId: id } : value];
      }
      const { accountId: owner, watchlistOwner } = asRecord(value);
      if (kind !== 'series' || owner !== accountId || !isRecord(watchlistOwner)) return [key, value];
      const before = String(watchlistOwner.itemId);
      const itemId = map(before);
      return [key, itemId === before ? value : { ...value, watchlistOwner: { ...watchlistOwner, itemId } }];
    };
    for (const name of DATASETS) data.rekey(name, next<DatasetValue<typeof name>>);
  };

  return {
    /** The numbers of all films, or series, of an account that something of the viewer's belongs to. */
    getFiledTitleIds(accountId: string, kind: FiledKind): Set<string> {
      const ids = new Set<string>();
      mapAll(accountId, kind, (id) => {
        ids.add(id);
        return id;
      });
      return ids;
    },

    moveTitles(accountId: string, kind: FiledKind, moved: ReadonlyMap<string, string>): void {
      if (moved.size) mapAll(accountId, kind, (id) => moved.get(id) ?? id);
    },
  };
}
