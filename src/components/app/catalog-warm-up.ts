/** Reads an account's films and series ahead, long after the start, so that their sections open at once. */

import { CONFIG } from '../../config/config';
import { warmCatalogIndex } from '../../services/catalog/catalog-index';
import { createLogger } from '../../services/log/logger';
import { activeXtreamAccount } from './xtream-accounts';

const logger = createLogger('App');

let catalogWarmTimer: ReturnType<typeof setTimeout> | undefined;

/** A later call replaces the one before. */
export function scheduleCatalogWarmUp(): void {
  clearTimeout(catalogWarmTimer);
  catalogWarmTimer = setTimeout(() => {
    warmUp().catch((error) => logger.warn('Catalog warm-up failed', error));
  }, CONFIG.CATALOG_WARM_DELAY_MS);
}

async function warmUp(): Promise<void> {
  const account = activeXtreamAccount();
  if (!account) return;
  await warmCatalogIndex(account, 'movies');
  await warmCatalogIndex(account, 'series');
}
