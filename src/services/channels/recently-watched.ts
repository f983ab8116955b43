/** What the viewer watched last: live channels, and programmes from the archive left unfinished. */
import { CONFIG } from '../../config/config';
import type { CatchupInfo } from '../guide/guide-types';
import type { Channel } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { stationOf } from '../stations/stations';
import { StorageService } from '../storage/storage-service';
import type { CatchupProgress } from '../storage/user-data-records';
import { catchupAvailability } from './catchup-availability';
import { channelStore } from './channel-store';
import { guideLookup } from './guide-lookup';

interface RecentItemBase {
  channel: Channel;
  /** Position in the channel store's list. */
  channelIndex: number;
  /**
   * In milliseconds, from the stored record; it decides both the order and which duplicate wins.
   */
  updatedAt: number;
}

export interface RecentLiveItem extends RecentItemBase {
  kind: 'live';
}

export interface RecentCatchupItem extends RecentItemBase {
  kind: 'catchup';
  /**
   * The stored record, with its texts filled in from the guide if it had no title.
   */
  progress: CatchupProgress;
}

export type RecentItem = RecentLiveItem | RecentCatchupItem;

export const recentlyWatched = {
  /** One item for each station or programme, newest first. */
  getItems(playlistId?: string): RecentItem[] {
    const newest = new Map<string, RecentItem>();
    for (const item of [...liveItems(playlistId), ...catchupItems(playlistId)]) {
      const identity = itemIdentity(item);
      const known = newest.get(identity);
      // On equal times the item met first stays. Replacing an entry keeps its old place in the
      // map, so the order comes only from the sort below.
      if (!known || item.updatedAt > known.updatedAt) newest.set(identity, item);
    }
    // The cut comes last, after duplicates are gone and the rest is sorted; earlier, versions of
    // one station would use up visible places.
    return [...newest.values()]
      .sort((a, b) => b.updatedAt - a.updatedAt)
      .slice(0, CONFIG.RECENTLY_WATCHED.MAX_VISIBLE_ITEMS);
  },

  /** What the player needs to resume the programme; null when the archive no longer has it. */
  async catchupInfo({ channel, progress }: RecentCatchupItem): Promise<CatchupInfo | null> {
    // Has to come before the check: until the provider has been asked, a programme may pass as
    // available although it is gone.
    await catchupAvailability.load(channel);
    if (!isInArchive(channel, progress)) return null;
    // Programme times are stored in milliseconds and handed over in whole seconds, rounded down:
    // 5999 becomes 5. The position is in seconds already.
    return {
      start: Math.floor(progress.progStart / 1000),
      end: Math.floor(progress.progEnd / 1000),
      title: progress.title ?? '',
      description: progress.description ?? '',
      icon: progress.icon ?? '',
      epgSourceUrl: progress.epgSourceUrl,
      resumeSecs: progress.position,
    };
  },
};

function liveItems(playlistId?: string): RecentLiveItem[] {
  return StorageService.getRecentlyWatchedLive().flatMap(({ channelKey, updatedAt }) => {
    const found = findChannel(channelKey, playlistId);
    return found ? { kind: 'live', ...found, updatedAt } : [];
  });
}

function catchupItems(playlistId?: string): RecentCatchupItem[] {
  return StorageService.getAllCatchupProgress().flatMap((progress) => {
    // Finished or barely begun programmes are dropped before the archive check, which can delete
    // records.
    if (progress.completed || progress.position < CONFIG.CATCHUP.RESUME_MIN_SECS) return [];
    const found = findChannel(progress.channelKey, playlistId);
    if (!found || !isInArchive(found.channel, progress)) return [];
    const described = withTexts(found.channel, progress);
    return described ? { kind: 'catchup', ...found, updatedAt: progress.updatedAt, progress: described } : [];
  });
}

/**
 * Null for a key that no loaded channel has, or for a channel outside the given playlist. The
 * callers then skip the record but leave it stored, so it can return with its channel.
 */
function findChannel(key: string, playlistId?: string): Pick<RecentItem, 'channel' | 'channelIndex'> | null {
  const found = channelStore.resolveChannelKey(key);
  if (!found || (playlistId && !found.channel.playlistIds.includes(playlistId))) return null;
  return { channel: found.channel, channelIndex: found.index };
}

/** Forgets the progress of a programme that the provider says is gone. */
function isInArchive(channel: Channel, { channelKey, progStart }: CatchupProgress): boolean {
  // Only "gone" deletes the record. In any state other than "gone" or "available" the programme is
  // hidden and its progress kept, for instance while its channel has no archive address. Listing
  // items can thus change storage.
  const state = catchupAvailability.stateOf(channel, progStart);
  if (state === 'gone') StorageService.clearCatchupProgress(channelKey, progStart);
  return state === 'available';
}

/** Older progress was stored without the programme's texts; the guide may still have them. */
function withTexts(channel: Channel, progress: CatchupProgress): CatchupProgress | null {
  // The title alone decides: a record with a title but no description is used as it is.
  if (progress.title) return progress;
  const guide = guideLookup();
  const guideChannel = guide.findChannelId(channel);
  const programme = guideChannel && guide.getProgrammeAtStart(guideChannel, progress.progStart);
  // Without a title the item can't be shown, so it is left out for now; the record stays, and a
  // guide that arrives later can still bring it back.
  if (!programme) return null;
  const { title, description, icon } = programme;
  // A copy that isn't written back, so the guide is asked again at the next listing.
  return { ...progress, title, description, icon };
}

/** The versions of one station count as one. */
function itemIdentity(item: RecentItem): string {
  const { channel } = item;
  // The start time keeps several programmes of one channel apart. The station plays no part here,
  // so the same programme on two versions of a station gives two items.
  if (item.kind === 'catchup') return `catchup:${streamKey(channel)}:${item.progress.progStart}`;
  // Stations are found by position in the store's list, so the index must belong to the list now
  // held. A channel without a station, or with an idle one, is identified by its own stream key.
  const station = stationOf(item.channelIndex);
  return `live:${station && !station.idle ? station.key : streamKey(channel)}`;
}
