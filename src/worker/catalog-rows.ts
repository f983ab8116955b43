/** A provider's rows of films and series as entries of an index. They mix numbers and texts, and leave fields out. */

import {
  type CatalogIndexEntry,
  type CatalogKind,
  leadingNumber,
  titleKey,
} from '../services/catalog/catalog-entry';
import { plainText } from '../services/json-values';

type ProviderRow = Readonly<Record<string, unknown>>;

/** Null for a row that names no film or series. */
export function toCatalogIndexEntry(
  row: ProviderRow,
  kind: CatalogKind,
  categoryId: string,
): CatalogIndexEntry | null {
  const isFilm = kind === 'movies';
  const id = plainText(isFilm ? row.stream_id : row.series_id);
  if (!id) return null;
  const name = plainText(row.name);
  const tmdbId = leadingNumber(plainText(row.tmdb ?? row.tmdb_id));
  return {
    id,
    name,
    categoryId,
    tmdbId,
    dedupKey: titleKey(tmdbId, name, id),
    icon: plainText(isFilm ? row.stream_icon : row.cover),
    ext: isFilm ? plainText(row.container_extension) : '',
    addedAt: parseAddedTime(isFilm ? row.added : row.last_modified),
  };
}

/** A row may stand in several categories. */
export function rowCategoryIds({ category_id, category_ids }: ProviderRow): Set<string> {
  const ids = new Set(Array.isArray(category_ids) ? category_ids.map(plainText) : []);
  const id = plainText(category_id);
  return id ? ids.add(id) : ids;
}

/** Seconds since 1970, or 0. */
function parseAddedTime(value: unknown): number {
  const digits = plainText(value).trim();
  const seconds = /^\d+$/.test(digits) ? Number(digits) : 0;
  return Number.isSafeInteger(seconds) ? seconds : 0;
}
