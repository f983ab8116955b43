/** The viewer's sources of channels and guides. */

import { CONFIG } from '../../../config/config';
import { newPlaylistId, type PlaylistSource } from '../../sources/playlist-source';
import type { SettingsStore } from '../settings-store';
import { asText, entriesOf, isFiniteNumber, isRecord, isText } from './stored-values';

export type TimeZoneMode = 'device' | 'feed';

export function sourceSettings(store: SettingsStore) {
  return {
    getPlaylists(): PlaylistSource[] {
      const stored = store.get<unknown>('playlists', []);
      const sources = Array.isArray(stored) ? (stored.filter(isRecord) as unknown as PlaylistSource[]) : [];
      const unnamed = sources.filter((source) => !source.id);
      for (const source of unnamed) source.id = newPlaylistId();
      if (unnamed.length) store.set('playlists', sources);
      return sources;
    },

    /**
     * An unchanged list writes nothing: the cached channels are bound to the stored text. True when the list is
     * stored.
     */
    setPlaylists(sources: readonly PlaylistSource[]): boolean {
      if (JSON.stringify(sources) === JSON.stringify(store.get('playlists', []))) return true;
      const stored = store.set('playlists', sources);
      if (stored) store.evictDerivedCaches('playlist_change');
      return stored;
    },

    /** Source id to the number of refreshes in a row that failed. */
    getPlaylistFailStreaks: (): Record<string, number> =>
      entriesOf(store.get('playlist_fail_streaks', {}), isFiniteNumber),
    setPlaylistFailStreaks(streaks: Readonly<Record<string, number>>): void {
      store.set('playlist_fail_streaks', streaks);
    },

    /** The `PlaylistSource` id of the chosen Xtream account. */
    getSelectedXtreamAccountId: (): string | null => asText(store.get('selectedXtream', null)) || null,
    setSelectedXtreamAccountId(id: string | null): void {
      store.set('selectedXtream', id);
    },

    /** The viewer's own guide address. */
    getEpgUrl: (): string => asText(store.get('epg_url', '')),
    setEpgUrl: (url: string): boolean => store.set('epg_url', url),

    /** Guide address to minutes. */
    getEpgOffsets: (): Record<string, number> => guideOffsets(store.get('epg_offsets', {})),
    setEpgOffsets(offsets: Readonly<Record<string, number>>): void {
      store.set('epg_offsets', guideOffsets(offsets));
    },

    /** Whether guide times are shown in the device's zone or the feed's. */
    getTzMode: (): TimeZoneMode => (store.get<unknown>('tz_mode', 'device') === 'feed' ? 'feed' : 'device'),
    setTzMode(mode: TimeZoneMode): void {
      store.set('tz_mode', mode);
    },

    /** The feed's offset in minutes, null until a guide tells it. */
    getEpgTzOffset(): number | null {
      const offset = store.get<unknown>('epg_tz_offset', null);
      return isFiniteNumber(offset) ? offset : null;
    },
    setEpgTzOffset(minutes: number | null): void {
      store.set('epg_tz_offset', minutes);
    },
  };
}

/** Whole minutes within the limit; no entry means no shift. */
function guideOffsets(stored: unknown): Record<string, number> {
  const limit = CONFIG.EPG.OFFSET_MAX_MINUTES;
  return Object.fromEntries(
    Object.entries(entriesOf(stored, isFiniteNumber))
      .map(([url, minutes]) => [url, Math.max(-limit, Math.min(limit, Math.round(minutes)))] as const)
      .filter(([url, minutes]) => isText(url) && minutes !== 0),
  );
}
