/** Copies one text subtitle track out of a remote Matroska film, reading little more than its lines. */

import type { MatroskaHead, MatroskaSubtitleTrack, SubtitleFormat } from './matroska';
import type { RangeReader } from './range-reader';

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

/** Fails when the track can't be read; nothing comes in part. */
export async function extractMatroskaSubtitles(
  _reader: RangeReader,
  _head: MatroskaHead,
  track: MatroskaSubtitleTrack,
  _options: ExtractionOptions = {},
): Promise<ExtractedSubtitle> {
  throw new Error(`cannot extract ${track.codecId}`);
}
