/**
 * The WebVTT subtitles of a live HLS stream that a television's own player plays without them: polls their playlist
 * and puts the new lines where the stream's clock says. Televisions only.
 */

import { translate } from '../../i18n/translate';
import { createLogger } from '../log/logger';
import { firstVariantUri, hlsSubtitleRenditions } from '../tracks/hls-master';
import type { ManifestSubtitle } from '../tracks/manifest-tracks';
import { loadText, PolledSubtitles, pickRendition, type SubtitleChoice } from './polled-subtitles';
import { parseWebVtt, type SubtitleCue } from './subtitle-text';

/** What is known of the rendition already, so that the master needn't be read again. */
export interface HlsSubtitleHint {
  /**
   * When empty, the hint is passed over and the master is read after all.
   */
  subtitleUrl: string;
  /** A playlist of the picture, whose dates tell when the stream began; may be empty. */
  videoVariantUrl?: string;
  lang?: string;
}

export interface MediaPlaylistScan {
  /** Addresses as written, with the wall time of each start in ms where it is known. */
  segs: { uri: string; pdtMs: number | null }[];
  /**
   * Either value ends the polling for good, as such segments can't be read as plain text here.
   */
  unsupported: 'fmp4' | 'encrypted' | null;
}

/** One moment on the element's timeline (seconds) and on the clock (ms). */
interface Anchor {
  media: number;
  wall: number;
}

/** What one start has gathered. */
interface Session {
  video: HTMLVideoElement;
  subsUrl: string;
  /** Empty once it has shown to have no dates. */
  videoVariantUrl: string;
  /**
   * Segments loaded, being loaded or passed over as too late, by their address as written in the
   * playlist.
   */
  seen: Set<string>;
  /** Wall start of each line that was added. */
  addedKeys: Map<string, number>;
  /**
   * Each is the wall time in ms that belongs to second 0 of the element's timeline.
   */
  startDateSamples: number[];
  /**
   * On the clock of performance.now(); minus infinity at first, so that the first measurement is
   * due at once.
   */
  calibratedAt: number;
  hasToldNoAnchor: boolean;
}

type TimedCue = Pick<VTTCue, 'startTime' | 'endTime' | 'text'>;

/**
 * How many segments, counted from the playlist's end, each look considers.
 */
const SEGMENT_WINDOW = 15;
const LATE_SECONDS = 4;
const WINDOW_SECONDS = 30;
const MERGE_GAP_SECONDS = 1;
/**
 * Longer than the window in which lines are kept, so that a line isn't added anew while a segment
 * may still repeat it.
 */
const KEY_RETENTION_MS = 90_000;
const CALIBRATION_SPACING_MS = 6000;
const CALIBRATION_SAMPLES = 8;
const CALIBRATION_QUANTILE = 0.2;
const BASE_JUMP_SECONDS = 60;

const log = createLogger('HlsSubs');

export class HlsSubs extends PolledSubtitles {
  /** Settles after the first look. Never fails. */
  async start(
    video: HTMLVideoElement,
    masterUrl: string,
    choice: SubtitleChoice | null,
    hint?: HlsSubtitleHint,
  ): Promise<void> {
    // Has to come before the signal is taken: that signal must belong to this start, not to the
    // one being ended.
    this.stop();
    const { signal } = this.polling;
    try {
      const rendition = hint?.subtitleUrl ? hint : await findRendition(masterUrl, choice, signal);
      // A stop or a newer start may have come while the master was loading; going on would attach
      // a track for a choice that no longer holds.
      if (signal.aborted) return;
      if (!rendition) {
        log.warn('no subtitle rendition with a URI in the master');
        return;
      }
      const session: Session = {
        video,
        subsUrl: rendition.subtitleUrl,
        videoVariantUrl: rendition.videoVariantUrl ?? '',
        seen: new Set(),
        addedKeys: new Map(),
        startDateSamples: [],
        calibratedAt: Number.NEGATIVE_INFINITY,
        hasToldNoAnchor: false,
      };
      this.cueTrack.attach(video, translate('player.subtitles'), rendition.lang || choice?.lang || 'und');
      log.info('subtitles on:', choice?.name || choice?.lang, '| playlist', rendition.subtitleUrl);
      await this.refresh(session, signal);
      this.repeat(() => this.refresh(session, signal), signal);
    } catch (error) {
      if (!signal.aborted) log.warn('subtitles start failed:', error);
    }
  }

