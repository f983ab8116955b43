/** The channel list that slides in from the left over the full-screen picture, with its groups beside it. */

import { translate } from '../../../i18n/translate';
import { channelStore } from '../../../services/channels/channel-store';
import { recentlyWatched } from '../../../services/channels/recently-watched';
import type { CatchupInfo } from '../../../services/guide/guide-types';
import {
  ChannelSelection,
  type ListedChannel,
  type LiveScope,
} from '../../../services/stations/channel-selection';
import { query } from '../../toolkit/elements';
import { FrameDrawing } from '../../toolkit/frame-drawing';
import type { KeyAction } from '../../toolkit/key-action';
import { showToast } from '../../toolkit/toast';
import type { PlayerController } from '../player-controller';
import { PANEL_QUIET_MS, QuietTimer } from '../quiet-timer';
import { SlidePanel } from '../slide-panel';
import { SidebarPointer } from './sidebar-pointer';
import { SidebarSearchField } from './sidebar-search-field';
import { SidebarView } from './sidebar-view';

export interface SidebarCallbacks {
  /**
   * `index` is the channel's place among all channels, not its row here. Without `catchup` the
   * channel is to play live; `scope` is the list it was chosen from.
   */
  onSelectChannel(index: number, catchup: CatchupInfo | undefined, scope: LiveScope): void;
}

/**
 * Keys, pointer and search field report here. `selection` decides which channels are listed,
 * `view` draws them and keeps the focus, and this class turns input into calls on both, restarting
 * the quiet timer as it goes.
 */
export class Sidebar {
  /** Ends with the next choice, and when the sidebar closes before the archive has answered. */
  private choice = new AbortController();

  readonly panel = new SlidePanel(() => query('#player-sidebar', this.playerView));
  private readonly quietTimer = new QuietTimer(PANEL_QUIET_MS, {
    isInUse: () => this.keyboardOn || this.panel.isUnderPointer,
    onQuiet: () => this.hide(),
  });
  readonly selection = new ChannelSelection('channel');
  /**
   * Receives a sidebar that is still being built, without its pointer and search field, so the
   * view's constructor may just keep functions that read it later.
   */
  readonly view = new SidebarView(this);
  /** Rows of another list stand for other channels: the viewer is back at the one that plays. */
  private readonly relisting = new FrameDrawing(() => {
    // Going to the playing channel would take the focus out of the field under the viewer's hands.
    if (this.keyboardOn) this.view.render();
    else if (this.visible) this.showPlaying();
  });
  private readonly pointer = new SidebarPointer(this);
  private readonly searchField = new SidebarSearchField({
    find: () => query<HTMLInputElement>('input', this.panel.element ?? this.playerView),
    isOpen: () => this.visible,
    onText: (text) => void this.search(text),
    onTyping: (on) => this.noteTyping(on),
    onLeave: () => this.leaveSearchField(),
  });

