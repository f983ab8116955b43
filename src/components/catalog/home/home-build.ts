/**
 * Where the home of an account's films or series comes from: the last visit, else what was stored of it, else a build
 * from the account's index.
 */

import { currentLocale } from '../../../i18n/translate';
import { getCatalogIndex } from '../../../services/catalog/catalog-index';
import type { GenreCatalog } from '../../../services/catalog/rows/catalog-row';
import { buildGenreCatalog } from '../../../services/catalog/rows/genre-catalog';
import { loadHomeSnapshot, saveHomeSnapshot } from '../../../services/catalog/rows/home-snapshot';
import {
  visibilityKey,
  visibleIndexCategories,
  visibleIndexEntries,
} from '../../../services/catalog/visible-index';
import { elapsedSince } from '../../../services/log/logger';
import type { PlaylistSource } from '../../../services/sources/playlist-source';
import { StorageService } from '../../../services/storage/storage-service';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import { type TitleFactsProvider, tmdbResolver } from '../../../services/tmdb/title-facts';
import { afterNextFrame } from '../../toolkit/frame-drawing';
import type { TitleKind } from '../catalog-host';
import { HomeLog } from './home-log';
import { HomeRows, type Library } from './home-rows';
import { type LookedUpHome, TitleLookup } from './title-lookup';
import { ViewerTaste } from './viewer-taste';

/** A burst of changes is written once. */
const SNAPSHOT_DELAY_MS = 1500;
const FOUR_K_DELAY_MS = 2 * SNAPSHOT_DELAY_MS;

export interface HomeBuildHandlers {
  /** There are other rows, or more is known of their titles. Quiet ones never take the screen from something else. */
  onRows(isQuiet: boolean): void;
}

/** Lives until another account's home opens. A signal that it is given ends when the viewer leaves the section. */
export class HomeBuild implements LookedUpHome {
  rows: HomeRows | null = null;
  library: Library = { index: null, entries: [], categories: [], visibility: '' };
  /** What the viewer could see when the rows were made, and the language of their names. */
  private madeFor = { visibility: '', locale: '' };
  private building: Promise<boolean> | null = null;
  private snapshotTimer = 0;
  private readonly lifetime = new AbortController();
  private readonly log: HomeLog;
  private readonly lookup: TitleLookup;
  readonly taste: ViewerTaste;

  constructor(
    /** Its credentials may change while it stays the same. */
    public account: PlaylistSource,
    private readonly kind: TitleKind,
    recommended: Map<string, readonly string[]>,
    private readonly handlers: HomeBuildHandlers,
  ) {
    const { catalogKind } = kind;
    this.log = new HomeLog(catalogKind);
    this.lookup = new TitleLookup(this, catalogKind, this.log);
    this.taste = new ViewerTaste(account, catalogKind, recommended, this.lifetime.signal, {
      onLearned: () => {
        if (this.rows && !this.rows.catalog.snapshot) this.redraw();
      },
    });
  }

  /** There is nothing in it that the viewer may no longer see. */
  get isAllowed(): boolean {
    const { visibility, locale } = this.madeFor;
    return !this.rows || (visibility === this.visibilityNow && locale === currentLocale());
  }

  /** The rows are all that the viewer may see now, and not only those of the last start. */
  get isCurrent(): boolean {
    return this.rows !== null && !this.rows.catalog.snapshot && this.isAllowed;
  }

  get resumePoints(): ResumePoint[] {
    return StorageService.getResumeList(this.account.id).filter(({ kind }) => kind === this.kind.resumeKind);
  }

  close(): void {
    this.lifetime.abort();
    clearTimeout(this.snapshotTimer);
  }

  /** Shows the home as soon as there is one; false when there is nothing to show. */
  open(signal: AbortSignal): Promise<boolean> {
    return this.attempt(signal, () => this.showFirst(signal));
  }

  /** Looks whether the index, or what is known of its titles, has changed. */
  async refresh(signal: AbortSignal): Promise<void> {
    const library = await this.readLibrary(signal).catch(() => null);
    if (signal.aborted) return;
    if (!library?.entries.length || library.entries === this.library.entries) {
      await this.lookup.refresh(signal);
      return;
    }
    const change = `entries=${this.library.entries.length}->${library.entries.length}`;
    this.log.info('Catalog index replaced; rebuilding the home', 'home.index.changed', change);
    await this.build(signal, true);
  }

  /** One at a time: who comes while one runs gets its result, unless that was given up. */
  async build(signal: AbortSignal, isQuiet: boolean, startedAt = performance.now()): Promise<boolean> {
    while (this.building) {
      await this.building;
      if (signal.aborted) return false;
      const kept = this.showKept(signal, isQuiet);
      if (kept !== null) return kept;
    }
    const building = this.attempt(signal, () => this.buildNow(signal, isQuiet, startedAt));
    this.building = building;
    const hasRows = await building;
    if (this.building === building) this.building = null;
    return hasRows;
  }

  async arrange(library: Library, facts: TitleFactsProvider | null): Promise<HomeRows | null> {
    const { entries, categories, visibility } = library;
    const catalog = await buildGenreCatalog(entries, this.kind.catalogKind, facts, categories);
    if (library !== this.library) return null;
    // Without facts there may be no rows yet: the stored ones stay until there are.
    const isEarly = catalog.rows.length === 0 && entries.length > 0 && this.rows?.catalog.snapshot;
    return isEarly && this.isAllowed ? this.rows : this.setCatalog(catalog, visibility);
  }

