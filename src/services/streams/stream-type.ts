/** What kind of stream an address, a content type or the first bytes promise. */
import { isDashManifest } from './dash-manifest';

export const MPEG_TS = 'video/mp2t';
export const FLV = 'video/x-flv';
export const HLS = 'application/vnd.apple.mpegurl';
export const DASH = 'application/dash+xml';

const URL_TYPES: readonly (readonly [pattern: RegExp, mime: string])[] = [
  [/\.ts(?:[?#]|$)|[?&](?:extension|output|output_format)=ts(?:[&#]|$)/i, MPEG_TS],
  [/\.flv(?:[?#]|$)|[?&]extension=flv(?:[&#]|$)/i, FLV],
  [/\.m3u8?(?:[?#]|$)|[?&](?:extension|output|output_format)=m3u8?(?:[&#]|$)/i, HLS],
  [/\.mpd(?:[?#]|$)|[?&](?:extension|output|output_format)=mpd(?:[&#]|$)/i, DASH],
];

export function mimeFromUrl(url: string): string {
  return URL_TYPES.find(([pattern]) => pattern.test(url))?.[1] ?? '';
}

/** The canonical stream type of a content-type header, or empty. */
export function normalizeMimeType(contentType: string): string {
  const type = baseType(contentType);
  if (type.includes('flv')) return FLV;
  if (type.includes('mp2t')) return MPEG_TS;
  if (type.includes('mpegurl') || type.includes('m3u8')) return HLS;
  if (type.includes('dash+xml') || type.includes('dash.mpd')) return DASH;
  return /^(?:video|audio)\//.test(type) ? type : '';
}

export function urlExtension(url: string): string {
  const path = url.split('?', 1)[0]!.split('#', 1)[0]!;
  return /\.([a-z0-9]+)$/i.exec(path)?.[1]?.toLowerCase() ?? '';
}

/** Only the containers that a media element plays by their name. */
export function mimeFromExtension(url: string): string {
  const extension = urlExtension(url);
  if (extension === 'mp4' || extension === 'm4v') return 'video/mp4';
  return extension === 'ts' ? MPEG_TS : '';
}

/** Streams of one family (server, first path segment, output) share their type. */
export function streamFamilyKey(url: string): string {
  const parsed = URL.parse(url);
  if (!parsed) return '';
  const segment = parsed.pathname.split('/').find(Boolean) ?? '';
  const output = parsed.searchParams.get('output_format') || parsed.searchParams.get('output');
  return `${parsed.protocol}//${parsed.host}/${segment}${output ? `?output=${output}` : ''}`;
}

const TS_PACKET_LENGTHS = [188, 192, 204];
const TS_SYNC = 0x47;
/** This many packets in a row are no accident. */
const TS_PACKETS = 5;

/** What the first bytes say, and only where they say nothing the content type. */
export function sniffStreamMime(contentType: string, bytes: Uint8Array): string {
  if (TS_PACKET_LENGTHS.some((length) => hasPacketRhythm(bytes, length))) return MPEG_TS;
  const opening = new TextDecoder().decode(bytes.subarray(0, 512));
  if (opening.startsWith('#EXTM3U')) return HLS;
  if (opening.startsWith('FLV\x01')) return FLV;
  return isDashManifest(opening) ? DASH : baseType(contentType);
}

function hasPacketRhythm(bytes: Uint8Array, length: number): boolean {
  for (let at = 0; at + (TS_PACKETS - 1) * length < bytes.length; at++) {
    let packets = 0;
    while (packets < TS_PACKETS && bytes[at + packets * length] === TS_SYNC) packets++;
    if (packets === TS_PACKETS) return true;
  }
  return false;
}

function baseType(contentType: string): string {
  return contentType.split(';', 1)[0]!.trim().toLowerCase();
}
