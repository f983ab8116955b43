/**
 * Long lists in the catalogue cache: cut into numbered parts, with a head that says how many there are. A common stamp
 * ties them together, so that a list whose writing was cut short reads as absent, never as a shorter one.
 */

import {
  deleteCatalogCache,
  listCatalogCacheKeys,
  readCatalogCache,
  writeCatalogCache,
} from '../cache/category-caches';
import { isRecord } from '../json-values';
import { createLogger } from '../log/logger';
import { nextTurn } from '../timing/waiting';

/** What stands under the list's own key. */
export interface PartsHead<Head = unknown> {
  parts: 1;
  /** When the writing began. */
  stamp: number;
  count: number;
  head: Head;
}

interface PartRecord {
  stamp: number;
  rows: unknown[];
}

const log = createLogger('CatalogParts');

export function isPartsHead(value: unknown): value is PartsHead {
  return isRecord(value) && value.parts === 1;
}

/**
 * False when the cache refused some of it; the list is absent then. Two writes of one key must not overlap. `encode`
 * makes of each row what is stored.
 */
export async function writeParts<Row>(
  key: string,
  head: unknown,
  rows: readonly Row[],
  partSize: number,
  encode: (row: Row) => unknown = (row) => row,
): Promise<boolean> {
  const stamp = Date.now();
  const count = Math.max(1, Math.ceil(rows.length / partSize));
  for (let part = 0; part < count; part++) {
    const record: PartRecord = {
      stamp,
      rows: rows.slice(part * partSize, (part + 1) * partSize).map(encode),
    };
    if (!(await writeCatalogCache(partKey(key, part), record))) return false;
  }
  const stored: PartsHead = { parts: 1, stamp, count, head };
  if (!(await writeCatalogCache(key, stored))) return false;
  for (const partOfAny of await listCatalogCacheKeys(partKey(key, ''))) {
    const part = partOfAny.slice(key.length + 1);
    if (/^\d+$/.test(part) && Number(part) >= count) await deleteCatalogCache(partOfAny).catch(() => {});
  }
  return true;
}

/** For a list that is still stored in one piece. */
export async function rewriteParts<Row>(
  key: string,
  head: unknown,
  rows: readonly Row[],
  partSize: number,
  encode?: (row: Row) => unknown,
): Promise<boolean> {
  await deleteCatalogCache(key);
  return writeParts(key, head, rows, partSize, encode);
}

/** Null when a part is missing or belongs to another write. `decode` turns the rows of one part into the list's. */
export async function readParts<Head, Row>(
  key: string,
  { stamp, count, head }: PartsHead,
  decode: (rows: unknown[]) => Iterable<Row>,
): Promise<{ head: Head; rows: Row[] } | null> {
  const rows: Row[] = [];
  for (let part = 0; part < count; part++) {
    await nextTurn();
    const record = (await readCatalogCache<Partial<PartRecord>>(partKey(key, part)))?.data;
    if (record?.stamp !== stamp || !Array.isArray(record.rows)) {
      log.warn(
        'Stored list incomplete; treating it as absent',
        'event=catalog.parts.incomplete',
        ...[`key=${key}`, `part=${part}`, `count=${count}`],
      );
      return null;
    }
    for (const row of decode(record.rows)) rows.push(row);
  }
  return { head: head as Head, rows };
}

function partKey(key: string, part: number | ''): string {
  return `${key}#${part}`;
}
