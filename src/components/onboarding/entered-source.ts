/** What the viewer typed into the form, as a source. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import { newPlaylistId, type PlaylistSource } from '../../services/sources/playlist-source';
import {
  normalizeXtreamBaseUrl,
  parseXtreamPlaylistUrl,
  type XtreamCredentials,
} from '../../services/streams/xtream-urls';

/**
 * Decides which fields of `EnteredValues` are read; the others are ignored.
 */
export type EntryMode = 'xtream' | 'playlist';

/** The fields of both forms, as typed. */
export interface EnteredValues {
  url: string;
  username: string;
  password: string;
  playlistUrl: string;
}

/**
 * Either a message key to show or a source, told apart by the property present.
 */
export type EntryResult =
  | { problem: MessageKey }
  /** `login` can be checked with the provider; a plain link has none. */
  | { source: PlaylistSource; login: XtreamCredentials | null };

/**
 * A playlist link that carries an Xtream login becomes an account source just as if typed into the
 * other form; any other link is kept as it is.
 */
export function enteredSource(mode: EntryMode, values: EnteredValues): EntryResult {
  if (mode === 'xtream') return accountSource(values);
  if (!values.playlistUrl) return { problem: 'welcome.enterLink' };
  const account = parseXtreamPlaylistUrl(values.playlistUrl);
  return account ? xtreamSource(account) : { source: linkSource(values.playlistUrl), login: null };
}

function accountSource({ url, username, password }: EnteredValues): EntryResult {
  // All three are required, and checked before the address is normalized.
  if (!url || !username || !password) return { problem: 'settings.enterCredentials' };
  return xtreamSource({ baseUrl: normalizeXtreamBaseUrl(url), username, password });
}

function xtreamSource(login: XtreamCredentials): EntryResult {
  const { baseUrl, username, password, liveOutput } = login;
  const source: PlaylistSource = {
    id: newPlaylistId(),
    name: baseUrl.replace(/^https?:\/\//i, ''),
    url: baseUrl,
    source: 'xtream',
    xtream: { username, password, ...(liveOutput && { liveOutput }) },
  };
  return { source, login };
}

/**
 * A plain link offers no name, so it gets the translated default with number 1.
 */
function linkSource(url: string): PlaylistSource {
  return {
    id: newPlaylistId(),
    name: translate('settings.playlistDefault', { number: 1 }),
    url,
    source: 'url',
  };
}
