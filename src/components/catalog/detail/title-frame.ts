/**
 * What the pages of films and series have in common: the picture behind everything, the head with its row of buttons, and
 * what follows below. Whatever arrives late, the buttons stay where they are and the focus where the viewer put it.
 */

import { translate } from '../../../i18n/translate';
import { PLAY_ICON, watchlistIcon } from '../../toolkit/glyphs';
import { cssUrl, html, raw, type SafeMarkup } from '../../toolkit/html';
import { morph } from '../../toolkit/morph';
import { type CatalogHost, type CatalogItem, itemId } from '../catalog-host';
import { poster } from '../poster';
import { listedCopies } from '../watchlist';
import { pageScroller, showWholeRow } from './page-scrolling';
import { factsLine } from './title-rows';

export interface TitlePageContent {
  /** The copy that the page shows. */
  item: CatalogItem;
  /** Its picture where the details have another; stands on the page when there is no picture for all of it. */
  poster: string;
  /** Year, length, genres …; empty ones are left out. */
  facts: readonly string[];
  /** As the provider tells it. */
  plot: string;
  /** What plays, the best first: it gets the focus unless the viewer has moved it. */
  playButtons: readonly SafeMarkup[];
  retryButton: SafeMarkup | null;
  subtitles: SafeMarkup | null;
  /** Seasons and episodes. */
  below?: SafeMarkup | null;
}

export interface TitleButton {
  /** Also its `data-action`. */
  key: string;
  label: string;
  icon?: string;
  isMain?: boolean;
  /** More `data-…` attributes, by their names without "data-". */
  data?: Readonly<Record<string, string>>;
}

export function titleButton({ key, label, icon, isMain = false, data = {} }: TitleButton): SafeMarkup {
  const more = Object.entries(data).map(([name, value]) => html` data-${name}="${value}"`);
  return html`<button type="button" class="control-button detail-button ${isMain ? 'is-main' : ''}" data-focusable
    data-key="${key}" data-action="${key}"${more}>${icon && raw(icon)}<span>${label}</span></button>`;
}

export function playButton(button: Omit<TitleButton, 'icon'>): SafeMarkup {
  return titleButton({ ...button, icon: PLAY_ICON });
}

/** Names a title's page: that of another account's title is another one. */
export function pageIdentity({ currentGroup }: CatalogHost, item: CatalogItem): string {
  return `${item.accountId}:${currentGroup?.key || `id:${itemId(item)}`}`;
}

export class TitleFrame {
  private identity = '';
  /** The page was seen whole: what comes back shows at once. */
  private isSettled = false;
  /** Where the page itself put the focus. */
  private restingKey = '';
  /** Where the focus was before a person's panel took the page's place. */
  private keyBehindPerson = '';

  constructor(private readonly host: CatalogHost) {}

  get scroller(): HTMLElement | null {
    return pageScroller(this.host.container);
  }

  /** The page is left: the next one starts at its top. */
  forget(): void {
    this.identity = '';
  }

  /** The page makes room for the player or another section: it has been seen, and comes back whole. */
  settle(): void {
    this.isSettled = true;
    this.scroller?.classList.add('is-settled');
  }

  /** @param restoreFocus false while the page scrolls: the focus stays, even if it is out of sight */
  draw(content: TitlePageContent, restoreFocus = true): void {
    const { container, nav, extras, handlers } = this.host;
    const identity = pageIdentity(this.host, content.item);
    const isNew = identity !== this.identity;
    this.identity = identity;
    if (isNew) this.keyBehindPerson = '';
    const before = nav.focused && container.contains(nav.focused) ? nav.focused : null;
    const isMarked = before === null || before.classList.contains('focused');
    const topBefore = before?.getBoundingClientRect().top ?? 0;
    const focusedKey = isNew ? extras.takeFocusKey() : (before?.dataset.key ?? '');
    if (isNew) this.isSettled = focusedKey !== '';
    if (extras.isPersonOpen) this.settle();

    this.host.updateTabBar();
    const backdrop = extras.detailBackdropUrl() || content.poster;
    const hasPoster = !this.host.currentGroup?.backdrop; // what stands in for it is a poster
    const inside = extras.isPersonOpen ? extras.detailExtras() : this.page(content, hasPoster);
    morph(
      container,
      html`${backdrop && html`<div class="detail-backdrop ${hasPoster ? 'is-poster' : ''}" data-key="backdrop" style="background-image:${cssUrl(backdrop)}"></div>`}
        <div class="detail-scroll ${backdrop ? 'detail-scroll--stage' : ''} ${this.isSettled ? 'is-settled' : ''}" data-key="page:${identity}" data-nav-container
          data-smooth-scroll>${inside}</div>`,
    );
    extras.afterDrawing();

    if (restoreFocus) this.placeFocus(focusedKey, isNew);
    else {
      nav.clearDetachedFocus();
      nav.focused?.classList.add('focused');
    }
    if (handlers.tabBarFocused() || (!isNew && !isMarked)) nav.clearHighlight();
    else if (restoreFocus && before && before === nav.focused) this.holdInSight(before, topBefore);
  }

