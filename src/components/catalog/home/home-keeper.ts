/** The home of a films or series view: shows its rows, puts them aside for other pages, and answers its buttons. */

import { translate } from '../../../i18n/translate';
import { onCatalogIndexBuilt } from '../../../services/catalog/catalog-index';
import type { GenreCatalog } from '../../../services/catalog/rows/catalog-row';
import type { RecommendationContext } from '../../../services/catalog/rows/recommendations';
import { type TitleGroup, titlesByVersionId } from '../../../services/catalog/title-group';
import { isSameAccount, type PlaylistSource } from '../../../services/sources/playlist-source';
import { StorageService } from '../../../services/storage/storage-service';
import { ChecklistPicker } from '../../toolkit/checklist-picker';
import { afterNextFrame } from '../../toolkit/frame-drawing';
import type { KeyAction } from '../../toolkit/key-action';
import type { CatalogHost, HomePart } from '../catalog-host';
import { GenreHome } from './genre-home';
import { HomeBuild } from './home-build';
import { languageChecklist, languageChoiceLabel } from './language-filter';
import { contextWithoutHome } from './viewer-taste';

/**
 * HomeBuild finds the rows, GenreHome draws them, and this class decides when they may take the
 * host's container. New rows come in through onRows and go to the screen by showGenreHome. When
 * another page needs the place, the home's element is taken out and kept, so that coming back
 * shows it at once and brings it up to date afterwards.
 */
export class HomeKeeper implements HomePart {
  readonly overlay = new ChecklistPicker();
  /**
   * Outlives the builds: each new HomeBuild gets this same map, and forget leaves it alone.
   */
  readonly titleRecommendations = new Map<string, readonly string[]>();
  private build: HomeBuild | null = null;
  /**
   * Made when rows first show, and used for all later ones until forget.
   */
  private screen: GenreHome | null = null;
  /** The home's element while another page has the place. */
  private parked: Element | null = null;
  /** What shows was made before something changed that it depends on. */
  private isStale = false;

  constructor(private readonly host: CatalogHost) {
    onCatalogIndexBuilt((accountId, kind) => {
      const { build } = this;
      const isOurs = build?.account.id === accountId && kind === host.kind.catalogKind;
      // Without rows there is nothing to refresh: a first build reads the index itself.
      if (isOurs && build.rows && host.requestSignal) void build.refresh(host.requestSignal);
    });
  }

  get genreCatalog(): GenreCatalog | null {
    return this.build?.rows?.catalog ?? null;
  }

  get categories() {
    return this.build?.library.categories ?? [];
  }

  get recommendationContext(): RecommendationContext {
    const { account, kind } = this.host;
    return (
      this.build?.taste.context ??
      contextWithoutHome(account?.id ?? '', kind.catalogKind, this.titleRecommendations)
    );
  }

  getIndexEntries() {
    return this.build?.library.entries ?? [];
  }

  groupForVersion(id: string): TitleGroup | null {
    const { genreCatalog } = this;
    return (genreCatalog && titlesByVersionId(genreCatalog.groups).get(id)) ?? null;
  }

  lockedAmong(ids: readonly string[]): ReadonlySet<string> {
    // Without rows nothing can be told about the ids, so all of them count as locked.
    return this.build?.rows?.lockedAmong(ids) ?? new Set(ids);
  }

  // Opening

  async openGenreHome(account: PlaylistSource, signal: AbortSignal): Promise<boolean> {
    if (StorageService.getCatalogHomeMode() === 'categories') {
      // The viewer chose categories, so a home from before that choice is given up too, with its
      // pending snapshot.
      this.forget();
      return false;
    }
    if (this.build && !isSameAccount(this.build.account, account)) this.forget(); // another provider's now
    if (!this.build) {
      this.build = new HomeBuild(account, this.host.kind, this.titleRecommendations, {
        // Quiet rows redraw a home that already shows. Others may also take the place of the
        // categories, but only while those are still loading.
        onRows: (isQuiet) => {
          // One that took too long waits behind the categories: Back leads to it.
          if (this.host.mode === 'genres' || (!isQuiet && this.host.browse.isLoading)) this.showGenreHome();
        },
      });
    }
    // The same account may come as a new object with other credentials. It is replaced before
    // open, which reads the index with it.
    this.build.account = account;
    return this.build.open(signal);
  }

  keepOnlyFor(accountId: string): boolean {
    // Another account is one reason to forget the home; the other is that its rows were made under
    // another visibility or in another language.
    if (this.build?.account.id === accountId && this.build.isAllowed) return true;
    this.forget();
    return false;
  }

  restart(accountId: string): void {
    if (!this.keepOnlyFor(accountId)) return;
    this.screen?.goToTop();
    this.park();
  }

  resume(signal: AbortSignal): void {
    const { build } = this;
    // A current home looks for changes only. One from a snapshot, or with rows no longer allowed,
    // is built again quietly.
    if (build?.isCurrent) void build.refresh(signal);
    else void build?.build(signal, true);
  }

