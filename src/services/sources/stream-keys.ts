/**
 * Keys under which everything the viewer attaches to a channel is filed. They are stored, so their form must
 * never change: an address is taken apart by hand, as an URL parser would write it out differently.
 */

import { createRecordMemo } from '../playlist/record-memo';

const URL_TOKEN_PARAMS: ReadonlySet<string> = new Set([
  'access_token',
  'auth',
  'auth_token',
  'e',
  'exp',
  'expires',
  'expiry',
  'hdnea',
  'hdnts',
  'key',
  'mac',
  'signature',
  'sig',
  'token',
  'wmsauthsign',
]);

interface Addressed {
  url?: string;
}

/** Their `url` never changes. */
const streamKeys = createRecordMemo<string>();
const urlKeys = createRecordMemo<string>();

/** 32-bit FNV-1a over whole UTF-16 units. */
export function fnv1a(text: string): number {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  return hash >>> 0;
}

/** Always 8 digits. */
export function fnv1aHex(text: string): string {
  return fnv1a(text).toString(16).padStart(8, '0');
}

/** The address without its fragment and without short-lived credentials, the other parameters sorted. */
export function normalizeStreamUrl(url: string): string {
  const whole = cutAt(url, '#');
  const queryStart = whole.indexOf('?');
  if (queryStart < 0) return whole;
  const params = whole
    .slice(queryStart + 1)
    .split('&')
    .filter((param) => param && !URL_TOKEN_PARAMS.has(paramName(param)))
    .sort();
  const base = whole.slice(0, queryStart);
  return params.length ? `${base}?${params.join('&')}` : base;
}

/** The channel's lasting identity: the same for every copy of a playlist, whatever its tokens and order. */
export function streamKey(channel: Addressed): string {
  let key = streamKeys.get(channel);
  if (key === undefined) {
    key = fnv1aHex(normalizeStreamUrl(channel.url ?? ''));
    streamKeys.set(channel, key);
  }
  return key;
}

/** For a channel of which only the key is known, not the address. */
export function withStreamKey<T extends Addressed>(channel: T, key: string): T {
  streamKeys.set(channel, key);
  return channel;
}

/** The key of earlier versions; older records are still found under it. */
export function urlKey(channel: Addressed): string {
  const url = channel.url ?? '';
  const address = cutAt(cutAt(url, '#'), '?');
  if (address === url) return streamKey(channel); // the same for most, and already known
  let key = urlKeys.get(channel);
  if (key === undefined) {
    key = fnv1aHex(address);
    urlKeys.set(channel, key);
  }
  return key;
}

function cutAt(text: string, mark: string): string {
  const end = text.indexOf(mark);
  return end < 0 ? text : text.slice(0, end);
}

function paramName(param: string): string {
  const name = cutAt(param, '=').replaceAll('+', ' ');
  try {
    return decodeURIComponent(name).toLowerCase();
  } catch {
    return cutAt(param, '=').toLowerCase();
  }
}
