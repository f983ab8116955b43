/** Finds, for any time of a Matroska film, the encoded picture that can be decoded by itself, and reads only that. */

import { CodedError } from '../coded-error';
import { createLogger } from '../log/logger';
import { lowestIndex } from '../lowest-index';
import {
  clusterHeaderLength,
  type MatroskaCuePoint,
  type MatroskaHead,
  type MatroskaVideoTrack,
  MKV_LIMITS,
  readMatroskaCues,
  readMatroskaHead,
} from './matroska';
import { Lacing, readBlockNear } from './matroska-blocks';
import { CountingReader, type RangeReader } from './range-reader';

export const H264 = 'V_MPEG4/ISO/AVC';
export const HEVC = 'V_MPEGH/ISO/HEVC';

export type MkvPreviewErrorCode =
  | 'aborted'
  | 'not_matroska'
  | 'no_video'
  | 'encrypted'
  | 'unsupported_codec'
  | 'no_index'
  | 'no_keyframe'
  | 'too_large'
  | 'laced';

export class MkvPreviewError extends CodedError<MkvPreviewErrorCode> {
  override readonly name = 'MkvPreviewError';
}

export interface KeyframeIndex {
  readonly video: MatroskaVideoTrack;
  readonly lastCueSeconds: number;
  /** The keyframe at or before the time; without one, the first. */
  getFrame(seconds: number, options?: { signal?: AbortSignal }): Promise<KeyframePicture>;
}

export interface KeyframePicture {
  codecId: string;
  codecPrivate: Uint8Array<ArrayBuffer> | null;
  width: number;
  height: number;
  timestampSeconds: number;
  data: Uint8Array<ArrayBuffer>;
  /** What the index and this picture cost. */
  bytesRead: number;
}

export interface KeyframeIndexOptions {
  signal?: AbortSignal;
  acceptCodec?: (codecId: string) => boolean;
}

export const MKV_PREVIEW_LIMITS = {
  MAX_CUES_BYTES: 2 * 1024 * 1024,
  MAX_PICTURE_BYTES: 2 * 1024 * 1024,
  /** Most keyframes fit into it, and so cost one read. */
  PICTURE_READ_AHEAD: 384 * 1024,
} as const;

const { CLUSTER_HEADER_SLACK } = MKV_LIMITS;

const log = createLogger('MkvPreview');

/** Fails with an `MkvPreviewError` when the film can't serve, else as the reader does. */
export async function mkvKeyframeIndex(
  source: RangeReader,
  { signal, acceptCodec = () => true }: KeyframeIndexOptions = {},
): Promise<KeyframeIndex> {
  throwIfAborted(signal);
  const reader = new CountingReader(source);
  const head = await readMatroskaHead(reader);
  if (!head) throw new MkvPreviewError('not_matroska', 'Not a Matroska file');
  const [video] = head.videoTracks;
  if (!video) throw new MkvPreviewError('no_video', 'No video track');
  if (video.encrypted) throw new MkvPreviewError('encrypted', 'Video track is encrypted');
  if (![H264, HEVC].includes(video.codecId.toUpperCase()) || !acceptCodec(video.codecId)) {
    throw new MkvPreviewError('unsupported_codec', `Unsupported video codec ${video.codecId}`);
  }
  const cues = await readMatroskaCues(reader, head, video.trackNumber, MKV_PREVIEW_LIMITS.MAX_CUES_BYTES);
  const points = cues.filter(({ relativePosition }) => relativePosition >= 0);
  const [first] = points;
  if (!first) throw new MkvPreviewError('no_index', 'the Cues index does not cover this video track');
  const headerLength = await clusterHeaderLength(reader, head.segmentDataStart + first.clusterPosition);
  if (headerLength === null) throw new MkvPreviewError('no_index', 'could not read the first video cluster');
  const { codecId, width, height } = video;
  const { bytesRead } = reader;
  log.info('indexed', codecId, `${width}x${height}`, points.length, 'cues', bytesRead, 'bytes');
  return new CuedKeyframes(video, source, head, points, headerLength, bytesRead, signal);
}

/** The frame of the track's block near that file offset; null when there is none. */
export async function readKeyframeBlock(
  reader: RangeReader,
  offset: number,
  trackNumber: number,
  sizeLimit: number,
): Promise<{ data: Uint8Array<ArrayBuffer>; keyframe: boolean } | null> {
  const start = Math.max(0, offset - CLUSTER_HEADER_SLACK);
  const length = 3 * CLUSTER_HEADER_SLACK + MKV_PREVIEW_LIMITS.PICTURE_READ_AHEAD;
  const window = { start, bytes: await reader.read(start, length) };
  const block = await readBlockNear(reader, window, offset, trackNumber, (size) => {
    if (size > sizeLimit) throw new MkvPreviewError('too_large', `Encoded picture is ${size} bytes`);
    return true;
  });
  const data = block?.payloads[0];
  if (!block || !data) return null;
  if (block.lacing !== Lacing.None) {
    throw new MkvPreviewError('laced', 'Laced video blocks are not independently decodable here');
  }
  return { data, keyframe: block.keyframe };
}

class CuedKeyframes implements KeyframeIndex {
  readonly lastCueSeconds: number;

  constructor(
    readonly video: MatroskaVideoTrack,
    private readonly source: RangeReader,
    private readonly head: MatroskaHead,
    /** By time. */
    private readonly points: readonly MatroskaCuePoint[],
    private readonly clusterHeaderBytes: number,
    private readonly indexBytes: number,
    private readonly signal: AbortSignal | undefined,
  ) {
    this.lastCueSeconds = this.secondsOf(points.at(-1)!);
  }

  async getFrame(seconds: number, { signal = this.signal } = {}): Promise<KeyframePicture> {
    throwIfAborted(signal);
    const target = (Math.max(0, seconds) * 1e9) / this.head.timecodeScale;
    const reader = new CountingReader(this.source);
    const { codecId, codecPrivate, width, height, trackNumber } = this.video;
    for (let at = Math.max(0, this.indexAt(target)); at >= 0; at--) {
      throwIfAborted(signal);
      const point = this.points[at]!;
      const offset =
        this.head.segmentDataStart + point.clusterPosition + this.clusterHeaderBytes + point.relativePosition;
      const limit = MKV_PREVIEW_LIMITS.MAX_PICTURE_BYTES;
      const frame = await readKeyframeBlock(reader, offset, trackNumber, limit);
      if (!frame?.keyframe) continue;
      return {
        ...{ codecId, codecPrivate, width, height, data: frame.data },
        timestampSeconds: this.secondsOf(point),
        bytesRead: this.indexBytes + reader.bytesRead,
      };
    }
    throw new MkvPreviewError('no_keyframe', 'No independently decodable picture before this time');
  }

  /** The last point at or before the time; -1 before the first. */
  private indexAt(time: number): number {
    return lowestIndex(this.points.length, (index) => this.points[index]!.time > time) - 1;
  }

  private secondsOf({ time }: MatroskaCuePoint): number {
    return (time * this.head.timecodeScale) / 1e9;
  }
}

function throwIfAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new MkvPreviewError('aborted', 'Preview read was cancelled');
}
