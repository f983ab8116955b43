/** Everything the on-screen display draws, gathered at the moment of drawing; nothing here is kept. */

import { CONFIG } from '../../../config/config';
import { epgStore } from '../../../services/guide/epg-store';
import { getPreviewStrip, previewKey } from '../../../services/media/preview-strips';
import { dvrState } from '../dvr-window';
import type { OnDemand } from '../on-demand';
import { isLive, type PlayerState, shownPosition } from '../player-state';
import type { OsdSnapshot, StreamInfo } from '../player-types';
import type { Seeking } from '../seeking';
import { type OsdButtonContext, osdButtons } from './osd-buttons';

export interface SnapshotContext extends OsdButtonContext {
  readonly seeking: Seeking;
  readonly onDemand: OnDemand;
  streamInfo(): StreamInfo | null;
}

export function osdSnapshot(context: SnapshotContext): OsdSnapshot {
  const { state, osdActions, seeking } = context;
  const { videoEl, vod, currentChannel, currentIndex, currentIndexAnchor, catchupInfo } = state;
  const position = shownPosition(state);
  const window = seeking.liveDvrWindow();
  const guideId = currentChannel && isLive(state) ? epgStore.findChannelId(currentChannel) : null;
  return {
    playback: videoEl && { position, duration: videoEl.duration, paused: videoEl.paused },
    channel: currentChannel,
    channelName: currentChannel ? osdActions.liveDisplayName?.(currentIndex) || currentChannel.name : '',
    channelNumber: currentIndexAnchor + 1,
    catchup: catchupInfo,
    vodTitle: vod?.title ?? null,
    vodVersion: vod?.versionTag ?? '',
    upNextSeconds: context.onDemand.upNextSeconds,
    dvr: window && dvrState(window, position, CONFIG.PLAYER.DVR_LIVE_EDGE),
    nowPlaying: guideId ? epgStore.getNowPlaying(guideId) : null,
    upcoming: guideId ? (epgStore.getUpcoming(guideId, 1)[0] ?? null) : null,
    streamInfo: context.streamInfo(),
    scrubPreview: scrubPreviewAt(state, seeking, position),
    buttons: osdButtons(context),
    edgePanel: currentChannel && !vod ? 'channels' : null,
  };
}

/** The picture of the place the viewer is seeking to. */
function scrubPreviewAt(
  { vod }: PlayerState,
  seeking: Seeking,
  seconds: number,
): OsdSnapshot['scrubPreview'] {
  if (!vod || !seeking.isScrubbing()) return null;
  const picture = getPreviewStrip(previewKey(vod.accountId, vod.kind, vod.itemId))?.nearest(seconds);
  return picture ? { url: picture.url, seconds: picture.seconds } : null;
}
