/** Copies one text subtitle track out of a remote Matroska film, reading little more than its lines. */

import { formatCueTime } from '../subtitles/subtitle-text';
import { runConcurrently } from '../timing/task-queue';
import { textOf } from './ebml';
import {
  clusterHeaderLength,
  type MatroskaCuePoint,
  type MatroskaHead,
  type MatroskaSubtitleTrack,
  MKV_LIMITS,
  readMatroskaCues,
  type SubtitleFormat,
  subtitleCodecFormat,
} from './matroska';
import { readBlockNear } from './matroska-blocks';
import { CountingReader, type RangeReader } from './range-reader';

export interface ExtractedSubtitle {
  format: SubtitleFormat;
  /** The whole document. */
  text: string;
  cueCount: number;
  /** What the extraction read of the film, its index included. */
  bytesRead: number;
}

export interface ExtractionOptions {
  signal?: AbortSignal;
  /** Places of the film read so far, and all that there are. */
  onProgress?: (done: number, total: number) => void;
}

/** Where in the file one entry of the index says that a line is. */
export interface CuePosition {
  offset: number;
  point: MatroskaCuePoint;
}

/** One read, for all lines that lie close together. */
export interface ReadWindow {
  start: number;
  length: number;
  items: CuePosition[];
}

/** Times in seconds. */
export interface ExtractedCue {
  start: number;
  end: number;
  text: string;
}

const { BLOCK_WINDOW, CLUSTER_HEADER_SLACK, MAX_CUE_POINTS, MAX_MERGED, MERGE_GAP } = MKV_LIMITS;

const PLAIN_ASS_HEADER = `[Script Info]
ScriptType: v4.00+

[Events]
Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text`;

/** Fails when the track can't be read; nothing comes in part. */
export async function extractMatroskaSubtitles(
  reader: RangeReader,
  head: MatroskaHead,
  track: MatroskaSubtitleTrack,
  { signal, onProgress }: ExtractionOptions = {},
): Promise<ExtractedSubtitle> {
  const format = track.extractable ? subtitleCodecFormat(track.codecId) : null;
  if (!format) throw new Error(`cannot extract ${track.codecId}`);
  const counting = new CountingReader(reader);
  const positions = await findCuePositions(counting, head, track.trackNumber);
  const windows = mergeReadWindows(positions);
  const cues: ExtractedCue[] = [];
  let missing = 0;
  let done = 0;
  await runConcurrently(windows, MKV_LIMITS.CONCURRENCY, async (window) => {
    if (signal?.aborted) throw new Error('aborted');
    const found = await readWindow(counting, window, head, track);
    cues.push(...found.cues);
    missing += found.missing;
    done += window.items.length;
    onProgress?.(done, positions.length);
  });
  if (cues.length === 0) throw new Error('no subtitle cues could be read');
  // A damaged film may have lost some lines. With most of them gone, the few left would only mislead.
  if (missing > positions.length / 2) throw new Error(`${missing} of ${positions.length} cues are missing`);

  cues.sort((a, b) => a.start - b.start || a.end - b.end);
  if (format !== 'ass') endBeforeTheNext(cues); // there, signs and speech stand on the screen together
  const text = format === 'ass' ? buildAssDocument(cues, track) : cuesToText(cues, format);
  return { format, text, cueCount: cues.length, bytesRead: counting.bytesRead };
}

/** Groups places, given in their order in the file, into reads. */
export function mergeReadWindows(positions: readonly CuePosition[]): ReadWindow[] {
  const windows: ReadWindow[] = [];
  for (const position of positions) {
    const end = position.offset + BLOCK_WINDOW;
    const last = windows.at(-1);
    const merged = last ? end - last.start : 0;
    if (last && position.offset - (last.start + last.length) <= MERGE_GAP && merged <= MAX_MERGED) {
      last.length = Math.max(last.length, merged);
      last.items.push(position);
    } else {
      const start = Math.max(0, position.offset - CLUSTER_HEADER_SLACK);
      windows.push({ start, length: end - start, items: [position] });
    }
  }
  return windows;
}

