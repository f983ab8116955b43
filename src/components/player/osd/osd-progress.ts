/** Where the playhead stands in what the seek bar shows. Times in seconds. */

import { translate } from '../../../i18n/translate';
import { formatPlaybackTime } from '../../../services/guide/guide-clock';
import type { CatchupInfo } from '../../../services/guide/guide-types';
import type { DvrState } from '../dvr-window';
import type { OsdSnapshot } from '../player-types';

export interface Playhead {
  position: number;
  /** 0 while it isn't known. */
  duration: number;
  /** 0 to 1. */
  fraction: number;
}

/** Null for a live channel, which has a window instead. */
export function playheadOf({ playback, vodTitle, catchup }: OsdSnapshot): Playhead | null {
  if (vodTitle !== null) return playhead(playback, 0);
  return catchup && playhead(playback, programmeLength(catchup));
}

/** "LIVE" or how far the playhead is behind. */
export function behindLiveLabel({ atLiveEdge, behindLive }: DvrState): string {
  return atLiveEdge ? translate('common.live') : `-${formatPlaybackTime(behindLive)}`;
}

/** @param fallback length while the media element knows none */
function playhead(playback: OsdSnapshot['playback'], fallback: number): Playhead {
  const known = playback && Number.isFinite(playback.duration) && playback.duration > 0;
  const duration = known ? playback.duration : fallback;
  const at = playback?.position ?? 0;
  const position = duration > 0 ? Math.min(at, duration) : at;
  return { position, duration, fraction: duration > 0 ? position / duration : 0 };
}

function programmeLength({ start, end }: CatchupInfo): number {
  return Math.max(0, end - start);
}
