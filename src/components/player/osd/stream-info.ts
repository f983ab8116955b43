/** The facts of the stream that plays, gathered from its engine, its manifest and the file itself. */

import type { MediaProbeResult } from '../../../services/media/media-probe';
import type { TrackController } from '../../../services/subtitles/track-controller';
import {
  audioTracksSummary,
  codecDisplayName,
  findVariantBySize,
  frameRateLabel,
  resolutionTier,
  subtitleTracksSummary,
  videoRangeLabel,
} from '../../../services/tracks/stream-labels';
import type { PlayerState } from '../player-state';
import type { StreamInfo } from '../player-types';
import type { PlaybackPipeline } from '../stream/playback-pipeline';

/** Null while nothing is known. */
export function streamInfo(
  { videoEl, vod, playback }: PlayerState,
  pipeline: Pick<PlaybackPipeline, 'streamInfo' | 'drmLabel'>,
  tracks: Pick<TrackController, 'getAudioTracks' | 'getSubtitleTracks'>,
  vodInfo: MediaProbeResult | null,
): StreamInfo | null {
  // The engine's word comes first for the facts below, and the manifest and the file fill in what
  // it leaves open.
  const engine = pipeline.streamInfo();
  // Facts of a file count only while a film or an episode plays, so they can't show up on a
  // channel.
  const file = vod ? vodInfo : null;
  // The video element reports 0 until it knows its picture, and `||` then passes on to the file.
  const width = videoEl?.videoWidth || file?.width || 0;
  const height = videoEl?.videoHeight || file?.height || 0;
  // The manifest is searched only when the engine says nothing, and by the real picture size, not
  // the file's.
  const variant = engine
    ? undefined
    : findVariantBySize(playback.manifestVariants, videoEl?.videoWidth ?? 0, videoEl?.videoHeight ?? 0);

  const range = engine?.videoRange || variant?.videoRange || file?.hdr || '';
  // With `??` a plain false from the engine is final. Only if it doesn't say is the channel text
  // searched: "16/JOC" counts as Atmos.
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
  // Empty texts and a null resolution don't count, so a single known fact is enough.
  return Object.values(info).some(Boolean) ? info : null;
}
