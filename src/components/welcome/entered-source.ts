/** What the viewer typed into the form, as a source. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import { mergePushedSource } from '../../services/sources/merge-pushed-source';
import { fullAddress, newPlaylistId, type PlaylistSource } from '../../services/sources/playlist-source';
import {
  parseXtreamPlaylistUrl,
  typedCredentials,
  type XtreamCredentials,
} from '../../services/streams/xtream-urls';

export type EntryMode = 'xtream' | 'playlist';

/** The fields of both forms, as typed. */
export interface EnteredValues {
  url: string;
  username: string;
  password: string;
  playlistUrl: string;
}

export type EntryResult =
  | { problem: MessageKey }
  /** `login` can be checked with the provider; a plain link has none. */
  | { source: PlaylistSource; login: XtreamCredentials | null };

/** @param sources those that are there already; each link has a name of its own */
export function enteredSource(
  mode: EntryMode,
  values: EnteredValues,
  sources: readonly PlaylistSource[],
): EntryResult {
  if (mode === 'xtream') return accountSource(values);
  if (!values.playlistUrl) return { problem: 'welcome.enterLink' };
  const url = fullAddress(values.playlistUrl);
  const account = parseXtreamPlaylistUrl(url);
  return account ? xtreamSource(account) : { source: linkSource(url, sources), login: null };
}

function accountSource({ url, username, password }: EnteredValues): EntryResult {
  const login = typedCredentials(url, username, password);
  return login ? xtreamSource(login) : { problem: 'settings.enterCredentials' };
}

function xtreamSource(login: XtreamCredentials): EntryResult {
  const { baseUrl: serverUrl, username, password, liveOutput } = login;
  return {
    source: mergePushedSource([], { type: 'xtream', serverUrl, username, password, liveOutput }),
    login,
  };
}

function linkSource(url: string, sources: readonly PlaylistSource[]): PlaylistSource {
  let number = 1;
  let name = translate('settings.playlistDefault', { number });
  while (sources.some((source) => source.name === name)) {
    number++;
    name = translate('settings.playlistDefault', { number });
  }
  return { id: newPlaylistId(), name, url, source: 'url' };
}
