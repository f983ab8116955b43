/** Start-up and the live channel list. */

import { translate } from '../../../i18n/translate';
import { entriesOf, isText } from '../../json-values';
import type { SettingsStore } from '../settings-store';
import { choice, listOrNull, number, text, textOrNull, toggle } from './setting';

/**
 * A value added here must also join the list given to `choice` below: the compiler accepts a
 * shorter list, and the setter would then refuse the new value.
 */
export type StartupSection = 'live' | 'epg' | 'movies' | 'series';
export type ChannelCycleMode = 'global' | 'active';
export type LiveCategoryView = 'simple' | 'provider';

export const LIVE_SETTINGS = {
  /** Whether the last channel plays at start. */
  AutoPlay: toggle('auto_play', false, {
    category: 'playback',
    control: 'auto-play',
    label: 'settings.autoPlay',
  }),
  StartupSection: choice<StartupSection>('startup_section', ['live', 'epg', 'movies', 'series'], 'live', {
    category: 'playback',
    control: 'startup-section',
    label: 'settings.startupSection',
    hint: 'settings.startupSectionHint',
    look: 'dropdown',
    // The stored value is part of the message key, 'epg' giving `nav.epg`, so a new section needs
    // a `nav` message of the same name.
    choiceLabel: (section) => translate(`nav.${section}`),
  }),
  /** Whether channel up and down go through all channels or stay in the active list. */
  ChannelCycleMode: choice<ChannelCycleMode>('channel_cycle_mode', ['global', 'active'], 'global', {
    category: 'playback',
    control: 'channel-cycle-mode',
    label: 'settings.channelCycleMode',
    hint: 'settings.channelCycleModeHint',
    choiceLabel: (mode) =>
      translate(mode === 'active' ? 'settings.channelCycleActive' : 'settings.channelCycleGlobal'),
  }),
  ShowHiddenChannels: toggle('show_hidden_channels', false, {
    category: 'sources',
    control: 'show-hidden',
    label: 'settings.showHidden',
    hint: 'settings.showHiddenHint',
    follows: 'channels',
  }),
  /** Region keys, or null for all. */
  LiveCountries: listOrNull('live_countries'),
  LiveCategoryView: choice<LiveCategoryView>('live_category_view', ['simple', 'provider'], 'simple'),
  /** The group id last shown. */
  LiveGroup: textOrNull('live_group'),
  LastChannel: number('last_channel', 0),
  LastChannelKey: text('last_channel_key'),
};

/** Station key to the `streamKey` of the version that plays. */
export function preferredVersions(store: SettingsStore) {
  // Parses the stored record at every call. A missing record gives an empty one, and entries whose
  // value is no text are left out.
  const getPreferredLiveVersions = (): Record<string, string> =>
    entriesOf(store.get('live_version_prefs', {}), isText);

  // These functions use the store they were given and no `this`, so they can be spread into a
  // larger object of settings.
  return {
    getPreferredLiveVersions,
    getPreferredLiveVersion(stationKey: string): string | null {
      const versions = getPreferredLiveVersions();
      // Station keys come from outside: without `hasOwn`, 'constructor' would find a function
      // inherited from `Object` instead of null.
      return Object.hasOwn(versions, stationKey) ? versions[stationKey]! : null;
    },
    setPreferredLiveVersion(stationKey: string, channelKey: string): void {
      // The whole record is written again with one entry replaced, so the choices for other
      // stations stay. The computed key makes even '__proto__' an entry of its own, where an
      // assignment would change the prototype. The result of `set` isn't passed on; a failed write
      // shows only through the store's notice.
      store.set('live_version_prefs', { ...getPreferredLiveVersions(), [stationKey]: channelKey });
    },
  };
}
