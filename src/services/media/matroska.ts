/**
 * Reads the parts of a remote Matroska film that tell what is in it and where: head, track list, and the index of one
 * track (Cues). What a file doesn't have is null or an empty list; only the reader's own failures come through.
 */

import { createLogger } from '../log/logger';
import { transferToVideoRange } from '../tracks/stream-labels';
import {
  childrenOf,
  contentOf,
  type Element,
  findElement,
  readElementHeader,
  readFloat,
  readString,
  readUint,
  walkElements,
} from './ebml';
import type { RangeReader } from './range-reader';

export interface MatroskaHead {
  /** Nanoseconds in one unit of the file's timestamps. */
  timecodeScale: number;
  /** Where the Segment's content begins; positions in the file count from here. */
  segmentDataStart: number;
  /** File offset of the index, or null. */
  cuesPosition: number | null;
  /** 0 when the file doesn't tell. */
  durationSeconds: number;
  subtitleTracks: MatroskaSubtitleTrack[];
  videoTracks: MatroskaVideoTrack[];
  audioTracks: MatroskaAudioTrack[];
}

interface MatroskaTrack {
  trackNumber: number;
  codecId: string;
}

export interface MatroskaSubtitleTrack extends MatroskaTrack {
  /** As the file writes it ("ger", "pt-BR"), or empty. */
  language: string;
  name: string;
  isDefault: boolean;
  isForced: boolean;
  /** Plain text that `extractMatroskaSubtitles` can read. */
  extractable: boolean;
  codecPrivate: Uint8Array<ArrayBuffer> | null;
  /** Nanoseconds; 0 when absent. */
  defaultDuration: number;
}

export interface MatroskaVideoTrack extends MatroskaTrack {
  codecPrivate: Uint8Array<ArrayBuffer> | null;
  /** 0 when absent, as the height. */
  width: number;
  height: number;
  hdr: boolean;
  /** "PQ", "HLG" or empty. */
  videoRange: string;
  /** Its blocks are encrypted or compressed. */
  encrypted: boolean;
  /** 0 when absent. */
  frameRate: number;
}

export interface MatroskaAudioTrack extends MatroskaTrack {
  language: string;
  name: string;
  isDefault: boolean;
}

/** One entry of the index. Times count in the file's units. */
export interface MatroskaCuePoint {
  time: number;
  /** 0 when absent. */
  duration: number;
  clusterPosition: number;
  /** From the cluster's content on; -1 when absent. */
  relativePosition: number;
}

export type SubtitleFormat = 'srt' | 'vtt' | 'ass';

export const MKV_LIMITS = {
  HEAD_BYTES: 65_536,
  MAX_TRACKS_BYTES: 8 * 1024 * 1024,
  MAX_CUES_BYTES: 8 * 1024 * 1024,
  /** Read at each subtitle line's place. */
  BLOCK_WINDOW: 2048,
  CLUSTER_HEAD_BYTES: 64,
  /** How far from its computed place a block is looked for. */
  CLUSTER_HEADER_SLACK: 16,
  /** Places that are closer together share a read, up to a size. */
  MERGE_GAP: 4096,
  MAX_MERGED: 131_072,
  CONCURRENCY: 24,
  MAX_CUE_POINTS: 8000,
  FALLBACK_CUE_SECONDS: 4,
} as const;

