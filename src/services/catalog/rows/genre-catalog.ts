/** Arranges the films or series of an account in rows: the special ones, then a row for each genre. */

import { CONFIG } from '../../../config/config';
import { currentLocale } from '../../../i18n/translate';
import { createLogger } from '../../log/logger';
import { createInputYield, runGeneratorAsync, visitAll, YIELD_BATCH } from '../../timing/input-yield';
import { sortInSteps } from '../../timing/sort-in-steps';
import type { TitleFactsProvider } from '../../tmdb/title-facts';
import type { CatalogCategory, CatalogIndexEntry, CatalogKind } from '../catalog-entry';
import { enrichTitles } from '../title-enrichment';
import { groupTitles, type TitleGroup } from '../title-group';
import type { CatalogRow, GenreCatalog } from './catalog-row';
import { collectionSteps } from './collections';
import { GENRE_ORDER, localizedGenreName } from './genre-names';
import { specialRows } from './special-rows';

const { MIN_ROW_TITLES } = CONFIG.TMDB;
/** Nearly everything is one. */
const DRAMA = 18;

const log = createLogger('GenreCatalog');

/** With the language that titles and rows are named in. */
const catalogs = new WeakMap<readonly CatalogIndexEntry[], { catalog: GenreCatalog; locale: string }>();

/** Without facts only the newest titles have rows. Fails when the provider of facts does. */
export async function buildGenreCatalog(
  entries: readonly CatalogIndexEntry[],
  kind: CatalogKind,
  facts: TitleFactsProvider | null,
  categories: readonly CatalogCategory[],
): Promise<GenreCatalog> {
  const pause = createInputYield();
  const locale = currentLocale();
  const startedAt = performance.now();
  const groups = await runGeneratorAsync(groupTitles(entries), pause);
  const groupedAt = performance.now();
  await enrichTitles(groups, facts);
  const enrichedAt = performance.now();
  const tellsAll = facts !== null && (facts.tellsAll?.() ?? true);
  const special = await runGeneratorAsync(specialRows(groups, kind, categories, new Date(), tellsAll), pause);
  const genres = await runGeneratorAsync(genreRows(groups, kind), pause);
  await runGeneratorAsync(collectionSteps(groups), pause); // the home asks for them while it draws
  let resolvedCount = 0;
  const tmdbIds = new Set<string>();
  await visitAll(groups, (title) => {
    if (title.genres.length > 0) resolvedCount += 1;
    if (title.tmdbId) tmdbIds.add(title.tmdbId);
  });
  const rows = [...special, ...genres];
  const catalog: GenreCatalog = { kind, rows, groups, resolvedCount, tmdbIds: [...tmdbIds] };
  catalogs.set(entries, { catalog, locale });
  log.info(
    'Genre catalog built',
    'event=catalog.home.build',
    ...[`kind=${kind}`, `groupMs=${Math.round(groupedAt - startedAt)}`],
    `metadataMs=${Math.round(enrichedAt - groupedAt)}`,
    `rowsMs=${Math.round(performance.now() - enrichedAt)}`,
    ...[`groups=${groups.length}`, `rows=${rows.length}`],
  );
  return catalog;
}

/** The last one built from this very list, if the viewer's language is still the same. */
export function cachedGenreCatalog(entries: readonly CatalogIndexEntry[]): GenreCatalog | null {
  const known = catalogs.get(entries);
  return known?.locale === currentLocale() ? known.catalog : null;
}

/** A title is in the row of one genre only, so that the home doesn't show the same ones again and again. */
function* genreRows(groups: readonly TitleGroup[], kind: CatalogKind): Generator<void, CatalogRow[]> {
  const released = groups.filter(({ unreleased, genres }) => !unreleased && genres.length > 0);
  const counts = new Map<number, number>();
  for (const [index, title] of released.entries()) {
    if (index % YIELD_BATCH === 0) yield;
    for (const genre of title.genres) counts.set(genre, (counts.get(genre) ?? 0) + 1);
  }
  const titles = new Map<number, TitleGroup[]>();
  for (const genre of GENRE_ORDER) {
    if (localizedGenreName(kind, genre) && (counts.get(genre) ?? 0) >= MIN_ROW_TITLES) titles.set(genre, []);
  }
  for (const [index, title] of released.entries()) {
    if (index % YIELD_BATCH === 0) yield;
    const own = title.genres.filter((genre) => titles.has(genre));
    titles.get(own.find((genre) => genre !== DRAMA) ?? own[0] ?? 0)?.push(title);
  }
  const rows: CatalogRow[] = [];
  for (const [id, ofGenre] of titles) {
    if (ofGenre.length < MIN_ROW_TITLES) continue;
    const sorted = yield* sortInSteps(
      ofGenre,
      (a, b) => b.popularity - a.popularity || (a.key < b.key ? -1 : 1),
    );
    rows.push({ id, name: localizedGenreName(kind, id), titles: sorted });
  }
  return rows;
}
