/** What the container of each copy of a title says: picture size, codec, length, languages. Read once, then stored. */

import { languageCodes, toIso6391 } from '../languages/iso-639';
import { createLogger, elapsedSince } from '../log/logger';
import { StorageService } from '../storage/storage-service';
import type { VersionFactsRecord } from '../storage/user-data-records';
import { urlExtension } from '../streams/stream-type';
import { type MatroskaHead, readMatroskaHead } from './matroska';
import { queueMediaRead } from './media-reads';
import { BlockReader, readMp4Facts } from './mp4';
import { createRangeReader, type RangeReader, RangeReaderError } from './range-reader';

export type { VersionFactsRecord };

export interface VersionProbeItem {
  accountId: string;
  kind: string;
  itemId: string;
  url: string;
  /** Names the copy for people. */
  label: string;
}

type Facts = Omit<VersionFactsRecord, 'factsVersion' | 'probedAt'>;

const FACTS_VERSION = 6;
const OLDEST_READABLE_VERSION = 2;
const MAX_PROBES = 60;
const PROBE_BUDGET_MS = 60_000;
const READ_TIMEOUT_MS = 30_000;
const MAX_HEADS = 64;
/** The provider has no such file. Any other failure may pass. */
const GONE = new Set([400, 404, 410]);

/** MP4 sample entries under the names that Matroska has for the same codecs. */
const CODEC_IDS: Readonly<Record<string, string>> = {
  avc1: 'V_MPEG4/ISO/AVC',
  avc3: 'V_MPEG4/ISO/AVC',
  hvc1: 'V_MPEGH/ISO/HEVC',
  hev1: 'V_MPEGH/ISO/HEVC',
  dvh1: 'V_MPEGH/ISO/HEVC',
  dvhe: 'V_MPEGH/ISO/HEVC',
  av01: 'V_AV1',
  vp09: 'V_VP9',
  mp4v: 'V_MPEG4/ISO/ASP',
};

const log = createLogger('VersionFacts');

/** Addresses that are gone, while the application runs. */
const unavailable = new Set<string>();
/** By address, the newest last. */
const heads = new Map<string, MatroskaHead>();

/** Also names a copy's movie hash and shared subtitle timing. Empty without an account or item. */
export function versionFactsKey(accountId: string, kind: string, itemId: string): string {
  return accountId && itemId ? `${accountId}:${kind}:${itemId}` : '';
}

/** The stored facts, those of earlier versions too; null when the copy was never read. */
export function readVersionFacts(accountId: string, kind: string, itemId: string): VersionFactsRecord | null {
  const stored = StorageService.getVersionFacts(versionFactsKey(accountId, kind, itemId));
  const version = stored?.factsVersion ?? 0;
  if (!stored || version < OLDEST_READABLE_VERSION || version > FACTS_VERSION) return null;
  // Earlier versions didn't have these two.
  const { videoCodec = '', durationSeconds = 0 }: Partial<VersionFactsRecord> = stored;
  return { ...stored, videoCodec, durationSeconds };
}

export function isCurrentVersionFacts(facts: VersionFactsRecord | null): boolean {
  return facts?.factsVersion === FACTS_VERSION;
}

/** Its provider said that there is no such file. */
export function isVersionUnavailable(url: string): boolean {
  return unavailable.has(url);
}

/** The head of a Matroska film that was read before, or null. */
export function cachedMkvHeader(url: string): MatroskaHead | null {
  return heads.get(url) ?? null;
}

/**
 * Reads the copies that have no current facts, one after another, and stores what they say. `onFacts` hears of each
 * copy read, and with null of each that is gone.
 */
