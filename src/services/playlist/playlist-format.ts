/** Tells what a playlist address really returned, from the opening of the text. */
import { isDashManifest } from '../streams/dash-manifest';
import type { PlaylistFormat } from './channel';

/** Length of the opening on which the format is decided, in UTF-16 units. */
export const FORMAT_SAMPLE_UNITS = 64 * 1024;

export interface PlaylistFormatGuess {
  format: PlaylistFormat;
  /** 0 to 1. */
  confidence: number;
  reason: string;
  hadBom: boolean;
}

/**
 * The lookahead demands that the name ends after `tv`, so `<tvshow>` or `<tv-guide>` doesn't pass.
 */
const XMLTV = /^(?:<\?xml[^>]*>\s*)?(?:<!DOCTYPE\s+tv[^>]*>\s*)?<tv(?![\w:.-])/i;
const HTML = /^(?:<!DOCTYPE\s+html|<(?:html|head|body))\b/i;
/**
 * Tags count only at the start of a line, here and in the patterns below, so an address or title
 * that contains one decides nothing.
 */
const HLS_MASTER = /(?:^|[\r\n])#EXT-X-(?:I-FRAME-)?STREAM-INF:/i;
const HLS_MEDIA = /(?:^|[\r\n])#EXT-X-(?:TARGETDURATION:|MEDIA-SEQUENCE:|PLAYLIST-TYPE:|ENDLIST(?=\s|$))/i;
const EXTINF = /(?:^|[\r\n])#EXTINF:/i;
const RICH_ATTRIBUTE = /\b(?:tvg-id|group-title|catchup)\s*=/i;
const HEADER = /(?:^|[\r\n])#EXTM3U\b/i;
const LOCATION = /^[a-z][a-z0-9+.-]*:\/\//i;
/**
 * Four addresses in five lines are enough (4 >= 4), three in four are not (3 < 3.2).
 */
const MIN_LOCATION_SHARE = 0.8;

/** The first test that holds decides. */
const TESTS: readonly {
  format: PlaylistFormat;
  confidence: number;
  reason: string;
  /** Gets the text from its first visible character on, and the whole sample. */
  holds(opening: string, sample: string): boolean;
}[] = [
  { format: 'unknown', confidence: 1, reason: 'empty document', holds: (opening) => opening === '' },
  { format: 'xmltv', confidence: 0.95, reason: 'XMLTV markup', holds: (opening) => XMLTV.test(opening) },
  { format: 'dash', confidence: 0.98, reason: 'DASH MPD markup', holds: isDashManifest },
  { format: 'html', confidence: 0.95, reason: 'HTML document', holds: (opening) => HTML.test(opening) },
  { format: 'json', confidence: 0.8, reason: 'JSON document', holds: (opening) => /^[{[]/.test(opening) },
  {
    format: 'hls-master',
    confidence: 0.98,
    reason: 'HLS variant tags',
    holds: (_, text) => HLS_MASTER.test(text),
  },
  {
    format: 'hls-media',
    confidence: 0.98,
    reason: 'HLS media tags',
    // Has to stand before the EXTINF tests: HLS media playlists contain #EXTINF lines too and
    // would otherwise be read as channel lists.
    holds: (_, text) => HLS_MEDIA.test(text),
  },
  {
    format: 'extended-m3u',
    confidence: 0.97,
    reason: 'EXTINF entries',
    // Gives the same format as the next test; the attribute only raises the confidence from 0.6 to
    // 0.97.
    holds: (_, text) => EXTINF.test(text) && RICH_ATTRIBUTE.test(text),
  },
  {
    format: 'extended-m3u',
    confidence: 0.6,
    reason: 'EXTINF entries',
    holds: (_, text) => EXTINF.test(text),
  },
  { format: 'simple-m3u', confidence: 0.7, reason: 'M3U header', holds: (_, text) => HEADER.test(text) },
  { format: 'simple-m3u', confidence: 0.75, reason: 'URL list', holds: (_, text) => isLocationList(text) },
];

export function detectPlaylistFormat(sample: string): PlaylistFormatGuess {
  const hadBom = sample.startsWith('\uFEFF');
  // The mark would keep a tag on the first line from matching `^` in the tests that search the
  // whole sample.
  const text = hadBom ? sample.slice(1) : sample;
  const opening = text.trimStart();
  const test = TESTS.find(({ holds }) => holds(opening, text));
  // Same format as for an empty document, but with a confidence of 0.2 instead of 1, which tells
  // the two apart.
  if (!test) return { format: 'unknown', confidence: 0.2, reason: 'no recognized markers', hadBom };
  return { format: test.format, confidence: test.confidence, reason: test.reason, hadBom };
}

function isLocationList(text: string): boolean {
  // An empty line becomes an empty array, which `flatMap` drops, so blank lines don't lower the
  // share. Comment lines stay and do.
  const lines = text.split(/[\r\n]+/).flatMap((line) => line.trim() || []);
  return lines.filter((line) => LOCATION.test(line)).length >= lines.length * MIN_LOCATION_SHARE;
}
