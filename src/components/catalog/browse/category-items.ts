/** The titles of an account's categories, each read when it is first looked at. */

import { CONFIG } from '../../../config/config';
import { translate } from '../../../i18n/translate';
import type { CatalogCategory } from '../../../services/catalog/catalog-index';
import { hiddenVersionTest } from '../../../services/catalog/visible-index';
import { createLogger } from '../../../services/log/logger';
import { Memo } from '../../../services/memo';
import type { PlaylistSource } from '../../../services/sources/playlist-source';
import { StorageService } from '../../../services/storage/storage-service';
import { RetryPause } from '../../../services/timing/retry-pause';
import { XtreamRequestError } from '../../../services/xtream/xtream-client';
import { type CatalogHost, type CatalogItem, itemId } from '../catalog-host';

/** Why something couldn't be read: by the provider's refusal, or otherwise. */
export interface LoadFailure {
  /** 0 when the refusal carried none. */
  refusedStatus?: number;
}

const log = createLogger('Catalog');

export class CategoryItems {
  private readonly lists = new Map<string, readonly CatalogItem[]>();
  private readonly visible = new Memo<readonly CatalogItem[]>();
  private readonly failures = new Map<string, LoadFailure>();
  /** With the signal of each request: one that was given up may be asked for again. */
  private readonly loading = new Map<string, { signal: AbortSignal; done: Promise<void> }>();

  constructor(
    private readonly host: CatalogHost,
    private readonly handlers: { onChange(categoryId: string): void },
  ) {}

  /** Null until they were read. Kinds of copies that the viewer hides are left out. */
  of(categoryId: string): readonly CatalogItem[] | null {
    const items = this.lists.get(categoryId);
    const accountId = this.host.account?.id ?? '';
    const hidden = StorageService.getHiddenVersionTags(accountId);
    if (!items || hidden.length === 0) return items ?? null;
    return this.visible.get([items, hidden.join()], () => {
      const isHidden = hiddenVersionTest(accountId);
      return items.filter((item) => !isHidden(item));
    });
  }

  failureOf(categoryId: string): LoadFailure | null {
    return this.failures.get(categoryId) ?? null;
  }

  /** In any category: a copy that stands in several names only one of them. */
  find(id: string): CatalogItem | null {
    for (const items of this.lists.values()) {
      const found = items.find((item) => itemId(item) === id);
      if (found) return found;
    }
    return null;
  }

  forget(categoryId: string): void {
    this.lists.delete(categoryId);
    this.failures.delete(categoryId);
  }

  clear(): void {
    this.lists.clear();
    this.failures.clear();
    this.loading.clear();
  }

  /**
   * One that is there, on its way or has failed isn't asked for again.
   * @param isAhead nobody looks at it yet: a failure doesn't count
   */
  async load({ id }: CatalogCategory, isAhead = false): Promise<void> {
    const { account, requestSignal: signal } = this.host;
    if (!account || !signal || this.lists.has(id) || this.failures.has(id)) return;
    const running = this.loading.get(id);
    if (running?.signal.aborted === false) {
      await running.done;
      return;
    }
    const done = this.loadNow(account, id, signal, isAhead);
    this.loading.set(id, { signal, done });
    await done;
  }

  private async loadNow(
    account: PlaylistSource,
    id: string,
    signal: AbortSignal,
    isAhead: boolean,
  ): Promise<void> {
    try {
      const items = await this.host.kind.loadItems(account, id, signal);
      signal.throwIfAborted();
      this.lists.set(id, items);
    } catch (error) {
      if (signal.aborted) return;
      const kind = `kind=${this.host.kind.catalogKind}`;
      const fields = ['event=xtream.view.load.failed', 'operation=category', kind];
      log.error('Catalog category load failed', ...fields, error);
      if (!isAhead) {
        this.failures.set(id, loadFailure(error));
        void this.askLater(id, signal);
      }
    } finally {
      if (!signal.aborted) this.loading.delete(id);
    }
    if (!signal.aborted) this.handlers.onChange(id);
  }

  /** The provider may be back by then, or when the viewer is; who looks at the category sees it. */
  private async askLater(id: string, signal: AbortSignal): Promise<void> {
    await new RetryPause().wait(signal);
    if (this.failures.delete(id) && !signal.aborted) this.handlers.onChange(id);
  }

  /** The first ones, so that they are there when the viewer gets to them. One that fails ends it. */
  async preload(categories: readonly CatalogCategory[]): Promise<void> {
    for (const category of categories.slice(0, CONFIG.XTREAM.RAIL_CATEGORIES)) {
      await this.load(category, true);
      if (!this.lists.has(category.id)) return;
    }
  }
}

export function loadFailure(error: unknown): LoadFailure {
  const isRefusal = error instanceof XtreamRequestError && error.code === 'refused';
  return isRefusal ? { refusedStatus: error.status ?? 0 } : {};
}

export function failureMessage(
  { refusedStatus }: LoadFailure,
  otherwise: 'catalog.categoryFailed' | 'catalog.libraryFailed',
): string {
  return refusedStatus === undefined
    ? translate(otherwise)
    : translate('catalog.categoryRefused', { code: refusedStatus });
}
