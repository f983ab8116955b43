/** Looks whether a stream can be had, by the first bytes of its media. */
import { CONFIG } from '../../config/config';
import { FetchTextError, readBeginning, requestBody, withinTime } from '../net/bounded-request';
import { isDashManifest } from '../streams/dash-manifest';

/** What a server answers to a short request. */
interface ChannelProbe {
  /** The beginning of the body. */
  bytes: Uint8Array;
  /** Lower case; empty when the server names none. */
  contentType: string;
  /** After redirects. */
  url: string;
}

type RequestHeaders = Readonly<Record<string, string>>;

const { TIMEOUT_MS, MAX_PROBE_BYTES, MAX_MANIFEST_DEPTH } = CONFIG.CHANNEL_HEALTH;

const FAILURE_CODES = new Set([
  'timeout',
  'empty_response',
  'invalid_content',
  'empty_manifest',
  'manifest_depth',
  'invalid_url',
]);
/** How pages and answers for programs begin. */
const NO_STREAM = /^(?:<!doctype html|<html|\{")/i;

/** Fails with an error whose message is a failure code. */
async function probeStream(
  url: string,
  headers: RequestHeaders = {},
  signal?: AbortSignal,
): Promise<ChannelProbe> {
  try {
    return await withinTime(TIMEOUT_MS, signal, async (limits) => {
      const response = await requestBody(url, limits, { headers: probeHeaders(headers) });
      const bytes = response.body ? await readBeginning(response, MAX_PROBE_BYTES, 'unreadable') : null;
      if (!bytes?.length) throw new Error('empty_response');
      const contentType = response.headers.get('Content-Type')?.toLowerCase() ?? '';
      return { bytes, contentType, url: response.url || url };
    });
  } catch (error) {
    if (!(error instanceof FetchTextError)) throw error;
    throw new Error(error.code === 'http' ? `http_${error.status}` : error.code);
  }
}

/**
 * Completes when the stream is healthy: media bytes, a DASH manifest, or an HLS playlist whose first entry is
 * healthy in turn. Fails with an error whose message is a failure code.
 */
export async function checkStreamHealth(
  url: string,
  headers: RequestHeaders = {},
  signal?: AbortSignal,
  depth = 0,
): Promise<void> {
  const probe = await probeStream(url, headers, signal);
  const text = new TextDecoder().decode(probe.bytes).trimStart(); // also drops a byte-order mark
  if (/text\/html|application\/json/.test(probe.contentType) || NO_STREAM.test(text)) {
    throw new Error('invalid_content');
  }
  if (text.startsWith('<') && !isDashManifest(text)) throw new Error('invalid_content');
  if (!text.startsWith('#EXTM3U')) return;
  if (depth >= MAX_MANIFEST_DEPTH) throw new Error('manifest_depth');
  const entry = firstPlaylistEntry(text);
  if (!entry) throw new Error('empty_manifest');
  if (!URL.canParse(entry, probe.url)) throw new Error('invalid_url');
  await checkStreamHealth(new URL(entry, probe.url).href, headers, signal, depth + 1);
}

/** The code under which a failed check is recorded. */
export function classifyProbeError(error: unknown): string {
  if (!(error instanceof Error)) return 'unknown';
  const code = error.message.toLowerCase();
  return code.startsWith('http_') || FAILURE_CODES.has(code) ? code : 'network';
}

function firstPlaylistEntry(playlist: string): string | undefined {
  return playlist
    .split('\n')
    .map((line) => line.trim())
    .find((line) => line !== '' && !line.startsWith('#'));
}

/** The channel's own headers, as far as they can be sent, for the beginning only. */
function probeHeaders(own: RequestHeaders): Headers {
  const headers = new Headers();
  for (const [name, value] of Object.entries(own)) {
    try {
      headers.set(name, value);
    } catch {
      // a playlist may name anything; the stream may do without
    }
  }
  headers.set('Range', `bytes=0-${MAX_PROBE_BYTES - 1}`);
  return headers;
}
