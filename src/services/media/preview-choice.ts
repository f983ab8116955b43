/** Which of a title's copies the seek pictures are made from: any of the same length will do, the smallest is quickest. */

import type { XtreamEpisode } from '../xtream/xtream-records';
import { H264, HEVC } from './keyframe-index';
import { isMatroskaUrl } from './matroska';
import { hasPreviewFailed } from './preview-strips';
import type { VersionFactsRecord } from './version-facts';

export type PreviewFacts = Pick<VersionFactsRecord, 'videoCodec' | 'durationSeconds' | 'width' | 'height'>;

export interface PreviewCandidate {
  /** Its `previewKey`. */
  key: string;
  url: string;
  facts: PreviewFacts | null;
}

/** Below it a picture is too coarse, while there is a better one. */
const MIN_WIDTH = 640;
const MIN_HEIGHT = 360;

const CODEC_IDS: Readonly<Record<string, string>> = { h264: H264, avc: H264, hevc: HEVC, h265: HEVC };

/** Null when no copy can serve. The one whose strip is being made stays while it fits. */
export function choosePreviewVersion(
  current: PreviewCandidate,
  candidates: readonly PreviewCandidate[],
  runningKey = '',
): PreviewCandidate | null {
  const isUsable = ({ key, url }: PreviewCandidate) => isMatroskaUrl(url) && !hasPreviewFailed(key);
  if (!current.facts?.videoCodec) return isUsable(current) ? current : null;
  const { durationSeconds } = current.facts;
  const isSameCut = ({ key, facts }: PreviewCandidate) => {
    if (key === current.key) return true;
    const own = facts?.durationSeconds ?? 0;
    const tolerance = Math.max(10, durationSeconds * 0.005);
    return durationSeconds > 0 && own > 0 && Math.abs(own - durationSeconds) <= tolerance;
  };
  const fitting = candidates.filter(
    (candidate) => candidate.facts?.videoCodec === H264 && isUsable(candidate) && isSameCut(candidate),
  );
  const running = fitting.find(({ key }) => key === runningKey);
  if (running) return running;
  const clear = fitting.filter(({ facts }) => facts!.width >= MIN_WIDTH && facts!.height >= MIN_HEIGHT);
  const pixels = ({ facts }: PreviewCandidate) => facts!.width * facts!.height;
  return (clear.length > 0 ? clear : fitting).toSorted((a, b) => pixels(a) - pixels(b))[0] ?? null;
}

/** An episode's facts as the provider tells them. */
export function previewFactsFromProbe(
  video: XtreamEpisode['video'],
  durationSeconds: number,
): PreviewFacts | null {
  if (!video?.codec) return null;
  const { codec, width, height } = video;
  return { videoCodec: CODEC_IDS[codec] ?? codec, durationSeconds, width, height };
}