  /** False when it is too late for them. */
  async show(rows: HomeRows, signal: AbortSignal, isQuiet = true): Promise<boolean> {
    await rows.prepare();
    if (signal.aborted || this.rows !== rows) return false;
    this.handlers.onRows(isQuiet);
    this.saveSoon();
    setTimeout(() => {
      if (this.rows === rows && !this.lifetime.signal.aborted) void rows.prepareFourK();
    }, FOUR_K_DELAY_MS);
    return true;
  }

  redraw(): void {
    this.handlers.onRows(true);
  }

  /** For the next start. */
  saveSoon(): void {
    clearTimeout(this.snapshotTimer);
    this.snapshotTimer = window.setTimeout(() => this.save(), SNAPSHOT_DELAY_MS);
  }

  private get visibilityNow(): string {
    return visibilityKey(this.account.id, this.kind.catalogKind);
  }

  private async showFirst(signal: AbortSignal): Promise<boolean> {
    const startedAt = performance.now();
    if (this.rows) this.rows.shownCollections = []; // the viewer comes anew: others have their turn
    const kept = this.showKept(signal, false);
    if (kept !== null) return kept;
    const visibility = this.visibilityNow;
    const stored = await loadHomeSnapshot(this.account.id, this.kind.catalogKind);
    if (signal.aborted) return false;
    const builtMeanwhile = this.showKept(signal, false);
    if (builtMeanwhile !== null) return builtMeanwhile;
    const isFitting = stored?.snapshot?.filter === StorageService.getCatalogResolutionFilter();
    if (!stored || !isFitting || visibility !== this.visibilityNow) {
      return this.build(signal, false, startedAt);
    }
    this.setCatalog(stored, visibility);
    this.handlers.onRows(false);
    const fields = [elapsedSince(startedAt), `rows=${stored.rows.length}`];
    this.log.info('Home rendered from snapshot', 'home.snapshot', ...fields);
    void this.build(signal, true, startedAt);
    return true;
  }

  /** Null when there is nothing that may be shown now. */
  private showKept(signal: AbortSignal, isQuiet: boolean): boolean | null {
    if (!this.rows || !this.isCurrent || !this.library.categories.length) return null;
    void this.refresh(signal);
    if (this.rows.catalog.rows.length === 0) return false;
    this.handlers.onRows(isQuiet);
    void this.lookup.resolveBegun(signal);
    return true;
  }

  private async buildNow(signal: AbortSignal, isQuiet: boolean, startedAt: number): Promise<boolean> {
    const library = await this.readLibrary(signal);
    const { entries, categories } = library;
    const size = [`entries=${entries.length}`, `categories=${categories.length}`];
    this.log.info('Home index ready', 'home.index', elapsedSince(startedAt), ...size);
    if (signal.aborted) return false;
    this.library = library;
    this.taste.prepare(entries);
    await this.lookup.resolveLikelyPopular(entries);
    if (signal.aborted) return false;
    const rows = await this.arrange(library, tmdbResolver(this.kind.catalogKind, { cacheOnly: true }));
    if (!rows || signal.aborted) return false;
    const { length } = rows.catalog.rows;
    if (length > 0) {
      if (!(await this.show(rows, signal, isQuiet))) return false;
      const fields = [elapsedSince(startedAt), `rows=${length}`];
      this.log.info('Home rendered from cache', 'home.rendered', ...fields);
    }
    afterNextFrame(() => {
      if (signal.aborted) return;
      void this.lookup.refresh(signal);
      void this.lookup.resolveBegun(signal);
    });
    return length > 0;
  }

  /** A home that can't be had leaves the viewer with the categories. */
  private async attempt(signal: AbortSignal, work: () => Promise<boolean>): Promise<boolean> {
    try {
      return await work();
    } catch (error) {
      this.log.failed('Genre home unavailable; staying on category browsing', 'genres', error, signal);
      return false;
    }
  }

  private async readLibrary(signal: AbortSignal): Promise<Library> {
    const { account, kind } = this;
    const askedAt = Date.now();
    let index = await getCatalogIndex(account, kind.catalogKind, { signal });
    // The last time the provider had nothing, or kept it back.
    if (!index.categories.length && index.syncedAt < askedAt) {
      index = await getCatalogIndex(account, kind.catalogKind, { signal, force: true });
    }
    // In one go: the lock can't change between the key and what it stands for.
    return {
      index,
      visibility: this.visibilityNow,
      entries: visibleIndexEntries(index, account.id),
      categories: visibleIndexCategories(index, account.id),
    };
  }

  private setCatalog(catalog: GenreCatalog, visibility: string): HomeRows {
    const { account, kind, library, taste } = this;
    const rows = new HomeRows(catalog, account.id, kind, library, taste, {
      onOtherRows: () => {
        if (this.rows !== rows) return;
        this.redraw();
        this.saveSoon();
      },
    });
    rows.shownCollections = this.rows?.shownCollections ?? [];
    this.rows = rows;
    this.madeFor = { visibility, locale: currentLocale() };
    return rows;
  }

  private save(): void {
    const { rows } = this;
    if (!rows || !this.isCurrent) return;
    void saveHomeSnapshot(this.account.id, {
      ...rows.forSnapshot(),
      resumePoints: this.resumePoints,
      building: this.lookup.isBuilding(rows.catalog),
      filter: StorageService.getCatalogResolutionFilter(),
      visibility: this.madeFor.visibility,
    });
  }
}
