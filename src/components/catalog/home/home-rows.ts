/** The rows of one catalogue as the viewer gets them: in order, narrowed by the filters, with rows of their own. */

import { CONFIG } from '../../../config/config';
import { DAY } from '../../../config/durations';
import { currentLocale, translate } from '../../../i18n/translate';
import type {
  CatalogCategory,
  CatalogIndexEntry,
  CatalogIndexRecord,
} from '../../../services/catalog/catalog-entry';
import { type CatalogRow, type GenreCatalog, ROWS } from '../../../services/catalog/rows/catalog-row';
import { pickCollectionRows } from '../../../services/catalog/rows/collections';
import { continueWatchingRow } from '../../../services/catalog/rows/personal-rows';
import { type TitleGroup, titlesByVersionId } from '../../../services/catalog/title-group';
import {
  type FactsOfCopy,
  filterRails,
  fourKTitleVersions,
  type KeptVersions,
  narrowedGroupMapper,
  narrowGroupVersions,
} from '../../../services/catalog/version-filters';
import { lockedTitles, parentalLockAffectsIndex } from '../../../services/catalog/visible-index';
import { translateWithLanguage } from '../../../services/languages/language-names';
import { viewerLanguages } from '../../../services/languages/viewer-languages';
import { readVersionFacts } from '../../../services/media/version-facts';
import { Memo } from '../../../services/memo';
import { StorageService } from '../../../services/storage/storage-service';
import { titleIdOf } from '../../../services/storage/user-data-records';
import { createInputYield, runGeneratorAsync } from '../../../services/timing/input-yield';
import type { TitleKind } from '../catalog-host';
import { HistoryRows } from './history-rows';
import { showsLanguage } from './language-filter';
import type { ViewerTaste } from './viewer-taste';

const { TMDB } = CONFIG;
const MAX_LANGUAGE_ROWS = 2;
const MIN_LANGUAGE_TITLES = 10;

/** A filter: which titles stay, and with which of their copies. */
interface Narrowing {
  keeps(title: TitleGroup): boolean;
  narrow(title: TitleGroup): TitleGroup;
}

/** What the viewer may see of an account's index. */
export interface Library {
  /** Null while only the stored home is known. */
  index: CatalogIndexRecord | null;
  entries: readonly CatalogIndexEntry[];
  categories: readonly CatalogCategory[];
  /** The key of that. */
  visibility: string;
}

export interface HomeRowsHandlers {
  /** There are others for this viewer than those that show. */
  onOtherRows(): void;
}

export class HomeRows {
  /** Their names. The next rows that the viewer gets while looking on have them, too. */
  shownCollections: readonly string[] = [];
  private fourK: (Narrowing & { copies: KeptVersions }) | null = null;
  private personal: readonly CatalogRow[] | null = null;
  private readonly history: HistoryRows;
  private readonly languageMemo = new Memo<CatalogRow[]>();
  private readonly narrowingMemo = new Memo<Narrowing | null>();
  private readonly rowsByNarrowing = new WeakMap<Narrowing, readonly CatalogRow[]>();
  private readonly genreRowsMemo = new Memo<readonly CatalogRow[]>();
  private readonly personalRowsMemo = new Memo<readonly CatalogRow[]>();
  private readonly titlesMemo = new Memo<readonly TitleGroup[]>();

  constructor(
    readonly catalog: GenreCatalog,
    private readonly accountId: string,
    private readonly kind: TitleKind,
    private readonly library: Pick<Library, 'index' | 'categories'>,
    taste: ViewerTaste,
    handlers: HomeRowsHandlers,
  ) {
    this.history = new HistoryRows(catalog.groups, taste, {
      onFound: () => {
        if (this.personal) handlers.onOtherRows();
      },
    });
  }

