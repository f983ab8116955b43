/** Everything the on-screen display draws, gathered at the moment of drawing; nothing here is kept. */

import { CONFIG } from '../../../config/config';
import { epgStore } from '../../../services/guide/epg-store';
import type { CatchupInfo, Programme } from '../../../services/guide/guide-types';
import { getPreviewStrip, previewKey } from '../../../services/media/preview-strips';
import type { Channel } from '../../../services/playlist/channel';
import { nextOn, nowOn, onStationsChange, stationName } from '../../../services/stations/stations';
import { StorageService } from '../../../services/storage/storage-service';
import {
  audioTracksSummary,
  codecDisplayName,
  findVariantBySize,
  frameRateLabel,
  resolutionTier,
  subtitleTracksSummary,
  videoRangeLabel,
} from '../../../services/tracks/stream-labels';
import { type DvrState, dvrState } from '../dvr-window';
import type { PlayerController } from '../player-controller';
import { isLive, type PlayerState, shownPosition } from '../player-state';
import type { Seeking } from '../seeking';
import { type OsdButton, osdButtons } from './osd-buttons';

export interface OsdSnapshot {
  /** Duration is NaN until it is known and infinite for live streams. */
  playback: { position: number; duration: number; paused: boolean } | null;
  /** There is no picture yet; the element then says "paused", and stands nowhere. */
  starting: boolean;
  /** Why there is no picture; '' while there is one. */
  message: string;
  /** Null while a film or an episode plays. */
  channel: Channel | null;
  channelName: string;
  /** From 1; 0 when nothing was tuned yet. */
  channelNumber: number;
  catchup: CatchupInfo | null;
  /** Not null exactly while a film or an episode plays or is about to. */
  vodTitle: string | null;
  vodVersion: string;
  /** Seconds until the next film starts by itself; 0 without a countdown. */
  upNextSeconds: number;
  dvr: DvrState | null;
  nowPlaying: Programme | null;
  upcoming: Programme | null;
  streamInfo: StreamInfo | null;
  scrubPreview: { url: string; seconds: number } | null;
  buttons: OsdButton[];
  /** What the handle at the screen's left edge opens. */
  edgePanel: 'channels' | null;
}

/** What is known about the stream; a text is empty while its fact isn't known. */
export interface StreamInfo {
  /** "1280 x 720" */
  dimensions: string;
  resolution: { label: string; tier: string } | null;
  /** "HDR", "HLG" or empty. */
  hdr: string;
  drm: string;
  fps: string;
  videoCodec: string;
  audioCodec: string;
  audio: string;
  subtitle: string;
}

/** Tells when data that a snapshot shows has changed, apart from the playback itself. */
export function onFactsChange(listener: () => void): void {
  epgStore.onChange(listener);
  onStationsChange(listener);
  StorageService.onFavoritesChange(listener);
}

export function osdSnapshot(player: PlayerController): OsdSnapshot {
  const { state, seeking } = player;
  const { videoEl, vod, currentChannel, currentIndex, currentIndexAnchor, catchupInfo } = state;
  const { startupPending, failure, message, pendingResumeSecs } = state.playback;
  const position = (startupPending && pendingResumeSecs) || shownPosition(state);
  const hasGuide = isLive(state);
  return {
    playback: videoEl && { position, duration: videoEl.duration, paused: videoEl.paused },
    starting: startupPending || failure === 'final',
    message,
    channel: currentChannel,
    channelName: currentChannel ? stationName(currentIndex) || currentChannel.name : '',
    channelNumber: currentIndexAnchor + 1,
    catchup: catchupInfo,
    vodTitle: vod?.title ?? null,
    vodVersion: vod?.versionTag ?? '',
    upNextSeconds: player.onDemand.upNextSeconds,
    dvr: timeshiftAt(player, position),
    nowPlaying: hasGuide ? nowOn(currentIndex) : null,
    upcoming: hasGuide ? nextOn(currentIndex) : null,
    streamInfo: streamInfo(player),
    scrubPreview: scrubPreviewAt(state, seeking, position),
    buttons: osdButtons(player),
    edgePanel: currentChannel && !vod ? 'channels' : null,
  };
}

/** Streams with long segments are live though their picture is half a minute old. */
function timeshiftAt({ state, seeking, pipeline }: PlayerController, position: number): DvrState | null {
  const window = seeking.liveDvrWindow();
  if (!window) return null;
  const shown = state.playback.startupPending ? window.end : position;
  const isLiveWithin = Math.max(CONFIG.PLAYER.DVR_LIVE_EDGE, 1.5 * pipeline.liveDelay());
  return dvrState(window, shown, isLiveWithin, pipeline.liveLag());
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

/** The facts of the stream, from its engine, its manifest and the file itself; null while nothing is known. */
function streamInfo({ state, pipeline, tracks, onDemand }: PlayerController): StreamInfo | null {
  const { videoEl, vod, playback } = state;
  const engine = pipeline.streamInfo();
  const file = vod ? onDemand.vodInfo : null;
  const width = videoEl?.videoWidth || file?.width || 0;
  const height = videoEl?.videoHeight || file?.height || 0;
  const variant = engine
    ? undefined
    : findVariantBySize(playback.manifestVariants, videoEl?.videoWidth ?? 0, videoEl?.videoHeight ?? 0);

  const range = engine?.videoRange || variant?.videoRange || file?.hdr || '';
  const atmos = engine?.audioAtmos ?? (variant?.atmos || /\bJOC\b/i.test(engine?.audioChannels ?? ''));
  const audioCodec = codecDisplayName(engine?.audioCodec || variant?.audioCodec || file?.audioCodec || '');
  const info: StreamInfo = {
    dimensions: width > 0 && height > 0 ? `${width} x ${height}` : '',
    resolution: resolutionTier(width, height),
    hdr: videoRangeLabel(range),
    drm: pipeline.drmLabel(),
    fps: frameRateLabel(engine?.frameRate || variant?.frameRate || file?.fps || 0),
    videoCodec: codecDisplayName(engine?.videoCodec || variant?.videoCodec || file?.videoCodec || ''),
    audioCodec: audioCodec && atmos ? `${audioCodec} Atmos` : audioCodec,
    audio: audioTracksSummary(tracks.getAudioTracks()),
    subtitle: subtitleTracksSummary(tracks.getSubtitleTracks()),
  };
  return Object.values(info).some(Boolean) ? info : null;
}
