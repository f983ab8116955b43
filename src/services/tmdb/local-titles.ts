/** Titles in the viewer's language and in their own, which only the metadata server knows. */

import { CONFIG } from '../../config/config';
import { currentLocale } from '../../i18n/translate';
import { readCatalogCache, writeCatalogCache } from '../cache/category-caches';
import type { CatalogKind } from '../catalog/catalog-entry';
import { entriesOf, isString } from '../json-values';
import { createLogger } from '../log/logger';
import { askInBatches, fetchLocalTitles, statusOf } from './tmdb-requests';

/** By TMDB id. An empty text says that there is no such title, so that nobody asks again. */
type LocalTitles = Map<string, string>;

const LANGUAGE_TAGS: Readonly<Record<string, string>> = {
  ...{ de: 'de-DE', es: 'es-ES', fr: 'fr-FR', it: 'it-IT', 'pt-BR': 'pt-BR' },
  ...{ ru: 'ru-RU', uk: 'uk-UA', 'zh-CN': 'zh-CN' },
};

const log = createLogger('TMDB');

const known = new Map<string, Promise<LocalTitles>>();

/** The viewer's language as the film database writes it; empty for English, which every record has. */
export function tmdbLanguage(): string {
  return LANGUAGE_TAGS[currentLocale()] ?? '';
}

/** `language` is a tag such as "de-DE", or "original". Titles that have no such name are left out. Never fails. */
export async function resolveLocalTitles(
  kind: CatalogKind,
  language: string,
  ids: readonly string[],
  cacheOnly: boolean,
): Promise<Map<string, string>> {
  const base = CONFIG.TMDB.PROXY_URL;
  if (!language || !base) return new Map();
  const key = `tmdb_local_titles|${kind}|${language}`;
  const titles = await loadTitles(key);
  const needed = ids.filter((id) => !titles.has(id));
  if (needed.length > 0 && !cacheOnly) {
    let added = 0;
    let hasFailed = false;
    const ask = async (batch: string[]): Promise<number> => {
      try {
        const { found, pending } = await fetchLocalTitles(base, kind, language, batch);
        for (const id of batch) {
          const title = found.get(id);
          if (title === undefined) continue;
          titles.set(id, title);
          added += 1;
        }
        return pending;
      } catch (error) {
        hasFailed = true;
        const fields = [`kind=${kind}`, `status=${statusOf(error) ?? ''}`];
        log.warn('Local title batch failed', 'event=tmdb.local.batch.failed', ...fields, error);
        return 0;
      }
    };
    const pending = await askInBatches(needed, ask, () => hasFailed);
    if (added > 0) await writeCatalogCache(key, Object.fromEntries(titles)).catch(() => {});
    log.info(
      'Local titles resolved',
      'event=tmdb.local.completed',
      ...[`kind=${kind}`, `language=${language}`, `requested=${ids.length}`],
      ...[`fromCache=${ids.length - needed.length}`, `added=${added}`, `pending=${pending}`],
    );
  }
  return new Map(ids.map((id) => [id, titles.get(id) ?? ''] as const).filter(([, title]) => title !== ''));
}

/** The cache was cleared. */
export function forgetLocalTitles(): void {
  known.clear();
}

function loadTitles(key: string): Promise<LocalTitles> {
  let titles = known.get(key);
  if (!titles) {
    titles = readCatalogCache(key).then(
      (stored) => new Map(Object.entries(entriesOf(stored?.data, isString))),
      () => new Map(),
    );
    known.set(key, titles);
  }
  return titles;
}
