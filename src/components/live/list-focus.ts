/** Where the focus goes in the live list: among rows that are only drawn near the window, and between columns. */

import type { LongList } from '../toolkit/long-list';
import type { SpatialNavigator } from '../toolkit/spatial-navigator';
import type { ListContents } from './list-contents';
import type { LiveActions } from './live-actions';
import type { LivePreview } from './live-preview';

export interface ListFocusContext {
  readonly container: HTMLElement;
  readonly navigator: SpatialNavigator;
  readonly contents: ListContents;
  readonly rail: LongList;
  readonly channels: LongList;
  readonly preview: Pick<LivePreview, 'playingIndex'>;
  readonly actions: Pick<LiveActions, 'lastAction'>;
  readonly render: (full?: boolean) => void;
}

/** A row that reaches less far into the window is mostly hidden above it. */
const CHANNEL_IN_SIGHT = 44;

export class ListFocus {
  constructor(private readonly context: ListFocusContext) {}

  /** The channel of the focused row, or -1. */
  get focusedChannel(): number {
    return Number(this.context.navigator.focused?.dataset.channelIndex ?? -1);
  }

  /** Moves within the rail or the channel column; false at their ends and elsewhere. */
  moveVirtualFocus(delta: 1 | -1): boolean {
    const { rail, channels } = this.context;
    const direction = delta < 0 ? 'up' : 'down';
    return rail.move(direction) || channels.move(direction);
  }

  /**
   * Shows the row of a channel and focuses it, in a wider group or source when the current one has none. The
   * recently watched stay as they are.
   */
  revealChannel(index: number): boolean {
    const { contents } = this.context;
    if (contents.isRecent) return this.focusRecent(index);
    const position = contents.widenTo(index);
    if (position < 0) return false;
    this.focusRow(position);
    return true;
  }

  /** Focuses a row of the channel column, scrolling only when it isn't in sight. */
  focusRow(position: number): void {
    this.context.render(false);
    this.context.channels.focus(position, true);
  }

  /** Where the viewer comes in: at the channel that plays, else where they were, else at the top. */
  focusEntryPoint(): void {
    const { contents, preview, rail, channels, navigator, render } = this.context;
    if (!this.find('.live-list')) {
      render(); // the first drawing finds its focus by the same rules
      return;
    }
    rail.writeOffset(); // what was written while the view was hidden is lost
    if (!contents.isRecent) channels.writeOffset();
    if (preview.playingIndex >= 0 && this.revealChannel(preview.playingIndex)) return;
    if (!this.focusChannelColumn() && !this.focusGroupColumn()) navigator.focusFirst();
  }

  /** After the viewer has scrolled the focused row away. */
  focusInSight(): boolean {
    const { contents, channels } = this.context;
    const position = channels.positionAt(CHANNEL_IN_SIGHT);
    if (position >= contents.rows.length) return false;
    this.focusRow(position);
    return true;
  }

  focusChannelColumn(): boolean {
    const { navigator, contents } = this.context;
    const column = this.find('.channel-column');
    if (!column) return false;
    const playing = contents.findRow(this.context.preview.playingIndex);
    const preferred =
      this.find(`[data-list-position="${playing}"]`) ??
      this.find('[data-list-position="0"]') ??
      this.find('.channel-row');
    return navigator.enter(column, preferred);
  }

  focusGroupColumn(): boolean {
    const { contents, rail } = this.context;
    return rail.focus(contents.entries.findIndex(({ id }) => id === contents.currentGroup));
  }

  focusActionColumn(): boolean {
    const actions = `[data-live-action="${this.context.actions.lastAction}"]`;
    return this.focusSelector(actions) || this.focusSelector('[data-live-action]');
  }

  focusTabs(): boolean {
    return this.focusSelector('.source-tab.active') || this.focusSelector('.source-tab');
  }

  focusSelector(selector: string): boolean {
    const element = this.find(selector);
    if (element) this.context.navigator.focus(element);
    return element !== null;
  }

  /** A channel can have several programmes there: the focused one goes first. */
  private focusRecent(index: number): boolean {
    const { navigator } = this.context;
    const row = `[data-recent-index][data-channel-index="${index}"]`;
    if (!navigator.focused?.matches(row)) return this.focusSelector(row);
    navigator.focus(navigator.focused);
    return true;
  }

  private find(selector: string): HTMLElement | null {
    return this.context.container.querySelector(selector);
  }
}
