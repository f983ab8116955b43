/** The channel list that slides in from the left over the full-screen picture, with its groups beside it. */

import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { recentlyWatched } from '../../services/channels/recently-watched';
import type { CatchupInfo } from '../../services/guide/guide-types';
import { ALL_CHANNELS } from '../../services/playlist/channel';
import type { LiveScope } from '../live/live-scope';
import { query } from '../toolkit/elements';
import type { KeyAction } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';
import { showToast } from '../toolkit/toast';
import { Marquee } from './marquee';
import { ScrollingRows } from './scrolling-rows';
import { listenToSidebar, type SidebarPane } from './sidebar-events';
import { SEARCH_FIELD, SidebarFocus } from './sidebar-focus';
import { widestGroup } from './sidebar-groups';
import { SidebarLogos } from './sidebar-logos';
import { type ChannelPane, type GroupPane, sidebarMarkup } from './sidebar-markup';
import { SidebarPointer } from './sidebar-pointer';
import { SidebarSearchField } from './sidebar-search-field';
import { type SidebarEntry, SidebarSource } from './sidebar-source';
import { SlidePanel } from './slide-panel';

const HIDE_MS = 5000;
const CHANNEL_ROW_HEIGHT = 88;
const GROUP_ROW_HEIGHT = 64;

export type SelectChannel = (index: number, catchup: CatchupInfo | undefined, scope: LiveScope) => void;

/**
 * Input changes the flags, the `source`, the `focus` and the row scrollers, and `render()` then
 * draws the panel from all of them; nothing is kept in the markup alone. Between `show()` and the
 * end of the slide, `opening` holds back running text and logos, and `finishDrawing()` catches up
 * on both. Whatever waits for an answer checks `isVisible` again afterwards, since the sidebar may
 * have closed meanwhile.
 */
export class Sidebar {
  /**
   * Turns false at the start of `hide()`, not at the end of the slide, so late answers and timers
   * find a closed sidebar and draw nothing.
   */
  private isVisible = false;
  /** The panel still slides in; whatever would make that stutter waits. */
  private opening = false;
  private groupsExpanded = false;
  /** The groups' rows are drawn from their first use on, which makes the opening lighter. */
  private groupsDrawn = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  private readonly panel = new SlidePanel(() => query('#player-sidebar', this.playerView));
  private readonly focus = new SidebarFocus(() => this.panel.element);
  private readonly source = new SidebarSource();
  private readonly marquee = new Marquee();
  /**
   * `noteError` records the address as failed before it calls back, so the drawing that follows
   * can already learn of it through `hasFailed`.
   */
  private readonly logos = new SidebarLogos(
    () => this.panel.element,
    () => this.render(),
  );
  private readonly channelRows = new ScrollingRows(
    CHANNEL_ROW_HEIGHT,
    () => this.find('.sidebar-channels [data-rows]'),
    () => this.render(),
  );
  private readonly groupRows = new ScrollingRows(
    GROUP_ROW_HEIGHT,
    () => this.find('.sidebar-groups [data-rows]'),
    () => this.render(),
  );
  private readonly pointer = new SidebarPointer({
    // While the viewer types, the pointer logic counts as idle just as it does when the sidebar is
    // closed.
    isIdle: () => !this.isVisible || this.keyboardOn,
    isOpening: () => this.opening,
    isGroupsOpen: () => this.groupsExpanded,
    groupPaneWidth: () => this.find('.sidebar-groups')?.offsetWidth ?? 0,
    openGroups: () => this.openGroups(),
    closeGroups: () => this.closeGroups(),
    hide: () => this.hide(),
    resetTimer: () => this.resetTimer(),
  });
  private readonly searchField = new SidebarSearchField({
    find: () => query<HTMLInputElement>('input', this.panel.element ?? this.playerView),
    isOpen: () => this.isVisible,
    onText: (text) => void this.search(text),
    onTyping: (on) => this.noteTyping(on),
    onLeave: () => this.leaveSearchField(),
  });

  /**
   * `getCurrentCatchupStart` gives null for live playback, which is also its default;
   * `isPlaying()` compares rows against it.
   */
  constructor(
    private readonly playerView: HTMLElement,
    private readonly getCurrentIndex: () => number,
    private readonly onSelectChannel: SelectChannel,
    private readonly getCurrentCatchupStart: () => number | null = () => null,
  ) {
    // The listeners are attached here and nowhere else, so the panel must already be inside
    // `playerView` when the sidebar is built. Drawing changes what the panel holds, not the panel
    // itself, and so they stay.
    const { element } = this.panel;
    if (element) this.listen(element);
  }