export const MKV_IDS = {
  EBML: 0x1a45dfa3,
  SEGMENT: 0x18538067,
  SEEK_HEAD: 0x114d9b74,
  SEEK: 0x4dbb,
  SEEK_ID: 0x53ab,
  SEEK_POSITION: 0x53ac,
  INFO: 0x1549a966,
  TIMECODE_SCALE: 0x2ad7b1,
  DURATION: 0x4489,
  TRACKS: 0x1654ae6b,
  TRACK_ENTRY: 0xae,
  TRACK_NUMBER: 0xd7,
  TRACK_TYPE: 0x83,
  FLAG_DEFAULT: 0x88,
  FLAG_FORCED: 0x55aa,
  CODEC_ID: 0x86,
  CODEC_PRIVATE: 0x63a2,
  CONTENT_ENCODINGS: 0x6d80,
  VIDEO: 0xe0,
  PIXEL_WIDTH: 0xb0,
  PIXEL_HEIGHT: 0xba,
  COLOUR: 0x55b0,
  TRANSFER_CHARACTERISTICS: 0x55ba,
  LANGUAGE: 0x22b59c,
  LANGUAGE_BCP47: 0x22b59d,
  NAME: 0x536e,
  DEFAULT_DURATION: 0x23e383,
  CUES: 0x1c53bb6b,
  CUE_POINT: 0xbb,
  CUE_TIME: 0xb3,
  CUE_TRACK_POSITIONS: 0xb7,
  CUE_TRACK: 0xf7,
  CUE_CLUSTER_POSITION: 0xf1,
  CUE_RELATIVE_POSITION: 0xf0,
  CUE_DURATION: 0xb2,
  CLUSTER: 0x1f43b675,
  SIMPLE_BLOCK: 0xa3,
  BLOCK_GROUP: 0xa0,
  BLOCK: 0xa1,
  BLOCK_DURATION: 0x9b,
  REFERENCE_BLOCK: 0xfb,
} as const;

export const MKV_SUBTITLE_CODECS: Readonly<Record<string, SubtitleFormat>> = {
  'S_TEXT/UTF8': 'srt',
  'S_TEXT/ASCII': 'srt',
  'S_TEXT/WEBVTT': 'vtt',
  'S_TEXT/ASS': 'ass',
  'S_TEXT/SSA': 'ass',
};

/** Enough for the longest element header. */
const HEADER_BYTES = 16;
const VIDEO_TRACK = 1;
const AUDIO_TRACK = 2;
const SUBTITLE_TRACK = 17;

type Tracks = Pick<MatroskaHead, 'subtitleTracks' | 'videoTracks' | 'audioTracks'>;

const log = createLogger('MkvSubs');

export function subtitleCodecFormat(codecId: string): SubtitleFormat | null {
  return MKV_SUBTITLE_CODECS[codecId.toUpperCase()] ?? null;
}

