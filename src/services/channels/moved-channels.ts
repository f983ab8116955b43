/**
 * A channel's key is made of its address, and an account's addresses hold its server, its login and the format of its
 * streams. When one of these changes, what the viewer filed under the former addresses is found here.
 */

import { hostOf } from '../net/host-gate';
import type { Channel, EpgSource } from '../playlist/channel';
import type { FormerAccount, PlaylistSource } from '../sources/playlist-source';
import { fnv1aHex, normalizeStreamUrl, streamKey } from '../sources/stream-keys';
import { normalizeXtreamBaseUrl, sourceCredentials, xtreamEpgUrl } from '../streams/xtream-urls';
import { eachInTurns } from '../timing/page-turns';
import { providerName } from './renumbered-channels';

/** From what it was to what it is now. */
export interface MovedAddresses {
  /** Stream keys. */
  readonly channels: Map<string, string>;
  readonly guides: Map<string, string>;
}

type Login = Pick<FormerAccount, 'url' | 'username' | 'password'>;

/** Server, "/live", user name, password, number of the stream, its format, and the rest. */
const STREAM_ADDRESS = /^(https?:\/\/[^?#]+?)(\/live)?\/([^/?#]+)\/([^/?#]+)\/([^/?#.]+)(\.\w+)?(\?.*)?$/i;
const PLACES = ['/live', ''];
const FORMATS = ['.ts', '.m3u8', ''];
/** Keys are short: among many that are lost for good, a few seem to be found by chance. */
const CHANCE = 1 / 1000;

/**
 * Changes with the form of an account's addresses: only then there is something to look for. Null for other sources, and
 * for one that has no channels.
 */
export function addressForm(source: PlaylistSource, channels: readonly Channel[]): string | null {
  const credentials = sourceCredentials(source);
  const first = credentials && channels.find(({ playlistIds }) => playlistIds.includes(source.id));
  if (!first) return null;
  const [, base, place, , , , format] = STREAM_ADDRESS.exec(first.url) ?? [];
  return fnv1aHex([xtreamEpgUrl(credentials), base, place, format].join(' '));
}

/**
 * @param filed the stream keys that the viewer's records are filed under
 * @param names what the channels of such keys were called before, as far as that is known
 */
export function* findMoved(
  channels: readonly Channel[],
  filed: ReadonlySet<string>,
  names: ReadonlyMap<string, string>,
  sources: readonly PlaylistSource[],
  formerAccounts: readonly FormerAccount[],
): Generator<void, MovedAddresses> {
  const moved: MovedAddresses = { channels: new Map(), guides: new Map() };
  const lost = new Set(filed);
  yield* eachInTurns(channels, (channel) => lost.delete(streamKey(channel)));
  for (const source of sources) {
    const credentials = sourceCredentials(source);
    if (!credentials) continue;
    const own = channels.filter(({ playlistIds }) => playlistIds.includes(source.id));
    const former = formerAccounts.filter(({ id, password }) => id === source.id && password !== '');
    if (own.length) {
      for (const { url, ...login } of former) {
        moved.guides.set(xtreamEpgUrl({ ...login, baseUrl: url }), xtreamEpgUrl(credentials));
      }
    }
    if (!lost.size) continue;
    const now: Login = { ...credentials, url: source.url };
    for (const login of [now, ...former]) {
      const found = yield* findUnder(own, now, login, lost);
      if (found.size < lost.size * CHANCE || isOtherProvider(found, names)) continue;
      for (const [key, next] of found) {
        moved.channels.set(key, streamKey(next));
        lost.delete(key);
      }
    }
  }
  return moved;
}

/** The guides that playlists name under another address than before: with another login in it, or a newer token. */
export function findMovedGuides(
  former: readonly EpgSource[],
  guides: readonly EpgSource[],
): Map<string, string> {
  const moved = new Map<string, string>();
  const addresses = (list: readonly EpgSource[], id: string) =>
    list.filter(({ kind, playlistIds }) => kind === 'm3u' && playlistIds.includes(id)).map(({ url }) => url);
  for (const id of new Set(former.flatMap(({ playlistIds }) => playlistIds))) {
    const before = addresses(former, id);
    const now = addresses(guides, id);
    const gone = before.filter((url) => !guides.some((guide) => guide.url === url));
    const come = now.filter((url) => !former.some((guide) => guide.url === url));
    if (gone.length !== come.length) continue;
    for (const [i, url] of gone.entries()) if (hostOf(url) === hostOf(come[i]!)) moved.set(url, come[i]!);
  }
  return moved;
}

/** Those of the lost keys that the account's channels had under another login, or in another format. */
function* findUnder(
  channels: readonly Channel[],
  now: Login,
  former: Login,
  lost: ReadonlySet<string>,
): Generator<void, Map<string, Channel>> {
  const found = new Map<string, Channel>();
  const server = normalizeXtreamBaseUrl(now.url);
  const formerServer = normalizeXtreamBaseUrl(former.url);
  const formerLogin = `${encodeURIComponent(former.username)}/${encodeURIComponent(former.password)}`;
  yield* eachInTurns(channels, (channel) => {
    const [, base, , username, password, id, , rest = ''] = STREAM_ADDRESS.exec(channel.url) ?? [];
    if (base === undefined) return;
    const login = former === now ? `${username}/${password}` : formerLogin;
    const formerBase = base === server ? formerServer : base;
    for (const place of PLACES) {
      for (const format of FORMATS) {
        const address = `${formerBase}${place}/${login}/${id}${format}${rest}`;
        const key = fnv1aHex(normalizeStreamUrl(address));
        if (lost.has(key)) found.set(key, channel);
      }
    }
  });
  return found;
}

/** Every provider counts its streams from one: most of the numbers are there, but they stand for other channels. */
function isOtherProvider(found: ReadonlyMap<string, Channel>, names: ReadonlyMap<string, string>): boolean {
  const known = [...found].filter(([key]) => names.has(key));
  const others = known.filter(([key, channel]) => names.get(key) !== providerName(channel));
  return others.length * 2 > known.length;
}
