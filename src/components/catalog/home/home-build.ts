/**
 * Where the home of an account's films or series comes from: the last visit, else what was stored of it, else a build
 * from the account's index. Afterwards the titles get what the film database knows, and the rows change with it.
 */

import { CONFIG } from '../../../config/config';
import { currentLocale } from '../../../i18n/translate';
import type { CatalogCategory, CatalogIndexEntry } from '../../../services/catalog/catalog-entry';
import { getCatalogIndex } from '../../../services/catalog/catalog-index';
import type { GenreCatalog } from '../../../services/catalog/rows/catalog-row';
import { buildGenreCatalog } from '../../../services/catalog/rows/genre-catalog';
import { loadHomeSnapshot, saveHomeSnapshot } from '../../../services/catalog/rows/home-snapshot';
import {
  addLocalAndOriginalTitles,
  enrichTitles,
  repairRejectedTitles,
} from '../../../services/catalog/title-enrichment';
import { type TitleGroup, titlesByVersionId } from '../../../services/catalog/title-group';
import {
  visibilityKey,
  visibleIndexCategories,
  visibleIndexEntries,
} from '../../../services/catalog/visible-index';
import { createLogger } from '../../../services/log/logger';
import type { PlaylistSource } from '../../../services/sources/playlist-source';
import { StorageService } from '../../../services/storage/storage-service';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import { type TitleFactsProvider, tmdbResolver } from '../../../services/tmdb/title-facts';
import type { TitleKind } from '../catalog-host';
import { HomeRows } from './home-rows';
import { ViewerTaste } from './viewer-taste';

const { TMDB } = CONFIG;
const log = createLogger('Catalog');
/** A burst of changes is written once. */
const SNAPSHOT_DELAY_MS = 1500;
const FOUR_K_DELAY_MS = 2 * SNAPSHOT_DELAY_MS;
/** Titles with many copies are the popular ones: they are looked up before the first rows are made. */
const LIKELY_POPULAR = 300;
const LIKELY_POPULAR_MS = 3000;
/** With fewer titles of known genre the home is still being built. */
const KNOWN_SHARE = 0.9;

/** What the viewer may see of the account's index. */
interface Library {
  entries: readonly CatalogIndexEntry[];
  categories: readonly CatalogCategory[];
  visibility: string;
}

export interface HomeBuildHandlers {
  /** There are rows that weren't there before. Quiet ones never take the screen from something else. */
  onRows(isQuiet: boolean): void;
}

/** Lives until another account's home opens. A signal that it is given ends when the viewer leaves the section. */
export class HomeBuild {
  rows: HomeRows | null = null;
  library: Library = { entries: [], categories: [], visibility: '' };
  /** What the viewer could see when the rows were made, and the language of their names. */
  private madeFor = { visibility: '', locale: '' };
  private building: Promise<boolean> | null = null;
  private refreshing: { library: Library; signal: AbortSignal; done: Promise<void> } | null = null;
  private isResolvingBegun = false;
  private isComplete = false;
  private hasNamesOf: GenreCatalog | null = null;
  private snapshotTimer = 0;
  private readonly lifetime = new AbortController();
  private readonly taste: ViewerTaste;

