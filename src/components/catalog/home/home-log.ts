/** What is logged while a home is made: each line names its event and the kind of titles. */

import type { CatalogKind } from '../../../services/catalog/catalog-entry';
import { createLogger } from '../../../services/log/logger';

const log = createLogger('Catalog');

export class HomeLog {
  constructor(private readonly kind: CatalogKind) {}

  info(text: string, event: string, ...fields: string[]): void {
    log.info(text, `event=catalog.${event}`, `kind=${this.kind}`, ...fields);
  }

  /** Nothing is wrong when the viewer has left meanwhile. */
  failed(text: string, event: string, error: unknown, signal: AbortSignal): void {
    if (!signal.aborted) log.warn(text, `event=catalog.${event}.failed`, `kind=${this.kind}`, error);
  }
}