  private async refresh(session: Session, signal: AbortSignal): Promise<void> {
    const { video, subsUrl, seen } = session;
    try {
      const { text, url } = await loadText(subsUrl, signal);
      const { segs, unsupported } = scanMediaPlaylist(text);
      if (unsupported) {
        log.warn('subtitles: cannot self-render this rendition —', unsupported);
        this.polling.abort(); // the lines already there stay
        return;
      }
      // Before the anchor is sought, since the first sample may be what it rests on. A failed
      // measurement doesn't end the look.
      await calibrate(session, signal);
      const anchor = findAnchor(session, segs);
      // No segment is marked as seen yet, so the next look can still take them all.
      if (!anchor) return;
      const recent = segs.slice(-SEGMENT_WINDOW);
      let hasAdded = false;
      for (const { uri, pdtMs } of recent) {
        if (pdtMs === null || seen.has(uri)) continue;
        seen.add(uri); // before it is there: the next look may begin meanwhile
        // It stays marked as seen, so it isn't considered again. At position 100, a segment that
        // starts at 95 is passed over and one at 97 is loaded.
        if (mediaTime(anchor, pdtMs) < video.currentTime - LATE_SECONDS) continue;
        try {
          const segment = await loadText(new URL(uri, url).href, signal);
          // The call stands before the "or": the other way round, later segments would be skipped
          // once one had brought a line.
          hasAdded = this.addSegment(session, segment.text, pdtMs, anchor) || hasAdded;
        } catch (error) {
          // Lets the next look try this segment again. The error ends the present look, so the
          // segments after it wait as well.
          seen.delete(uri);
          throw error;
        }
      }
      // Forgets segments that have left the window, or the set would grow as long as the stream
      // runs.
      const present = new Set(recent.map(({ uri }) => uri));
      for (const uri of seen) if (!present.has(uri)) seen.delete(uri);
      if (hasAdded) this.tidy(session);
    } catch (error) {
      if (!signal.aborted) log.debug('subtitles refresh failed:', error);
    }
  }

  /** True when it brought new lines. */
  private addSegment({ addedKeys }: Session, text: string, pdtMs: number, anchor: Anchor): boolean {
    let hasAdded = false;
    for (const cue of placeSegmentCues(text, pdtMs)) {
      // Wall times, not the element's: they don't shift when a later look finds a better anchor,
      // so a repeated line is still recognised.
      const key = `${Math.round(cue.wallStart)}-${Math.round(cue.wallEnd)}|${cue.text}`;
      if (addedKeys.has(key)) continue;
      addedKeys.set(key, cue.wallStart);
      const start = mediaTime(anchor, cue.wallStart);
      hasAdded = this.cueTrack.add(start, start + cue.end - cue.start, cue.text, cue.settings) || hasAdded;
    }
    return hasAdded;
  }

  private tidy({ addedKeys, video }: Session): void {
    // Called only after a line was added, so there is a key to take the maximum of. Age is
    // measured against the newest line, not against the clock.
    const newest = Math.max(...addedKeys.values());
    for (const [key, wall] of addedKeys) if (newest - wall > KEY_RETENTION_MS) addedKeys.delete(key);
    this.cueTrack.merge(mergeRepeatedCues(this.cueTrack.shownCues, MERGE_GAP_SECONDS, WINDOW_SECONDS));
    this.cueTrack.prune(video.currentTime - WINDOW_SECONDS);
  }
}

