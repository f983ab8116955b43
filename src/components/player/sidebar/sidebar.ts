/** The channel list that slides in from the left over the full-screen picture, with its groups beside it. */

import { translate } from '../../../i18n/translate';
import { recentlyWatched } from '../../../services/channels/recently-watched';
import type { CatchupInfo } from '../../../services/guide/guide-types';
import { ALL_CHANNELS } from '../../../services/playlist/channel';
import type { LiveScope } from '../../live/live-scope';
import { query } from '../../toolkit/elements';
import { FrameDrawing } from '../../toolkit/frame-drawing';
import type { KeyAction } from '../../toolkit/key-action';
import { showToast } from '../../toolkit/toast';
import { SlidePanel } from '../slide-panel';
import { listenToSidebar, type SidebarPane } from './sidebar-events';
import { SEARCH_FIELD, SidebarFocus } from './sidebar-focus';
import { SidebarPointer } from './sidebar-pointer';
import { SidebarSearchField } from './sidebar-search-field';
import { type SidebarEntry, SidebarSource } from './sidebar-source';
import { SidebarView } from './sidebar-view';

const HIDE_MS = 5000;

export interface SidebarCallbacks {
  /** The playing channel's place in the channel list; -1 for none. */
  getCurrentIndex(): number;
  /** When the archive programme that plays began, in ms since the epoch; null while none does. */
  getCurrentCatchupStart(): number | null;
  onSelectChannel(index: number, catchup: CatchupInfo | undefined, scope: LiveScope): void;
  onPlayingChange(listener: () => void): void;
}

export class Sidebar {
  private timer: ReturnType<typeof setTimeout> | undefined;

  private readonly drawing = new FrameDrawing(() => this.view.render());
  private readonly panel = new SlidePanel(() => query('#player-sidebar', this.playerView));
  private readonly focus = new SidebarFocus(() => this.panel.element);
  private readonly source = new SidebarSource();
  private readonly view = new SidebarView({
    panel: this.panel,
    source: this.source,
    focus: this.focus,
    isPlaying: (entry) => this.isPlaying(entry),
  });
  private readonly pointer = new SidebarPointer({
    isIdle: () => !this.visible || this.keyboardOn,
    isOpening: () => this.view.isMoving,
    isGroupsOpen: () => this.view.groupsExpanded,
    groupPaneWidth: () => this.view.groupPaneWidth(),
    openGroups: () => this.openGroups(),
    closeGroups: () => this.closeGroups(),
    hide: () => this.hide(),
    resetTimer: () => this.resetTimer(),
  });
  private readonly searchField = new SidebarSearchField({
    find: () => query<HTMLInputElement>('input', this.panel.element ?? this.playerView),
    isOpen: () => this.visible,
    onText: (text) => void this.search(text),
    onTyping: (on) => this.noteTyping(on),
    onLeave: () => this.leaveSearchField(),
  });

  constructor(
    private readonly playerView: HTMLElement,
    private readonly callbacks: SidebarCallbacks,
  ) {
    const { element } = this.panel;
    if (element) this.listen(element);
    callbacks.onPlayingChange(() => this.drawing.request());
  }

  get visible(): boolean {
    return this.panel.isOpen;
  }

  /** The viewer types in the search field. */
  get keyboardOn(): boolean {
    return this.searchField.isTyping;
  }

  /** A pointer further right has left the sidebar. */
  get pointerDismissX(): number {
    return this.pointer.dismissX;
  }

  show(): void {
    if (this.visible) return;
    this.focus.enter('channels');
    this.source.clearSearch();
    this.source.refresh();
    this.pointer.reset();
    void this.view.slideIn().then((isStill) => {
      if (isStill) this.pointer.slideEnded();
    });
    this.focusPlayingChannel(true);
    this.view.render();
    this.resetTimer();
  }

  hide(): void {
    if (!this.visible) return;
    this.view.slideOut();
    clearTimeout(this.timer);
    this.pointer.reset();
    this.source.release();
    this.searchField.blur();
  }

  /** After favourites, health records or the channel list changed. */
  refresh(): void {
    if (!this.visible) return;
    this.source.refresh();
    if (!this.keyboardOn) this.focusPlayingChannel(false);
    if (this.source.isSearchOutdated) void this.showResults(this.source.search(this.source.query));
    this.view.render();
    this.resetTimer();
  }