export function cuesToText(cues: readonly ExtractedCue[], format: 'srt' | 'vtt'): string {
  const lines = cues.flatMap(({ start, end, text }, index) => [
    String(index + 1),
    `${formatCueTime(start, format)} --> ${formatCueTime(end, format)}`,
    withoutEmptyLines(text), // one would end the cue
    '',
  ]);
  return (format === 'vtt' ? ['WEBVTT', '', ...lines] : lines).join('\n');
}

export function buildAssDocument(
  cues: readonly ExtractedCue[],
  { codecPrivate }: Pick<MatroskaSubtitleTrack, 'codecPrivate'>,
): string {
  const lines = cues.map(({ start, end, text }) => {
    // In the film a line begins with its reading order and layer; its times are the block's.
    const fields = text.split(',');
    const layer = fields[1] ?? '0';
    const rest = fields.length < 3 ? text : fields.slice(2).join(',');
    return `Dialogue: ${layer},${formatCueTime(start, 'ass')},${formatCueTime(end, 'ass')},${rest}`;
  });
  const header = codecPrivate ? textOf(codecPrivate).trimEnd() : PLAIN_ASS_HEADER;
  return `${[header, ...lines].join('\n')}\n`;
}

async function findCuePositions(
  reader: RangeReader,
  head: MatroskaHead,
  trackNumber: number,
): Promise<CuePosition[]> {
  const points = await readMatroskaCues(reader, head, trackNumber);
  const [first] = points;
  if (!first) throw new Error('the Cues index does not cover this subtitle track');
  if (points.length > MAX_CUE_POINTS) throw new Error(`${points.length} cue points exceeds the cap`);
  const headerLength = await clusterHeaderLength(reader, head.segmentDataStart + first.clusterPosition);
  if (headerLength === null) throw new Error('could not read the first cluster of this track');
  const positions = points
    .filter(({ relativePosition }) => relativePosition >= 0)
    .map((point) => ({
      offset: head.segmentDataStart + point.clusterPosition + headerLength + point.relativePosition,
      point,
    }));
  if (positions.length === 0) {
    throw new Error('the Cues index has no in-cluster positions for this track');
  }
  return positions.sort((a, b) => a.offset - b.offset);
}

async function readWindow(
  reader: RangeReader,
  { start, length, items }: ReadWindow,
  { timecodeScale }: MatroskaHead,
  { trackNumber, defaultDuration }: MatroskaSubtitleTrack,
): Promise<{ cues: ExtractedCue[]; missing: number }> {
  const window = { start, bytes: await reader.read(start, length) };
  const cues: ExtractedCue[] = [];
  let missing = 0;
  for (const { offset, point } of items) {
    // A server may send less than it was asked for.
    const isCovered = offset + MKV_LIMITS.CLUSTER_HEAD_BYTES <= start + window.bytes.length;
    const around = isCovered ? window : await readAround(reader, offset);
    const block = await readBlockNear(reader, around, offset, trackNumber, (size) => size <= MAX_MERGED);
    if (!block) {
      missing += 1;
      continue;
    }
    const duration = (point.duration || block.duration) * timecodeScale || defaultDuration;
    const from = (point.time * timecodeScale) / 1e9;
    const end = from + (duration / 1e9 || MKV_LIMITS.FALLBACK_CUE_SECONDS);
    for (const payload of block.payloads) {
      const text = textOf(payload);
      if (text.trim()) cues.push({ start: from, end, text });
    }
  }
  return { cues, missing };
}

async function readAround(reader: RangeReader, offset: number) {
  const start = Math.max(0, offset - CLUSTER_HEADER_SLACK);
  const length = 2 * CLUSTER_HEADER_SLACK + MKV_LIMITS.CLUSTER_HEAD_BYTES;
  return { start, bytes: await reader.read(start, length) };
}

/** Lines that start together stay together. */
function endBeforeTheNext(cues: ExtractedCue[]): void {
  let nextStart = Number.POSITIVE_INFINITY;
  for (let i = cues.length - 1; i >= 0; i--) {
    const cue = cues[i]!;
    const following = cues[i + 1];
    if (following && following.start > cue.start) nextStart = following.start;
    cue.end = Math.min(cue.end, nextStart);
  }
}

function withoutEmptyLines(text: string): string {
  const lines = text.split(/\r?\n/);
  return lines.filter((line) => line.trim()).join('\n');
}