  /**
   * What the screen shows, and what it says where a filter leaves nothing.
   * @param keepsPersonalRows for a change of filters: the viewer finds the same rows again
   */
  arrange(keepsPersonalRows: boolean): { catalog: GenreCatalog; notice: string } {
    const { catalog } = this;
    const narrowing = this.currentNarrowing();
    const languages = viewerLanguages();
    const rows = this.genreRowsMemo.get([narrowing, languages.join()], () =>
      this.narrowedRows(narrowing).map((row) => languagesFirst(row, languages)),
    );
    const personal = this.personalRows(keepsPersonalRows);
    const begun = this.continueWatching();
    const ordered = [
      ...rows.filter(({ id }) => id === ROWS.popularNow),
      ...(begun ? [begun] : []),
      ...this.personalRowsMemo.get([narrowing, personal], () => narrowed(personal, narrowing)),
      ...rows.filter(({ id }) => id !== ROWS.popularNow),
    ];
    const isEmpty = narrowing !== null && ordered.every((row) => row === begun);
    const groups = this.titlesMemo.get([narrowing], () =>
      narrowing ? catalog.groups.filter(narrowing.keeps).map(narrowing.narrow) : catalog.groups,
    );
    return {
      catalog: { ...catalog, rows: ordered, groups },
      notice: isEmpty ? translate('genre.noFourK') : '',
    };
  }

  /** As the next start shows it first: narrowed to 4K, but not by languages, which are cheap to tell. */
  forSnapshot(): { catalog: GenreCatalog; personalRows: readonly CatalogRow[] } {
    const { catalog } = this;
    const narrowing = this.fourKNarrowing();
    return {
      catalog: { ...catalog, rows: this.narrowedRows(narrowing) },
      personalRows: narrowed(this.rowsForViewer([]), narrowing),
    };
  }

  /** Before they are shown for the first time, so that none joins them a moment later. */
  async prepare(): Promise<void> {
    if (StorageService.getCatalogResolutionFilter() !== 'all') await this.prepareFourK();
    await this.findHistoryRows();
  }

  /** So that the 4K filter answers at once, however many titles there are. */
  async prepareFourK(): Promise<void> {
    if (this.fourK) return;
    const { catalog, library, factsOf } = this;
    const steps = narrowGroupVersions(catalog.groups, library.categories, factsOf);
    this.useFourK(await runGeneratorAsync(steps, createInputYield()));
  }

  /** Titles have other names or facts now. Those that show with fewer copies were made before. */
  titlesChanged(): void {
    if (this.fourK) this.useFourK(this.fourK.copies);
  }

  /** The title has other copies now. */
  updateVersions(titleKey: string, versions: TitleGroup['versions']): void {
    const title = this.catalog.groups.find(({ key }) => key === titleKey);
    if (!title) return;
    title.versions = versions;
    if (!this.fourK) return;
    const copies = new Map(this.fourK.copies);
    copies.delete(titleKey);
    for (const [key, kept] of this.fourKCopies([title])) copies.set(key, kept);
    this.useFourK(copies);
  }

  // Filters

  private currentNarrowing(): Narrowing | null {
    const { snapshot } = this.catalog;
    const isStoredSo = snapshot?.filter === StorageService.getCatalogResolutionFilter();
    const fourK = isStoredSo ? null : this.fourKNarrowing();
    const choice = StorageService.getCatalogLanguages();
    return this.narrowingMemo.get([fourK, JSON.stringify(choice)], () => {
      if (!choice) return fourK;
      const shows = ({ originalLanguage }: TitleGroup) => showsLanguage(choice, originalLanguage);
      if (!fourK) return { keeps: shows, narrow: (title) => title };
      return { keeps: (title) => shows(title) && fourK.keeps(title), narrow: fourK.narrow };
    });
  }

  /** The catalogue's own rows, without those for this viewer. Made once: they hold all titles. */
  private narrowedRows(narrowing: Narrowing | null): readonly CatalogRow[] {
    const { rows } = this.catalog;
    if (!narrowing) return rows;
    const known = this.rowsByNarrowing.get(narrowing) ?? narrowed(rows, narrowing);
    this.rowsByNarrowing.set(narrowing, known);
    return known;
  }

  private fourKNarrowing(): Narrowing | null {
    if (StorageService.getCatalogResolutionFilter() === 'all') return null;
    return this.fourK ?? this.useFourK(this.fourKCopies(this.catalog.groups));
  }

  private fourKCopies(titles: readonly TitleGroup[]): KeptVersions {
    return fourKTitleVersions(titles, this.library.categories, this.factsOf);
  }

  private useFourK(copies: KeptVersions): Narrowing {
    this.fourK = { copies, keeps: ({ key }) => copies.has(key), narrow: narrowedGroupMapper(copies) };
    return this.fourK;
  }