  get visible(): boolean {
    return this.isVisible;
  }

  /** The viewer types in the search field. */
  get keyboardOn(): boolean {
    return this.searchField.isTyping;
  }

  /** A pointer further right has left the sidebar. */
  get pointerDismissX(): number {
    return this.pointer.dismissX;
  }

  /**
   * The order matters: the source is refreshed before the playing channel is looked up in it, and
   * the focus is placed before `render()`, which draws the rows around it. `slideIn()` may start
   * before the drawing, because what follows its `await` can't run until this method has returned.
   */
  show(): void {
    if (this.isVisible) return;
    this.isVisible = true;
    this.opening = true;
    this.focus.enter('channels');
    this.groupsExpanded = false;
    this.groupsDrawn = false;
    this.source.clearSearch();
    this.source.refresh();
    this.pointer.reset();
    void this.slideIn();
    this.focusPlayingChannel(true);
    this.render();
    this.resetTimer();
  }

  hide(): void {
    if (!this.isVisible) return;
    // Set before the search field loses its focus: should that report the end of typing, the
    // `hide()` in `noteTyping()` returns at once instead of running a second time.
    this.isVisible = false;
    this.opening = false;
    clearTimeout(this.timer);
    this.pointer.reset();
    this.logos.cancel();
    this.marquee.follow(null);
    this.source.release();
    this.searchField.blur();
    void this.panel.slideOut();
  }

  /** After favourites, health records or the channel list changed. */
  refresh(): void {
    if (!this.isVisible) return;
    this.source.refresh();
    // While the viewer types, the focus stays in the search field instead of jumping to the
    // playing channel.
    if (!this.keyboardOn) this.focusPlayingChannel(false);
    // The same query is asked again, and `showResults()` draws a second time once its answer is
    // there.
    if (this.source.isSearchOutdated) void this.showResults(this.source.search(this.source.query));
    this.render();
    this.resetTimer();
  }

