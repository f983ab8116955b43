/** What an index of films or series consists of, and the key under which the copies of a title come together. */

export type CatalogKind = 'movies' | 'series';

export interface CatalogCategory {
  id: string;
  name: string;
}

/** Exactly one of the last three is set right after a build. */
export interface IndexCategory extends CatalogCategory {
  /** Why it is indexed. */
  ruleId: string;
  count: number;
  fetchedAt?: number;
  failed?: true;
  carried?: true;
}

/** One copy, in one category. */
export interface CatalogIndexEntry {
  id: string;
  /** As the provider writes it, with its codes for language and quality. */
  name: string;
  categoryId: string;
  /** Digits, or empty. */
  tmdbId: string;
  /** The entry's `titleKey`. */
  dedupKey: string;
  icon: string;
  /** The file's ending; empty for series. */
  ext: string;
  /** Seconds since 1970, or 0. */
  addedAt: number;
}

/** All copies that an account has of films or of series. */
export interface CatalogIndexRecord {
  kind: CatalogKind;
  entries: readonly CatalogIndexEntry[];
  /** In the provider's order. */
  categories: readonly IndexCategory[];
  syncedAt: number;
  rulesVersion: number;
  /** What the viewer had hidden when it was built. It has nothing of these categories. */
  hiddenIds?: readonly string[];
}

export type IndexHead = Omit<CatalogIndexRecord, 'entries'>;

/** "EN - ", "4K-DE - ". In capitals and set apart, or "Spider-Man" and "Ant-Man" would both be called "man". */
const LEADING_CODE = /^[A-Z0-9/+-]{1,10} - ?/;
const YEAR = /\((?:19|20)\d\d\)/g;
const BRACKETED_CODE = /\([a-z]{2,3}\)/gi;
const SEPARATORS =
  /[\s\u0021-\u002F\u003A-\u0040\u005B-\u0060\u007B-\u007E\u00A0-\u00BF\u00D7\u00F7\u2000-\u206F\u3000-\u303F\uFF01-\uFF0F\uFF1A-\uFF20]+/g;

/** Copies of one title have the same key: its number in the film database, else its name. */
export function titleKey(tmdbId: string, name: string, entryId: string): string {
  if (tmdbId) return `tmdb:${tmdbId}`;
  const title = normalizeCatalogTitle(name);
  return title ? `title:${title}` : `id:${entryId}`;
}

/** Without codes, years and signs, in small letters; empty when nothing else is there. */
export function normalizeCatalogTitle(name: string): string {
  return name
    .replace(/\s+/g, ' ')
    .trim()
    .replace(LEADING_CODE, '')
    .replace(YEAR, '')
    .replace(BRACKETED_CODE, '')
    .replace(SEPARATORS, ' ')
    .trim()
    .toLowerCase();
}

/** The number that a text begins with, without zeros before it: "0042 " is "42". Empty when there is none. */
export function leadingNumber(text: string): string {
  return /^\s*0*(\d+)/.exec(text)?.[1]?.replace(/^0+/, '') ?? '';
}
