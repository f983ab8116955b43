/** The picture sizes that streams had when they last played, and how they are written. */

import type { Channel } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import type { StreamResolution } from '../storage/user-data-records';
import { resolutionTier } from '../tracks/stream-labels';

export type { StreamResolution } from '../storage/user-data-records';

export type CatalogStreamKind = 'vod' | 'episode';

/**
 * Null also when the account or the stream id is empty, since there is no key to ask for then.
 */
export function readStreamResolution(
  accountId: string,
  kind: CatalogStreamKind,
  streamId: string,
): StreamResolution | null {
  return read(catalogKey(accountId, kind, streamId));
}

export function saveStreamResolution(
  accountId: string,
  kind: CatalogStreamKind,
  streamId: string,
  width: number,
  height: number,
): void {
  save(catalogKey(accountId, kind, streamId), width, height);
}

/**
 * Live sizes hang on the channel's stream key and need no account.
 */
export function readLiveResolution(channel: Channel): StreamResolution | null {
  return read(liveKey(channel));
}

export function saveLiveResolution(channel: Channel, width: number, height: number): void {
  save(liveKey(channel), width, height);
}

/** "1920x1080", or nothing. */
export function resolutionSize(resolution: StreamResolution | null): string {
  // A width or height of 0 counts as not measured and gives an empty text.
  return resolution?.width && resolution.height ? `${resolution.width}x${resolution.height}` : '';
}

/** "1920x1080 (1080p)", or nothing. */
export function resolutionLabel(resolution: StreamResolution | null): string {
  const size = resolutionSize(resolution);
  return resolution && size ? `${size} (${resolutionClass(resolution)})` : '';
}

/** By the long side: some pictures stand upright. */
function resolutionClass({ width, height }: StreamResolution): string {
  // 1920x800 is judged by 1920 and reads "1080p", although its height is below 1080. Upright
  // pictures get the same class as lying ones.
  return resolutionTier(Math.max(width, height), 0)?.label ?? '';
}

/** "1080p" of "1920x1080 (1080p)"; a label without parentheses is the answer itself. */
export function resolutionClassPart(label: string): string {
  // Takes only parentheses at the very end, so others earlier in the label do no harm.
  return /\(([^()]*)\)\s*$/.exec(label)?.[1] ?? label;
}

/** "1920x1080" of "1920x1080 (1080p)". */
export function resolutionSizePart(label: string): string {
  // Unlike the class part this gives an empty text for a label such as "HD", which holds no size.
  return /^(.*)\([^()]*\)\s*$/.exec(label)?.[1]?.trim() ?? '';
}

function liveKey(channel: Channel): string {
  return `live:${streamKey(channel)}`;
}

/**
 * "pl1", "vod" and "7" give "pl1:vod:7". The kind keeps a film and an episode with the same id
 * apart; the empty key tells read and save to do nothing.
 */
function catalogKey(accountId: string, kind: CatalogStreamKind, streamId: string): string {
  return accountId && streamId ? `${accountId}:${kind}:${streamId}` : '';
}

function read(key: string): StreamResolution | null {
  return key ? StorageService.getStreamResolution(key) : null;
}

function save(key: string, width: number, height: number): void {
  // Without this a player that reports 0 before the picture is known would replace a good size.
  if (!key || !width || !height) return;
  StorageService.setStreamResolution(key, { width, height, measuredAt: Date.now() });
}