  /** What came in above the focus doesn't push it off the screen: it stays where the viewer saw it. */
  holdInSight(focused: HTMLElement, topBefore: number): void {
    const { scroller } = this;
    const { top, bottom } = focused.getBoundingClientRect();
    if (!scroller || top === topBefore || (top >= 0 && bottom <= scroller.getBoundingClientRect().bottom))
      return;
    scroller.scrollBy({ top: top - topBefore, behavior: 'instant' });
    focused.scrollIntoView({ block: 'nearest', behavior: 'instant' });
    showWholeRow(focused);
  }

  private placeFocus(focusedKey: string, isNew: boolean): void {
    const { container, nav, extras } = this.host;
    const find = (key: string) =>
      key ? container.querySelector<HTMLElement>(`[data-focusable][data-key="${CSS.escape(key)}"]`) : null;
    if (extras.isPersonOpen) {
      this.keyBehindPerson ||= focusedKey;
      this.placePersonFocus(focusedKey === this.restingKey ? null : find(focusedKey));
      return;
    }
    const wantedKey = this.keyBehindPerson || focusedKey;
    this.keyBehindPerson = '';
    const main = container.querySelector<HTMLElement>('.detail-actions [data-focusable]');
    const isResting = wantedKey === this.restingKey;
    const target = (isResting ? null : find(wantedKey)) ?? main;
    this.restingKey = main?.dataset.key ?? '';
    if (target) nav.focus(target, !isNew);
    else if (!nav.focusFirst()) nav.focus(null);
    // Back from a similar title the page stands where it was left, without travelling there.
    if (isNew && target !== main) target?.scrollIntoView({ block: 'center', behavior: 'instant' });
  }

  /** Titles come in one after the other, above others too: until the viewer moves, the first one has the focus. */
  private placePersonFocus(kept: HTMLElement | null): void {
    const { container, nav } = this.host;
    if (kept) {
      nav.focus(kept);
      return;
    }
    const first = container.querySelector<HTMLElement>('.person-panel-titles [data-focusable]');
    if (first) nav.focus(first);
    else if (!nav.focusFirst()) nav.focus(null);
    this.restingKey = nav.focused?.dataset.key ?? '';
  }

  private page(content: TitlePageContent, hasPoster: boolean): SafeMarkup {
    const { extras, versions } = this.host;
    const { item, facts, plot, subtitles, below } = content;
    return html`<header class="detail-head" data-key="head">
        <div class="detail-words" data-key="words">
          ${extras.detailTitleBlock(item.name)}
          ${factsLine(facts)}
          ${extras.plotBlock(extras.detailOverview(plot))}
        </div>
        <div class="detail-actions" data-key="actions">${this.actions(content)}</div>
        ${hasPoster ? html`<div class="detail-poster" data-key="poster">${poster(content.poster, extras.detailDisplayName(item.name), true)}</div>` : null}
      </header>
      <div class="detail-subtitles" data-key="subtitles">${subtitles}</div>
      ${versions.versionsBlock(itemId(item))}
      ${below}
      ${extras.detailExtras()}`;
  }

  private actions({ item, playButtons, retryButton }: TitlePageContent): SafeMarkup {
    const { currentGroup, extras, kind } = this.host;
    const trailer = extras.detailTrailerKey();
    const copy = { accountId: item.accountId, kind: kind.watchlistKind, itemId: itemId(item) };
    const isListed = listedCopies(copy, currentGroup?.versions).length > 0;
    const label = translate(isListed ? 'catalog.removeWatchlist' : 'catalog.addWatchlist');
    return html`${playButtons}
      ${trailer && titleButton({ key: 'trailer', label: translate('catalog.trailer'), icon: PLAY_ICON, data: { trailer } })}
      ${titleButton({ key: 'watchlist', label, icon: watchlistIcon(isListed) })}
      ${extras.opinionButtons()}
      ${retryButton}`;
  }
}