/** A film's address names its container. */
export function isMatroskaUrl(url: string): boolean {
  return /^[^?#]*\.mkv(?:[?#]|$)/i.test(url);
}

/** Null when the file isn't Matroska. */
export async function readMatroskaHead(
  reader: RangeReader,
  headBytes: number = MKV_LIMITS.HEAD_BYTES,
): Promise<MatroskaHead | null> {
  const bytes = await reader.read(0, headBytes);
  if (readElementHeader(bytes, 0)?.id !== MKV_IDS.EBML) return null;
  const segment = findElement(walkElements(bytes, 0, bytes.length), MKV_IDS.SEGMENT);
  if (!segment) return null;

  const head: MatroskaHead = {
    timecodeScale: 1_000_000,
    segmentDataStart: segment.contentOffset,
    cuesPosition: null,
    durationSeconds: 0,
    ...readMatroskaTracks(bytes, 0, 0),
  };
  let duration = 0;
  let hasTracks = false;
  let tracksPosition: number | null = null;
  for (const element of walkElements(bytes, segment.contentOffset, bytes.length)) {
    const { id, size, offset, contentOffset, contentEnd, isWhole } = element;
    if (id === MKV_IDS.CLUSTER) break;
    if (id === MKV_IDS.CUES) head.cuesPosition = offset;
    if (size < 0) continue;
    if (id === MKV_IDS.INFO) {
      for (const fact of childrenOf(bytes, element)) {
        if (fact.id === MKV_IDS.TIMECODE_SCALE) head.timecodeScale = readUint(bytes, fact) || 1_000_000;
        if (fact.id === MKV_IDS.DURATION) duration = readFloat(bytes, fact);
      }
    } else if (id === MKV_IDS.TRACKS && isWhole) {
      hasTracks = true;
      Object.assign(head, readMatroskaTracks(bytes, contentOffset, contentEnd));
    } else if (id === MKV_IDS.SEEK_HEAD) {
      const positions = readSeekHead(bytes, element);
      const cues = positions.find(([target]) => target === MKV_IDS.CUES)?.[1];
      const tracks = positions.findLast(([target]) => target === MKV_IDS.TRACKS)?.[1];
      if (cues !== undefined) head.cuesPosition ??= head.segmentDataStart + cues;
      if (tracks !== undefined) tracksPosition = head.segmentDataStart + tracks;
    }
  }
  if (duration > 0) head.durationSeconds = (duration * head.timecodeScale) / 1e9;
  if (!hasTracks && tracksPosition !== null) {
    const content = await readElementAt(reader, tracksPosition, MKV_IDS.TRACKS, MKV_LIMITS.MAX_TRACKS_BYTES);
    if (content) Object.assign(head, readMatroskaTracks(content, 0, content.length));
  }
  return head;
}

/** The tracks listed in a range that holds the content of a Tracks element. */
export function readMatroskaTracks(bytes: Uint8Array<ArrayBuffer>, start: number, end: number): Tracks {
  const tracks: Tracks = { subtitleTracks: [], videoTracks: [], audioTracks: [] };
  for (const entry of walkElements(bytes, start, end)) {
    if (entry.id !== MKV_IDS.TRACK_ENTRY || entry.size < 0) continue;
    const fields = new Map(Array.from(childrenOf(bytes, entry), (field) => [field.id, field]));
    const uint = (id: number, absent = 0) => {
      const field = fields.get(id);
      return field ? readUint(bytes, field) : absent;
    };
    const text = (id: number, absent = '') => {
      const field = fields.get(id);
      return field ? readString(bytes, field) : absent;
    };
    const trackNumber = uint(MKV_IDS.TRACK_NUMBER);
    if (trackNumber === 0) continue;

    const codecId = text(MKV_IDS.CODEC_ID);
    const languages = [text(MKV_IDS.LANGUAGE_BCP47), text(MKV_IDS.LANGUAGE, 'eng')];
    const setup = fields.get(MKV_IDS.CODEC_PRIVATE);
    const codecPrivate = setup?.isWhole ? contentOf(bytes, setup).slice() : null;
    const defaultDuration = uint(MKV_IDS.DEFAULT_DURATION);
    const isEncoded = fields.has(MKV_IDS.CONTENT_ENCODINGS);
    const named = {
      ...{ trackNumber, codecId, name: text(MKV_IDS.NAME) },
      language: languages.find((language) => language && language !== 'und') ?? '',
      isDefault: uint(MKV_IDS.FLAG_DEFAULT, 1) !== 0,
    };
    const type = uint(MKV_IDS.TRACK_TYPE);
    if (type === AUDIO_TRACK) tracks.audioTracks.push(named);
    else if (type === SUBTITLE_TRACK) {
      const isForced = uint(MKV_IDS.FLAG_FORCED) !== 0;
      const extractable = !isEncoded && subtitleCodecFormat(codecId) !== null;
      tracks.subtitleTracks.push({ ...named, isForced, extractable, codecPrivate, defaultDuration });
    } else if (type === VIDEO_TRACK) {
      tracks.videoTracks.push({
        ...{ trackNumber, codecId, codecPrivate, encrypted: isEncoded },
        ...readPicture(bytes, fields.get(MKV_IDS.VIDEO)),
        frameRate: defaultDuration > 0 ? Math.round(1e12 / defaultDuration) / 1000 : 0,
      });
    }
  }
  return tracks;
}

/** A track's entries in the index, by time. Empty when the index is missing, or larger than `cap`. */
export async function readMatroskaCues(
  reader: RangeReader,
  { cuesPosition }: MatroskaHead,
  trackNumber: number,
  cap: number = MKV_LIMITS.MAX_CUES_BYTES,
): Promise<MatroskaCuePoint[]> {
  if (cuesPosition === null) return [];
  const bytes = await readElementAt(reader, cuesPosition, MKV_IDS.CUES, cap, (size) =>
    log.warn('Cues index is', size, 'bytes — refusing to read it'),
  );
  if (!bytes) return [];
  const points: MatroskaCuePoint[] = [];
  for (const cue of walkElements(bytes, 0, bytes.length)) {
    if (cue.id !== MKV_IDS.CUE_POINT || cue.size < 0) continue;
    let time: number | null = null;
    for (const field of childrenOf(bytes, cue)) {
      if (field.id === MKV_IDS.CUE_TIME) time = readUint(bytes, field);
      else if (field.id === MKV_IDS.CUE_TRACK_POSITIONS && field.size >= 0 && time !== null) {
        const point = readCuePosition(bytes, field, trackNumber, time);
        if (point) points.push(point);
      }
    }
  }
  return points.sort((a, b) => a.time - b.time);
}

/** Length of the header of the Cluster that starts there; null when none does. */
export async function clusterHeaderLength(reader: RangeReader, offset: number): Promise<number | null> {
  const header = readElementHeader(await reader.read(offset, MKV_LIMITS.CLUSTER_HEAD_BYTES), 0);
  return header?.id === MKV_IDS.CLUSTER ? header.headerLength : null;
}

function readSeekHead(bytes: Uint8Array, seekHead: Element): [target: number, position: number][] {
  const positions: [number, number][] = [];
  for (const seek of childrenOf(bytes, seekHead)) {
    if (seek.id !== MKV_IDS.SEEK || seek.size < 0) continue;
    let target = 0;
    let position: number | null = null;
    for (const field of childrenOf(bytes, seek)) {
      if (field.id === MKV_IDS.SEEK_ID) target = readUint(bytes, field);
      else if (field.id === MKV_IDS.SEEK_POSITION && field.isWhole) position = readUint(bytes, field);
    }
    if (position !== null) positions.push([target, position]);
  }
  return positions;
}

function readPicture(bytes: Uint8Array, video: Element | undefined) {
  const picture = { width: 0, height: 0, videoRange: '' };
  for (const field of video ? childrenOf(bytes, video) : []) {
    if (field.id === MKV_IDS.PIXEL_WIDTH) picture.width = readUint(bytes, field);
    else if (field.id === MKV_IDS.PIXEL_HEIGHT) picture.height = readUint(bytes, field);
    else if (field.id === MKV_IDS.COLOUR) {
      const transfer = findElement(childrenOf(bytes, field), MKV_IDS.TRANSFER_CHARACTERISTICS);
      if (transfer) picture.videoRange = transferToVideoRange(readUint(bytes, transfer));
    }
  }
  return { ...picture, hdr: picture.videoRange !== '' };
}

function readCuePosition(
  bytes: Uint8Array,
  positions: Element,
  trackNumber: number,
  time: number,
): MatroskaCuePoint | null {
  let track = 0;
  const point: MatroskaCuePoint = { time, duration: 0, clusterPosition: -1, relativePosition: -1 };
  for (const field of childrenOf(bytes, positions)) {
    if (!field.isWhole) break;
    const value = readUint(bytes, field);
    if (field.id === MKV_IDS.CUE_TRACK) track = value;
    else if (field.id === MKV_IDS.CUE_CLUSTER_POSITION) point.clusterPosition = value;
    else if (field.id === MKV_IDS.CUE_RELATIVE_POSITION) point.relativePosition = value;
    else if (field.id === MKV_IDS.CUE_DURATION) point.duration = value;
  }
  return track === trackNumber && point.clusterPosition >= 0 ? point : null;
}

/** The whole content of the element there; null when another one starts there, it is too large, or it is cut off. */
async function readElementAt(
  reader: RangeReader,
  offset: number,
  id: number,
  cap: number,
  onTooLarge?: (size: number) => void,
): Promise<Uint8Array<ArrayBuffer> | null> {
  const header = readElementHeader(await reader.read(offset, HEADER_BYTES), 0);
  if (header?.id !== id || header.size < 0) return null;
  if (header.size > cap) {
    onTooLarge?.(header.size);
    return null;
  }
  const content = await reader.read(offset + header.headerLength, header.size);
  return content.length === header.size ? content : null;
}