  private forget(): void {
    // Ends the lifetime signal and cancels a snapshot that waits to be written.
    this.build?.close();
    this.screen?.close();
    this.element?.remove();
    this.build = null;
    this.screen = null;
    this.parked = null;
  }

  // Showing

  showGenreHome(keepsPersonalRows = false): void {
    const rows = this.build?.rows;
    if (!rows) return;
    // Cancels the redraw that returnToGenres may have left for the next frame.
    this.isStale = false;
    this.screen ??= this.createScreen();
    const { catalog, notice } = rows.arrange(keepsPersonalRows);
    this.unpark();
    // The screen's isShown reads this mode, so it is set before the screen gets its catalogue.
    this.host.mode = 'genres';
    this.screen.setCatalog(catalog, notice);
  }

  returnToGenres(): boolean {
    const { build, host } = this;
    // False leaves the caller to show something else.
    if (!build?.rows?.catalog.rows.length) return false;
    if (this.unpark()) {
      host.mode = 'genres';
      this.isStale = true;
      // The viewer sees the home as it was at once; what was watched meanwhile follows.
      afterNextFrame(() => {
        // Skipped when the home was drawn meanwhile or the viewer has gone to another page.
        if (this.isStale && host.mode === 'genres') this.showGenreHome();
      });
    } else {
      this.showGenreHome();
    }
    // Rows of the last start, or ones no longer allowed, show for now while a new build runs.
    if (host.requestSignal && !build.isCurrent) this.resume(host.requestSignal);
    return true;
  }

  parkHome(): void {
    if (this.host.mode === 'genres') this.park();
  }

  private park(): void {
    // A second call keeps the element already put aside; by then the container no longer has it.
    this.parked ??= this.element;
    this.parked?.remove();
  }

  private get element(): Element | null {
    return this.host.container.querySelector(':scope > .genre-home');
  }

  private unpark(): boolean {
    if (!this.parked) return false;
    // Whatever page stood in the container is dropped.
    this.host.container.replaceChildren(this.parked);
    this.parked = null;
    return true;
  }

  private createScreen(): GenreHome {
    const { host } = this;
    const { handlers, kind, saved, versions } = host;
    const isFilms = kind.catalogKind === 'movies';
    return new GenreHome(host.container, {
      isShown: () => host.mode === 'genres',
      tabBarFocused: () => handlers.tabBarFocused(),
      onRevealTabBar: () => handlers.onRevealTabBar(),
      onBack: () => handlers.onBack(),
      fourKActive: () => StorageService.getCatalogResolutionFilter() !== 'all',
      fourKLabel: () => translate(isFilms ? 'genre.onlyFourKMovies' : 'genre.onlyFourKSeries'),
      onToggleFourK: () => this.toggleFourK(),
      languagesActive: () => languageChoiceLabel(StorageService.getCatalogLanguages()),
      onOpenLanguages: () => this.openLanguagePicker(),
      onBrowseCategories: () => {
        // Before the categories are drawn, as parkHome does nothing once the mode is another.
        this.parkHome();
        host.browse.renderBrowse();
      },
      onOpenTitle: (title) => void versions.openGroup(title),
      onResume: (point, title) => saved.confirmResumeChoice(point, title),
      watchlistTitles: () => saved.watchlistTitles(),
      watchlistIds: () => saved.watchlistIds(),
      onToggleWatchlist: (title) => saved.toggleGroupWatchlist(title),
      isInputBlocked: () => saved.overlay.visible,
      resolutionFor: (title) => {
        const best = versions.bestVersion(title);
        // Empty when the title has no best version or no account is open.
        return best && host.account ? kind.resolutionForItem(kind.itemFromIndex(host.account.id, best)) : '';
      },
    });
  }

  // What the viewer changes

  private toggleFourK(): void {
    // Any filter but "all" counts as on, so a press leads from it to "all", and from there to
    // "4k".
    const isOn = StorageService.getCatalogResolutionFilter() !== 'all';
    StorageService.setCatalogResolutionFilter(isOn ? 'all' : '4k');
    this.showGenreHome(true);
    // A snapshot is stored with its filter and used at the next start only if that still matches,
    // so the change has to be written.
    this.build?.saveSoon();
  }

  private openLanguagePicker(): void {
    if (!this.genreCatalog) return;
    const choice = StorageService.getCatalogLanguages();
    this.overlay.show(
      languageChecklist(this.genreCatalog.groups, choice, (next) => {
        // Stored first, as the label of the language button is read from storage.
        StorageService.setCatalogLanguages(next);
        this.showGenreHome(true);
      }),
    );
  }

  updateHomeVersions(titleKey: string, versions: TitleGroup['versions']): void {
    this.build?.rows?.updateVersions(titleKey, versions);
  }

  // Keys

  handleAction(action: KeyAction): boolean {
    // Before there is a screen no key is taken.
    return this.screen?.handleAction(action) ?? false;
  }

  goToTop(): void {
    this.screen?.goToTop();
  }

  clearFocusRing(): void {
    this.screen?.clearFocusRing();
  }

  updateTabBar(): void {
    this.screen?.updateTabBar();
  }

  resumeFocusRing(): void {
    this.screen?.resumeFocusRing();
  }
}
