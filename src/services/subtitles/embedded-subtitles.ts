/**
 * Subtitles inside a title's Matroska copies: the one in the viewer's language is read out once and stored for the
 * title, so that every copy of it can show them.
 */

import { readSubtitleCache, writeSubtitleCache } from '../cache/category-caches';
import { languageCodes, toIso6391 } from '../languages/iso-639';
import { createLogger } from '../log/logger';
import {
  isMatroskaUrl,
  type MatroskaHead,
  type MatroskaSubtitleTrack,
  readMatroskaHead,
  type SubtitleFormat,
} from '../media/matroska';
import { extractMatroskaSubtitles } from '../media/matroska-subtitles';
import { queuedRangeReader } from '../media/media-reads';
import { createRangeReader } from '../media/range-reader';
import { cachedMkvHeader } from '../media/version-facts';

export interface EmbeddedSubtitle {
  /** The whole document. */
  text: string;
  format: SubtitleFormat;
  lang: string;
  name: string;
  /** The copy it came from. */
  source: string;
}

/** A copy of the title, in the caller's order of preference. */
export interface EmbeddedSubtitleCandidate {
  url: string;
  label: string;
}

export interface EmbeddedSubtitleProgress {
  stage: 'probing' | 'reading';
  /** Counted from 1, among the Matroska copies. */
  candidate: number;
  candidateCount: number;
  /** Places in the film read so far, and all that there are. */
  done: number;
  total: number;
  /** Known while reading. */
  lang?: string;
}

export interface EmbeddedExtractionOptions {
  signal?: AbortSignal;
  onProgress?: (progress: EmbeddedSubtitleProgress) => void;
  /** A copy couldn't be read. Others are still tried. */
  onCopyFailed?: (error: unknown) => void;
  /** The best place in the list of languages that any copy can have; a copy that has it ends the search. */
  bestPossibleRank?: number;
}

interface PickedTrack {
  track: MatroskaSubtitleTrack;
  lang: string;
  /** Its place in the list of languages. */
  rank: number;
}

interface Probe extends PickedTrack {
  candidate: EmbeddedSubtitleCandidate;
  head: MatroskaHead;
}

const log = createLogger('EmbeddedSubs');

/** Names the title, not the copy, wherever the film database knows it. */
export function embeddedSubtitleKey(
  tmdbId: number | undefined,
  accountId: string,
  itemId: string,
  episode?: { season?: number; episode?: number },
): string {
  if (!tmdbId) return `mkv:item:${accountId}:${itemId}`;
  if (!episode) return `mkv:tmdb:${tmdbId}`;
  const { season, episode: number } = episode;
  const isKnown = season !== undefined && number !== undefined;
  return isKnown ? `mkv:tmdb:${tmdbId}:s${season}e${number}` : `mkv:item:${accountId}:${itemId}`;
}

/** The stored subtitle in the first language that has one. Never fails. */
export async function readCachedEmbeddedSubtitle(
  titleKey: string,
  languages: readonly string[],
): Promise<EmbeddedSubtitle | null> {
  for (const language of languageCodes(languages)) {
    const stored = await readSubtitleCache(`${titleKey}:${language}`).catch(() => null);
    const subtitle = stored ? parseStored(stored) : null;
    if (subtitle) return subtitle;
  }
  return null;
}

/** The best language; in it a full track before a forced one, and the first of equals. */
export function pickEmbeddedTrack(
  tracks: readonly MatroskaSubtitleTrack[],
  languages: readonly string[],
): PickedTrack | null {
  const codes = languageCodes(languages);
  const wanted = tracks
    .filter(({ extractable }) => extractable)
    .map((track) => ({ track, lang: toIso6391(track.language) }))
    .map((picked) => ({ ...picked, rank: codes.indexOf(picked.lang) }))
    .filter(({ rank }) => rank >= 0);
  return wanted.sort(byPreference)[0] ?? null;
}

