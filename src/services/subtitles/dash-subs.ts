/**
 * The WebVTT subtitles of a DASH stream that a television's own player plays without them: reads the manifest again
 * and again, and the text around the position. Televisions only.
 */

import { translate } from '../../i18n/translate';
import { createLogger } from '../log/logger';
import type { DashTextSegment, DashTextSource, ManifestSubtitle } from '../tracks/manifest-tracks';
import { parseMpd } from '../tracks/mpd-reader';
import { loadText, PolledSubtitles, pickRendition, type SubtitleChoice } from './polled-subtitles';
import { parseWebVtt } from './subtitle-text';

const PRUNE_SECONDS = 30;
const LATE_SECONDS = 4;
const EDGE_MARGIN_SECONDS = 5;
/** How far ahead lines are loaded where the element can't tell its live edge. */
const AHEAD_SECONDS = 15;

const log = createLogger('DashSubs');

export class DashSubs extends PolledSubtitles {
  /** Settles when the first lines are there. Never fails. */
  async start(video: HTMLVideoElement, manifestUrl: string, choice: SubtitleChoice): Promise<void> {
    this.stop();
    const { signal } = this.polling;
    const seen = new Set<string>();
    const refresh = async () => {
      try {
        const rendition = await loadRendition(video, manifestUrl, choice, signal);
        if (rendition?.dash) await this.addSegments(video, rendition.dash, seen, signal);
      } catch (error) {
        if (!signal.aborted) log.debug('subtitles refresh failed:', error);
      }
    };
    try {
      const rendition = await loadRendition(video, manifestUrl, choice, signal);
      if (signal.aborted || !rendition?.dash) return;
      this.cueTrack.attach(video, translate('player.subtitles'), rendition.lang);
      log.info('subtitles on:', rendition.name || rendition.lang);
      await this.addSegments(video, rendition.dash, seen, signal);
      this.repeat(refresh, signal);
    } catch (error) {
      if (!signal.aborted) log.warn('subtitles start failed:', error);
    }
  }

  private async addSegments(
    video: HTMLVideoElement,
    source: DashTextSource,
    seen: Set<string>,
    signal: AbortSignal,
  ): Promise<void> {
    const { currentTime, seekable } = video;
    const edge = seekable.length
      ? seekable.end(seekable.length - 1) + EDGE_MARGIN_SECONDS
      : currentTime + AHEAD_SECONDS;
    const segments = segmentsOf(source);
    for (const segment of segmentsAround(segments, currentTime, edge)) {
      const key = segmentKey(segment);
      if (seen.has(key)) continue;
      seen.add(key); // before it is there: the next look may begin meanwhile
      try {
        const headers = segment.range ? { Range: `bytes=${segment.range}` } : undefined;
        const { mapLocal, cues } = parseWebVtt((await loadText(segment.url, signal, headers)).text);
        for (const { start, end, text, settings } of cues) {
          const time = presentationTime(segment, start, mapLocal);
          this.cueTrack.add(time, time + end - start, text, settings);
        }
      } catch (error) {
        seen.delete(key);
        throw error;
      }
    }
    const present = new Set(segments.map(segmentKey));
    for (const key of seen) if (!present.has(key)) seen.delete(key);
    this.cueTrack.prune(currentTime - PRUNE_SECONDS);
  }
}

export function pickDashSubtitle(
  subtitles: readonly ManifestSubtitle[],
  choice: SubtitleChoice,
): ManifestSubtitle | undefined {
  return pickRendition(
    subtitles.filter(({ dash }) => dash?.kind === 'webvtt'),
    choice,
  );
}

/** Those that may show between a little before the position and the live edge. */
export function segmentsAround(
  segments: readonly DashTextSegment[],
  position: number,
  edge: number,
): DashTextSegment[] {
  return segments.filter(
    ({ start, duration }) => duration === 0 || (start <= edge && start + duration >= position - LATE_SECONDS),
  );
}

/** Some streams count a line's time from the presentation's start, others from the segment's. */
export function presentationTime(
  { start, duration }: Pick<DashTextSegment, 'start' | 'duration'>,
  cueStart: number,
  mapLocal: number,
): number {
  const isOnTimeline = duration === 0 || (cueStart >= start - 1 && cueStart <= start + duration + 1);
  return isOnTimeline ? cueStart : start + cueStart - mapLocal;
}

function segmentsOf({ kind, segments, url }: DashTextSource): DashTextSegment[] {
  if (kind !== 'webvtt') return [];
  return segments ?? (url ? [{ url, start: 0, duration: 0 }] : []);
}

function segmentKey({ url, range }: DashTextSegment): string {
  return range ? `${url}|${range}` : url;
}

async function loadRendition(
  video: HTMLVideoElement,
  manifestUrl: string,
  choice: SubtitleChoice,
  signal: AbortSignal,
): Promise<ManifestSubtitle | undefined> {
  const { text, url } = await loadText(manifestUrl, signal);
  const { subtitles } = parseMpd(text, url, video.currentTime);
  return pickDashSubtitle(subtitles, choice);
}
