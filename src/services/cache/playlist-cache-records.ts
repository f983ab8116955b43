/**
 * The merged channel list of all sources in the cache: one head, and parts of a few thousand channels that name their
 * regions, so that a choice of countries reads only what it shows.
 */

import { CONFIG } from '../../config/config';
import { groupRegions } from '../channels/simple-categories';
import { type Channel, type EpgSource, groupSizes, providerGroup } from '../playlist/channel';
import { fnv1a } from '../sources/stream-keys';
import { keyValueStore } from '../storage/key-value-store';
import { runInTurns } from '../timing/page-turns';
import { nextTurn } from '../timing/waiting';
import { type CacheRecord, isExpired } from './cache-record';
import { cacheDelete, cacheGet, cachePut, listCacheKeys } from './cache-storage';
import { isPackedRows, type PackedRows, packRows, unpackRows } from './packed-rows';

export interface PlaylistCacheRead {
  channels: Channel[];
  epgSources: EpgSource[];
  /** When they came from the sources. */
  loadedAt: number;
  /** Channels by provider group over all parts, read or not. Older records don't tell. */
  groupCounts?: Map<string, number>;
  /** Whether every part was read. */
  complete: boolean;
}

export interface PlaylistCacheContent {
  channels: readonly Channel[];
  epgSources: readonly EpgSource[];
  /** When the channels were loaded. */
  timestamp: number;
  /** `playlistSourceSignature` of the sources they came from. */
  sourceSignature: string;
}

interface Part {
  key: string;
  /** Region keys of its channels, '' for those without one. */
  regions: string[];
}

interface Head {
  sourceSignature: string;
  epgSources?: EpgSource[];
  timestamp: number;
  parts: Part[];
  groupCounts: [string, number][];
}

/** Everything in one record, as earlier versions wrote it. */
interface OlderHead {
  sourceSignature: string;
  epgSources?: EpgSource[];
  channels: PackedRows | Channel[];
}

const STORE = 'playlist-cache';
const HEAD_KEY = 'combined-v4';
const OLDER_HEAD_KEY = 'combined-v3';
const PART_SIZE = 4000;

/** Changes with every change of the stored list of sources, and then no cached list fits any more. */
export function playlistSourceSignature(): string {
  return fnv1a(keyValueStore.read('playlists') ?? '[]').toString(16);
}

/** False when it was refused or cancelled; nothing of it is left then. */
export async function writePlaylistCache(
  content: PlaylistCacheContent,
  signal?: AbortSignal,
): Promise<boolean> {
  const { channels, epgSources, timestamp, sourceSignature } = content;
  if (!channels.length) return false;
  const expiresAt = timestamp + CONFIG.PLAYLIST_REFRESH_INTERVAL;
  const groupCounts = await runInTurns(groupSizes(channels));
  const regions = groupRegions([...groupCounts.keys()]);
  const put = (key: string, data: unknown): Promise<boolean> =>
    cachePut(STORE, { key, timestamp, expiresAt, data });

  // Parts of different writes never share a key.
  const stamp = timestamp.toString(36) + Math.floor(Math.random() * 1_000_000).toString(36);
  const parts: Part[] = [];
  let isStored = true;
  for (let start = 0; start < channels.length && isStored; start += PART_SIZE) {
    await nextTurn();
    const slice = channels.slice(start, start + PART_SIZE);
    const part = {
      key: `${HEAD_KEY}|${stamp}|${parts.length}`,
      regions: [...new Set(slice.map((channel) => regions.get(providerGroup(channel)) ?? ''))],
    };
    parts.push(part);
    const packed = packRows(slice);
    await nextTurn(); // storing them takes the page as long again
    isStored = (await put(part.key, { channels: packed })) && !signal?.aborted;
  }
  const head: Head = {
    sourceSignature,
    epgSources: [...epgSources],
    timestamp,
    parts,
    groupCounts: [...groupCounts],
  };
  isStored &&= await put(HEAD_KEY, head);
  if (!isStored) {
    for (const { key } of parts) await cacheDelete(STORE, key);
    return false;
  }

  const current = new Set([HEAD_KEY, ...parts.map((part) => part.key)]);
  for (const key of await listCacheKeys(STORE)) {
    if (!current.has(key)) await cacheDelete(STORE, key);
  }
  return true;
}

/**
 * The cached list, or null when there is none for the present sources, or any part of it is missing. With wanted
 * regions, only the parts that hold some of their channels, or channels without a region.
 */
export async function readPlaylistCache(
  ignoreExpiry = false,
  wantedRegions: ReadonlySet<string> | null = null,
): Promise<PlaylistCacheRead | null> {
  const head = await readHead(ignoreExpiry);
  if (head) return readParts(head, wantedRegions);

  const olderRecord = await cacheGet(STORE, OLDER_HEAD_KEY);
  const older = olderRecord?.data as OlderHead | undefined;
  if (!olderRecord || !older || !isUsable(olderRecord, older, ignoreExpiry)) return null;
  const channels = isPackedRows(older.channels) ? unpackRows<Channel>(older.channels) : older.channels;
  const loadedAt = olderRecord.timestamp ?? 0;
  return channels?.length ? { channels, epgSources: older.epgSources ?? [], loadedAt, complete: true } : null;
}

/** When the cached list of the present sources came from them, however long ago; null when there is none. */
export async function cachedListTime(): Promise<number | null> {
  return (await readHead(true))?.timestamp ?? null;
}

/** False when that can't be stored. */
export async function expirePlaylistHead(): Promise<boolean> {
  const head = await cacheGet(STORE, HEAD_KEY);
  return head !== null && cachePut(STORE, { ...head, expiresAt: 0 });
}

async function readHead(ignoreExpiry: boolean): Promise<Head | null> {
  const record = await cacheGet(STORE, HEAD_KEY);
  const head = record?.data as Head | undefined;
  return record && Array.isArray(head?.parts) && isUsable(record, head, ignoreExpiry) ? head : null;
}

function isUsable(record: CacheRecord, data: { sourceSignature: string }, ignoreExpiry: boolean): boolean {
  return (
    data.sourceSignature === playlistSourceSignature() && (ignoreExpiry || !isExpired(record, Date.now()))
  );
}

async function readParts(
  head: Head,
  wantedRegions: ReadonlySet<string> | null,
): Promise<PlaylistCacheRead | null> {
  const isWanted = (part: Part): boolean => part.regions.some((region) => wantedRegions?.has(region));
  const parts = head.parts.some(isWanted)
    ? head.parts.filter((part) => isWanted(part) || part.regions.includes(''))
    : head.parts;

  const channels: Channel[] = [];
  for (const [i, part] of parts.entries()) {
    if (i) await nextTurn();
    const data = (await cacheGet(STORE, part.key))?.data as { channels?: unknown } | undefined;
    if (!isPackedRows(data?.channels)) return null;
    for (const channel of unpackRows<Channel>(data.channels)) channels.push(channel);
  }
  if (!channels.length) return null;
  return {
    channels,
    epgSources: head.epgSources ?? [],
    loadedAt: head.timestamp,
    groupCounts: new Map(head.groupCounts),
    complete: parts.length === head.parts.length,
  };
}