  private readonly factsOf: FactsOfCopy = ({ id }) =>
    readVersionFacts(this.accountId, this.kind.resumeKind, id);

  // The viewer's own rows

  private continueWatching(): CatalogRow | null {
    const { accountId, kind, catalog } = this;
    const points = StorageService.getResumeList(accountId).filter((point) => point.kind === kind.resumeKind);
    const titles = titlesByVersionId(catalog.groups);
    const unknown = points.map(titleIdOf).filter((id) => !titles.has(id));
    return continueWatchingRow(points, catalog.groups, this.lockedAmong(unknown));
  }

  /** What the parental lock hides of saved copies. Before the index is there nobody knows: all of them. */
  lockedAmong(ids: readonly string[]): ReadonlySet<string> {
    const { accountId, kind, library } = this;
    if (library.index) return lockedTitles(library.index, accountId, ids);
    return new Set(parentalLockAffectsIndex(accountId, kind.catalogKind) ? ids : []);
  }

  private personalRows(keepsThem: boolean): readonly CatalogRow[] {
    const { snapshot } = this.catalog;
    if (keepsThem && this.personal) return this.personal;
    void this.findHistoryRows();
    this.personal = snapshot?.personalRows ?? this.rowsForViewer(this.shownCollections);
    this.shownCollections = this.personal.filter(({ id }) => id <= ROWS.collection).map(({ name }) => name);
    return this.personal;
  }

  private rowsForViewer(shownCollections: readonly string[]): CatalogRow[] {
    return [...this.history.rows, ...this.languageRows(), ...this.collectionRows(shownCollections)];
  }

  private async findHistoryRows(): Promise<void> {
    const { kind, snapshot } = this.catalog;
    if (!snapshot) await this.history.find(StorageService.getWatchHistory(this.accountId, kind));
  }

  /** What was first made in the viewer's languages. English needs no row: the others are full of it. */
  private languageRows(): CatalogRow[] {
    const { groups, kind } = this.catalog;
    const locale = currentLocale();
    const languages = viewerLanguages().filter((language) => language !== 'en');
    return this.languageMemo.get([locale, languages.join()], () =>
      languages
        .slice(0, MAX_LANGUAGE_ROWS)
        .map((language) => ({ language, titles: popularIn(groups, language) }))
        .filter(({ titles }) => titles.length >= MIN_LANGUAGE_TITLES)
        .map(({ language, titles }, place) => ({
          id: ROWS.language - place,
          name: translateWithLanguage(
            kind === 'movies' ? 'genre.languageMovies' : 'genre.languageSeries',
            language,
          ),
          titles,
          titleLimit: TMDB.ROW_TITLE_CAP,
        })),
    );
  }

  private collectionRows(shown: readonly string[]): CatalogRow[] {
    const { groups, kind } = this.catalog;
    const history = StorageService.getWatchHistory(this.accountId, kind);
    const day = Math.floor(Date.now() / DAY);
    return pickCollectionRows(groups, history, day, shown).map(({ name, titles }, place) => ({
      ...{ id: ROWS.collection - place, name, titles, titleLimit: TMDB.ROW_TITLE_CAP },
    }));
  }
}

function narrowed(rows: readonly CatalogRow[], narrowing: Narrowing | null): readonly CatalogRow[] {
  return narrowing ? filterRails(rows, narrowing.keeps, narrowing.narrow) : rows;
}

/** New titles in a language that the viewer understands come before the others. */
function languagesFirst(row: CatalogRow, languages: readonly string[]): CatalogRow {
  if (row.id !== ROWS.newReleases && row.id !== ROWS.recentlyAdded) return row;
  const isUnderstood = ({ originalLanguage }: TitleGroup) => languages.includes(originalLanguage);
  const first = row.titles.filter(isUnderstood);
  if (first.length === 0 || first.length === row.titles.length) return row;
  return { ...row, titles: [...first, ...row.titles.filter((title) => !isUnderstood(title))] };
}

function popularIn(titles: readonly TitleGroup[], language: string): TitleGroup[] {
  return titles
    .filter(
      ({ originalLanguage, unreleased, tmdbId, canonicalName }) =>
        originalLanguage === language && !unreleased && (!tmdbId || canonicalName !== ''),
    )
    .sort((a, b) => b.popularity - a.popularity);
}
