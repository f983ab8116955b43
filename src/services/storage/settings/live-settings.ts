/** Start-up and the live channel list. */

import type { SettingsStore } from '../settings-store';
import { asText, entriesOf, isFiniteNumber, isText, listOrNull, oneOf, textsOf } from './stored-values';

const STARTUP_SECTIONS = ['live', 'epg', 'movies', 'series'] as const;
export type StartupSection = (typeof STARTUP_SECTIONS)[number];
export type ChannelCycleMode = 'global' | 'active';
export type LiveCategoryView = 'simple' | 'provider';

export function liveSettings(store: SettingsStore) {
  const getPreferredLiveVersions = (): Record<string, string> =>
    entriesOf(store.get('live_version_prefs', {}), isText);

  return {
    getStartupSection: (): StartupSection =>
      oneOf(store.get('startup_section', 'live'), STARTUP_SECTIONS, 'live'),
    setStartupSection(section: StartupSection): void {
      store.set('startup_section', section);
    },

    /** Whether the last channel plays at start. */
    getAutoPlay: (): boolean => store.get<unknown>('auto_play', false) === true,
    setAutoPlay(on: boolean): void {
      store.set('auto_play', on);
    },

    getLastChannel(): number {
      const index = store.get<unknown>('last_channel', 0);
      return isFiniteNumber(index) ? index : 0;
    },
    setLastChannel(index: number): void {
      store.set('last_channel', index);
    },

    getLastChannelKey: (): string => asText(store.get('last_channel_key', '')),
    setLastChannelKey(channelKey: string): void {
      store.set('last_channel_key', channelKey);
    },

    getShowHiddenChannels: (): boolean => store.get<unknown>('show_hidden_channels', false) === true,
    setShowHiddenChannels(on: boolean): void {
      store.set('show_hidden_channels', on);
    },

    /** Whether channel up and down go through all channels or stay in the active list. */
    getChannelCycleMode: (): ChannelCycleMode =>
      store.get<unknown>('channel_cycle_mode', 'global') === 'active' ? 'active' : 'global',
    setChannelCycleMode(mode: ChannelCycleMode): void {
      store.set('channel_cycle_mode', mode);
    },

    getLiveCategoryView: (): LiveCategoryView =>
      store.get<unknown>('live_category_view', 'simple') === 'provider' ? 'provider' : 'simple',
    setLiveCategoryView(view: LiveCategoryView): void {
      store.set('live_category_view', view);
    },

    /** The group id last shown. */
    getLiveGroup: (): string | null => asText(store.get('live_group', null)) || null,
    setLiveGroup(groupId: string | null): void {
      store.set('live_group', groupId);
    },

    /** Region keys, or null for all. */
    getLiveCountries(): string[] | null {
      const regions = textsOf(store.get('live_countries', null));
      return regions.length ? regions : null;
    },
    setLiveCountries(regions: readonly string[] | null): void {
      store.set('live_countries', listOrNull(regions));
    },

    /** Station key to the `streamKey` of the version that plays. */
    getPreferredLiveVersions,
    getPreferredLiveVersion(stationKey: string): string | null {
      const versions = getPreferredLiveVersions();
      return Object.hasOwn(versions, stationKey) ? versions[stationKey]! : null;
    },
    setPreferredLiveVersion(stationKey: string, channelKey: string): void {
      store.set('live_version_prefs', { ...getPreferredLiveVersions(), [stationKey]: channelKey });
    },
  };
}
