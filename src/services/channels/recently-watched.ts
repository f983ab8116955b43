import type { CatchupInfo } from '../guide/guide-types';
import type { Channel } from '../playlist/channel';
import type { CatchupProgress } from '../storage/user-data-records';

interface RecentItemBase {
  channel: Channel;
  /** Position in the channel store's list. */
  channelIndex: number;
  updatedAt: number;
}

export interface RecentLiveItem extends RecentItemBase {
  kind: 'live';
}

export interface RecentCatchupItem extends RecentItemBase {
  kind: 'catchup';
  progress: CatchupProgress;
}

export type RecentItem = RecentLiveItem | RecentCatchupItem;

/** Live channels watched lately and archive programmes left unfinished, newest first. */
export const recentlyWatched = {
  getItems(_playlistId?: string): RecentItem[] {
    return [];
  },

  /** What the player needs to resume the programme; null when the archive no longer has it. */
  async catchupInfo(_item: RecentCatchupItem): Promise<CatchupInfo | null> {
    return null;
  },
};
