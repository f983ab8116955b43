/** What the player shows of a film's file when neither engine nor manifest tells: codecs, picture size, frame rate. */

import { readCatalogCache, writeCatalogCache } from '../cache/category-caches';
import { createLogger } from '../log/logger';
import { closeBody, readBeginning, withinTime } from '../net/bounded-request';
import { fetchAddress } from '../net/credentials';
import { urlExtension } from '../streams/stream-type';
import { readMatroskaHead } from './matroska';
import { type Mp4Facts, readMovie, readMp4Facts } from './mp4';
import { parseContentRange, type RangeReader } from './range-reader';

export interface MediaProbeResult {
  /** As MP4 files name it ("avc1", "mp4a"), whatever the container; empty when absent. */
  videoCodec: string;
  audioCodec: string;
  width: number;
  height: number;
  fps: number;
  /** "PQ", "HLG" or empty. */
  hdr: string;
}

const MAX_BYTES = 2 * 1024 * 1024;
const TIMEOUT_MS = 15_000;

/** The first one that a codec id begins with: profiles may follow. */
const MATROSKA_CODEC_TAGS: readonly (readonly [codecId: string, tag: string])[] = [
  ['V_MPEG4/ISO/AVC', 'avc1'],
  ['V_MPEGH/ISO/HEVC', 'hvc1'],
  ['V_AV1', 'av01'],
  ['V_VP9', 'vp09'],
  ['V_VP8', 'vp08'],
  ['V_MPEG4/ISO/ASP', 'mp4v'],
  ['A_AAC', 'mp4a'],
  ['A_AC3', 'ac-3'],
  ['A_EAC3', 'ec-3'],
  ['A_DTS', 'dtsc'],
  ['A_OPUS', 'opus'],
  ['A_FLAC', 'flac'],
  ['A_TRUEHD', 'mlpa'],
  ['A_MLP', 'mlpa'],
  ['A_MPEG/L3', 'mp3'],
];

const log = createLogger('MediaProbe');

/**
 * The facts stored under the key; else, with the network allowed, those in the file's first bytes, which are then
 * stored for good. Null when there are none. Never fails.
 */
export async function probeMedia(
  url: string,
  cacheKey: string,
  { network = true }: { network?: boolean } = {},
): Promise<MediaProbeResult | null> {
  const extension = urlExtension(url);
  const parse = PARSERS[extension];
  if (!parse) {
    log.debug('unsupported container', extension || '(none)', cacheKey);
    return null;
  }
  try {
    const known = await readCatalogCache<MediaProbeResult>(cacheKey);
    if (known) {
      log.debug('cache hit', cacheKey);
      return known.data;
    }
    if (!network) {
      log.debug('cache miss; network probe skipped', cacheKey);
      return null;
    }
    const head = await fetchRange(url, 0, true);
    if (!head) {
      log.warn('no usable range response', cacheKey);
      return null;
    }
    const result = await parse(url, head);
    if (!result) {
      log.warn('unparseable header', extension, cacheKey);
      return null;
    }
    await writeCatalogCache(cacheKey, result, null);
    log.debug('probed', cacheKey, result.videoCodec || '?', `${result.width}x${result.height}`, result.hdr);
    return result;
  } catch (error) {
    log.warn('probe failed:', error);
    return null;
  }
}

interface FilePart {
  bytes: Uint8Array<ArrayBuffer>;
  /** Of the whole file; 0 when the server doesn't tell. */
  total: number;
}

type Parse = (url: string, head: FilePart) => Promise<MediaProbeResult | null>;

const PARSERS: Readonly<Record<string, Parse>> = {
  mp4: parseMp4,
  m4v: parseMp4,
  mov: parseMp4,
  mkv: parseMatroska,
  webm: parseMatroska,
};

async function parseMatroska(_url: string, { bytes }: FilePart): Promise<MediaProbeResult | null> {
  const head = await readMatroskaHead(readerOf(bytes), bytes.length);
  const video = head?.videoTracks.find(({ codecId }) => codecTag(codecId));
  if (!head || !video) return null;
  const { codecId, width, height, videoRange: hdr, frameRate } = video;
  const audioCodec = head.audioTracks.map((track) => codecTag(track.codecId)).find(Boolean) ?? '';
  return { videoCodec: codecTag(codecId), audioCodec, width, height, fps: frameRate, hdr };
}

async function parseMp4(url: string, { bytes, total }: FilePart): Promise<MediaProbeResult | null> {
  const found = fromMp4(await readMp4Facts(readerOf(bytes), bytes.length));
  if (found || total <= bytes.length) return found;
  // Its head may stand at the end. A read from anywhere doesn't begin with a box, so it is looked for by name.
  const tail = await fetchRange(url, Math.max(bytes.length, total - MAX_BYTES), false);
  const movie = tail && findMovie(tail.bytes);
  return movie ? fromMp4(await readMovie(readerOf(tail.bytes), movie.start, movie.end)) : null;
}

function fromMp4(facts: Mp4Facts | null): MediaProbeResult | null {
  const video = facts?.videoTracks[0];
  if (!video) return null;
  const { codec, width, height, videoRange: hdr, frameRate } = video;
  return {
    ...{ videoCodec: codec, audioCodec: facts.audioTracks[0]?.codec ?? '' },
    ...{ width, height, hdr, fps: frameRate },
  };
}

/** The content of the first thing that looks like a "moov" box. */
function findMovie(bytes: Uint8Array<ArrayBuffer>): { start: number; end: number } | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  for (let at = 4; at + 4 <= bytes.length; at++) {
    if (bytes[at] !== 0x6d || view.getUint32(at) !== 0x6d6f6f76) continue;
    const size = view.getUint32(at - 4);
    if (size >= 8) return { start: at + 4, end: Math.min(at - 4 + size, bytes.length) };
  }
  return null;
}

function codecTag(codecId: string): string {
  const id = codecId.trim().toUpperCase();
  return MATROSKA_CODEC_TAGS.find(([known]) => id.startsWith(known))?.[1] ?? '';
}

/** Bytes already here, read as a file of their own. */
function readerOf(bytes: Uint8Array<ArrayBuffer>): RangeReader {
  return {
    size: async () => bytes.length,
    read: async (start, length) => bytes.subarray(start, start + length),
  };
}

/** At most 2 MiB from there on. Null when the server doesn't send them. */
function fetchRange(url: string, start: number, acceptsWhole: boolean): Promise<FilePart | null> {
  return withinTime(TIMEOUT_MS, undefined, async ({ signal }) => {
    const headers = { Range: `bytes=${start}-` };
    const response = await fetchAddress(url, { headers, cache: 'no-store', signal });
    if (response.status !== 206 && !(acceptsWhole && response.status === 200)) {
      closeBody(response);
      return null;
    }
    const bytes = await readBeginning(response, MAX_BYTES, 'The file has no body');
    const total = parseContentRange(response.headers.get('Content-Range') ?? '')?.total ?? 0;
    return bytes.length > 0 ? { bytes, total } : null;
  });
}
