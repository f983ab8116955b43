/** What the pointer does to the open sidebar: resting at the screen's edge opens the groups, leaving closes. */

/** All that shows while the groups are closed: the channels' pane, and the margin at the screen's edge. */
const CLOSED_WIDTH = 420 + 72;
/** While the groups' pane can't be measured. */
const GROUP_PANE_WIDTH = 280;
/** How far beyond the panel a pointer is still on its way back. */
const DISMISS_MARGIN = 40;
const GROUP_EDGE = 48;
const DWELL_MS = 500;
const EXIT_MS = 500;

export interface SidebarPointerContext {
  /** Nothing is done while it is closed or being typed in. */
  isIdle(): boolean;
  /** It still slides in. */
  isOpening(): boolean;
  isGroupsOpen(): boolean;
  groupPaneWidth(): number;
  openGroups(): void;
  closeGroups(): void;
  hide(): void;
  resetTimer(): void;
}

export class SidebarPointer {
  private isAtEdge = false;
  private dwellTimer: ReturnType<typeof setTimeout> | undefined;
  /** Runs after the pointer left the open groups. */
  private exitTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly context: SidebarPointerContext) {}

  /** A pointer further right has left the sidebar. */
  get dismissX(): number {
    const groups = this.context.isGroupsOpen() ? this.context.groupPaneWidth() || GROUP_PANE_WIDTH : 0;
    return CLOSED_WIDTH + groups + DISMISS_MARGIN;
  }

  /** True when the move was used. */
  move(x: number, overPanel: boolean): boolean {
    const { context } = this;
    if (context.isIdle()) {
      this.isAtEdge = false;
      this.endDwell();
      return false;
    }
    if (overPanel) context.resetTimer();
    this.isAtEdge = x <= GROUP_EDGE;
    if (this.isAtEdge) this.dwell();
    else this.endDwell();

    if (context.isGroupsOpen() && !overPanel && x > this.dismissX) {
      context.closeGroups();
      clearTimeout(this.exitTimer);
      this.exitTimer = setTimeout(() => {
        this.exitTimer = undefined;
        context.hide();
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

  private dwell(): void {
    const { context } = this;
    if (this.dwellTimer !== undefined || context.isGroupsOpen() || context.isOpening()) return;
    this.dwellTimer = setTimeout(() => {
      this.dwellTimer = undefined;
      if (this.isAtEdge && !context.isIdle() && !context.isGroupsOpen()) context.openGroups();
    }, DWELL_MS);
  }

  private endExit(): void {
    clearTimeout(this.exitTimer);
    this.exitTimer = undefined;
  }
}
