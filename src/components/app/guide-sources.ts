/** The guides to load. */

import { channelStore } from '../../services/channels/channel-store';
import type { EpgSource } from '../../services/playlist/channel';
import { isSourceEnabled } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';

/** The viewer's own guide comes first, unless a source names the same one. */
export function withOwnGuide(sources: readonly EpgSource[], ownUrl: string): readonly EpgSource[] {
  if (!ownUrl || sources.some(({ url }) => url === ownUrl)) return sources;
  return [{ url: ownUrl, playlistIds: [], kind: 'manual' }, ...sources];
}

/** Those of the enabled sources and the viewer's own, with the viewer's time corrections; none without a source. */
export function epgSources(): EpgSource[] {
  if (!StorageService.getPlaylists().some(isSourceEnabled)) return [];
  const offsets = StorageService.getEpgOffsets();
  return withOwnGuide(channelStore.epgSources, StorageService.getEpgUrl()).map((source) => ({
    ...source,
    offsetMinutes: offsets[source.url] ?? 0,
  }));
}
