/** What the film database knows of a home's titles: it comes after the first rows, and changes them. */

import { CONFIG } from '../../../config/config';
import type { CatalogIndexEntry, CatalogKind } from '../../../services/catalog/catalog-entry';
import type { GenreCatalog } from '../../../services/catalog/rows/catalog-row';
import {
  addLocalAndOriginalTitles,
  enrichTitles,
  repairRejectedTitles,
} from '../../../services/catalog/title-enrichment';
import { type TitleGroup, titlesByVersionId } from '../../../services/catalog/title-group';
import { elapsedSince } from '../../../services/log/logger';
import { type ResumePoint, titleIdOf } from '../../../services/storage/user-data-records';
import { createInputYield, runGeneratorAsync } from '../../../services/timing/input-yield';
import { sortInSteps } from '../../../services/timing/sort-in-steps';
import { answerWithin } from '../../../services/timing/waiting';
import { type TitleFactsProvider, tmdbResolver } from '../../../services/tmdb/title-facts';
import type { HomeLog } from './home-log';
import type { HomeRows, Library } from './home-rows';

const { TMDB } = CONFIG;
/** Titles with many copies are the popular ones: they are looked up before the first rows are made. */
const LIKELY_POPULAR = 300;
const LIKELY_POPULAR_MS = 3000;
/** With fewer titles of known genre the home is still being built. */
const KNOWN_SHARE = 0.9;

/** The home whose titles are looked up. */
export interface LookedUpHome {
  readonly rows: HomeRows | null;
  readonly library: Library;
  readonly resumePoints: readonly ResumePoint[];
  /** Null when the library is another one by then. */
  arrange(library: Library, facts: TitleFactsProvider | null): Promise<HomeRows | null>;
  /** Draws and stores new rows. */
  show(rows: HomeRows, signal: AbortSignal): Promise<unknown>;
  /** Titles that show have changed. */
  redraw(): void;
}

export class TitleLookup {
  private running: { library: Library; signal: AbortSignal; done: Promise<void> } | null = null;
  private isResolvingBegun = false;
  private isComplete = false;
  private hasNamesOf: GenreCatalog | null = null;

  constructor(
    private readonly home: LookedUpHome,
    private readonly kind: CatalogKind,
    private readonly log: HomeLog,
  ) {}

  /** Whether more rows may follow soon. */
  isBuilding({ groups, resolvedCount }: GenreCatalog): boolean {
    return !this.isComplete && resolvedCount < KNOWN_SHARE * groups.length;
  }

  /** Before the first rows are made, but not for long. */
  async resolveLikelyPopular(entries: readonly CatalogIndexEntry[]): Promise<void> {
    const facts = tmdbResolver(this.kind);
    if (!facts) return;
    const copies = new Map<string, number>();
    for (const { tmdbId } of entries) if (tmdbId) copies.set(tmdbId, (copies.get(tmdbId) ?? 0) + 1);
    const byCopies = sortInSteps([...copies], ([, a], [, b]) => b - a);
    const popular = await runGeneratorAsync(byCopies, createInputYield());
    const ids = popular.slice(0, LIKELY_POPULAR).map(([id]) => id);
    if (ids.length === 0 || (await facts.missing(ids)) === 0) return;
    const startedAt = performance.now();
    await answerWithin(
      LIKELY_POPULAR_MS,
      facts.resolve(ids).catch(() => null),
      null,
    );
    const fields = [`ids=${ids.length}`, elapsedSince(startedAt)];
    this.log.info('Likely popular titles resolved first', 'home.popular.first', ...fields);
  }

  /** Once for each visit and library. One that an earlier visit left behind is waited for. */
  async refresh(signal: AbortSignal): Promise<void> {
    const { running: earlier } = this;
    const { library } = this.home;
    const facts = tmdbResolver(this.kind);
    if (!facts || library.entries.length === 0) return;
    if (earlier?.signal === signal && earlier.library === library) return;
    const look = async () => {
      await earlier?.done;
      if (signal.aborted || library !== this.home.library) return;
      try {
        await this.lookUp(facts, library, signal);
      } catch (error) {
        this.log.failed('Background genre refresh failed', 'genres.refresh', error, signal);
      }
    };
    const running = { library, signal, done: look() };
    this.running = running;
    await running.done;
    if (this.running === running) this.running = null;
  }

