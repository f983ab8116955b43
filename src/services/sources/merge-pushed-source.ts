/** Puts a source that was sent from another device among the stored ones. */

import type { PairingPayload } from '../pairing/pairing-box';
import { normalizeLiveOutput, normalizeXtreamBaseUrl, parseXtreamPlaylistUrl } from '../streams/xtream-urls';
import { newPlaylistId, type PlaylistSource } from './playlist-source';

type PushedPlaylist = Extract<PairingPayload, { type: 'playlist' }>;
type PushedAccount = Extract<PairingPayload, { type: 'xtream' }> & { liveOutput?: string };

/**
 * Replaces the entry of the same link or account, or adds one at the end. Changes the list and answers with the
 * new entry.
 */
export function mergePushedSource(
  list: PlaylistSource[],
  payload: PushedPlaylist | PushedAccount,
): PlaylistSource {
  const account = payload.type === 'xtream' ? payload : accountOfLink(payload);
  return account ? mergeAccount(list, account) : mergeLink(list, payload as PushedPlaylist);
}

/** The account behind a playlist link of the provider's own form. */
function accountOfLink({ url, name }: PushedPlaylist): PushedAccount | null {
  const credentials = parseXtreamPlaylistUrl(url);
  if (!credentials) return null;
  const { baseUrl, username, password, liveOutput } = credentials;
  return { type: 'xtream', serverUrl: baseUrl, username, password, name, liveOutput };
}

function mergeLink(list: PlaylistSource[], { url, name }: PushedPlaylist): PlaylistSource {
  const replaced = list.find(
    (entry) => entry.source !== 'upload' && entry.source !== 'xtream' && entry.url === url,
  );
  return put(list, replaced, {
    id: replaced?.id ?? newPlaylistId(),
    name: name?.trim() || replaced?.name || new URL(url).hostname,
    url,
    source: 'url',
  });
}

function mergeAccount(list: PlaylistSource[], pushed: PushedAccount): PlaylistSource {
  const url = normalizeXtreamBaseUrl(pushed.serverUrl);
  const { username, password } = pushed;
  const replaced = list.find(
    (entry) => entry.source === 'xtream' && entry.url === url && entry.xtream?.username === username,
  );
  const liveOutput = normalizeLiveOutput(pushed.liveOutput ?? replaced?.xtream?.liveOutput);
  return put(list, replaced, {
    id: replaced?.id ?? newPlaylistId(),
    name: pushed.name?.trim() || replaced?.name || url.replace(/^https?:\/\//i, ''),
    url,
    source: 'xtream',
    xtream: { username, password, liveOutput },
  });
}

/** Of a replaced entry only its switch and its channel count stay. */
function put(
  list: PlaylistSource[],
  replaced: PlaylistSource | undefined,
  source: PlaylistSource,
): PlaylistSource {
  if (!replaced) {
    list.push(source);
    return source;
  }
  if (replaced.enabled === false) source.enabled = false;
  if (replaced.count !== undefined) source.count = replaced.count;
  list[list.indexOf(replaced)] = source;
  return source;
}
