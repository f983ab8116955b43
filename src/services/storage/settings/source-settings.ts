/** The viewer's sources of channels and guides. */

import { CONFIG } from '../../../config/config';
import { translate } from '../../../i18n/translate';
import { clamp } from '../../clamp';
import { asText, entriesOf, isFiniteNumber, isRecord, isString, isText, recordsOf } from '../../json-values';
import { hostOf } from '../../net/host-gate';
import {
  type FormerAccount,
  fullAddress,
  isSameAccount,
  newPlaylistId,
  type PlaylistSource,
} from '../../sources/playlist-source';
import type { SettingsStore } from '../settings-store';
import { choice, number, readSetting, type Setting, text, textOrNull, writeSetting } from './setting';

export type TimeZoneMode = 'device' | 'feed';

/** The viewer's own guide address. */
const guideAddress: Setting<string> = {
  ...text('epg_url', {
    category: 'guide',
    control: 'epg-url',
    label: 'settings.xmltvUrl',
    hint: 'settings.xmltvUrlHint',
    follows: 'reload',
  }),
  read: (stored) => fullAddress(asText(stored)),
};

/** Guide address to minutes. */
const guideCorrections: Setting<Record<string, number>> = {
  key: 'epg_offsets',
  default: {},
  read: boundedCorrections,
  write: boundedCorrections,
};

/** Source id to the number of refreshes in a row that failed. */
const failStreaks: Setting<Record<string, number>> = {
  key: 'playlist_fail_streaks',
  default: {},
  read: (stored) => entriesOf(stored, isFiniteNumber),
};

const MAX_FORMER_ACCOUNTS = 20;

const formerAccounts: Setting<readonly FormerAccount[]> = {
  key: 'former_accounts',
  default: [],
  read: (stored) =>
    recordsOf(stored).filter(
      (account) => isText(account.id) && [account.url, account.username, account.password].every(isString),
    ) as unknown as FormerAccount[],
  write: (accounts) =>
    [...new Map(accounts.map((account) => [JSON.stringify(account), account])).values()].slice(
      0,
      MAX_FORMER_ACCOUNTS,
    ),
};

/** Source id to the form of its channels' addresses when they last came. */
const addressForms: Setting<Record<string, string>> = {
  key: 'address_forms',
  default: {},
  read: (stored) => entriesOf(stored, isText),
};

export const SOURCE_SETTINGS = {
  AddressForms: addressForms,
  /** When the list came to whose new addresses and group names the viewer's records were moved. */
  RenumberedAt: number('renumbered_at', 0),
  /** The latest first. */
  FormerAccounts: formerAccounts,
  PlaylistFailStreaks: failStreaks,
  /** The `PlaylistSource` id of the chosen Xtream account. */
  SelectedXtreamAccountId: textOrNull('selectedXtream'),
  EpgUrl: guideAddress,
  EpgOffsets: guideCorrections,
  /** Whether guide times are shown in the device's zone or the feed's. */
  TzMode: choice<TimeZoneMode>('tz_mode', ['device', 'feed'], 'device', {
    category: 'guide',
    control: 'tz-mode',
    label: 'settings.timeZone',
    hint: 'settings.timeZoneUnknown',
    choiceLabel: (mode) => translate(mode === 'feed' ? 'settings.feed' : 'settings.device'),
  }),
  /** The feed's offset in minutes, null until a guide tells it. */
  EpgTzOffset: number('epg_tz_offset', null),
};

export function sourceList(store: SettingsStore) {
  return {
    getPlaylists(): PlaylistSource[] {
      const stored = store.get<unknown>('playlists', []);
      const sources = Array.isArray(stored) ? stored.filter(isSource).map(repaired) : [];
      const unnamed = sources.filter((source) => !isText(source.id));
      for (const source of unnamed) source.id = newPlaylistId();
      if (unnamed.length) store.set('playlists', sources);
      return sources;
    },

    /**
     * An unchanged list writes nothing: the cached channels are bound to the stored text. True when the list is
     * stored. A source that was removed and is added again, perhaps with another login, gets its id back, and with it
     * what was filed under that.
     */
    setPlaylists(sources: readonly PlaylistSource[]): boolean {
      const stored = store.get<unknown>('playlists', []);
      if (JSON.stringify(sources) === JSON.stringify(stored)) return true;
      const before = Array.isArray(stored) ? stored.filter(isSource) : [];
      const left = leftAccounts(before, sources);
      const former = [
        ...left,
        ...readSetting(store, formerAccounts).map((account) => withoutSecret(account, left)),
      ];
      for (const source of sources) {
        if (before.some(({ id }) => id === source.id)) continue;
        // An account may be back for its films and series, of which a playlist has none.
        const free = former.filter(
          ({ id, username }) => !sources.some((other) => other.id === id) && (source.xtream || !username),
        );
        const hasSameServer = ({ url }: FormerAccount) => hostOf(url) === hostOf(source.url);
        const hasSameUser = ({ username }: FormerAccount) => username === source.xtream?.username;
        const same =
          free.find((account) => hasSameServer(account) && hasSameUser(account)) ??
          free.find((account) => hasSameServer(account) || hasSameUser(account));
        if (same) source.id = same.id;
      }
      if (left.length) writeSetting(store, formerAccounts, former);
      const isStored = store.set('playlists', sources);
      if (isStored) store.evictDerivedCaches('playlist_change');
      return isStored;
    },
  };
}

/** The sources that the new list no longer has, and the accounts that have another address or login there. */
function leftAccounts(before: readonly PlaylistSource[], now: readonly PlaylistSource[]): FormerAccount[] {
  return before.flatMap((source) => {
    const { id, url, xtream } = source;
    const next = now.find((other) => other.id === id);
    // The address of a playlist may hold a login.
    if (!next && !xtream) return [{ id, url: URL.parse(url)?.host ?? '', username: '', password: '' }];
    if (!xtream) return [];
    const { username, password } = xtream;
    if (!next) return [{ id, url, username, password: '' }];
    const isSame = isSameAccount(source, next) && next.xtream?.password === password;
    return isSame ? [] : [{ id, url, username, password }];
  });
}

/** Who removes an account takes all its passwords away. */
function withoutSecret(account: FormerAccount, left: readonly FormerAccount[]): FormerAccount {
  const isRemoved = left.some(({ id, password }) => id === account.id && password === '');
  return isRemoved ? { ...account, password: '' } : account;
}

/** Whether it can be loaded at all. */
function isSource(stored: unknown): stored is PlaylistSource {
  if (!isRecord(stored) || !isText(stored.url)) return false;
  if (stored.source !== 'xtream') return true;
  return isRecord(stored.xtream) && isText(stored.xtream.username) && isText(stored.xtream.password);
}

/** A sound source stays as it is, text for text: the cached channels are bound to that. */
function repaired(source: PlaylistSource): PlaylistSource {
  if (typeof source.name !== 'string') delete source.name;
  if (source.enabled !== false) delete source.enabled;
  return source;
}

/** Whole minutes within the limit; no entry means no shift. */
function boundedCorrections(stored: unknown): Record<string, number> {
  const limit = CONFIG.EPG.OFFSET_MAX_MINUTES;
  return Object.fromEntries(
    Object.entries(entriesOf(stored, isFiniteNumber))
      .map(([url, minutes]) => [url, clamp(Math.round(minutes), -limit, limit)] as const)
      .filter(([url, minutes]) => isText(url) && minutes !== 0),
  );
}
