/** How the copies of an index are stored: short, as a provider may have hundreds of thousands. */

import { createInterner } from '../shared-texts';
import { type CatalogIndexEntry, leadingNumber, titleKey } from './catalog-entry';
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
  /** By the number as it is stored: earlier versions kept zeros before it, and a 0 for none. */
  const titles = new Map<string, Pick<CatalogIndexEntry, 'tmdbId' | 'dedupKey'>>();
  const titleOf = (storedId: string): Pick<CatalogIndexEntry, 'tmdbId' | 'dedupKey'> => {
    let title = titles.get(storedId);
    if (!title) {
      const tmdbId = leadingNumber(storedId);
      title = { tmdbId, dedupKey: tmdbId && TMDB_KEY + tmdbId };
      titles.set(storedId, title);
    }
    return title;
  };
  return (row) => {
    const [id, name, categoryId, storedId, storedKey, icon, ext, addedAt] = row as PackedEntry;
    const { tmdbId, dedupKey } = titleOf(storedId);
    let key = dedupKey;
    if (storedKey.startsWith(TMDB_KEY)) key = titleOf(storedKey.slice(TMDB_KEY.length)).dedupKey;
    else if (storedKey) key = shared(storedKey);
    return {
      ...{ id, name, categoryId: shared(categoryId), tmdbId, dedupKey: key || titleKey('', name, id) },
      ...{ icon, ext: shared(ext), addedAt },
    };
  };
}