  constructor(
    /** Its credentials may change while it stays the same. */
    public account: PlaylistSource,
    private readonly kind: TitleKind,
    recommended: Map<string, readonly string[]>,
    private readonly handlers: HomeBuildHandlers,
  ) {
    this.taste = new ViewerTaste(account, kind.catalogKind, recommended, this.lifetime.signal, {
      onLearned: () => {
        if (this.rows && !this.rows.catalog.snapshot) this.handlers.onRows(true);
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

  close(): void {
    this.lifetime.abort();
    clearTimeout(this.snapshotTimer);
  }

  /** Shows the home as soon as there is one; false when there is nothing to show. */
  open(signal: AbortSignal): Promise<boolean> {
    return this.attempt(signal, () => this.openFirst(signal));
  }

  private async openFirst(signal: AbortSignal): Promise<boolean> {
    const startedAt = performance.now();
    const kept = this.showKept(signal);
    if (kept !== null) return kept;
    const visibility = this.visibilityNow;
    const stored = await loadHomeSnapshot(this.account.id, this.kind.catalogKind);
    if (signal.aborted) return false;
    const builtMeanwhile = this.showKept(signal);
    if (builtMeanwhile !== null) return builtMeanwhile;
    const isFitting = stored?.snapshot?.filter === StorageService.getCatalogResolutionFilter();
    if (!stored || !isFitting || visibility !== this.visibilityNow) return this.build(signal, startedAt);
    this.setCatalog(stored, visibility);
    this.handlers.onRows(false);
    this.log('Home rendered from snapshot', 'snapshot', elapsed(startedAt), `rows=${stored.rows.length}`);
    void this.build(signal, startedAt, true);
    return true;
  }

  /** Looks whether the index or what is known of its titles has changed. */
  async refresh(signal: AbortSignal): Promise<void> {
    const library = await this.readLibrary(signal).catch(() => null);
    if (signal.aborted) return;
    if (!library?.entries.length || library.entries === this.library.entries) {
      await this.refreshTitles(signal);
      return;
    }
    const change = `entries=${this.library.entries.length}->${library.entries.length}`;
    this.log('Catalog index replaced; rebuilding the home', 'index.changed', change);
    await this.build(signal, performance.now(), true);
  }

  /** One at a time: who comes while one runs gets its result, unless that was given up. */
  async build(signal: AbortSignal, startedAt = performance.now(), isQuiet = false): Promise<boolean> {
    while (this.building) {
      await this.building;
      if (signal.aborted) return false;
      const kept = this.showKept(signal, isQuiet);
      if (kept !== null) return kept;
    }
    const building = this.attempt(signal, () => this.buildNow(signal, startedAt, isQuiet));
    this.building = building;
    try {
      return await building;
    } finally {
      if (this.building === building) this.building = null;
    }
  }

  /** For the next start. */
  saveSoon(): void {
    clearTimeout(this.snapshotTimer);
    this.snapshotTimer = window.setTimeout(() => this.save(), SNAPSHOT_DELAY_MS);
  }

  private get visibilityNow(): string {
    return visibilityKey(this.account.id, this.kind.catalogKind);
  }

  /** Null when there is nothing that may be shown now. */
  private showKept(signal: AbortSignal, isQuiet = false): boolean | null {
    if (!this.rows || !this.isCurrent) return null;
    void this.refresh(signal);
    if (this.rows.catalog.rows.length === 0) return false;
    this.handlers.onRows(isQuiet);
    void this.resolveBegunTitles(signal);
    return true;
  }

  private async buildNow(signal: AbortSignal, startedAt: number, isQuiet: boolean): Promise<boolean> {
    const library = await this.readLibrary(signal);
    const { entries, categories } = library;
    const size = [`entries=${entries.length}`, `categories=${categories.length}`];
    this.log('Home index ready', 'index', elapsed(startedAt), ...size);
    if (signal.aborted) return false;
    this.library = library;
    this.taste.prepare(entries);
    await this.resolveLikelyPopular(entries);
    if (signal.aborted) return false;
    const rows = await this.arrange(library, tmdbResolver(this.kind.catalogKind, { cacheOnly: true }));
    if (!rows || signal.aborted) return false;
    const { length } = rows.catalog.rows;
    if (length > 0) {
      if (!(await this.show(rows, signal, isQuiet))) return false;
      this.log('Home rendered from cache', 'rendered', elapsed(startedAt), `rows=${length}`);
      setTimeout(() => {
        if (this.rows === rows && !this.lifetime.signal.aborted) void rows.prepareFourK();
      }, FOUR_K_DELAY_MS);
    }
    afterNextFrame(() => {
      if (signal.aborted) return;
      void this.refreshTitles(signal);
      void this.resolveBegunTitles(signal);
    });
    return length > 0;
  }

  /** A home that can't be had leaves the viewer with the categories. */
  private async attempt(signal: AbortSignal, work: () => Promise<boolean>): Promise<boolean> {
    try {
      return await work();
    } catch (error) {
      this.warn('Genre home unavailable; staying on category browsing', 'genres', error, signal);
      return false;
    }
  }

  private async readLibrary(signal: AbortSignal): Promise<Library> {
    const { account, kind } = this;
    const index = await getCatalogIndex(account, kind.catalogKind, { signal });
    // In one go: the lock can't change between the key and what it stands for.
    return {
      visibility: this.visibilityNow,
      entries: visibleIndexEntries(index, account.id),
      categories: visibleIndexCategories(index, account.id),
    };
  }

  /** Null when the viewer may see something else by now. */
  private async arrange(library: Library, facts: TitleFactsProvider | null): Promise<HomeRows | null> {
    const { entries, categories, visibility } = library;
    const catalog = await buildGenreCatalog(entries, this.kind.catalogKind, facts, categories);
    return library === this.library ? this.setCatalog(catalog, visibility) : null;
  }

  private setCatalog(catalog: GenreCatalog, visibility: string): HomeRows {
    this.rows = new HomeRows(catalog, this.account.id, this.kind, this.library.categories, this.taste);
    this.madeFor = { visibility, locale: currentLocale() };
    return this.rows;
  }

  /** False when it is too late for them. */
  private async show(rows: HomeRows, signal: AbortSignal, isQuiet = true): Promise<boolean> {
    if (StorageService.getCatalogResolutionFilter() !== 'all') await rows.prepareFourK();
    if (signal.aborted || this.rows !== rows) return false;
    this.handlers.onRows(isQuiet);
    this.saveSoon();
    return true;
  }

  private async resolveLikelyPopular(entries: readonly CatalogIndexEntry[]): Promise<void> {
    const facts = tmdbResolver(this.kind.catalogKind);
    if (!facts) return;
    const copies = new Map<string, number>();
    for (const { tmdbId } of entries) if (tmdbId) copies.set(tmdbId, (copies.get(tmdbId) ?? 0) + 1);
    const ids = [...copies]
      .sort(([, a], [, b]) => b - a)
      .slice(0, LIKELY_POPULAR)
      .map(([id]) => id);
    if (ids.length === 0 || (await facts.missing(ids)) === 0) return;
    const startedAt = performance.now();
    const patience = new Promise((resolve) => setTimeout(resolve, LIKELY_POPULAR_MS));
    await Promise.race([facts.resolve(ids).catch(() => null), patience]);
    this.log(
      'Likely popular titles resolved first',
      'popular.first',
      elapsed(startedAt),
      `ids=${ids.length}`,
    );
  }

  // What the film database knows

  /** Once for each visit and index. One that an earlier visit left behind is waited for. */
  private async refreshTitles(signal: AbortSignal): Promise<void> {
    const { library, refreshing: earlier } = this;
    const facts = tmdbResolver(this.kind.catalogKind);
    if (!facts || library.entries.length === 0) return;
    if (earlier?.signal === signal && earlier.library === library) return;
    const look = async () => {
      await earlier?.done;
      if (!signal.aborted && library === this.library) await this.lookUpTitles(facts, library, signal);
    };
    const refreshing = { library, signal, done: look() };
    this.refreshing = refreshing;
    await refreshing.done;
    if (this.refreshing === refreshing) this.refreshing = null;
  }

  private async lookUpTitles(
    facts: TitleFactsProvider,
    library: Library,
    signal: AbortSignal,
  ): Promise<void> {
    const startedAt = performance.now();
    const former = this.rows?.catalog;
    try {
      if (former && !former.snapshot && (await facts.missing(former.tmdbIds)) === 0) {
        this.log('Background metadata already complete', 'metadata.skip', elapsed(startedAt));
        if (!this.isComplete) {
          this.isComplete = true;
          this.handlers.onRows(true);
        }
        await this.addLateNames(facts, signal);
        await this.findRejectedTitles(facts, signal);
        return;
      }
      const rows = await this.arrange(library, withStoredNames(facts));
      if (!rows || signal.aborted) return;
      const { catalog } = rows;
      void this.addLateNames(facts, signal);
      const known = `resolved=${catalog.resolvedCount}`;
      this.log('Background metadata ready', 'metadata', elapsed(startedAt), known);
      if ((await facts.missing(catalog.tmdbIds)) === 0) this.isComplete = true;
      if (former && hasSameTitles(former, catalog)) return;
      const change = `resolved=${former?.resolvedCount ?? 0}->${catalog.resolvedCount}`;
      log.info(
        'Genre rows refreshed',
        'event=catalog.genres.refreshed',
        ...[`kind=${this.kind.catalogKind}`, change, `rows=${catalog.rows.length}`],
      );
      const isCorrected = catalog.groups.some(({ rejectedTmdbId, tmdbId }) => rejectedTmdbId && tmdbId);
      if (isCorrected) await this.regroup(rows, signal);
      else await this.show(rows, signal);
    } catch (error) {
      this.warn('Background genre refresh failed', 'genres.refresh', error, signal);
    }
  }

  /** Names in the viewer's language and the titles' own; once for each catalogue. */
  private async addLateNames(facts: TitleFactsProvider, signal: AbortSignal): Promise<void> {
    const { rows } = this;
    if (!rows || this.hasNamesOf === rows.catalog) return;
    this.hasNamesOf = rows.catalog;
    const found = await addLocalAndOriginalTitles(rows.catalog.groups, facts).catch(() => 0);
    if (found === 0 || signal.aborted || this.rows !== rows) return;
    this.saveSoon();
    this.handlers.onRows(true);
  }

  /** Looks by name for titles that the provider gave another title's number, first for those on the screen. */
  private async findRejectedTitles(facts: TitleFactsProvider, signal: AbortSignal): Promise<void> {
    const { rows } = this;
    if (!rows || signal.aborted) return;
    const shown = rows.catalog.rows.flatMap(({ titles, titleLimit = TMDB.ROW_TITLE_CAP }) =>
      titles.slice(0, titleLimit),
    );
    const found = await repairRejectedTitles(rows.catalog.groups, facts, new Set(shown));
    if (found === 0 || signal.aborted || this.rows !== rows) return;
    this.log('Refused titles found by name', 'refused.found');
    await this.regroup(rows, signal);
  }

  /** Copies with a corrected number belong to other titles now. */
  private async regroup(rows: HomeRows, signal: AbortSignal): Promise<void> {
    const { entries, categories } = this.library;
    const facts = tmdbResolver(this.kind.catalogKind, { cacheOnly: true });
    const catalog = await buildGenreCatalog(entries, this.kind.catalogKind, facts, categories);
    if (signal.aborted || this.rows !== rows) return;
    await this.show(this.setCatalog(catalog, this.madeFor.visibility), signal);
  }

  /** What the viewer is in the middle of comes first. */
  private async resolveBegunTitles(signal: AbortSignal): Promise<void> {
    const facts = tmdbResolver(this.kind.catalogKind);
    if (!this.rows || !facts || this.isResolvingBegun) return;
    const titles = titlesByVersionId(this.rows.catalog.groups);
    const begun = new Set(this.resumePoints.map((point) => titles.get(titleIdOf(point))));
    const unknown = [...begun].filter((title): title is TitleGroup =>
      Boolean(title?.tmdbId && !title.canonicalName),
    );
    if (unknown.length === 0) return;
    this.isResolvingBegun = true;
    try {
      await enrichTitles(unknown, facts);
      if (!signal.aborted) this.handlers.onRows(true);
    } catch (error) {
      this.warn('Eager resume-title resolve failed', 'resume.resolve', error, signal);
    } finally {
      this.isResolvingBegun = false;
    }
  }

  private get resumePoints(): ResumePoint[] {
    return StorageService.getResumeList(this.account.id).filter(({ kind }) => kind === this.kind.resumeKind);
  }

  private save(): void {
    const { rows } = this;
    if (!rows || !this.isCurrent) return;
    const { groups, resolvedCount } = rows.catalog;
    void saveHomeSnapshot(this.account.id, {
      ...rows.forSnapshot(),
      resumePoints: this.resumePoints,
      building: !this.isComplete && resolvedCount < KNOWN_SHARE * groups.length,
      filter: StorageService.getCatalogResolutionFilter(),
      visibility: this.madeFor.visibility,
    });
  }

  private log(text: string, event: string, ...fields: string[]): void {
    log.info(text, `event=catalog.home.${event}`, `kind=${this.kind.catalogKind}`, ...fields);
  }

  /** Nothing is wrong when the viewer has left meanwhile. */
  private warn(text: string, event: string, error: unknown, signal: AbortSignal): void {
    if (!signal.aborted)
      log.warn(text, `event=catalog.${event}.failed`, `kind=${this.kind.catalogKind}`, error);
  }
}

function elapsed(startedAt: number): string {
  return `elapsedMs=${Math.round(performance.now() - startedAt)}`;
}

/** Once the next frame is on the screen: what the viewer waits for comes first. */
export function afterNextFrame(work: () => void): void {
  requestAnimationFrame(() => setTimeout(work));
}

/** The id of the copy that a resume point belongs to; an episode's is its series. */
function titleIdOf({ kind, itemId, watchlistOwner }: ResumePoint): string {
  return kind === 'episode' ? (watchlistOwner?.itemId ?? '') : itemId;
}

/** Rows don't wait for names in other languages: those come late. */
function withStoredNames(facts: TitleFactsProvider): TitleFactsProvider {
  const { localTitles } = facts;
  return {
    ...facts,
    originalTitles: (ids) => facts.originalTitles(ids, true),
    ...(localTitles && { localTitles: (ids) => localTitles(ids, true) }),
  };
}

function hasSameTitles(former: GenreCatalog, catalog: GenreCatalog): boolean {
  return (
    former.resolvedCount === catalog.resolvedCount &&
    catalog.groups.every(({ year, tmdbId, displayName }, place) => {
      const before = former.groups[place];
      return before?.year === year && before.tmdbId === tmdbId && before.displayName === displayName;
    })
  );
}
