/**
 * What a title's page shows that isn't the provider's: names, plot, opinions, cast, similar titles. They belong to one
 * title, whichever of its copies shows, and arrive one after the other.
 */

import { CONFIG } from '../../../config/config';
import { translate } from '../../../i18n/translate';
import { type TitleGroup, tmdbIdOf } from '../../../services/catalog/title-group';
import { cleanTitleName } from '../../../services/catalog/title-names';
import { backdropUrl } from '../../../services/catalog/title-pictures';
import { translateWithLanguage } from '../../../services/languages/language-names';
import { StorageService } from '../../../services/storage/storage-service';
import type { PersonTitle } from '../../../services/tmdb/person-details';
import { thumbIcon } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import { showToast } from '../../toolkit/toast';
import type { CatalogHost, ExtrasPart } from '../catalog-host';
import { oneDecimal, ratingValue } from '../rating-badge';
import { FoldedText } from './folded-text';
import { pageScroller } from './page-scrolling';
import { PersonPanel } from './person-panel';
import { type Found, TitleDiscovery } from './title-discovery';
import { castRow, detailSection, detailTitleRow } from './title-rows';

/**
 * Notes the page that was left by opening another title from it. `found` goes back to the
 * discovery on return, so the rows needn't start out empty.
 */
interface LeftPage {
  titleKey: string;
  found: Found;
  /** Where the focus was. */
  focusKey: string;
}

/**
 * The markup methods read whatever `found` holds at that moment, so the page can be drawn before
 * anything has arrived. afterDrawing() belongs after each drawing: it measures the text, applies
 * the pending scroll position and starts the requests.
 */
export class DetailExtras implements ExtrasPart {
  private versionId = '';
  /** The page to which Back leads from a title that was opened here. */
  private left: LeftPage | null = null;
  private focusKey = '';
  private readonly discovery: TitleDiscovery;
  private readonly plot = new FoldedText('detail-plot');
  private readonly person: PersonPanel;
  /** How far the page was scrolled when the person's panel took its place. */
  private scrollBehindPerson = 0;
  /** Where the next drawing begins to show. */
  private nextScroll: number | null = null;

  constructor(private readonly host: CatalogHost) {
    this.discovery = new TitleDiscovery(host);
    this.person = new PersonPanel(host, () => this.versionId);
  }

  // What is asked for

  beginDetailExtras(versionId: string, isSameTitle: boolean): void {
    // `left` is read out before it is cleared, so a note serves one opening at most. Another copy
    // of the same title stops after that and keeps the plot, the open person and what was found.
    const { left, host } = this;
    this.versionId = versionId;
    this.left = null;
    if (isSameTitle) return;
    // Only the noted title gets its old state back. If A was noted and B is opened instead, the
    // keys differ, and B begins without a focus key and without found data.
    const isBack = left !== null && left.titleKey === host.currentGroup?.key;
    this.focusKey = isBack ? left.focusKey : '';
    this.plot.forget();
    this.person.close();
    this.discovery.begin(isBack ? left.found : undefined);
  }

  /**
   * Reading uses the key up: a second call gets an empty string, so the old card can claim the
   * focus only once.
   */
  takeFocusKey(): string {
    const key = this.focusKey;
    this.focusKey = '';
    return key;
  }

  endRequests(): void {
    this.discovery.end();
  }

  private get found(): Found {
    return this.discovery.found;
  }

  // Names and texts

  detailTitleBlock(copyName: string): SafeMarkup {
    const name = this.detailDisplayName(copyName);
    const { logo } = this.found;
    return logo
      ? html`<h1 class="detail-logo" data-key="logo"><img src="${logo}" alt="${name}"></h1>`
      : html`<h1 class="detail-title" data-key="title">${name}</h1>`;
  }

  /**
   * Empty strings fall through just as missing values do. The last step matters when cleaning
   * leaves nothing of the copy's name: the raw name then shows rather than a blank.
   */
  detailDisplayName(copyName: string): string {
    return (
      this.found.details.title || this.host.currentGroup?.displayName || cleanTitleName(copyName) || copyName
    );
  }