export async function probeVersionFacts(
  items: readonly VersionProbeItem[],
  signal: AbortSignal,
  onFacts: (item: VersionProbeItem, facts: VersionFactsRecord | null) => void,
): Promise<void> {
  for (const item of items.slice(0, MAX_PROBES)) {
    if (signal.aborted) return;
    const { accountId, kind, itemId, url } = item;
    if (isCurrentVersionFacts(readVersionFacts(accountId, kind, itemId))) continue;
    const read = CONTAINERS[urlExtension(url)];
    const facts = read ? await queueMediaRead(() => probe(url, read, signal)) : null;
    if (signal.aborted) return;
    if (facts) {
      const record = { ...facts, factsVersion: FACTS_VERSION, probedAt: Date.now() };
      StorageService.setVersionFacts(versionFactsKey(accountId, kind, itemId), record);
      onFacts(item, record);
    } else if (isVersionUnavailable(url)) onFacts(item, null);
  }
}

type ReadFacts = (url: string, reader: RangeReader) => Promise<Facts | null>;

const CONTAINERS: Readonly<Record<string, ReadFacts>> = {
  mkv: readMatroskaFacts,
  mp4: readMp4,
  m4v: readMp4,
  mov: readMp4,
};

async function probe(url: string, read: ReadFacts, caller: AbortSignal): Promise<Facts | null> {
  if (caller.aborted) return null;
  const startedAt = performance.now();
  const budget = AbortSignal.timeout(PROBE_BUDGET_MS);
  const signal = AbortSignal.any([caller, budget]);
  try {
    const facts = await read(url, createRangeReader(url, { signal, timeout: READ_TIMEOUT_MS }));
    unavailable.delete(url);
    log.info('probe read', 'event=version.facts.probe.done', url, elapsedSince(startedAt));
    return facts;
  } catch (error) {
    if (caller.aborted) return null;
    if (error instanceof RangeReaderError && GONE.has(error.status ?? 0)) unavailable.add(url);
    const time = budget.aborted ? `over budget (${PROBE_BUDGET_MS}ms)` : elapsedSince(startedAt);
    log.warn('probe failed', 'event=version.facts.probe.failed', url, time, error);
    return null;
  }
}

async function readMatroskaFacts(url: string, reader: RangeReader): Promise<Facts | null> {
  const head = await readMatroskaHead(reader);
  if (!head) return null;
  heads.delete(url);
  heads.set(url, head);
  if (heads.size > MAX_HEADS) heads.delete(heads.keys().next().value!);
  const [video] = head.videoTracks;
  if (!video && head.audioTracks.length === 0) return null;
  const subtitles = head.subtitleTracks.filter(({ extractable }) => extractable);
  return {
    width: video?.width ?? 0,
    height: video?.height ?? 0,
    audioLanguages: distinctLanguages(head.audioTracks),
    subtitleLanguages: languageCodes(subtitles.map(({ language }) => language)),
    hdr: video?.hdr ?? false,
    videoCodec: video?.codecId ?? '',
    durationSeconds: head.durationSeconds,
    frameRate: video?.frameRate ?? 0,
  };
}

async function readMp4(_url: string, reader: RangeReader): Promise<Facts | null> {
  const source = new BlockReader(reader);
  await source.read(0, 1); // its answer tells the size
  const facts = await readMp4Facts(source, await reader.size());
  if (!facts) return null;
  const [video] = facts.videoTracks;
  if (!video && facts.audioTracks.length === 0) return null;
  return {
    width: video?.width ?? 0,
    height: video?.height ?? 0,
    audioLanguages: distinctLanguages(facts.audioTracks),
    subtitleLanguages: [],
    hdr: Boolean(video?.videoRange),
    videoCodec: video ? (CODEC_IDS[video.codec] ?? `V_${video.codec}`) : '',
    durationSeconds: facts.durationSeconds,
    frameRate: video?.frameRate ?? 0,
  };
}

/** As the container writes them: "ger" and "deu" are one language. */
function distinctLanguages(tracks: readonly { language: string }[]): string[] {
  const found = new Map<string, string>();
  for (const { language } of tracks) {
    const code = toIso6391(language) || language;
    if (code && code !== 'und' && !found.has(code)) found.set(code, language);
  }
  return [...found.values()];
}
