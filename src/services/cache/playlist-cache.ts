/**
 * The cached channel list. It is written a while after a load, so that packing it doesn't hold up the screen, and
 * never two lists at a time: each write removes the parts of the others.
 */

import { CONFIG } from '../../config/config';
import { createLogger, elapsedSince } from '../log/logger';
import type { Channel, EpgSource } from '../playlist/channel';
import { keyValueStore } from '../storage/key-value-store';
import { clearCacheStore, onBeforeCacheClear, waitForCacheQueue } from './cache-storage';
import {
  expirePlaylistHead,
  type PlaylistCacheContent,
  playlistSourceSignature,
  writePlaylistCache,
} from './playlist-cache-records';

export {
  cachedListTime,
  type PlaylistCacheRead,
  playlistSourceSignature,
  readPlaylistCache,
} from './playlist-cache-records';

interface ScheduledPlaylistWrite extends PlaylistCacheContent {
  scheduledAt: number;
}

const log = createLogger('CacheStorage');

let scheduled: ScheduledPlaylistWrite | null = null;
let frame = 0;
let timer: ReturnType<typeof setTimeout> | undefined;
let latestWrite: Promise<void> = Promise.resolve();
let running = new AbortController();

onBeforeCacheClear(stopWriting);

/**
 * Replaces a write that still waits. The signature is that of the sources the channels were loaded from, which may
 * have changed since.
 */
export function schedulePlaylistCacheWrite(
  channels: readonly Channel[],
  epgSources: readonly EpgSource[] = [],
  timestamp = Date.now(),
  sourceSignature = playlistSourceSignature(),
): void {
  if (!channels.length) return;
  cancelScheduledPlaylistWrite('rescheduled');
  scheduled = { channels, epgSources, timestamp, sourceSignature, scheduledAt: Date.now() };
  log.info(
    'Playlist cache write scheduled',
    'event=playlist.cache.write.scheduled',
    ...counts(scheduled),
    `delayMs=${CONFIG.PLAYLIST_CACHE_WRITE_DELAY_MS}`,
  );
  // Two frames: the new list is then on the screen.
  frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(() => {
      timer = setTimeout(runScheduledWrite, CONFIG.PLAYLIST_CACHE_WRITE_DELAY_MS);
    });
  });
}

export function cancelScheduledPlaylistWrite(reason: string): void {
  const cancelled = takeScheduled();
  if (!cancelled) return;
  log.info(
    'Playlist cache write cancelled',
    'event=playlist.cache.write.cancelled',
    `reason=${reason}`,
    ...counts(cancelled),
  );
}

/** Writes what still waits, and completes when the cache is at rest. */
export async function flushPlaylistCacheWrites(): Promise<void> {
  runScheduledWrite();
  await latestWrite;
  await waitForCacheQueue();
}

/** The next load asks the sources, and only when none answers it falls back on this list. */
export async function expirePlaylistCache(): Promise<void> {
  await flushPlaylistCacheWrites();
  if (!(await expirePlaylistHead())) await clearPlaylistCache();
}

/** Without a database there is nothing to clear. Fails when it can't be cleared. */
export async function clearPlaylistCache(): Promise<void> {
  stopWriting();
  try {
    await clearCacheStore('playlist-cache');
  } catch (error) {
    log.warn(
      'Playlist cache clear failed',
      'event=persistence.cache.clear.failed',
      'operation=clear',
      'category=playlist',
      error,
    );
    throw error;
  }
  keyValueStore.remove('cached_playlist');
}

function stopWriting(): void {
  cancelScheduledPlaylistWrite('cache_clear');
  running.abort();
  running = new AbortController();
}

function runScheduledWrite(): void {
  const content = takeScheduled();
  if (!content) return;
  const { signal } = running;
  latestWrite = latestWrite.then(() => (signal.aborted ? undefined : write(content, signal)));
}

async function write(content: ScheduledPlaylistWrite, signal: AbortSignal): Promise<void> {
  const start = performance.now();
  log.info(
    'Playlist cache write started',
    'event=playlist.cache.write.started',
    ...counts(content),
    `delayMs=${Date.now() - content.scheduledAt}`,
  );
  try {
    if (await writePlaylistCache(content, signal)) {
      log.info(
        'Playlist cache write completed',
        'event=playlist.cache.write.completed',
        ...counts(content),
        elapsedSince(start),
      );
    } else {
      log.warn(
        'Playlist cache write was not accepted',
        'event=playlist.cache.write.skipped',
        'operation=write',
        ...counts(content),
        elapsedSince(start),
      );
    }
  } catch (error) {
    log.error(
      'Playlist cache write failed',
      'event=playlist.cache.write.failed',
      'operation=write',
      ...counts(content),
      elapsedSince(start),
      error,
    );
  }
}

function takeScheduled(): ScheduledPlaylistWrite | null {
  cancelAnimationFrame(frame);
  clearTimeout(timer);
  const taken = scheduled;
  scheduled = null;
  return taken;
}

function counts({ channels, epgSources }: PlaylistCacheContent): string[] {
  return [`channels=${channels.length}`, `epg=${epgSources.length}`];
}