  /** What the viewer is in the middle of comes before everything else. */
  async resolveBegun(signal: AbortSignal): Promise<void> {
    const facts = tmdbResolver(this.kind);
    const { rows, resumePoints } = this.home;
    if (!rows || !facts || this.isResolvingBegun) return;
    const titles = titlesByVersionId(rows.catalog.groups);
    const begun = new Set(resumePoints.map((point) => titles.get(titleIdOf(point))));
    const unknown = [...begun].filter((title) => title?.tmdbId && !title.canonicalName) as TitleGroup[];
    if (unknown.length === 0) return;
    this.isResolvingBegun = true;
    try {
      await enrichTitles(unknown, facts);
      rows.titlesChanged();
      if (!signal.aborted) this.home.redraw();
    } catch (error) {
      this.log.failed('Eager resume-title resolve failed', 'resume.resolve', error, signal);
    } finally {
      this.isResolvingBegun = false;
    }
  }

  private async lookUp(facts: TitleFactsProvider, library: Library, signal: AbortSignal): Promise<void> {
    const { home, log } = this;
    const startedAt = performance.now();
    const former = home.rows?.catalog;
    if (former && !former.snapshot && (await facts.missing(former.tmdbIds)) === 0) {
      log.info('Background metadata already complete', 'home.metadata.skip', elapsedSince(startedAt));
      if (!this.isComplete) home.redraw();
      this.isComplete = true;
      await this.addLateNames(facts, signal);
      await this.findRejected(facts, signal);
      return;
    }
    const rows = await home.arrange(library, withStoredNames(facts));
    if (!rows || signal.aborted) return;
    const { groups, resolvedCount, tmdbIds } = rows.catalog;
    void this.addLateNames(facts, signal);
    log.info(
      'Background metadata ready',
      'home.metadata',
      elapsedSince(startedAt),
      `resolved=${resolvedCount}`,
    );
    if ((await facts.missing(tmdbIds)) === 0) this.isComplete = true;
    if (former && hasSameTitles(former, rows.catalog)) return;
    const change = `resolved=${former?.resolvedCount ?? 0}->${resolvedCount}`;
    log.info('Genre rows refreshed', 'genres.refreshed', change, `rows=${rows.catalog.rows.length}`);
    if (groups.some(({ rejectedTmdbId, tmdbId }) => rejectedTmdbId && tmdbId)) {
      await this.regroup(rows, signal);
    } else {
      await home.show(rows, signal);
    }
  }

  /** Names in the viewer's language and the titles' own; once for each catalogue. */
  private async addLateNames(facts: TitleFactsProvider, signal: AbortSignal): Promise<void> {
    const { rows } = this.home;
    if (!rows || this.hasNamesOf === rows.catalog) return;
    this.hasNamesOf = rows.catalog;
    const found = await addLocalAndOriginalTitles(rows.catalog.groups, facts).catch(() => 0);
    if (found > 0) rows.titlesChanged();
    if (found > 0 && !signal.aborted && this.home.rows === rows) await this.home.show(rows, signal);
  }

  /** Looks by name for titles that the provider gave another title's number, first for those on the screen. */
  private async findRejected(facts: TitleFactsProvider, signal: AbortSignal): Promise<void> {
    const { rows } = this.home;
    if (!rows || signal.aborted) return;
    const shown = rows.catalog.rows.flatMap(({ titles, titleLimit = TMDB.ROW_TITLE_CAP }) =>
      titles.slice(0, titleLimit),
    );
    const found = await repairRejectedTitles(rows.catalog.groups, facts, new Set(shown));
    if (found === 0 || signal.aborted || this.home.rows !== rows) return;
    this.log.info('Refused titles found by name', 'home.refused.found');
    await this.regroup(rows, signal);
  }

  /** Copies with a corrected number belong to other titles now. */
  private async regroup(former: HomeRows, signal: AbortSignal): Promise<void> {
    const { home } = this;
    if (home.rows !== former) return;
    const rows = await home.arrange(home.library, tmdbResolver(this.kind, { cacheOnly: true }));
    if (rows) await home.show(rows, signal);
  }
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
  const countInRows = ({ rows }: GenreCatalog) => rows.reduce((sum, { titles }) => sum + titles.length, 0);
  return (
    former.resolvedCount === catalog.resolvedCount &&
    countInRows(former) === countInRows(catalog) &&
    catalog.groups.every(({ year, tmdbId, displayName }, place) => {
      const before = former.groups[place];
      return before?.year === year && before.tmdbId === tmdbId && before.displayName === displayName;
    })
  );
}
