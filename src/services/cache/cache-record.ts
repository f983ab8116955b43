/** The uniform form of every cached value: the caller's fields, with times and a size. Times in ms. */

import { CONFIG } from '../../config/config';
import type { CacheStoreName } from '../storage/persistence-db';
import { estimateJsonBytes } from './json-size';

export const CACHE_CATEGORIES = ['playlist', 'epg', 'catalog', 'subtitle', 'health'] as const;
export type CacheCategory = (typeof CACHE_CATEGORIES)[number];

/** What a caller stores: its key at the store's key path, and its own fields. */
export interface CacheValue {
  key?: string;
  url?: string;
  timestamp?: number;
  /** Null means never; absent means the category's usual lifetime. */
  expiresAt?: number | null;
  data?: unknown;
  text?: string;
  filter?: unknown;
  createdAt?: number;
  updatedAt?: number;
  lastAccessedAt?: number;
}

export interface CacheRecord extends CacheValue {
  cacheCategory: CacheCategory;
  createdAt: number;
  updatedAt: number;
  /** As of the writing; the entry record knows the latest. */
  lastAccessedAt: number;
  expiresAt: number | null;
  /** Of the record's JSON text. */
  byteSize: number;
}

const DAY_MS = 86_400_000;
/** Clocks are set back by so much without having been wrong. */
const CLOCK_CORRECTION_MS = 60_000;
export const SUBTITLE_LIFETIME_MS = 30 * DAY_MS;

const LIFETIMES: Readonly<Record<CacheCategory, number>> = {
  playlist: CONFIG.PLAYLIST_REFRESH_INTERVAL,
  epg: CONFIG.EPG.RETAIN_FUTURE_DAYS * DAY_MS,
  catalog: CONFIG.XTREAM.CATALOG_TTL_MS,
  subtitle: SUBTITLE_LIFETIME_MS,
  health: 30 * DAY_MS,
};

const CATEGORIES: Readonly<Record<CacheStoreName, CacheCategory>> = {
  'playlist-cache': 'playlist',
  'epg-cache': 'epg',
  'catalog-cache': 'catalog',
  'stream-mime-cache': 'catalog',
  'subtitle-cache': 'subtitle',
  'channel-health-cache': 'health',
};

export function categoryOf(store: CacheStoreName): CacheCategory {
  return CATEGORIES[store];
}

/** A record written in the future has expired too: the clock ran ahead then, and nobody knows its age. */
export function isExpired(record: { expiresAt: number | null; updatedAt?: number }, now: number): boolean {
  if (record.expiresAt === null) return false;
  return record.expiresAt <= now || isInFuture(record.updatedAt ?? 0, now);
}

/** When the value was loaded, for callers that judge its age; long ago when the clock ran ahead then. */
export function loadedAt(record: CacheRecord, now: number): number {
  const time = record.timestamp ?? record.updatedAt;
  return isInFuture(time, now) ? 0 : time;
}

function isInFuture(time: number, now: number): boolean {
  return time > now + CLOCK_CORRECTION_MS;
}

/** Earlier versions stored values without times and size. */
export function isNormalized(store: CacheStoreName, value: CacheValue): value is CacheRecord {
  const record = value as CacheRecord;
  return (
    record.cacheCategory === categoryOf(store) &&
    [record.createdAt, record.updatedAt, record.lastAccessedAt].every(Number.isFinite) &&
    (record.expiresAt === null || Number.isFinite(record.expiresAt)) &&
    record.byteSize > 0
  );
}

export function normalizeCacheValue(store: CacheStoreName, value: CacheValue, now: number): CacheRecord {
  const updatedAt = finite(value.updatedAt) ?? finite(value.timestamp) ?? now;
  const record: CacheRecord = {
    ...value,
    cacheCategory: categoryOf(store),
    createdAt: finite(value.createdAt) ?? updatedAt,
    updatedAt,
    lastAccessedAt: finite(value.lastAccessedAt) ?? updatedAt,
    expiresAt:
      value.expiresAt === null ? null : (finite(value.expiresAt) ?? updatedAt + LIFETIMES[categoryOf(store)]),
    byteSize: 0,
  };
  record.byteSize = estimateJsonBytes(record);
  return record;
}

function finite(value: number | undefined): number | undefined {
  return Number.isFinite(value) ? value : undefined;
}
