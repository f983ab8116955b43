/**
 * What the viewer chose for one channel or title: sound, subtitles and their timing; and what is known of a stream.
 * A fallback key finds what an earlier version filed under another key.
 */

import { copyValue, type UserData } from '../user-data';
import {
  type AudioPreference,
  itemKey,
  type OnlineSubtitlePick,
  type StreamResolution,
  type SubtitlePreference,
  type VersionFactsRecord,
} from '../user-data-records';
import type { DatasetName, DatasetValue } from '../user-datasets';
import { surplusKeys } from './newest-entries';

/** Streams and files can be measured again, and every start reads what is stored of them. */
const MAX_MEASURED = 1000;

export function preferenceRecords(data: UserData) {
  const read = <Name extends DatasetName>(
    name: Name,
    key: string,
    fallbackKey = '',
  ): DatasetValue<Name> | null => {
    // Without a main key the answer is null, even when a fallback key was given.
    if (!key) return null;
    const entries = data.entries(name);
    // Only a missing entry leads on to the fallback key. A stored 0 counts as found, which
    // `setSubtitleOffset` relies on.
    return copyValue(entries.get(key) ?? entries.get(fallbackKey) ?? null);
  };
  const write = <Name extends DatasetName>(name: Name, key: string, value: DatasetValue<Name>): void => {
    if (key) data.change(name, [[key, value]]);
  };
  const writeMeasured = <Name extends DatasetName>(
    name: Name,
    key: string,
    value: DatasetValue<Name>,
    timeOf: (value: DatasetValue<Name>) => number,
  ): void => {
    // The surplus is worked out from the entries as they are before the write. With 1000 stored, a
    // new key pushes out the one with the oldest time; a key already among them pushes out none,
    // since only 999 others remain.
    if (key) data.change(name, [[key, value]], surplusKeys(data.entries(name), key, MAX_MEASURED, timeOf));
  };

  return {
    getAudioPref: (key: string, fallbackKey = ''): AudioPreference | null =>
      read('audioPrefs', key, fallbackKey),
    setAudioPref: (key: string, preference: AudioPreference): void => write('audioPrefs', key, preference),

    getSubtitlePref: (key: string, fallbackKey = ''): SubtitlePreference | null =>
      read('subtitlePrefs', key, fallbackKey),
    setSubtitlePref: (key: string, preference: SubtitlePreference): void =>
      write('subtitlePrefs', key, preference),

    /** Seconds. */
    getSubtitleOffset: (key: string, fallbackKey = ''): number =>
      read('subtitleOffsets', key, fallbackKey) ?? 0,
    /** None is no entry, but where one under the fallback key would count again. */
    setSubtitleOffset(key: string, seconds: number, fallbackKey = ''): void {
      // Say the fallback key holds 2 and the viewer goes back to 0. Removing the entry under the
      // main key would let `getSubtitleOffset` find the 2 again, so the 0 itself is stored and
      // hides it. When both keys are equal there is one entry, and removing it is enough.
      const hasOlder = fallbackKey !== key && data.entries('subtitleOffsets').has(fallbackKey);
      if (seconds || hasOlder) write('subtitleOffsets', key, seconds);
      else data.change('subtitleOffsets', [], [key]);
    },

    getPickedOnlineSub: (accountId: string, kind: string, itemId: string): OnlineSubtitlePick | null =>
      read('onlineSubPicks', itemKey({ accountId, kind, itemId })),
    setPickedOnlineSub: (accountId: string, kind: string, itemId: string, pick: OnlineSubtitlePick): void =>
      write('onlineSubPicks', itemKey({ accountId, kind, itemId }), pick),

    getStreamResolution: (key: string): StreamResolution | null => read('streamResolutions', key),
    setStreamResolution(key: string, resolution: StreamResolution): void {
      const { width, height } = resolution;
      const known = data.entries('streamResolutions').get(key);
      // A size with a zero side is not stored. The same size measured again is not written either,
      // so `measuredAt` stays at the time that size was first noted, and the surplus is chosen by
      // that time.
      if (!width || !height || (known?.width === width && known.height === height)) return;
      writeMeasured('streamResolutions', key, resolution, ({ measuredAt }) => measuredAt);
    },

    getVersionFacts: (key: string): VersionFactsRecord | null => read('versionFacts', key),
    // Written on each call, even when the facts are unchanged, so `probedAt` moves on and the
    // entry counts as newer when the surplus is chosen.
    setVersionFacts: (key: string, facts: VersionFactsRecord): void =>
      writeMeasured('versionFacts', key, facts, ({ probedAt }) => probedAt),
  };
}