  detailRating(providerRating: string): string {
    const { currentGroup } = this.host;
    const rating = currentGroup ? ratingValue(currentGroup) : 0;
    return rating ? translate('catalog.tmdbRating', { rating: oneDecimal(rating) }) : providerRating;
  }

  detailOverview(providerPlot: string): string {
    return this.found.details.overview || this.host.currentGroup?.overview || providerPlot;
  }

  detailBackdropUrl(): string {
    const { currentGroup } = this.host;
    return currentGroup ? backdropUrl(currentGroup) : '';
  }

  detailTrailerKey(): string {
    return this.found.details.trailer;
  }

  titleTmdbId(providerTmdbId: string): string {
    return tmdbIdOf(this.host.currentGroup, providerTmdbId);
  }

  /**
   * Empty without a known original language. Names are compared without regard to case: "Amélie"
   * beside "AMÉLIE" gives only the line about the language, while a different original name is
   * quoted as well.
   */
  originalTitleLine(): string {
    const { originalLanguage, originalName = '', displayName = '' } = this.host.currentGroup ?? {};
    if (!originalLanguage) return '';
    return originalName && originalName.toLowerCase() !== displayName.toLowerCase()
      ? translateWithLanguage('catalog.originalTitleIn', originalLanguage, { title: originalName })
      : translateWithLanguage('catalog.originalLanguage', originalLanguage);
  }

  plotBlock(overview: string): SafeMarkup | null {
    return this.plot.markup(overview);
  }

  // The viewer's opinion

  opinionButtons(): SafeMarkup | null {
    const { account, home, page } = this.host;
    const key = page.opinionKey();
    if (!key || !account) return null;
    const opinion = home.recommendationContext.opinions[key];
    const button = (action: 'like' | 'dislike', isSet: boolean) => {
      const label = translate(`catalog.${action}`);
      return html`<button type="button" class="control-button detail-button detail-opinion" data-focusable data-key="${action}"
        data-action="${action}" aria-label="${label}" title="${label}" aria-pressed="${isSet}">${raw(thumbIcon(action === 'like', isSet))}</button>`;
    };
    return html`${button('like', opinion === 1)}${button('dislike', opinion === -1)}`;
  }

  /**
   * Pressing the opinion that is already set takes it back: with 1 stored, 1 gives 0 and -1 gives
   * -1. Without an account or a key nothing is stored or drawn.
   */
  toggleOpinion(value: 1 | -1): void {
    const { account, home, kind, page } = this.host;
    const key = page.opinionKey();
    if (!key || !account) return;
    const opinion = home.recommendationContext.opinions[key] === value ? 0 : value;
    StorageService.setTitleOpinion(account.id, kind.catalogKind, key, opinion);
    const message = { 1: 'catalog.liked', [-1]: 'catalog.disliked', 0: 'catalog.opinionCleared' } as const;
    showToast(translate(message[opinion]));
    page.renderDetail();
  }

  // Under the page

  detailExtras(): SafeMarkup | null {
    if (this.isPersonOpen) return this.person.markup();
    const { collections, related, details } = this.found;
    return html`<div class="detail-discovery" data-key="discovery">
      ${collections.map(({ key, name, titles }) =>
        detailSection(
          `collection:${key}`,
          name,
          detailTitleRow(
            this.ofThisKind(titles.slice(0, CONFIG.TMDB.ROW_TITLE_CAP)),
            key,
            this.host.currentGroup,
          ),
        ),
      )}
      ${details.people.length > 0 ? detailSection('cast', translate('catalog.cast'), castRow(details.people)) : null}
      ${related.length > 0 ? detailSection('related', translate('catalog.moreLikeThis'), detailTitleRow(this.ofThisKind(related))) : null}
    </div>`;
  }

  private ofThisKind(titles: readonly TitleGroup[]): PersonTitle[] {
    return titles.map((group) => ({ kind: this.host.kind.catalogKind, group }));
  }

