/** How old an index may be, which of its categories are read again first, and what a partial reading leaves. */

import { CONFIG } from '../../config/config';
import { ageOf } from '../timing/age';
import type { CatalogIndexEntry, CatalogIndexRecord, IndexCategory, IndexHead } from './catalog-entry';

/** Of the rules by which categories are chosen. An index of other rules is built anew before it is used. */
export const INDEX_RULES_VERSION = 6;

const { XTREAM } = CONFIG;

export function isCurrentIndexRules({ rulesVersion }: Pick<IndexHead, 'rulesVersion'>): boolean {
  return rulesVersion === INDEX_RULES_VERSION;
}

export function isIndexFresh(head: IndexHead, now = Date.now()): boolean {
  if (ageOf(head.syncedAt, now) < XTREAM.INDEX_SLICE_INTERVAL_MS) return true;
  // Without any category: the provider has none, or has kept them back.
  if (!head.categories.length || missingCategories(head).length) return false;
  return !head.categories.some((category) => isDue(category, head, now));
}

export function missingCategories({ categories }: IndexHead): IndexCategory[] {
  return categories.filter(isCategoryMissing);
}

function isCategoryMissing({ failed, fetchedAt, count }: IndexCategory): boolean {
  return failed === true || (!fetchedAt && count === 0);
}

function isDue(category: IndexCategory, head: IndexHead, now: number): boolean {
  return ageOf(categoryFetchedAt(category, head), now) >= XTREAM.INDEX_TTL_MS;
}

function categoryFetchedAt(category: IndexCategory, { syncedAt }: IndexHead): number {
  return category.fetchedAt ?? syncedAt;
}

/**
 * Those that are not read again this time. The missing ones go first, then the oldest; categories that the index doesn't
 * know are never among them.
 */
export function categoriesToCarry(
  head: IndexHead,
  budget: number,
  forced: boolean,
  now = Date.now(),
): string[] {
  const { categories } = head;
  const due = categories
    .filter((category) => !isCategoryMissing(category) && (forced || isDue(category, head, now)))
    .sort((a, b) => categoryFetchedAt(a, head) - categoryFetchedAt(b, head));
  const wanted = [...missingCategories(head), ...due].slice(0, Math.max(0, budget));
  const refreshed = new Set(wanted.map(({ id }) => id));
  return categories.map(({ id }) => id).filter((id) => !refreshed.has(id));
}

/** What was known of the categories that were not read, or couldn't be, stays. */
export function mergeIndexCategories(
  previous: CatalogIndexRecord | null,
  built: CatalogIndexRecord,
): Pick<CatalogIndexRecord, 'entries' | 'categories'> {
  const counts = new Map(
    built.categories.filter(({ carried, failed }) => carried || failed).map(({ id }) => [id, 0]),
  );
  const kept: CatalogIndexEntry[] = [];
  for (const entry of counts.size ? (previous?.entries ?? []) : []) {
    const count = counts.get(entry.categoryId);
    if (count === undefined) continue;
    counts.set(entry.categoryId, count + 1);
    kept.push(entry);
  }
  const known = new Map(previous?.categories.map((category) => [category.id, category]));
  const categories = built.categories.map((category): IndexCategory => {
    const count = counts.get(category.id);
    if (count === undefined) return category;
    const { id, name, ruleId, carried } = category;
    const before = known.get(id);
    const readAt = before && (carried ? categoryFetchedAt(before, previous!) : before.fetchedAt);
    return {
      ...{ id, name, ruleId, count },
      ...(readAt !== undefined && { fetchedAt: readAt }),
      ...((!carried || !before || before.failed) && { failed: true as const }),
    };
  });
  return { entries: kept.length ? [...built.entries, ...kept] : built.entries, categories };
}

/** The provider answered, but with nothing in place of what it had: more likely a fault than a new catalogue. */
export function isIndexLost(previous: CatalogIndexRecord, built: CatalogIndexRecord): boolean {
  if (built.entries.length || !previous.entries.length) return false;
  const read = new Set(built.categories.filter((category) => category.fetchedAt).map(({ id }) => id));
  return (
    read.size === built.categories.length ||
    previous.categories.some(({ id, count }) => count > 0 && read.has(id))
  );
}