  resetTimer(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      // Typing or a resting pointer puts the closing off by another full period. With a pointer
      // over the panel at 5 s the next look is at 10 s; if it has left by 6 s and nothing else
      // restarts the timer, the sidebar closes at 10 s.
      if (this.keyboardOn || this.panel.element?.matches(':hover')) this.resetTimer();
      else this.hide();
    }, HIDE_MS);
  }

  handleAction(action: KeyAction): void {
    if (!this.isVisible) return;
    switch (action) {
      case 'left':
        this.resetTimer();
        // The groups can be open while the focus is among the channels, for instance after a group
        // was chosen; then this key only moves the focus back.
        if (this.groupsExpanded) this.enterPane('groups');
        else this.openGroups();
        break;
      case 'right':
        if (this.groupsExpanded) this.closeGroups();
        else this.hide();
        break;
      case 'up':
      case 'channel_up':
        this.moveFocus(-1);
        break;
      case 'down':
      case 'channel_down':
        this.moveFocus(1);
        break;
      case 'select':
        this.select();
        break;
    }
  }

  /** True when it closed the groups; otherwise the sidebar itself is to be closed. */
  handleBack(): boolean {
    if (!this.groupsExpanded) return false;
    this.closeGroups();
    return true;
  }

  /** True when the move was used. */
  handlePointerMove(x: number, overPanel: boolean): boolean {
    return this.pointer.move(x, overPanel);
  }

  private async slideIn(): Promise<void> {
    const isOpen = await this.panel.slideIn();
    // `hide()` clears `opening`, so a slide that was broken off by closing doesn't start the text
    // or the logos.
    if (!isOpen || !this.opening) return;
    this.opening = false;
    this.pointer.slideEnded();
    this.finishDrawing();
  }

  // The focus

  private moveFocus(delta: number): void {
    this.resetTimer();
    const { focus } = this;
    const isInGroups = focus.pane === 'groups';
    const last = (isInGroups ? this.source.groups : this.source).length - 1;
    const first = isInGroups ? 0 : SEARCH_FIELD;
    // Keeps the focus inside the list without wrapping round: with 3 groups, a step down from
    // position 2 gives min(2, 3) = 2. The channel pane's lower bound is the search field instead
    // of row 0.
    const position = Math.max(first, Math.min(last, focus.position + delta));
    focus.enter(focus.pane);
    focus.place(focus.pane, position);
    // A full drawing is needed only when `reveal()` reports that the rows had to move; otherwise
    // marking the new row is enough. The search field isn't a row and is never passed to
    // `reveal()`.
    if (position !== SEARCH_FIELD && this.rowsOf(focus.pane).reveal(position)) this.render();
    else this.markFocus();
  }

  private enterPane(pane: SidebarPane): void {
    this.focus.enter(pane);
    this.markFocus();
  }

  private markFocus(): void {
    this.focus.mark();
    if (!this.opening) this.marquee.follow(this.focus.row());
  }

  /** @param widen looks in all groups and then in all sources for a channel that isn't in the list */
  private focusPlayingChannel(widen: boolean): void {
    // Falls back to the first row when the channel isn't found, and to the search field when the
    // list is empty. It only places focus and scroll position; the callers draw afterwards.
    const { source } = this;
    let position = source.locate(this.getCurrentIndex(), widen);
    if (position < 0) position = source.length > 0 ? 0 : SEARCH_FIELD;
    this.focus.place('channels', position);
    this.channelRows.center(position, source.length);
  }

  // Groups and sources

  private openGroups(): void {
    this.pointer.endDwell();
    this.groupsExpanded = true;
    // Stays true until the next `show()`, so closing and reopening the groups keeps their rows.
    this.groupsDrawn = true;
    this.focus.enter('groups');
    this.focusSelectedGroup();
    this.render();
    void this.panel.comeToRest();
    this.resetTimer();
  }

  private closeGroups(): void {
    this.groupsExpanded = false;
    // The class is removed directly, without a drawing; `render()` would set the same from
    // `groupsExpanded`.
    this.panel.element?.classList.remove('groups-expanded');
    void this.panel.comeToRest();
    this.enterPane('channels');
    this.resetTimer();
  }

  private focusSelectedGroup(): void {
    const { groups } = this.source;
    const selected = groups.findIndex(({ id }) => id === this.source.group);
    // A selected group that is not in the list gives -1, which becomes the first row.
    this.focus.place('groups', Math.max(0, selected));
    this.groupRows.center(Math.max(0, selected), groups.length);
  }

  private selectGroup(position: number): void {
    const group = this.source.groups[position];
    if (!group) return;
    this.focus.place('groups', position);
    this.showList(group.id, this.source.playlist);
  }

  /**
   * `blur()` comes after the focus has been placed, because `noteTyping(false)` closes the sidebar
   * if the focus is still in the search field. The groups stay open.
   */
  private showList(group: string, playlist: string): void {
    this.source.select(group, playlist);
    this.source.clearSearch();
    this.focus.enter('channels');
    this.focusPlayingChannel(false);
    this.render();
    this.searchField.blur();
    this.resetTimer();
  }

  // Starting what is chosen

  private select(): void {
    const { focus } = this;
    if (focus.pane === 'groups') {
      this.selectGroup(focus.position);
    } else if (focus.isInSearchField) {
      this.searchField.focus();
    } else {
      this.resetTimer();
      void this.start(this.source.at(focus.position));
    }
  }

  private async start(entry: SidebarEntry | undefined): Promise<void> {
    if (!entry) return;
    // Read before the `await`, so the scope is the list in which the row was chosen, even if
    // another group is selected while the programme is looked up.
    const { group, playlist } = this.source;
    const scope: LiveScope = playlist ? { group, playlist } : { group };
    let catchup: CatchupInfo | undefined;
    if (entry.recent) {
      const info = await recentlyWatched.catchupInfo(entry.recent);
      if (!this.isVisible) return;
      // Without a programme to play the sidebar stays open, and its refreshed list is drawn again.
      if (!info) {
        showToast(translate('channel.catchupUnavailable'));
        this.source.refresh();
        this.render();
        return;
      }
      catchup = info;
    }
    this.onSelectChannel(entry.index, catchup, scope);
    this.hide();
  }

  /**
   * The channel alone isn't enough, as it can have a live row and recent programmes. If channel 4
   * plays live, its live row matches with null on both sides, while a recent row of channel 4 with
   * a start time doesn't.
   */
  private isPlaying({ index, recent }: SidebarEntry): boolean {
    return (
      index === this.getCurrentIndex() &&
      (recent?.progress.progStart ?? null) === this.getCurrentCatchupStart()
    );
  }

  // Search

  private async search(text: string): Promise<void> {
    // The search starts before the drawing, so the first drawing already works with the new query;
    // a second follows only if the promise gives true and the sidebar is still open.
    const results = this.source.search(text);
    this.focus.enter('channels');
    this.focus.place('channels', SEARCH_FIELD);
    this.channelRows.toTop();
    this.render();
    this.resetTimer();
    await this.showResults(results);
  }

  private async showResults(results: Promise<boolean>): Promise<void> {
    if ((await results) && this.isVisible) this.render();
  }

  private noteTyping(on: boolean): void {
    if (on) {
      this.focus.place('channels', SEARCH_FIELD);
      // Ending the typing with the focus still in the field closes the whole sidebar. Whoever
      // wants it to stay open must move the focus to a row first, as `leaveSearchField()` does.
      this.enterPane('channels');
    } else if (this.focus.isInSearchField) {
      this.hide();
      return;
    }
    this.resetTimer();
  }

  private leaveSearchField(): void {
    this.channelRows.toTop();
    this.focus.place('channels', 0);
    this.searchField.blur();
    this.render();
  }

  // Drawing

  private render(): void {
    const { element } = this.panel;
    if (!element || !this.isVisible) return;
    this.source.followStore();
    const { channelRows, groupRows } = this;
    element.classList.toggle('groups-expanded', this.groupsExpanded);
    const draw = () => morph(element, sidebarMarkup(this.groupPane(), this.channelPane()));
    draw();
    // Rows can be measured only once they are drawn, and a changed size alters which of them
    // belong in the range, hence the second drawing. The array makes both measurements run; with
    // `||` a change in the first would skip the second. The offsets are written after the last
    // drawing.
    const hasResized = [channelRows.measure(), groupRows.measure()].includes(true);
    if (hasResized) draw();
    channelRows.writeOffset();
    groupRows.writeOffset();
    this.searchField.write(this.source.query);
    if (!this.opening) this.finishDrawing();
  }

  /** What would make a moving panel stutter. */
  private finishDrawing(): void {
    this.marquee.follow(this.focus.row());
    this.logos.loadInView((position) => this.channelRows.isInView(position));
  }

  /**
   * Before their first use the groups get an empty range, yet `count` and `widest` still describe
   * the full list.
   */
  private groupPane(): GroupPane {
    const { source, groupRows } = this;
    const { groups } = source;
    return {
      groups,
      widest: widestGroup(groups),
      selected: source.group,
      range: this.groupsDrawn ? groupRows.range(groups.length) : { start: 0, end: 0 },
      count: groups.length,
      rowHeight: groupRows.rowHeight,
      focused: this.focus.shownIn('groups'),
    };
  }

  private channelPane(): ChannelPane {
    const { source, channelRows } = this;
    const group = source.groups.find(({ id }) => id === source.group);
    return {
      title: group?.label ?? translate('common.channels'),
      query: source.query,
      searchPending: source.searchPending,
      tabs: channelStore.playlistTabs,
      selectedTab: source.playlist,
      range: channelRows.range(source.length),
      count: source.length,
      rowHeight: channelRows.rowHeight,
      focused: this.focus.shownIn('channels'),
      entryAt: (position) => source.at(position),
      isPlaying: (entry) => this.isPlaying(entry),
      logos: this.logos,
      isMoving: this.opening,
    };
  }

  private listen(element: HTMLElement): void {
    this.searchField.listen(element);
    // Error events of images don't bubble, so the panel hears them only in the capture phase.
    element.addEventListener('error', ({ target }) => this.logos.noteError(target), true);
    listenToSidebar(element, {
      toggleGroups: () => (this.groupsExpanded ? this.closeGroups() : this.openGroups()),
      selectGroup: (position) => this.selectGroup(position),
      // Changing the source goes back to all channels, whereas choosing a group keeps the source.
      selectSource: (playlist) => this.showList(ALL_CHANNELS, playlist),
      startChannel: (position) => void this.start(this.source.at(position)),
      // Places the focus without `reveal()`, so the list doesn't scroll under the pointer.
      hover: (pane, position) => {
        this.focus.place(pane, position);
        this.enterPane(pane);
        this.resetTimer();
      },
      leave: () => {
        this.focus.clear();
        this.markFocus();
      },
      scroll: (pane, list) => this.rowsOf(pane).noteScroll(list),
      step: (pane, direction) => {
        // `moveFocus()` works on the pane that has the focus, so the pane has to be entered first.
        this.focus.enter(pane);
        this.moveFocus(direction);
      },
    });
  }

  private rowsOf(pane: SidebarPane): ScrollingRows {
    return pane === 'groups' ? this.groupRows : this.channelRows;
  }

  private find(selector: string): HTMLElement | null {
    const { element } = this.panel;
    return element && query(selector, element);
  }
}
