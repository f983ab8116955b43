/** What is filed under the addresses of channels and guides moves along when an account gives them others. */

import type { MovedAddresses } from '../../channels/moved-channels';
import { guideIdPrefix } from '../../guide/guide-channel-id';
import { type Channel, providerGroup } from '../../playlist/channel';
import { streamKey } from '../../sources/stream-keys';
import { eachInTurns } from '../../timing/page-turns';
import type { SettingsStore } from '../settings-store';
import type { UserData } from '../user-data';
import type { SeenChannel } from '../user-data-records';
import type { DatasetName } from '../user-datasets';

type MapText = (text: string) => string;

const DATASETS = [
  'favorites',
  'recentlyWatchedLive',
  'reminders',
  'catchupProgress',
  'channelCustomization',
  'audioPrefs',
  'subtitlePrefs',
  'subtitleOffsets',
] as const satisfies DatasetName[];
const SETTINGS = ['last_channel_key', 'live_version_prefs', 'epg_offsets'];

/** A stream key, alone or within the key of a channel's edits or of a programme. */
const STREAM_KEY = /^(channel:)?([\da-f]{8})(\|\d+)?$/;

export function movedRecords(data: UserData, settings: SettingsStore) {
  const mapSetting = (key: string, map: MapText): void => {
    const value = settings.get<unknown>(key, null);
    const next = mapTexts(value, map);
    if (next !== value) settings.set(key, next);
  };

  const mapAll = (map: MapText): boolean => {
    for (const key of SETTINGS) mapSetting(key, map);
    return (
      DATASETS.filter((name) => data.rekey(name, (key, value) => [map(key), mapTexts(value, map)])).length > 0
    );
  };

  return {
    /** By stream key. They outlast the channel lists, which are only cached. */
    getSeenChannels: (): ReadonlyMap<string, SeenChannel> => data.entries('seenChannels'),

    /** Notes those that something is filed under; not the whole list that the viewer has put in order. */
    *noteSeenChannels(channels: readonly Channel[]): Generator<void, void> {
      const filed = new Set(
        DATASETS.flatMap((name) => [...data.entries(name).keys()]).flatMap(
          (key) => STREAM_KEY.exec(key)?.[2] ?? [],
        ),
      );
      const seen = new Map([...data.entries('seenChannels')].filter(([key]) => filed.has(key)));
      yield* eachInTurns(channels, (channel) => {
        const key = streamKey(channel);
        if (!filed.has(key)) return;
        const { sourceName, name, playlistIds } = channel;
        seen.set(key, { name: sourceName ?? name, group: providerGroup(channel), playlistIds });
      });
      data.replace('seenChannels', seen);
    },

    /** The stream keys of all channels that something of the viewer's belongs to. */
    getFiledChannelKeys(): Set<string> {
      const keys = new Set<string>();
      mapAll((text) => {
        const key = STREAM_KEY.exec(text)?.[2];
        if (key) keys.add(key);
        return text;
      });
      return keys;
    },

    /** True when the viewer's records have changed. */
    moveRecords({ channels, guides }: MovedAddresses): boolean {
      if (!channels.size && !guides.size) return false;
      const prefixes = Array.from(
        guides,
        ([url, next]) => [guideIdPrefix(url), guideIdPrefix(next)] as const,
      );
      return mapAll((text) => {
        const [, place = '', key = '', start = ''] = STREAM_KEY.exec(text) ?? [];
        if (key) return place + (channels.get(key) ?? key) + start;
        const prefix = prefixes.find(([former]) => text.startsWith(former));
        return prefix ? prefix[1] + text.slice(prefix[0].length) : (guides.get(text) ?? text);
      });
    },
  };
}

/** The same value when no text in it changes, names of fields included. */
function mapTexts<T>(value: T, map: MapText): T {
  if (typeof value === 'string') return map(value) as T;
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) {
    const items = value.map((item) => mapTexts(item, map));
    return items.some((item, i) => item !== value[i]) ? (items as T) : value;
  }
  const fields = Object.entries(value);
  const next = fields.map(([name, field]) => [map(name), mapTexts(field, map)] as const);
  const isSame = next.every(([name, field], i) => name === fields[i]![0] && field === fields[i]![1]);
  return isSame ? value : (Object.fromEntries(next) as T);
}
