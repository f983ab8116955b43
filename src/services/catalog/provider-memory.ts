/**
 * How each provider took the reading of its catalogue: who refused is treated gently for a week, and a whole listing
 * that failed isn't tried for as long.
 */

import { CONFIG } from '../../config/config';
import type { CatalogIndexMetrics } from '../../worker/catalog-index';
import { entriesOf, isFiniteNumber, isRecord } from '../json-values';
import { hostOf } from '../net/host-gate';
import type { PlaylistSource } from '../sources/playlist-source';
import { StorageService } from '../storage/storage-service';
import { ageOf } from '../timing/age';
import type { CatalogKind } from './catalog-entry';

interface Refusal {
  /** When the host counts as any other again. */
  until: number;
  refusedAt: number;
}

type Source = Pick<PlaylistSource, 'url'>;

const STRICT = 'strict_providers';
const WHOLE_FAILED = 'whole_listing_failed';
const WHOLE_INTERRUPTED = 'whole_listing_interrupted';

const { XTREAM } = CONFIG;

/** What the next reading has to know of this one. */
export function rememberReading(
  source: Source,
  kind: CatalogKind,
  { refusedStatus, whole }: CatalogIndexMetrics,
): void {
  if (refusedStatus !== undefined) {
    markStrictProvider(source);
  } else if (whole === 'interrupted') {
    setWholeListingInterrupted(source, kind, wholeListingInterrupted(source, kind) + 1);
  } else if (whole !== 'skipped') {
    setWholeListingFailed(source, kind, whole === 'failed');
    setWholeListingInterrupted(source, kind, 0);
  }
}

// Refusals

export function isStrictProvider(source: Source): boolean {
  return Object.hasOwn(refusals(Date.now()), catalogHost(source));
}

/** The provider refused just now. */
function markStrictProvider(source: Source): void {
  const now = Date.now();
  const refusal: Refusal = { until: now + XTREAM.INDEX_STRICT_MS, refusedAt: now };
  StorageService.set(STRICT, { ...refusals(now), [catalogHost(source)]: refusal });
}

/** So lately that nothing is read in the background. */
export function providerRefusedRecently(source: Source): boolean {
  const refusal = refusals(Date.now())[catalogHost(source)];
  return refusal !== undefined && ageOf(refusal.refusedAt) < XTREAM.INDEX_REFUSED_BACKOFF_MS;
}

/** Those that still count, by host. */
function refusals(now: number): Record<string, Refusal> {
  return entriesOf(
    StorageService.get<unknown>(STRICT, {}),
    (entry): entry is Refusal =>
      isRecord(entry) && isFiniteNumber(entry.refusedAt) && isFiniteNumber(entry.until) && entry.until > now,
  );
}

// The whole listing

export function wholeListingFailed(source: Source, kind: CatalogKind): boolean {
  const failedAt = numbers(WHOLE_FAILED)[hostAndKind(source, kind)];
  return failedAt !== undefined && ageOf(failedAt) < XTREAM.INDEX_WHOLE_RETRY_MS;
}

function setWholeListingFailed(source: Source, kind: CatalogKind, failed: boolean): void {
  setNumber(WHOLE_FAILED, hostAndKind(source, kind), failed ? Date.now() : 0);
}

/** How many times in a row it broke off. */
export function wholeListingInterrupted(source: Source, kind: CatalogKind): number {
  return numbers(WHOLE_INTERRUPTED)[hostAndKind(source, kind)] ?? 0;
}

function setWholeListingInterrupted(source: Source, kind: CatalogKind, count: number): void {
  setNumber(WHOLE_INTERRUPTED, hostAndKind(source, kind), count);
}

function numbers(setting: string): Record<string, number> {
  return entriesOf(StorageService.get<unknown>(setting, {}), isFiniteNumber);
}

/** 0 removes it. */
function setNumber(setting: string, key: string, value: number): void {
  const { [key]: former, ...others } = numbers(setting);
  if (value) StorageService.set(setting, { ...others, [key]: value });
  else if (former !== undefined) StorageService.set(setting, others);
}

function catalogHost({ url }: Source): string {
  return hostOf(url);
}

function hostAndKind(source: Source, kind: CatalogKind): string {
  return `${catalogHost(source)}|${kind}`;
}
