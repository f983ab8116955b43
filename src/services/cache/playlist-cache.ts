import type { Channel, EpgSource } from '../playlist/channel';

export interface PlaylistCacheRead {
  channels: Channel[];
  epgSources: EpgSource[];
  /** Channels by provider group over all parts. Absent when read from an older record. */
  groupCounts?: Map<string, number>;
  /** Whether all parts were read. */
  complete: boolean;
}

/** Identifies the stored list of sources. */
export declare function playlistSourceSignature(): string;
/** The signature is the one of the sources the channels came from. */
export declare function schedulePlaylistCacheWrite(
  channels: readonly Channel[],
  epgSources?: readonly EpgSource[],
  timestamp?: number,
  sourceSignature?: string,
): void;
export declare function cancelScheduledPlaylistWrite(reason: string): void;
export declare function flushPlaylistCacheWrites(): Promise<void>;
export declare function readPlaylistCache(
  ignoreExpiry?: boolean,
  wantedRegions?: ReadonlySet<string> | null,
): Promise<PlaylistCacheRead | null>;
export async function clearPlaylistCache(): Promise<void> {}