  constructor(
    private readonly playerView: HTMLElement,
    private readonly player: PlayerController,
    private readonly callbacks: SidebarCallbacks,
  ) {
    player.onChange(() => this.view.drawing.request());
    channelStore.onChange(() => this.relisting.request());
    const { element } = this.panel;
    if (element) {
      this.searchField.listen(element);
      this.pointer.listen(element);
    }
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

  /**
   * Opens with an empty search at the playing channel, in a wider list if the current one lacks
   * it.
   */
  show(): void {
    if (this.visible) return;
    const { selection, view } = this;
    selection.clearSearch();
    selection.refresh();
    this.searchField.write('');
    this.pointer.reset();
    // A relisting still due would only repeat the drawing done below.
    this.relisting.cancel();
    // Called before the first drawing on purpose: up to its first wait it marks the panel as
    // moving and the groups as undrawn, which keeps that drawing light.
    void view.slideIn().then((isStill) => {
      if (isStill) this.pointer.slideEnded();
    });
    view.showChannel(selection.widenTo(this.player.getCurrentIndex()));
    this.resetTimer();
  }

  /**
   * The panel closes first. Should the blur at the end report that typing has stopped, and so lead
   * back here, the check above finds the sidebar closed and nothing runs twice.
   */
  hide(): void {
    if (!this.visible) return;
    this.view.slideOut();
    this.choice.abort();
    this.quietTimer.stop();
    this.pointer.reset();
    this.selection.release();
    this.searchField.blur();
  }

  resetTimer(): void {
    this.quietTimer.restart();
  }

  handleAction(action: KeyAction): void {
    if (!this.visible) return;
    this.resetTimer();
    switch (action) {
      // Left opens the groups, or returns to the row last focused there when they are already
      // open.
      case 'left':
        if (this.view.groupsExpanded) this.view.enter('groups');
        else this.openGroups();
        break;
      // Right undoes one step at a time: first the groups close, then the sidebar.
      case 'right':
        if (this.view.groupsExpanded) this.closeGroups();
        else this.hide();
        break;
      case 'up':
      case 'channel_up':
        this.view.move('up');
        break;
      case 'down':
      case 'channel_down':
        this.view.move('down');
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

  // Groups and sources

  openGroups(): void {
    // A pointer still resting at the edge has nothing left to wait for.
    this.pointer.endDwell();
    this.view.openGroups();
    this.resetTimer();
  }

  closeGroups(): void {
    this.view.closeGroups();
    this.resetTimer();
  }

  selectGroup(position: number): void {
    const group = this.view.groups[position];
    // A position outside the groups, such as -1, gives no group and changes nothing.
    if (group) this.showList(group.id, this.selection.source);
  }

  showList(group: string, source: string): void {
    const { selection } = this;
    selection.select(group, source);
    selection.clearSearch();
    this.searchField.write('');
    // Has to come before the blur: it moves the focus to a row, and typing that ends while the
    // field has the focus closes the sidebar.
    this.showPlaying();
    this.searchField.blur();
    this.resetTimer();
  }

  private showPlaying(): void {
    this.view.showChannel(this.selection.find(this.player.getCurrentIndex()));
  }

  // Starting what is chosen

  private select(): void {
    const { pane, position, isInSearchField } = this.view;
    if (pane === 'groups') this.selectGroup(position);
    else if (isInSearchField) this.searchField.focus();
    else if (position >= 0) void this.start(this.selection.channels.at(position));
  }

  /**
   * Starts a live channel without waiting, but asks the archive first for an unfinished programme.
   * While that answer is due, another choice or closing the sidebar cancels this one.
   */
  async start(entry: ListedChannel | undefined): Promise<void> {
    if (!entry) return;
    // Read before the wait, during which the viewer may go to another group.
    const { scope } = this.selection;
    this.choice.abort();
    this.choice = new AbortController();
    const { signal } = this.choice;
    let catchup: CatchupInfo | undefined;
    if (entry.recent) {
      const info = await recentlyWatched.catchupInfo(entry.recent);
      if (signal.aborted) return;
      if (!info) {
        showToast(translate('channel.catchupUnavailable'));
        // The sidebar stays open, and the list is read again so that the lost programme's row can
        // go.
        this.selection.refresh();
        this.view.render();
        return;
      }
      catchup = info;
    }
    this.callbacks.onSelectChannel(entry.index, catchup, scope);
    this.hide();
  }

  /**
   * A live row has no start and counts as null, like a player without catch-up. If One is resumed
   * from the archive, its catch-up row is marked and its live row, with the same index, is not.
   */
  isPlaying({ index, recent }: ListedChannel): boolean {
    const { player } = this;
    return (
      index === player.getCurrentIndex() &&
      (recent?.progress.progStart ?? null) === player.getCurrentCatchupStart()
    );
  }

  // Search

  private async search(text: string): Promise<void> {
    // Starts the search but doesn't wait: the list is drawn at once, and again when the results
    // are in.
    const results = this.selection.search(text);
    this.view.showChannel(0);
    // `showChannel` may have put the focus on a row; the viewer is still typing.
    this.view.focusSearchField();
    this.resetTimer();
    if ((await results) && this.visible) this.view.render();
  }

  /** Before each drawing. */
  followStore(): void {
    const { selection, view } = this;
    selection.followStore();
    if (!selection.isSearchOutdated) return;
    // The present drawing goes on with what is there; the new results get one of their own if the
    // sidebar is still open.
    void selection.search(selection.text).then((hasResults) => {
      if (hasResults && this.visible) view.render();
    });
  }

  private noteTyping(on: boolean): void {
    if (on) {
      this.view.focusSearchField();
    } else if (this.view.isInSearchField) {
      // The field still has the focus, so no row has taken over and the viewer is done. Returning
      // here keeps the timer from being restarted after `hide()` stopped it.
      this.hide();
      return;
    }
    this.resetTimer();
  }

  private leaveSearchField(): void {
    // The first result gets the focus before the blur, so that the end of typing isn't taken for
    // leaving the sidebar.
    this.view.showChannel(0);
    this.searchField.blur();
    this.resetTimer();
  }
}
