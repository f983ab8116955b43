/** Indexes of films and series as they are stored: in parts, which a start reads one after another. */

import { readCatalogCache } from '../cache/category-caches';
import { isRecord } from '../json-values';
import { createLogger } from '../log/logger';
import { TaskQueue } from '../timing/task-queue';
import type { CatalogIndexEntry, CatalogIndexRecord, CatalogKind, IndexHead } from './catalog-entry';
import { isPartsHead, readParts, rewriteParts, writeParts } from './catalog-parts';
import { indexRowDecoder, packIndexEntry } from './packed-index';

/** The page takes or gives a part without a pause that a viewer would feel. */
const INDEX_PART_ROWS = 5000;
const INDEX_REWRITE_DELAY_MS = 10_000;

const log = createLogger('CatalogIndex');
/** Parts of two writes would mix. */
const writes = new TaskQueue();

export function catalogIndexKey(accountId: string, kind: CatalogKind): string {
  return `${accountId}|catalog_index|${kind}`;
}

/** The stored one, however old; null when there is none. */
export async function readCatalogIndex(
  accountId: string,
  kind: CatalogKind,
): Promise<CatalogIndexRecord | null> {
  const key = catalogIndexKey(accountId, kind);
  const stored = await readCatalogCache(key);
  if (!isRecord(stored?.data)) return null;
  if (!isPartsHead(stored.data)) return readWholeRecord(accountId, kind, stored.data, stored.timestamp);
  const decode = indexRowDecoder();
  const list = await readParts<Partial<IndexHead>, CatalogIndexEntry>(key, stored.data, (rows) =>
    rows.map(decode),
  );
  return list && { ...toHead(kind, list.head, stored.timestamp), entries: list.rows };
}

/** Without its entries, which may be many. */
export async function readIndexHead(
  accountId: string,
  kind: CatalogKind,
): Promise<{ exists: boolean; head: IndexHead | null }> {
  const stored = await readCatalogCache(catalogIndexKey(accountId, kind));
  const head = stored && isPartsHead(stored.data) ? toHead(kind, stored.data.head, stored.timestamp) : null;
  return { exists: stored !== null, head };
}

export async function storeCatalogIndex(accountId: string, record: CatalogIndexRecord): Promise<void> {
  const key = catalogIndexKey(accountId, record.kind);
  await writes.run(() => writeParts(key, headOf(record), record.entries, INDEX_PART_ROWS, packIndexEntry));
}

/** Earlier versions stored an index in one piece. It is cut into parts once the screen is there. */
function readWholeRecord(
  accountId: string,
  kind: CatalogKind,
  stored: Record<string, unknown>,
  timestamp: number,
): CatalogIndexRecord | null {
  if (!Array.isArray(stored.entries)) return null;
  const entries: CatalogIndexEntry[] = stored.packed ? stored.entries.map(indexRowDecoder()) : stored.entries;
  const record = { ...toHead(kind, stored, timestamp), entries };
  setTimeout(() => {
    writes
      .run(() => cutIntoParts(accountId, record))
      .catch((error) => log.warn('Index rewrite in parts failed', error));
  }, INDEX_REWRITE_DELAY_MS);
  return record;
}

async function cutIntoParts(accountId: string, record: CatalogIndexRecord): Promise<void> {
  const key = catalogIndexKey(accountId, record.kind);
  const current = await readCatalogCache(key);
  if (!current || isPartsHead(current.data)) return; // built anew meanwhile
  await rewriteParts(key, headOf(record), record.entries, INDEX_PART_ROWS, packIndexEntry);
}

function headOf({ entries: _entries, ...head }: CatalogIndexRecord): IndexHead & { packed: 1 } {
  return { ...head, packed: 1 };
}

function toHead(kind: CatalogKind, stored: unknown, timestamp: number): IndexHead {
  const { categories = [], syncedAt, rulesVersion = 0, hiddenIds = [] } = stored as Partial<IndexHead>;
  return { kind, categories, syncedAt: syncedAt || timestamp, rulesVersion, hiddenIds };
}
