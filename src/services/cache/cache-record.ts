/** The uniform form of every cached value: the caller's fields, with times and a size. Times in ms. */

import { CONFIG } from '../../config/config';
import { DAY } from '../../config/durations';
import type { CacheStoreName } from '../storage/persistence-db';
import { isInFuture } from '../timing/age';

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
  /** Of the record as JSON text, with its binary data as it is. */
  byteSize: number;
}

export const SUBTITLE_LIFETIME_MS = 30 * DAY;

const LIFETIMES: Readonly<Record<CacheCategory, number>> = {
  playlist: CONFIG.PLAYLIST_REFRESH_INTERVAL,
  epg: CONFIG.EPG.RETAIN_FUTURE_DAYS * DAY,
  catalog: CONFIG.XTREAM.CATALOG_TTL_MS,
  subtitle: SUBTITLE_LIFETIME_MS,
  health: 30 * DAY,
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

const PLAIN_ASCII = /^[ !#-[\]-~]*$/;
const SHORT_ESCAPES = '"\\\b\t\n\f\r';
const NULL_BYTES = 4;

/**
 * How many bytes a value would take as JSON text in UTF-8, told without writing the text. Binary data counts itself, a
 * map counts as the list of its entries. Fails for a value that contains itself, and for big integers, which JSON can't
 * hold.
 */
export function estimateJsonBytes(value: unknown): number {
  return sizeOf(value, new Set()) || NULL_BYTES;
}

/** 0 for what JSON leaves out. */
function sizeOf(value: unknown, ancestors: Set<object>): number {
  switch (typeof value) {
    case 'string':
      return textSize(value);
    case 'number':
      return Number.isFinite(value) ? String(value).length : NULL_BYTES;
    case 'boolean':
      return value ? 4 : 5;
    case 'object':
      return value === null ? NULL_BYTES : objectSize(value, ancestors);
    case 'bigint':
      throw new TypeError('A cache value holds a big integer');
    default:
      return 0;
  }
}

function objectSize(value: object, ancestors: Set<object>): number {
  if (value instanceof Blob) return value.size;
  if (value instanceof Map) return listSize([...value], ancestors);
  if (value instanceof Date)
    return Number.isNaN(value.getTime()) ? NULL_BYTES : textSize(value.toISOString());
  if (ancestors.has(value)) throw new TypeError('Circular cache value');
  ancestors.add(value);
  const size = Array.isArray(value) ? listSize(value, ancestors) : recordSize(value, ancestors);
  ancestors.delete(value);
  return size;
}

function listSize(list: readonly unknown[], ancestors: Set<object>): number {
  let size = 2 + Math.max(0, list.length - 1);
  for (const element of list) size += sizeOf(element, ancestors) || NULL_BYTES;
  return size;
}

function recordSize(record: object, ancestors: Set<object>): number {
  let size = 2;
  let fields = 0;
  for (const [name, field] of Object.entries(record)) {
    const fieldSize = sizeOf(field, ancestors);
    if (!fieldSize) continue;
    size += textSize(name) + 1 + fieldSize;
    fields++;
  }
  return size + Math.max(0, fields - 1);
}

function textSize(text: string): number {
  if (PLAIN_ASCII.test(text)) return text.length + 2;
  let size = 2;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    if (unit < 0x80) {
      size += SHORT_ESCAPES.includes(text[i]!) ? 2 : unit < 0x20 ? 6 : 1;
    } else if (unit < 0x800) {
      size += 2;
    } else if (isHighSurrogate(unit) && isLowSurrogate(text.charCodeAt(i + 1))) {
      size += 4;
      i++;
    } else {
      size += 3;
    }
  }
  return size;
}

function isHighSurrogate(unit: number): boolean {
  return unit >= 0xd800 && unit <= 0xdbff;
}

function isLowSurrogate(unit: number): boolean {
  return unit >= 0xdc00 && unit <= 0xdfff;
}
