/**
 * How the pages of films and series open, go on and end: their requests, the subtitles and pictures made meanwhile, and
 * what Play means for all of them. What stands on a page is its own business.
 */

import { listed } from '../../../i18n/punctuation';
import { translate } from '../../../i18n/translate';
import { titleKey } from '../../../services/catalog/catalog-entry';
import { genreNames } from '../../../services/catalog/rows/genre-names';
import { titleYear } from '../../../services/catalog/title-pictures';
import type { PlaylistSource } from '../../../services/sources/playlist-source';
import { expectedAudioLanguage } from '../../../services/subtitles/audio-choice';
import type { XtreamVodInfo } from '../../../services/xtream/xtream-records';
import { showToast } from '../../toolkit/toast';
import { type CatalogHost, type CatalogItem, itemId, type Overlay } from '../catalog-host';
import { toggleListed } from '../watchlist';
import { PlayStart } from './play-start';
import { PreviewPrefetch } from './preview-prefetch';
import type { SubtitledTitle } from './subtitled-title';
import { pageIdentity, TitleFrame } from './title-frame';
import { TitleSubtitles } from './title-subtitles';

/** The title shown; a page adds what it knows of it. */
export interface ShownTitle {
  /** Of the page: the title, and whose account it belongs to. */
  readonly identity: string;
  /** Everything that the page asks for was answered. */
  isComplete: boolean;
}

export interface OpenedCopy {
  account: PlaylistSource;
  item: CatalogItem;
  identity: string;
  /** Opened from the viewer's list. */
  fromWatchlist: boolean;
}

/** The copy shown, and what the provider tells of it beyond its lists; null until that is there. */
export interface ProviderFacts {
  item: CatalogItem;
  details: Pick<XtreamVodInfo, 'genre' | 'releaseDate' | 'tmdbId'> | null;
}

export abstract class TitlePageBase<Shown extends ShownTitle> {
  protected shown: Shown | null = null;
  /** Ends with the page, and when playback begins. */
  protected requests = new AbortController();
  protected readonly frame: TitleFrame;
  protected readonly subtitles: TitleSubtitles;
  protected readonly previews = new PreviewPrefetch();
  protected readonly start: PlayStart;

  constructor(protected readonly host: CatalogHost) {
    this.frame = new TitleFrame(host);
    this.subtitles = new TitleSubtitles(host.container, () => this.subtitledTitle(), {
      onChange: () => this.renderDetail(),
      onProgress: (text) => this.start.prompt.setProgress(text),
      onReadEnd: () => this.start.subtitlesEnded(),
    });
    this.start = new PlayStart(this.subtitles, this.previews, {
      endReads: () => this.endReads(),
      resumePreviews: () => this.prepare(),
    });
  }

  /** @param last the same title in another copy */
  protected abstract begin(opened: OpenedCopy, last: Shown | null): Shown;
  /** Everything that takes a request. What was read before is there at once, so it can be asked for again. */
  protected abstract load(shown: Shown, signal: AbortSignal): Promise<void>;
  /** Gets ready what will most likely play. */
  protected abstract prepare(): void;
  protected abstract subtitledTitle(): SubtitledTitle | null;
  protected abstract known(shown: Shown): ProviderFacts;
  abstract renderDetail(restoreFocus?: boolean): void;

  /** What the player will choose among the sound tracks of a copy, as far as they are known. */
  protected heardLanguage(copy: CatalogItem): string {
    const { currentGroup, kind } = this.host;
    const languages = kind.versionFactsForItem(copy)?.audioLanguages ?? [];
    return expectedAudioLanguage(languages, currentGroup?.originalLanguage);
  }

  get isOpen(): boolean {
    return this.shown !== null;
  }

  get prompt(): Overlay {
    const { menu } = this.subtitles;
    return menu.visible ? menu : this.start.prompt;
  }