  resetTimer(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      if (this.keyboardOn || this.panel.element?.matches(':hover')) this.resetTimer();
      else this.hide();
    }, HIDE_MS);
  }

  handleAction(action: KeyAction): void {
    if (!this.visible) return;
    switch (action) {
      case 'left':
        this.resetTimer();
        if (this.view.groupsExpanded) this.enterPane('groups');
        else this.openGroups();
        break;
      case 'right':
        if (this.view.groupsExpanded) this.closeGroups();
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
    if (!this.view.groupsExpanded) return false;
    this.closeGroups();
    return true;
  }

  /** True when the move was used. */
  handlePointerMove(x: number, overPanel: boolean): boolean {
    return this.pointer.move(x, overPanel);
  }

  // The focus

  private moveFocus(delta: number): void {
    this.resetTimer();
    const { focus } = this;
    const isInGroups = focus.pane === 'groups';
    const last = (isInGroups ? this.source.groups : this.source).length - 1;
    const first = isInGroups ? 0 : SEARCH_FIELD;
    const position = Math.max(first, Math.min(last, focus.position + delta));
    focus.enter(focus.pane);
    focus.place(focus.pane, position);
    if (position !== SEARCH_FIELD && this.view.columns[focus.pane].reveal(position)) this.view.render();
    else focus.mark();
  }

  private enterPane(pane: SidebarPane): void {
    this.focus.enter(pane);
    this.focus.mark();
  }

  /** @param widen looks in all groups and then in all sources for a channel that isn't in the list */
  private focusPlayingChannel(widen: boolean): void {
    const { source } = this;
    let position = source.locate(this.callbacks.getCurrentIndex(), widen);
    if (position < 0) position = source.length > 0 ? 0 : SEARCH_FIELD;
    this.focus.place('channels', position);
    this.view.columns.channels.center(Math.max(0, position));
  }

  // Groups and sources

  private openGroups(): void {
    this.pointer.endDwell();
    this.focus.enter('groups');
    this.focusSelectedGroup();
    this.view.expandGroups(true);
    this.view.render();
    this.resetTimer();
  }

  private closeGroups(): void {
    this.view.expandGroups(false);
    this.enterPane('channels');
    this.resetTimer();
  }

  private focusSelectedGroup(): void {
    const { groups } = this.source;
    const selected = Math.max(
      0,
      groups.findIndex(({ id }) => id === this.source.group),
    );
    this.focus.place('groups', selected);
    this.view.columns.groups.center(selected);
  }

  private selectGroup(position: number): void {
    const group = this.source.groups[position];
    if (!group) return;
    this.focus.place('groups', position);
    this.showList(group.id, this.source.playlist);
  }

  private showList(group: string, playlist: string): void {
    this.source.select(group, playlist);
    this.source.clearSearch();
    this.focus.enter('channels');
    this.focusPlayingChannel(false);
    this.view.render();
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
    const { group, playlist } = this.source;
    const scope: LiveScope = playlist ? { group, playlist } : { group };
    let catchup: CatchupInfo | undefined;
    if (entry.recent) {
      const info = await recentlyWatched.catchupInfo(entry.recent);
      if (!this.visible) return;
      if (!info) {
        showToast(translate('channel.catchupUnavailable'));
        this.source.refresh();
        this.view.render();
        return;
      }
      catchup = info;
    }
    this.callbacks.onSelectChannel(entry.index, catchup, scope);
    this.hide();
  }

  private isPlaying({ index, recent }: SidebarEntry): boolean {
    return (
      index === this.callbacks.getCurrentIndex() &&
      (recent?.progress.progStart ?? null) === this.callbacks.getCurrentCatchupStart()
    );
  }

  // Search

  private async search(text: string): Promise<void> {
    const results = this.source.search(text);
    this.focus.enter('channels');
    this.focus.place('channels', SEARCH_FIELD);
    this.view.columns.channels.offset = 0;
    this.view.render();
    this.resetTimer();
    await this.showResults(results);
  }

  private async showResults(results: Promise<boolean>): Promise<void> {
    if ((await results) && this.visible) this.view.render();
  }

  private noteTyping(on: boolean): void {
    if (on) {
      this.focus.place('channels', SEARCH_FIELD);
      this.enterPane('channels');
    } else if (this.focus.isInSearchField) {
      this.hide();
      return;
    }
    this.resetTimer();
  }

  private leaveSearchField(): void {
    this.view.columns.channels.offset = 0;
    this.focus.place('channels', 0);
    this.searchField.blur();
    this.view.render();
    this.resetTimer();
  }

  private listen(element: HTMLElement): void {
    this.searchField.listen(element);
    element.addEventListener('error', ({ target }) => this.view.logos.noteError(target), true);
    listenToSidebar(element, {
      toggleGroups: () => (this.view.groupsExpanded ? this.closeGroups() : this.openGroups()),
      selectGroup: (position) => this.selectGroup(position),
      selectSource: (playlist) => this.showList(ALL_CHANNELS, playlist),
      startChannel: (position) => void this.start(this.source.at(position)),
      hover: (pane, position) => {
        this.focus.place(pane, position);
        this.enterPane(pane);
        this.resetTimer();
      },
      leave: () => {
        this.focus.clear();
        this.focus.mark();
      },
      scroll: (pane) => this.view.columns[pane].onScroll(),
      step: (pane, direction) => {
        this.focus.enter(pane);
        this.moveFocus(direction);
      },
    });
  }
}