/** Null when no copy gave one, or the signal ended it. Never fails. */
export async function extractEmbeddedSubtitle(
  titleKey: string,
  candidates: readonly EmbeddedSubtitleCandidate[],
  languages: readonly string[],
  options: EmbeddedExtractionOptions = {},
): Promise<EmbeddedSubtitle | null> {
  const { signal, onProgress, bestPossibleRank = 0 } = options;
  const codes = languageCodes(languages);
  const copies = codes.length > 0 ? candidates.filter(({ url }) => isMatroskaUrl(url)) : [];
  const isOver = () => signal?.aborted === true;
  const extract = (probe: Probe) => extractFrom(probe, titleKey, options);

  const later: Probe[] = [];
  for (const [index, candidate] of copies.entries()) {
    if (isOver()) return null;
    const place = { candidate: index + 1, candidateCount: copies.length };
    onProgress?.({ stage: 'probing', ...place, done: 0, total: 0 });
    const probe = await probeCopy(candidate, codes, options);
    if (isOver()) return null;
    if (!probe) continue;
    if (probe.rank > bestPossibleRank || probe.track.isForced) {
      later.push(probe);
      continue;
    }
    const counts = [`probed=${index + 1}`, `of=${copies.length}`];
    log.info('mkv: best possible found; probing no further', 'event=subtitle.mkv.probe.early', ...counts);
    const subtitle = await extract(probe);
    if (subtitle || isOver()) return subtitle;
  }
  for (const probe of later.sort(byPreference)) {
    if (isOver()) return null;
    const subtitle = await extract(probe);
    if (subtitle) return subtitle;
  }
  return null;
}

async function probeCopy(
  candidate: EmbeddedSubtitleCandidate,
  languages: readonly string[],
  { signal, onCopyFailed }: EmbeddedExtractionOptions,
): Promise<Probe | null> {
  const { url, label } = candidate;
  try {
    const head = cachedMkvHeader(url) ?? (await readMatroskaHead(openCopy(url, signal)));
    if (!head) return null;
    const picked = pickEmbeddedTrack(head.subtitleTracks, languages);
    if (picked) return { ...picked, candidate, head };
    const there = head.subtitleTracks.map(({ language }) => language || '?').join(',');
    log.info('mkv:', label, `has no preferred language (${there})`);
  } catch (error) {
    if (!signal?.aborted) log.warn('mkv: probe failed for', label, error);
    onCopyFailed?.(error);
  }
  return null;
}

async function extractFrom(
  { candidate, head, track, lang }: Probe,
  titleKey: string,
  { signal, onProgress, onCopyFailed }: EmbeddedExtractionOptions,
): Promise<EmbeddedSubtitle | null> {
  const { url, label } = candidate;
  try {
    const { text, format, cueCount, bytesRead } = await extractMatroskaSubtitles(
      openCopy(url, signal),
      head,
      track,
      {
        signal,
        onProgress: (done, total) =>
          onProgress?.({ stage: 'reading', candidate: 1, candidateCount: 1, done, total, lang }),
      },
    );
    const subtitle = { text, format, lang, name: track.name || lang, source: label };
    await writeSubtitleCache(`${titleKey}:${lang}`, JSON.stringify(subtitle));
    const facts = [`lang=${lang}`, `from=${label}`, `bytes=${bytesRead}`];
    log.info('mkv: stored', cueCount, 'cues', ...facts, 'event=subtitle.mkv.extracted');
    return subtitle;
  } catch (error) {
    if (!signal?.aborted) log.warn('mkv: extraction failed for', label, error);
    onCopyFailed?.(error);
    return null;
  }
}

/** Every read waits for its turn among the provider's other reads. */
function openCopy(url: string, signal?: AbortSignal) {
  return queuedRangeReader(createRangeReader(url, { signal }));
}

function byPreference(a: PickedTrack, b: PickedTrack): number {
  return a.rank - b.rank || Number(a.track.isForced) - Number(b.track.isForced);
}

function parseStored(stored: string): EmbeddedSubtitle | null {
  try {
    const subtitle = JSON.parse(stored) as EmbeddedSubtitle | null;
    return subtitle?.text ? subtitle : null;
  } catch {
    return null;
  }
}