  afterDrawing(): void {
    const { container, requestSignal } = this.host;
    // Folding comes before scrolling, since cutting the text changes the height of the page.
    (this.isPersonOpen ? this.person.biography : this.plot).fit(container);
    // Compared with null because 0 is a real target: openPerson() asks for the top with it.
    if (this.nextScroll !== null)
      pageScroller(container)?.scrollTo({ top: this.nextScroll, behavior: 'instant' });
    this.nextScroll = null;
    // Only an aborted signal lets a drawing start the search, so the redraws that arriving answers
    // cause don't start it again.
    if (!this.discovery.signal.aborted || !requestSignal) return;
    this.discovery.search();
    // The signal is read only after search(), because the panel drops answers that come under an
    // aborted one.
    this.person.load(this.discovery.signal);
  }

  get isPersonOpen(): boolean {
    return this.person.isOpen;
  }

  closePerson(): boolean {
    if (!this.isPersonOpen) return false;
    this.person.close();
    // Set before the redraw, because afterDrawing() applies it once and then clears it.
    this.nextScroll = this.scrollBehindPerson;
    this.host.page.renderDetail();
    return true;
  }

  select(element: HTMLElement): boolean {
    // Data attributes are strings: the first person's index arrives as "0", which is truthy, so
    // that card opens like the others.
    const { key, trailer, personIndex, libraryKind, libraryKey } = element.dataset;
    if (key === 'detail-plot' || key === 'person-bio') {
      (key === 'detail-plot' ? this.plot : this.person.biography).toggle();
      this.host.page.renderDetail();
    } else if (trailer) {
      this.host.handlers.onPlayTrailer(trailer);
    } else if (personIndex) {
      this.openPerson(Number(personIndex));
    } else if (libraryKind && libraryKey) {
      const { related, collections } = this.found;
      const shown = [
        ...this.person.titles,
        ...this.ofThisKind([...related, ...collections.flatMap(({ titles }) => titles)]),
      ];
      const title = shown.find(({ kind, group }) => kind === libraryKind && group.key === libraryKey);
      // From a person's panel, the focus returns to that person's card and not to the title's: the
      // panel is closed when the page is opened again, and its own cards are gone.
      if (title) this.openTitle(title, this.person.key || (key ?? ''));
    } else {
      return false;
    }
    return true;
  }

  private openPerson(index: number): void {
    const person = this.found.details.people[index];
    if (!person) return;
    // Read while the title's page still stands; the redraw below puts the panel in its place.
    this.scrollBehindPerson = pageScroller(this.host.container)?.scrollTop ?? 0;
    this.nextScroll = 0;
    this.person.open(person, this.discovery.signal);
    this.host.page.renderDetail();
  }

  /** Back leads here again, to the same card, and from here to where this page's own Back leads. */
  private openTitle({ kind, group }: PersonTitle, focusKey: string): void {
    const { account, currentGroup, handlers, kind: own } = this.host;
    if (!account) return;
    if (kind === own.catalogKind && group.key === currentGroup?.key) {
      this.showTop();
      return;
    }
    const { found } = this;
    // Taken while this page is still the open one. If a list led to A and A opens B, Back from B
    // reopens A with this same `onBack`, so Back from A leads to the list and not to B again.
    const onBack = this.host.wayBack();
    const reopen = (shown: TitleGroup) => {
      this.left = { titleKey: shown.key, found, focusKey };
      handlers.onOpenCatalogTitle(account, own.catalogKind, shown, onBack);
    };
    // Without a current title there is no page to reopen, so Back goes straight to where this
    // page's own would have led.
    handlers.onOpenCatalogTitle(account, kind, group, currentGroup ? () => reopen(currentGroup) : onBack);
  }

  /** The title whose page this is was chosen in one of its rows. */
  private showTop(): void {
    // Closing comes first, as it redraws the page in which the button is then looked for.
    this.closePerson();
    this.host.nav.focusBySelector('.detail-actions [data-focusable]');
  }
}
