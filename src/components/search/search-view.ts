/** What is found for the text of the tab bar's search box: films, series, channels and programmes. */

import { translate } from '../../i18n/translate';
import type { TitleGroup } from '../../services/catalog/title-group';
import { channelStore } from '../../services/channels/channel-store';
import type { CatchupInfo } from '../../services/guide/guide-types';
import type { Channel } from '../../services/playlist/channel';
import { reminderStore } from '../../services/reminders/reminder-store';
import { isEmpty } from '../../services/search/search-results';
import { SearchSession } from '../../services/search/search-session';
import type { SearchedProgramme } from '../../services/search/searched-programmes';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { onMinute } from '../../services/timing/minutes';
import type { AppView } from '../app/app-view';
import { onLogoFailure } from '../channels/channel-logos';
import { ProgrammeActions } from '../guide/programme-actions';
import { FrameDrawing } from '../toolkit/frame-drawing';
import { SEARCH_ICON } from '../toolkit/glyphs';
import { html, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { areKeysInUse } from '../toolkit/key-input';
import type { FocusHolder } from '../toolkit/long-list';
import { morph } from '../toolkit/morph';
import type { NavDirection } from '../toolkit/nav-geometry';
import { quietPage } from '../toolkit/quiet-page';
import { SpatialNavigator } from '../toolkit/spatial-navigator';
import { type GridKind, programmeAction, RESULTS } from './result-cards';
import { ResultGrid } from './result-grid';
import { ResultSections } from './result-sections';

export interface SearchViewHandlers {
  onRevealTabBar(): void;
  tabBarFocused(): boolean;
  onBack(): void;
  onPlayChannel(index: number, catchup?: CatchupInfo): void;
  onOpenMovie(account: PlaylistSource, group: TitleGroup): void;
  onOpenSeries(account: PlaylistSource, group: TitleGroup): void;
}

/** Earlier results stay this long while another text is being looked for: most answers come sooner. */
const HINT_AFTER_MS = 400;

/**
 * Joins the search session, which finds, with the sections and the grid, which draw. Changes from
 * outside go through render(), which waits for a frame; steps that need the new elements at once
 * call draw() directly. The grid covers the sections while its kind is set.
 */
export class SearchView implements AppView {
  private active = false;
  private account: PlaylistSource | null = null;
  private query = '';
  /** The viewer has gone down into results that aren't there yet. */
  private wantsFocus = false;
  private hint: ReturnType<typeof setTimeout> | undefined;
  private showsHint = false;
  private readonly nav: SpatialNavigator;
  private readonly sections: ResultSections;
  private readonly grid: ResultGrid;
  private readonly drawing = new FrameDrawing(() => this.draw());
  private readonly session = new SearchSession({ onChange: (isNew) => this.onResults(isNew) });
  /**
   * The handlers are reached inside the callbacks, since fields may be set up before the
   * constructor's parameters are stored on the object.
   */
  private readonly programmes = new ProgrammeActions({
    onPlay: (index, catchup) => this.handlers.onPlayChannel(index, catchup),
    onChange: () => this.render(),
  });

  constructor(
    private readonly container: HTMLElement,
    private readonly handlers: SearchViewHandlers,
  ) {
    this.nav = new SpatialNavigator(container);
    // Inside the getter below, "this" is the focus holder itself, so the navigator is reached
    // through this constant.
    const { nav } = this;
    const focus: FocusHolder = {
      get focused() {
        return nav.focused;
      },
      focus(element) {
        // Compared before the navigator is told, because afterwards the two would be equal every
        // time.
        const isMoved = element !== nav.focused;
        nav.focus(element);
        if (isMoved) sectionOf(element)?.scrollIntoView({ block: 'nearest' }); // not for the pointer, which would lose it
        // While the tab bar has the focus, a list may still move its place here, but no second
        // ring may show.
        if (handlers.tabBarFocused()) nav.clearHighlight();
      },
    };
    this.sections = new ResultSections(container, focus);
    this.grid = new ResultGrid(container, focus);
    container.addEventListener('pointerleave', () => {
      if (!areKeysInUse()) nav.clearHighlight();
    });
    // Scroll events of inner elements don't bubble, so they are caught on their way down.
    container.addEventListener('scroll', ({ target }) => this.onScroll(target), true);
    // Without an open grid the wheel keeps its default behaviour. With one, the list moves itself,
    // and more results are asked for when that brings the focus near the end.
    container.addEventListener('nav:wheel', (event) => {
      if (!this.grid.list) return;
      event.preventDefault();
      if (this.grid.list.onWheel(event.detail) && this.grid.isNearEnd) this.session.expand();
    });
    reminderStore.onChange(() => this.render());
    onLogoFailure(() => this.render());
    onMinute(() => this.render()); // a programme may have begun
  }

  // For the application

  get isActive(): boolean {
    return this.active;
  }

  get isPromptVisible(): boolean {
    return this.programmes.resumePrompt.visible;
  }

  /** Begins with nothing typed. */
  async open(account: PlaylistSource | null): Promise<void> {
    this.resume(account);
    await this.setQuery('');
  }

  deactivate(): void {
    if (!this.active) return;
    this.active = false;
    this.session.close();
  }

  scheduleQuery(text: string): void {
    void this.setQuery(text);
  }

  /** Completes when the results are there, or something else is looked for. */
  async setQuery(text: string): Promise<void> {
    this.query = text.trim();
    // Another text closes the grid and drops a pending wish for the focus, as both belonged to the
    // results before.
    this.grid.kind = null;
    this.wantsFocus = false;
    clearTimeout(this.hint);
    // An answer after 250 ms replaces the earlier results directly. One after 600 ms leaves them
    // up until 400 and shows the loading notice from then on. Each new text starts the wait
    // afresh.
    this.hint = setTimeout(() => {
      this.showsHint = true;
      this.render();
    }, HINT_AFTER_MS);
    // Begun before the state is told, so that the state written to the page is that of this search
    // and not of the one before.
    const answer = this.session.search(text);
    this.tellState();
    await answer;
  }

  /**
   * On the screen again, with what was found: the viewer may see less now, or have another account.
   * @param text is looked for anew when the search was closed meanwhile
   */
  onShown(account: PlaylistSource | null, text: string): void {
    this.resume(account);
    // The query is kept trimmed, so the text is trimmed for the comparison, too; otherwise a space
    // at its end would start the same search again.
    if (text.trim() !== this.query) void this.setQuery(text);
    this.draw();
    this.restoreFocusRing();
  }

  private resume(account: PlaylistSource | null): void {
    this.active = true;
    this.account = account;
    this.session.open(account);
  }

  dismissPrompt(): void {
    this.programmes.dismiss();
  }

  // Drawing

  render(): void {
    this.drawing.request();
  }

  /** For whoever drives the page from outside: the results on it are another text's until the answer is there. */
  private tellState(): void {
    const { dataset } = this.container;
    dataset.searchQuery = this.query;
    dataset.searchPending = String(this.session.isSearching);
  }

  private onResults(isNew: boolean): void {
    const { session, sections, nav } = this;
    this.tellState();
    // Taking the hint back here lets the next search keep these results on the screen for its own
    // first moments.
    if (!session.isSearching) {
      clearTimeout(this.hint);
      this.showsHint = false;
    }
    // The old focus goes before the drawing: it would otherwise serve as the fixed point that
    // draw() holds in place, although the sections begin at the top again.
    if (isNew) {
      nav.focus(null);
      sections.restart();
    }
    this.draw();
    // After the drawing, since the cards have to exist before one can be focused. A hidden view
    // leaves the focus alone.
    if (this.wantsFocus && !this.isWaiting && this.container.checkVisibility()) this.focusFirstResult();
  }

  /** There is nothing to go to, but may be in a moment. */
  private get isWaiting(): boolean {
    const { session } = this;
    return session.isSearching || (session.isLoadingLibrary && isEmpty(session.results));
  }

  private draw(): void {
    // A direct call does the work of a frame already asked for, so that one is dropped.
    this.drawing.cancel();
    const { session, sections, grid, container, nav } = this;
    sections.show(session.results, this.account !== null);
    grid.show(session.results);
    if (!this.query) container.replaceChildren();
    // Until the hint is due, what is on the screen stays as it is, although the sections and the
    // grid have been given the session's present results.
    const keepsEarlier = session.isSearching && !this.showsHint;
    // A hidden container is left undrawn, as positions can't be measured in it; onShown() draws
    // when it is back.
    if (!this.query || keepsEarlier || !container.checkVisibility()) return;
    const lists = grid.list ? [grid.list] : sections.lists;
    // With nothing focused this is true as well. It is false just for a focused element that lacks
    // its ring, and then the ring is taken off again at the end.
    const isMarked = nav.focused?.classList.contains('focused') !== false;
    const section = sectionOf(nav.focused);
    // The focused section's place is noted before the change. If it stood at 500 and a rail that
    // came in above moves it to 620, the container is scrolled by 120 and it stands at 500 again.
    const top = section?.getBoundingClientRect().top ?? 0;
    for (const list of lists) list.beforeDrawing();
    morph(container, this.markup());
    // What has come in above doesn't push it away.
    if (section?.isConnected) section.parentElement!.scrollTop += section.getBoundingClientRect().top - top;
    for (const list of lists) list.afterDrawing();
    nav.clearDetachedFocus();
    if (!isMarked) nav.clearHighlight(); // the pointer has left it
  }

  private markup(): SafeMarkup {
    const { session, grid, query } = this;
    // Comes first, because a drawing during a search gets this far just when the hint is due.
    if (session.isSearching) return notice('search.loading');
    if (grid.kind) return grid.markup(grid.kind, query);
    if (!isEmpty(session.results)) return this.sections.markup();
    return notice(session.isLoadingLibrary ? 'search.indexing' : 'search.empty');
  }

  // The focus

  clearFocusRing(): void {
    this.wantsFocus = false;
    // The wish for the focus is dropped as well, or results that come later would pull it back
    // from where the viewer has gone.
    this.nav.clearHighlight();
  }

  restoreFocusRing(): void {
    const { nav, handlers, container } = this;
    if (handlers.tabBarFocused()) return;
    // The former element can have been removed while the view was away; then the focus starts
    // again at the first result.
    if (nav.focused && container.contains(nav.focused)) nav.restoreHighlight();
    else this.focusFirstResult();
  }

  /** Down from the search box. Results that are on their way get the focus when they come. */
  focusFirstResult(): void {
    this.wantsFocus = this.isWaiting;
    if (this.wantsFocus) return;
    // An open grid decides alone: a false from it doesn't lead on to the sections, since ?? passes
    // over null and undefined but not false. Without anything to focus, the viewer gets the tab
    // bar back.
    const hasFocus = this.grid.list?.focus(0) ?? this.sections.focusFirst();
    if (!hasFocus) this.handlers.onRevealTabBar();
  }

  handleAction(action: KeyAction): void {
    // The prompt is asked before the page, so that keys meant for it don't also move the focus
    // behind it. An action that showHighlight() answers with true ends there, too, without a move.
    if (this.programmes.resumePrompt.handleAction(action)) return;
    if (this.nav.showHighlight(action)) return;
    switch (action) {
      case 'up':
      case 'down':
      case 'left':
      case 'right':
        this.move(action);
        break;
      case 'select':
        this.activate(this.nav.focused);
        break;
      case 'back':
        // Back leaves an open grid for the sections first; the next one leaves the search.
        if (this.grid.kind) this.closeGrid(this.grid.kind);
        else this.handlers.onBack();
    }
  }

  private move(direction: NavDirection): void {
    const { grid, sections, session } = this;
    const hasMoved = grid.list ? grid.list.move(direction) : sections.move(direction);
    if (direction === 'up' && !hasMoved) {
      this.nav.clearHighlight();
      this.handlers.onRevealTabBar();
      return;
    }
    // Nothing lies that way, so the ring is shown again on the element that had it.
    if (!hasMoved) this.nav.restoreHighlight();
    // Asked even when the focus couldn't move: pressing down on the last programme is a request
    // for more, too.
    if (grid.list ? grid.isNearEnd : sections.isAtEnd) {
      session.expand();
    }
  }

  private onScroll(element: EventTarget | null): void {
    for (const list of this.sections.lists) list.onScroll(element);
    const { scrollTop, clientHeight, scrollHeight } = element as Element;
    const isLong = (element as Element).matches('.search-rows');
    // Asks for more once less than one visible height remains below. With 800 in sight of 3000,
    // that is from a scrollTop above 1400.
    if (isLong && scrollTop + 2 * clientHeight > scrollHeight) this.session.expand();
  }

  // What OK does

  private activate(element: HTMLElement | null): void {
    const { account, handlers } = this;
    const { movies, series, channels, programmes } = this.session.results;
    // The prefixes let at most one of the lookups below match. The card for all results has a key
    // beginning with "all:", which matches none of them.
    const key = element?.dataset.key;
    if (element?.dataset.searchViewAll) this.openGrid(element.dataset.searchViewAll as GridKind);
    const film = movies.items.find((title) => RESULTS.movies.keyOf(title) === key);
    // Titles need the account they are opened with; without one, OK does nothing on them.
    if (film && account) handlers.onOpenMovie(account, film);
    const show = series.items.find((title) => RESULTS.series.keyOf(title) === key);
    if (show && account) handlers.onOpenSeries(account, show);
    const channel = channels.items.find((one) => RESULTS.channels.keyOf(one) === key);
    if (channel) this.playLive(channel);
    const programme = programmes.items.find((one) => RESULTS.programmes.keyOf(one) === key);
    if (programme) this.activateProgramme(programme);
  }

  /** As its row says: only one that offered the archive tells that it isn't there. */
  private activateProgramme(found: SearchedProgramme): void {
    if (programmeAction(found) === 'openChannel') this.playLive(found.channel);
    else void this.programmes.activateProgramme(channelStore.placeOf(found.channel), found.programme);
  }

  private playLive(channel: Channel): void {
    const index = channelStore.placeOf(channel);
    // A channel without a place in the store has a negative index and isn't played.
    if (index >= 0) this.handlers.onPlayChannel(index);
  }

  private openGrid(kind: GridKind): void {
    // The order matters: the kind is set, the drawing puts the cards on the page, and then the
    // first of them can take the focus.
    this.grid.open(kind);
    this.draw();
    this.grid.list?.focus(0);
  }

  private closeGrid(kind: GridKind): void {
    // Cleared before the drawing, so that it brings the sections back. The focus then returns to
    // the last card of that kind's rail, from which the grid was opened.
    this.grid.kind = null;
    this.draw();
    this.sections.focusAll(kind);
  }
}

function notice(text: 'search.loading' | 'search.indexing' | 'search.empty'): SafeMarkup {
  return html`<div class="search-notice" data-key="notice">${quietPage(SEARCH_ICON, translate(text), '')}</div>`;
}

/**
 * Null for a card in the grid, which stands in no section; the scrolling and the holding in place
 * are then left out.
 */
function sectionOf(result: HTMLElement | null): Element | null {
  return result?.closest('.search-section') ?? null;
}