  async openDetail(item: CatalogItem, fromWatchlist = false): Promise<void> {
    const { host } = this;
    const { account } = host;
    if (!account || !host.requestSignal) return;
    const id = itemId(item);
    if (!host.currentGroup?.versions.some((version) => version.id === id)) {
      host.currentGroup = host.home.groupForVersion(id);
    }
    const identity = pageIdentity(host, item);
    const last = host.mode === 'detail' && this.shown?.identity === identity ? this.shown : null;
    this.requests.abort();
    this.requests = new AbortController();
    if (!last) {
      this.start.cancel();
      this.subtitles.forget();
    }
    this.shown = this.begin({ account, item, identity, fromWatchlist }, last);
    host.home.parkHome();
    host.mode = 'detail';
    if (!last) host.nav.focus(null); // an episode that had it would hand it to this title's episodes
    host.extras.beginDetailExtras(id, last !== null);
    this.subtitles.announceOnline(last !== null);
    this.renderDetail();
    await this.complete(this.shown);
  }

  private async complete(shown: Shown): Promise<void> {
    const { signal } = this.requests;
    await this.load(shown, signal);
    if (!signal.aborted) shown.isComplete = true;
  }

  clearDetail(): void {
    this.endRequests();
    this.subtitles.forget();
    this.frame.forget();
    this.shown = null;
  }

  endRequests(): void {
    this.start.cancel();
    this.endReads();
    void this.previews.stop();
  }

  private endReads(): void {
    this.requests.abort();
    this.subtitles.stop();
  }

  onHidden(): void {
    this.start.cancel();
    this.frame.settle();
  }

  resume(): void {
    const { shown } = this;
    if (!shown) return;
    if (this.requests.signal.aborted) this.requests = new AbortController();
    this.renderDetail();
    if (!shown.isComplete) {
      void this.complete(shown);
      return;
    }
    this.prepare();
    this.subtitles.readWhenAsGood();
  }

  /**
   * True when the element is a button that both pages have, and was acted on.
   * @param picture of the details, for the card on the viewer's list
   */
  protected selectShared(element: HTMLElement, item: CatalogItem, picture = ''): boolean {
    const { action } = element.dataset;
    if (this.subtitles.select(element)) return true;
    if (action === 'watchlist') {
      this.toggleWatchlist(item, picture);
    } else if (action === 'like' || action === 'dislike') {
      this.host.extras.toggleOpinion(action === 'like' ? 1 : -1);
    } else return false;
    return true;
  }

  private toggleWatchlist(item: CatalogItem, picture: string): void {
    const { currentGroup, kind } = this.host;
    const entry = kind.watchlistEntryFor(item, item.accountId);
    const isListed = toggleListed({ ...entry, poster: picture || entry.poster }, currentGroup?.versions);
    showToast(translate(isListed ? 'catalog.watchlistAdded' : 'catalog.watchlistRemoved'));
    this.renderDetail();
  }

  // What is known of the title, whichever kind it is

  opinionKey(): string {
    const { host, shown } = this;
    if (host.currentGroup) return host.currentGroup.key;
    if (!shown) return '';
    const { item, details } = this.known(shown);
    return titleKey(details?.tmdbId ?? '', item.name, itemId(item));
  }

  /** Its number in the film database, or empty. */
  protected tmdbId(shown: Shown): string {
    return this.host.extras.titleTmdbId(this.known(shown).details?.tmdbId ?? '');
  }

  protected year(shown: Shown): string {
    const { currentGroup } = this.host;
    const [year] = /\d{4}/.exec(this.known(shown).details?.releaseDate ?? '') ?? [];
    return year ?? String((currentGroup && titleYear(currentGroup)) || '');
  }

  protected genres(shown: Shown): string {
    const { currentGroup, kind } = this.host;
    const names = currentGroup ? genreNames(kind.catalogKind, currentGroup.genres) : [];
    return listed(names.slice(0, 3)) || (this.known(shown).details?.genre ?? '');
  }
}
