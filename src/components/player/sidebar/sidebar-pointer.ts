/**
 * What the pointer does in the open sidebar: clicks, hovering and the wheel act on its rows, resting at the screen's
 * edge opens the groups, leaving closes.
 */

import { platform } from '../../../platform/platform';
import { ALL_CHANNELS } from '../../../services/playlist/channel';
import { areKeysInUse } from '../../toolkit/key-input';
import type { Sidebar } from './sidebar';

/** All that shows while the groups are closed: the channels' pane, and the margin at the screen's edge. */
const CLOSED_WIDTH = 420 + 72;
/** While the groups' pane can't be measured. */
const GROUP_PANE_WIDTH = 280;
/** How far beyond the panel a pointer is still on its way back. */
const DISMISS_MARGIN = 40;
const GROUP_EDGE = 48;
const DWELL_MS = 500;
const EXIT_MS = 500;

export class SidebarPointer {
  private isAtEdge = false;
  private dwellTimer: ReturnType<typeof setTimeout> | undefined;
  /** Runs after the pointer left the open groups. */
  private exitTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly sidebar: Sidebar) {}

  listen(panel: HTMLElement): void {
    const { sidebar } = this;
    panel.addEventListener('click', ({ target }) => this.click(target as Element));
    panel.addEventListener('mousedown', (event) => {
      // What is clicked decides where the keys go next, not the search field's losing them.
      if (!(event.target as Element).closest('.sidebar-search')) event.preventDefault();
    });
    panel.addEventListener('nav:hover', ({ target }) => {
      const row = (target as Element).closest<HTMLElement>('[data-group-pos], [data-sidebar-pos]');
      if (!row) return;
      sidebar.view.focus(row);
      sidebar.resetTimer();
    });
    panel.addEventListener('pointerleave', () => {
      if (!areKeysInUse()) sidebar.view.clearMark();
    });
    panel.addEventListener('scroll', ({ target }) => sidebar.view.onScroll(target), true);
    panel.addEventListener('wheel', (event) => {
      event.stopPropagation(); // elsewhere the wheel changes the channel
      if (platform.pointer || event.deltaY === 0) return;
      event.preventDefault();
      const isOverGroups = (event.target as Element).closest('.sidebar-groups') !== null;
      sidebar.view.onWheel(event, isOverGroups ? 'groups' : 'channels');
      sidebar.resetTimer();
    });
  }

  /** A pointer further right has left the sidebar. */
  get dismissX(): number {
    const groups = this.sidebar.view.groupsExpanded
      ? this.sidebar.view.groupPaneWidth() || GROUP_PANE_WIDTH
      : 0;
    return CLOSED_WIDTH + groups + DISMISS_MARGIN;
  }

  /** True when the move was used. */
  move(x: number, overPanel: boolean): boolean {
    const { sidebar } = this;
    if (this.isIdle) {
      this.isAtEdge = false;
      this.endDwell();
      return false;
    }
    if (overPanel) sidebar.resetTimer();
    this.isAtEdge = x <= GROUP_EDGE;
    if (this.isAtEdge) this.dwell();
    else this.endDwell();

    if (sidebar.view.groupsExpanded && !overPanel && x > this.dismissX) {
      sidebar.closeGroups();
      clearTimeout(this.exitTimer);
      this.exitTimer = setTimeout(() => {
        this.exitTimer = undefined;
        sidebar.hide();
      }, EXIT_MS);
      return true;
    }
    if (this.exitTimer === undefined) return false;
    if (x <= CLOSED_WIDTH) this.endExit();
    return true;
  }

  /** The panel stands still; a pointer that already waits at the edge counts from now. */
  slideEnded(): void {
    if (this.isAtEdge) this.dwell();
  }

  endDwell(): void {
    clearTimeout(this.dwellTimer);
    this.dwellTimer = undefined;
  }

  reset(): void {
    this.isAtEdge = false;
    this.endDwell();
    this.endExit();
  }

  /** Nothing is done while it is closed or being typed in. */
  private get isIdle(): boolean {
    return !this.sidebar.visible || this.sidebar.keyboardOn;
  }

  private dwell(): void {
    const { sidebar } = this;
    if (this.dwellTimer !== undefined || sidebar.view.groupsExpanded || sidebar.view.isMoving) return;
    this.dwellTimer = setTimeout(() => {
      this.dwellTimer = undefined;
      if (this.isAtEdge && !this.isIdle && !sidebar.view.groupsExpanded) sidebar.openGroups();
    }, DWELL_MS);
  }

  private endExit(): void {
    clearTimeout(this.exitTimer);
    this.exitTimer = undefined;
  }

  private click(target: Element): void {
    const { sidebar } = this;
    const attribute = (name: string) => target.closest(`[${name}]`)?.getAttribute(name) ?? null;
    const source = attribute('data-sidebar-playlist');
    const group = attribute('data-group-pos');
    const channel = Number(attribute('data-sidebar-pos') ?? -1); // the search field has -1
    if (target.closest('[data-open-groups]')) {
      if (sidebar.view.groupsExpanded) sidebar.closeGroups();
      else sidebar.openGroups();
    } else if (source !== null) sidebar.showList(ALL_CHANNELS, source);
    else if (group !== null) sidebar.selectGroup(Number(group));
    else if (channel >= 0) void sidebar.start(sidebar.selection.channels.at(channel));
  }
}
