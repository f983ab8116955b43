/**
 * What the parts of a films or series view know of each other. The view owns them all and is their host: each part
 * reaches the others through it, by the operations that stand here.
 */

import type { MessageKey } from '../../i18n/messages/en';
import type { CatalogIndexEntry } from '../../services/catalog/catalog-entry';
import type { CatalogCategory, CatalogKind } from '../../services/catalog/catalog-index';
import type { GenreCatalog } from '../../services/catalog/rows/catalog-row';
import type { RecommendationContext } from '../../services/catalog/rows/recommendations';
import type { TitleGroup } from '../../services/catalog/title-group';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import type { VersionProbeItem } from '../../services/media/version-facts';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import type {
  ResumePoint,
  VersionFactsRecord,
  WatchlistEntry,
} from '../../services/storage/user-data-records';
import type { XtreamSeries, XtreamVodStream } from '../../services/xtream/xtream-records';
import type { SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import type { SpatialNavigator } from '../toolkit/spatial-navigator';

/** What a films or series view asks of the application. */
export interface CatalogViewHandlers {
  onRevealTabBar(): void;
  tabBarFocused(): boolean;
  onBack(): void;
  onPlayVod(request: VodPlayback): void;
  /** @param onBack where Back on the title's page goes */
  onOpenCatalogTitle(account: PlaylistSource, kind: CatalogKind, group: TitleGroup, onBack: () => void): void;
  /** @param videoKey eleven signs, as the video service names it */
  onPlayTrailer(videoKey: string): void;
}

/** The categories with their posters, the home with its rows, or the page of one title. */
export type CatalogMode = 'browse' | 'genres' | 'detail';

/** One copy of a film or series, as the provider lists it. */
export type CatalogItem = XtreamVodStream | XtreamSeries;

export function itemId(item: CatalogItem): string {
  return 'streamId' in item ? item.streamId : item.seriesId;
}

/** A question, picker or menu over the view. It takes every key while it is visible. */
export interface Overlay {
  readonly visible: boolean;
  /** False while it isn't visible. */
  handleAction(action: KeyAction): boolean;
  /** Without an answer. */
  hide(): void;
}

/** Seasons with episodes, and how many episodes there are in all of them. */
export interface VersionExtent {
  seasons: readonly number[];
  episodes: number;
}

/** What sets films and series apart, where no state is needed. */
export interface TitleKind {
  readonly catalogKind: CatalogKind;
  readonly resumeKind: ResumePoint['kind'];
  readonly watchlistKind: WatchlistEntry['kind'];
  /** The section's name, and what it says when the account or a category has nothing. */
  readonly texts: { kicker: MessageKey; empty: MessageKey; emptyCategory: MessageKey };
  /** All of the provider's. */
  loadCategories(account: PlaylistSource, signal: AbortSignal): Promise<CatalogCategory[]>;
  loadItems(account: PlaylistSource, categoryId: string, signal: AbortSignal): Promise<CatalogItem[]>;
  itemFromIndex(accountId: string, entry: CatalogIndexEntry): CatalogItem;
  /** A copy's address; empty where copies aren't files. */
  itemUrl(account: PlaylistSource, item: CatalogItem): string;
  /** "1920x1080 (1080p)", or empty. */
  resolutionForItem(item: CatalogItem): string;
  versionFactsForItem(item: CatalogItem): VersionFactsRecord | null;
  versionUnavailable(account: PlaylistSource, item: CatalogItem): boolean;
  watchlistEntryFor(item: CatalogItem, accountId: string): WatchlistEntry;
  /** Made from what the viewer's own lists know, for a copy that no loaded category holds. */
  fallbackItem(accountId: string, id: string): CatalogItem | null;
}

/** The page of a film or of a series. */
export interface TitlePage {
  /** False once the page was left, even if what it drew still stands there. */
  readonly isOpen: boolean;
  /** The page's own question or menu. */
  readonly prompt: Overlay | null;
  /** Shows a copy's page: parks the home, sets the mode, loads the details. */
  openDetail(item: CatalogItem, fromWatchlist?: boolean): Promise<void>;
  /** Draws it anew; without restoring the focus that stays where it is. */
  renderDetail(restoreFocus?: boolean): void;
  /** The page is left: forgets its state and ends its reads. */
  clearDetail(): void;
  /** The account's requests end, and the page's with them. */
  endRequests(): void;
  /** The player or another section takes its place. */
  onHidden(): void;
  /** Back from there, where the page's requests may have ended. */
  resume(): void;
  /** Under which the viewer's opinion of the title shown is stored; empty when there is none. */
  opinionKey(): string;
  /** True when the element is one of the page's own controls and was acted on. */
  selectExtra(element: HTMLElement): boolean;
  /** True when the page moved the focus itself. */
  moveExtraFocus?(action: KeyAction): boolean;
  /** True when the page itself follows the scrolling of that element. */
  handleExtraScroll?(element: Element): boolean;
  versionExtent?(copyId: string): VersionExtent | null;
}

/** What films and series make of the viewer's own lists. */
export interface TitleLists {
  /** What the page of a copy would know, for one that goes on from here. */
  resumeExtras(host: CatalogHost, point: ResumePoint): Promise<Partial<VodPlayback>>;
  /** Among the categories. */
  continueTiles(host: CatalogHost): SafeMarkup[];
  watchlistTiles(host: CatalogHost): SafeMarkup[];
}

/** Where the home comes from, what it shows, and how it stays current. */
export interface HomePart {
  readonly overlay: Overlay;
  /** What the home shows or last showed for the view's account; null when there is none. */
  readonly genreCatalog: GenreCatalog | null;
  readonly categories: readonly CatalogCategory[];
  getIndexEntries(): readonly CatalogIndexEntry[];
  /** The title that holds a copy with that id. */
  groupForVersion(id: string): TitleGroup | null;
  /** What the parental lock hides of the viewer's saved copies. */
  lockedAmong(ids: readonly string[]): ReadonlySet<string>;
  /** False when the view has to show the categories. */
  openGenreHome(account: PlaylistSource, signal: AbortSignal): Promise<boolean>;
  /** Draws the home from what is known; for changed lists of the viewer. */
  showGenreHome(): void;
  /** Back from a title's page or the categories; false when there is no home. */
  returnToGenres(): boolean;
  /** Before another mode draws: the home keeps its rows, places and focus. */
  parkHome(): void;
  /** Forgets the home of another account, and one with titles that the viewer may no longer see. False when it did. */
  keepOnlyFor(accountId: string): boolean;
  /** The section opens: what may stay of its home starts at the top. */
  restart(accountId: string): void;
  /** Goes on with what was given up when the viewer left. */
  resume(signal: AbortSignal): void;
  /** A title has other copies now; the home's own object takes them. */
  updateHomeVersions(groupKey: string, versions: TitleGroup['versions']): void;
  /** Titles that the film database recommends to who likes a title, by number. Kept as long as the view. */
  readonly titleRecommendations: Map<string, readonly string[]>;
  /** By which similar titles are found. */
  readonly recommendationContext: RecommendationContext;
  handleAction(action: KeyAction): boolean;
  goToTop(): void;
  clearFocusRing(): void;
  updateTabBar(): void;
  resumeFocusRing(): void;
}

/** The provider's categories with their posters. */
export interface BrowsePart {
  /** Another account: back to its first category. */
  restart(): void;
  /** @param isFirst the account's library was never read before */
  renderLoading(isFirst?: boolean): void;
  /** Of a provider that keeps silent the viewer hears after the time of one request, not of two in a row. */
  askAhead(account: PlaylistSource, signal: AbortSignal): void;
  readonly isLoading: boolean;
  /** The account has no titles of this kind. */
  readonly isEmpty: boolean;
  /** Reads the categories and the first posters. Draws only when the view stays with the categories. */
  load(account: PlaylistSource, signal: AbortSignal): Promise<void>;
  renderBrowse(): void;
  handleBrowseAction(action: KeyAction): boolean;
  /** True when the element belongs to the categories; a tile is left to the view. */
  select(element: HTMLElement): boolean;
  findItem(id: string): CatalogItem | null;
  /** Whether the parental lock hides a title of the viewer's own lists, or may do so. */
  isLocked(id: string): boolean;
  onFocusChanged(element: HTMLElement | null): void;
  onScroll(element: Element): void;
}

/** What a title's page shows that isn't the provider's: names, plot, opinions, cast, similar titles. */
export interface ExtrasPart {
  /** Another copy of the same title keeps everything. */
  beginDetailExtras(versionId: string, isSameTitle: boolean): void;
  /** Where the focus goes when Back led to the page from a title that was opened there; then empty. */
  takeFocusKey(): string;
  endRequests(): void;
  detailTitleBlock(copyName: string): SafeMarkup;
  detailDisplayName(copyName: string): string;
  detailRating(providerRating: string): string;
  detailOverview(providerPlot: string): string;
  /** Ready for `cssUrl`; empty without one. */
  detailBackdropUrl(): string;
  detailTrailerKey(): string;
  titleTmdbId(providerTmdbId: string): string;
  /** "Original title: …" or "Original language: …", or empty. */
  originalTitleLine(): string;
  plotBlock(overview: string): SafeMarkup | null;
  opinionButtons(): SafeMarkup | null;
  toggleOpinion(opinion: 1 | -1): void;
  /** The rows under the page, or the panel of a person. */
  detailExtras(): SafeMarkup | null;
  /** After the page was drawn: cuts long texts to what fits. */
  afterDrawing(): void;
  readonly isPersonOpen: boolean;
  /** False when none was open. */
  closePerson(): boolean;
  /** True when the element is one of these and was acted on. */
  select(element: HTMLElement): boolean;
}

/** The copies of a title: which one is best, which one shows, and which the viewer never wants to see. */
export interface VersionsPart {
  readonly overlay: Overlay;
  bestVersion(group: TitleGroup): CatalogIndexEntry | null;
  /** Opens a title's page on its best copy. */
  openGroup(group: TitleGroup): Promise<void>;
  /** The block of copies on a title's page, with its label, note and buttons; null for none. */
  versionsBlock(activeId: string): SafeMarkup | null;
  /** True when the element belongs to that block and was acted on. */
  select(element: HTMLElement): boolean;
  /** The copies of a page in the order of that block. */
  versionOrder(activeId: string): readonly string[];
  /** Reads what is known of no copy yet, and goes over to a better one at the end unless the viewer chose. */
  probeCurrentGroupVersions(group: TitleGroup, signal: AbortSignal, onProbed: () => void): Promise<void>;
  runVersionProbe(
    group: TitleGroup,
    items: readonly VersionProbeItem[],
    signal: AbortSignal,
    onProbed: () => void,
  ): Promise<void>;
  markVersionsScanning(group: TitleGroup | null, isDrawn: boolean): void;
}

/** The viewer's own lists: watchlist and what goes on. */
export interface SavedPart {
  readonly overlay: Overlay;
  /** True when the title is on the list now, undefined when nothing changed. */
  toggleGroupWatchlist(group: TitleGroup): boolean | undefined;
  watchlistTitles(): TitleGroup[];
  watchlistIds(): ReadonlySet<string>;
  /** Plays on from a stored place. */
  playSavedEntry(point: ResumePoint): Promise<void>;
  /** Asks first whether to go on, to look at the page, or to forget the title. */
  confirmResumeChoice(point: ResumePoint, group: TitleGroup): void;
}

export interface CatalogHost {
  readonly container: HTMLElement;
  readonly nav: SpatialNavigator;
  readonly handlers: CatalogViewHandlers;
  readonly kind: TitleKind;
  readonly lists: TitleLists;
  readonly account: PlaylistSource | null;
  mode: CatalogMode;
  /** Ends when another account opens or the section is left; null while nothing may be asked. */
  readonly requestSignal: AbortSignal | null;
  /** The title whose page shows. */
  currentGroup: TitleGroup | null;
  open(account: PlaylistSource): Promise<void>;
  onBack(): void;
  /** Marks what has the focus, or else the first that can have it. */
  restoreFocusRing(): void;
  /** After another mode has drawn. */
  updateTabBar(): void;
  /** Where Back on the page shown leads, for a title that is opened from it. */
  wayBack(): () => void;
  /** Logs why something couldn't be loaded. False when it was given up on purpose: then nothing is wrong. */
  requestFailed(label: string, error: unknown, signal: AbortSignal): boolean;
  readonly page: TitlePage;
  readonly home: HomePart;
  readonly browse: BrowsePart;
  readonly extras: ExtrasPart;
  readonly versions: VersionsPart;
  readonly saved: SavedPart;
}
