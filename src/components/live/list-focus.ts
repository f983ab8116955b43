/** The way of the arrows through the live list: within its columns, and from one to the next. */

import type { ChannelList } from './channel-list';

/** A row that reaches less far into the window is mostly hidden above it. */
const CHANNEL_IN_SIGHT = 44;

/** Below the channels, while they are edited or could be. */
const HINTS = '[data-edit-action], [data-favorite-action], [data-favorite-manage]';

export class ListFocus {
  constructor(private readonly live: ChannelList) {}

  /** Where the viewer comes in: at a row, else where they were in the channel column, else at the groups. */
  enter(row = -1): void {
    const { column, navigator } = this.live;
    if (row >= 0 && column.list.focus(row, true)) return;
    if (!this.focusChannelColumn() && !this.focusGroupColumn()) navigator.focusFirst();
  }

  /** One row up or down in the rail or the channel column; false at their ends and elsewhere. */
  moveInList(direction: 'up' | 'down'): boolean {
    const { rail, column } = this.live;
    return rail.list.move(direction) || column.list.move(direction);
  }

  /** False where an arrow is left to the application. */
  moveVertically(direction: 'up' | 'down'): boolean {
    const { navigator, rail } = this.live;
    const { focused } = navigator;
    if (this.moveInList(direction)) return true;
    switch (focused && partOf(focused)) {
      case 'actions':
        return this.focusSibling(direction === 'up') || direction === 'down';
      case 'tabs':
        return direction === 'down' && rail.list.focus(0);
      case 'groups':
        return direction === 'up' && this.focusTabs();
      case 'channels':
        return direction === 'down' && this.focusSelector(HINTS);
      case 'hints':
        return direction === 'up' && this.focusChannelColumn();
      case 'preview':
        return this.focusSelector(
          direction === 'up' ? '[data-mini-fullscreen]:not(.focused)' : '[data-mini-versions]',
        );
      default:
        return (!focused && this.focusInSight()) || navigator.move(direction);
    }
  }

  moveSideways(direction: 'left' | 'right'): boolean {
    const { navigator } = this.live;
    const isLeft = direction === 'left';
    switch (navigator.focused && partOf(navigator.focused)) {
      case 'actions':
        return isLeft || this.focusGroupColumn();
      case 'tabs':
        if (this.focusSibling(isLeft)) return true;
        return isLeft ? this.focusActionColumn() : this.focusChannelColumn();
      case 'groups':
        return isLeft ? this.focusActionColumn() : this.focusChannelColumn();
      case 'channels':
        return isLeft
          ? this.focusGroupColumn()
          : this.focusSelector('[data-mini-fullscreen]') || this.focusSelector(HINTS);
      case 'hints':
        return this.focusSibling(isLeft) || (isLeft && this.focusChannelColumn());
      case 'preview':
        return isLeft && this.focusChannelColumn();
      default:
        return navigator.move(direction);
    }
  }

  /** At the row that had the focus last, else at the channel that plays, else at the first in sight. */
  focusChannelColumn(): boolean {
    const { navigator, selection, preview, column } = this.live;
    const { list } = column;
    const element = this.find('.channel-column');
    if (!element) return false;
    const rowAt = (position: number) => this.find(`[data-list-position="${position}"]`);
    const playing = rowAt(selection.find(preview.playingIndex));
    const hasEntered = navigator.enter(element, playing ?? rowAt(list.positionAt(CHANNEL_IN_SIGHT)));
    if (column.rows.length === 0) return hasEntered;
    return hasEntered && list.focus(list.focused); // it may be drawn beyond the window
  }

  focusGroupColumn(): boolean {
    const { rail } = this.live;
    return rail.focusCurrentGroup() || rail.list.focus(0);
  }

  focusActionColumn(): boolean {
    const { lastAction } = this.live.actions;
    return (
      this.focusSelector(`[data-live-action="${lastAction}"]`) || this.focusSelector('[data-live-action]')
    );
  }

  focusSelector(selector: string): boolean {
    const element = this.find(selector);
    if (element) this.live.navigator.focus(element);
    return element !== null;
  }

  private focusTabs(): boolean {
    return this.focusSelector('.source-tab.active') || this.focusSelector('.source-tab');
  }

  /** After the viewer has scrolled the focused row away. */
  private focusInSight(): boolean {
    const { list } = this.live.column;
    return list.focus(list.positionAt(CHANNEL_IN_SIGHT));
  }

  private focusSibling(before: boolean): boolean {
    const { navigator } = this.live;
    const sibling = before
      ? navigator.focused?.previousElementSibling
      : navigator.focused?.nextElementSibling;
    if (!(sibling instanceof HTMLElement) || !sibling.matches('[data-focusable]')) return false;
    navigator.focus(sibling);
    return true;
  }

  private find(selector: string): HTMLElement | null {
    return this.live.container.querySelector(selector);
  }
}

/** The parts of the view, by what their elements carry. */
function partOf(
  element: HTMLElement,
): 'actions' | 'tabs' | 'groups' | 'channels' | 'hints' | 'preview' | null {
  const { dataset } = element;
  if (dataset.liveAction !== undefined) return 'actions';
  if (dataset.playlist !== undefined) return 'tabs';
  if (dataset.groupPosition !== undefined) return 'groups';
  if (dataset.channelIndex !== undefined) return 'channels';
  if (element.matches(HINTS)) return 'hints';
  return dataset.miniFullscreen !== undefined || dataset.miniVersions !== undefined ? 'preview' : null;
}