/** The viewer's choice, else the default one, else the first. */
export function pickHlsSubtitleRendition(
  master: string,
  choice: SubtitleChoice | null,
): ManifestSubtitle | undefined {
  return pickRendition(
    hlsSubtitleRenditions(master).filter(({ uri }) => uri),
    choice,
  );
}

/**
 * A date belongs to the next segment; those after it are reckoned by adding durations. With a date
 * of 12:00:00 and two segments of 6 seconds, the second gets 12:00:06. A segment before any date
 * gets null.
 */
export function scanMediaPlaylist(text: string): MediaPlaylistScan {
  const scan: MediaPlaylistScan = { segs: [], unsupported: null };
  let given: number | null = null;
  // The reckoned start of the next segment. A discontinuity clears it, because time needn't run on
  // across one; a date given for that segment still counts.
  let running: number | null = null;
  let duration = 0;
  for (const line of text.split('\n').map((raw) => raw.trim())) {
    // Cut at the first colon only, as a date has colons of its own.
    const value = line.slice(line.indexOf(':') + 1);
    if (line.startsWith('#EXT-X-PROGRAM-DATE-TIME:')) {
      given = Number.isNaN(Date.parse(value)) ? null : Date.parse(value);
    } else if (line.startsWith('#EXTINF:')) duration = Number.parseFloat(value) || 0;
    else if (line.startsWith('#EXT-X-MAP')) scan.unsupported = 'fmp4';
    else if (line.startsWith('#EXT-X-KEY')) {
      if (!line.includes('METHOD=NONE')) scan.unsupported = 'encrypted';
    } else if (/^#EXT-X-DISCONTINUITY(?!-SEQUENCE)/.test(line)) running = null;
    else if (line && !line.startsWith('#')) {
      const pdtMs: number | null = given ?? running;
      scan.segs.push({ uri: line, pdtMs });
      running = pdtMs === null ? null : pdtMs + duration * 1000;
      given = null;
      duration = 0;
    }
  }
  return scan;
}

/** A segment's lines with their wall times in ms. */
export function placeSegmentCues(
  text: string,
  segmentStart: number,
): (SubtitleCue & { wallStart: number; wallEnd: number })[] {
  const { mapLocal, cues } = parseWebVtt(text);
  const first = cues[0]?.start ?? 0;
  // Some streams count lines from a clock unrelated to the segment. With mapLocal 0, a first line
  // at 3605 becomes the base and starts with the segment; a first line at 12 keeps base 0 and
  // starts 12 seconds into it.
  const base = first > mapLocal + BASE_JUMP_SECONDS ? first : mapLocal;
  return cues.map((cue) => {
    const wallStart = segmentStart + (cue.start - base) * 1000;
    return { ...cue, wallStart, wallEnd: wallStart + (cue.end - cue.start) * 1000 };
  });
}

/** Lines that a stream repeats in each segment, grouped with the one that shall stand for all. */
export function mergeRepeatedCues<T extends TimedCue>(
  cues: readonly T[],
  gap: number,
  window: number,
): { kept: T; dropped: T[]; end: number }[] {
  // Minus infinity when there are no lines, which then gives no groups.
  const newest = Math.max(...cues.map(({ startTime }) => startTime));
  const groups: { kept: T; dropped: T[]; end: number }[] = [];
  for (const cue of cues.filter(({ startTime }) => startTime >= newest - window)) {
    // Only the latest group is compared, so equal lines must follow each other in order of start.
    // With a gap of 1, the same text at 0–4, 4–8 and 8–12 becomes one line that ends at 12, with
    // two dropped.
    const group = groups.at(-1);
    if (group?.kept.text === cue.text && cue.startTime <= group.end + gap) {
      group.dropped.push(cue);
      group.end = Math.max(group.end, cue.endTime);
    } else groups.push({ kept: cue, dropped: [], end: cue.endTime });
  }
  return groups.filter(({ dropped }) => dropped.length > 0);
}

/** The start of the stream, from several measurements that are all a little late. */
export function streamStart(samples: readonly number[]): number | undefined {
  const sorted = samples.toSorted((a, b) => a - b);
  // Near the low end, as delays only make samples larger, but not the lowest once there are
  // several: of 8 samples it is the second smallest, of one that one. Without samples it is
  // undefined.
  return sorted[Math.round(CALIBRATION_QUANTILE * (sorted.length - 1))];
}

async function findRendition(
  masterUrl: string,
  choice: SubtitleChoice | null,
  signal: AbortSignal,
): Promise<HlsSubtitleHint | null> {
  const { text, url } = await loadText(masterUrl, signal);
  const rendition = pickHlsSubtitleRendition(text, choice);
  if (!rendition?.uri) return null;
  const variant = firstVariantUri(text);
  return {
    subtitleUrl: new URL(rendition.uri, url).href,
    videoVariantUrl: variant ? new URL(variant, url).href : '',
    lang: rendition.lang,
  };
}

/** Compares the picture's dates with where the element can seek. */
async function calibrate(session: Session, signal: AbortSignal): Promise<void> {
  const { video, videoVariantUrl, startDateSamples, calibratedAt } = session;
  // At most one try in 6 seconds, until there are 8 samples.
  const isDue = performance.now() - calibratedAt >= CALIBRATION_SPACING_MS;
  if (!videoVariantUrl || startDateSamples.length >= CALIBRATION_SAMPLES || !isDue) return;
  if (video.seekable.length === 0) return;
  // Set before the loading, so that a failed try also waits its turn.
  session.calibratedAt = performance.now();
  try {
    const { segs } = scanMediaPlaylist((await loadText(videoVariantUrl, signal)).text);
    const dates = segs.flatMap(({ pdtMs }) => pdtMs ?? []);
    if (dates.length === 0) {
      // Without an address, later looks skip the measurement and don't load this playlist again.
      session.videoVariantUrl = '';
      log.info(
        'video playlist has no PROGRAM-DATE-TIME — using live-edge anchor (cues may run a few seconds early)',
      );
    } else if (video.seekable.length > 0) {
      // Takes the earliest date to be where seeking begins: if that is second 20 and the date is
      // 12:00:20, the stream started at 12:00:00.
      startDateSamples.push(Math.round(Math.min(...dates) - video.seekable.start(0) * 1000));
    }
  } catch (error) {
    if (!signal.aborted) log.debug('calibrate failed:', error);
  }
}

function findAnchor(session: Session, segs: MediaPlaylistScan['segs']): Anchor | null {
  const { video, startDateSamples } = session;
  const { seekable } = video;
  if (seekable.length === 0) return null;
  // Not every browser has this method, and a stream without dates may give an invalid Date; its
  // NaN is rejected just as undefined is.
  const startDate = (video as { getStartDate?(): Date }).getStartDate?.().getTime();
  const start = Number.isFinite(startDate) ? startDate : streamStart(startDateSamples);
  if (start !== undefined) return { media: 0, wall: start };
  const dates = segs.flatMap(({ pdtMs }) => pdtMs ?? []);
  // The last resort sets the newest segment's start equal to the live edge. It is rougher, since
  // that segment's own length is left out.
  if (dates.length > 0) return { media: seekable.end(seekable.length - 1), wall: Math.max(...dates) };
  if (segs.length > 0 && !session.hasToldNoAnchor) {
    session.hasToldNoAnchor = true;
    log.warn('subtitles: no PROGRAM-DATE-TIME in the playlist — cannot anchor cue timing');
  }
  return null;
}

/**
 * With second 0 at a given wall time, a moment 90,000 ms later lies at second 90; earlier moments
 * than the anchor's give smaller values.
 */
function mediaTime({ media, wall }: Anchor, at: number): number {
  return media + (at - wall) / 1000;
}
