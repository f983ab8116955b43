/** How the copies of an index are stored: short, as a provider may have hundreds of thousands. */

import { createInterner } from '../stations/station-versions';
import { type CatalogIndexEntry, leadingNumber } from './catalog-entry';
import { shortenTmdbImage } from './tmdb-images';

type PackedEntry = [
  id: string,
  name: string,
  categoryId: string,
  tmdbId: string,
  /** Empty where it follows from the number before it. */
  dedupKey: string,
  icon: string,
  ext: string,
  addedAt: number,
];

const TMDB_KEY = 'tmdb:';

export function packIndexEntry(entry: CatalogIndexEntry): PackedEntry {
  const { id, name, categoryId, tmdbId, dedupKey, icon, ext, addedAt } = entry;
  const key = tmdbId && dedupKey === TMDB_KEY + tmdbId ? '' : dedupKey;
  return [id, name, categoryId, tmdbId, key, shortenTmdbImage(icon), ext, addedAt];
}

/** For the rows of one index: texts that repeat share one instance. Icons stay short. */
export function indexRowDecoder(): (row: unknown) => CatalogIndexEntry {
  const shared = createInterner();
  return (row) => {
    const [id, name, categoryId, storedTmdbId, storedKey, icon, ext, addedAt] = row as PackedEntry;
    const tmdbId = leadingNumber(storedTmdbId);
    let key = storedKey || TMDB_KEY + tmdbId;
    if (storedKey.startsWith(TMDB_KEY)) key = TMDB_KEY + leadingNumber(storedKey.slice(TMDB_KEY.length));
    return {
      ...{ id, name, icon, addedAt },
      categoryId: shared(categoryId),
      tmdbId: shared(tmdbId),
      dedupKey: shared(key),
      ext: shared(ext),
    };
  };
}
