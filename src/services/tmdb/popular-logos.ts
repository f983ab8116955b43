/** The logos of popular titles, which stand in large over the home. */

import { CONFIG } from '../../config/config';
import { readCatalogCache, writeCatalogCache } from '../cache/category-caches';
import type { CatalogKind } from '../catalog/catalog-entry';
import type { TitleGroup } from '../catalog/title-group';
import { entriesOf, isString } from '../json-values';
import { runConcurrently } from '../timing/task-queue';
import { fetchTitleLogo, isTmdbId } from './title-details';

const CONCURRENCY = 3;

/** Image paths by TMDB id, empty for titles that have no logo. A kind has its map once somebody asked for it. */
const known = new Map<CatalogKind, Map<string, string>>();

/**
 * Looks the missing ones up, once for each kind unless the signal ends that early. `onUpdate` is called whenever more of
 * them are known.
 */
export async function loadPopularLogos(
  kind: CatalogKind,
  titles: readonly TitleGroup[],
  signal: AbortSignal,
  onUpdate: () => void,
): Promise<void> {
  if (known.has(kind)) return;
  const logos = new Map<string, string>();
  known.set(kind, logos);
  const key = `tmdb_popular_logos_v1|${kind}`;
  const stored = await readCatalogCache(key).catch(() => null);
  const isWanted = () => known.get(kind) === logos && !signal.aborted;
  if (stored && Date.now() - stored.timestamp < CONFIG.XTREAM.CATALOG_TTL_MS) {
    for (const [id, path] of Object.entries(entriesOf(stored.data, isString))) logos.set(id, path);
    if (isWanted()) onUpdate();
  }

  const missing = titles.map(({ tmdbId }) => tmdbId).filter((id) => isTmdbId(id) && !logos.has(id));
  const storedCount = logos.size;
  await runConcurrently(missing, CONCURRENCY, async (id) => {
    if (!isWanted()) return;
    const path = await fetchTitleLogo(kind, id, signal).catch(() => null);
    if (path !== null) logos.set(id, path);
  });
  if (signal.aborted && known.get(kind) === logos) known.delete(kind);
  if (logos.size === storedCount || !isWanted()) return;
  await writeCatalogCache(key, Object.fromEntries(logos)).catch(() => false);
  onUpdate();
}

/** For `logoImageUrl`; empty when the title has none, or none is known. */
export function popularLogoPath(kind: CatalogKind, tmdbId: string): string {
  return known.get(kind)?.get(tmdbId) ?? '';
}

/** The cache was cleared. */
export function clearPopularLogos(): void {
  known.clear();
}
