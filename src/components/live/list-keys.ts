/** What the keys do in the live list while nothing lies over it. */

import { channelStore } from '../../services/channels/channel-store';
import type { ChannelVersionGroup } from '../../services/stations/station-versions';
import { toggleFavoriteStation } from '../../services/stations/stations';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import type { SpatialNavigator } from '../toolkit/spatial-navigator';
import type { LiveActionId } from './action-column';
import type { ListContents } from './list-contents';
import type { ListEditor } from './list-editor';
import type { ListFocus } from './list-focus';
import type { LiveActions } from './live-actions';
import type { LivePreview } from './live-preview';

/**
 * All that handleListKey and its helpers work on. The three methods change what the whole view
 * shows, so the keys only ask for them and leave the change to whoever supplies the context.
 */
export interface ListKeysContext {
  readonly navigator: SpatialNavigator;
  readonly contents: ListContents;
  readonly editor: ListEditor;
  readonly focus: ListFocus;
  readonly preview: LivePreview;
  readonly actions: LiveActions;
  selectGroup(id: string): void;
  selectPlaylist(id: string): void;
  toggleCategoryView(): void;
}

/**
 * Yellow is left out because it runs its action only under a condition, which handleListKey tests.
 * The const assertion keeps the values as literal action names instead of plain strings.
 */
const COLOUR_ACTIONS = { red: 'favorites', green: 'favorite-mode', blue: 'fullscreen' } as const;

/** True only for arrows that were used: the others are the application's. */
export function handleListKey(context: ListKeysContext, action: KeyAction, detail?: KeyDetail): boolean {
  const { focus, navigator } = context;
  if (navigator.focused) navigator.focus(navigator.focused); // the pointer may have taken the mark away
  switch (action) {
    case 'up':
    case 'down':
      return moveVertically(context, action);
    case 'left':
    case 'right':
      return moveSideways(context, action);
    // The channel keys walk rows as the arrows do, -1 towards the top, and fall back on the
    // navigator where the list can't take the step. They return false even when they moved
    // something, since only arrows report their use.
    case 'channel_up':
      if (!focus.moveVirtualFocus(-1)) navigator.move('up');
      return false;
    case 'channel_down':
      if (!focus.moveVirtualFocus(1)) navigator.move('down');
      return false;
    case 'select':
      if (navigator.focused) activate(context, navigator.focused);
      return false;
    case 'red':
    case 'green':
    case 'blue':
      context.actions.runAction(COLOUR_ACTIONS[action]);
      return false;
    case 'yellow':
      // Recent items are not edited, so yellow does nothing while they are shown.
      if (context.editor.isPresent && !context.contents.isRecent) context.actions.runAction('edit');
      return false;
    case 'number':
      // Viewers count from 1 and the store from 0: a typed 12 asks for index 11.
      if (detail) tune(context, detail.number - 1);
      return false;
    default:
      return false;
  }
}

/** The parts of the view, by what their elements carry. */
function partOf({ dataset }: HTMLElement): 'actions' | 'tabs' | 'groups' | 'channels' | 'preview' | null {
  if (dataset.liveAction !== undefined) return 'actions';
  if (dataset.playlist !== undefined) return 'tabs';
  if (dataset.groupPosition !== undefined) return 'groups';
  if (dataset.channelIndex !== undefined) return 'channels';
  // Anything else that can be focused, such as the button that manages favourites, gives null and
  // so takes the default branch of both movers, where the navigator decides by geometry.
  return dataset.miniFullscreen !== undefined || dataset.miniVersions !== undefined ? 'preview' : null;
}

function moveVertically({ focus, navigator }: ListKeysContext, direction: 'up' | 'down'): boolean {
  const { focused } = navigator;
  // A step inside a long list comes first. The switch below is reached only when the list had no
  // row to step to or the focus is elsewhere.
  if (focus.moveVirtualFocus(direction === 'up' ? -1 : 1)) return true;
  switch (focused && partOf(focused)) {
    case 'actions':
      // Up from the first button is left to the application, but down from the last one is used up
      // without moving, so the focus can't slip out of the column there.
      return focusSibling(navigator, direction === 'up') || direction === 'down';
    case 'tabs':
      return direction === 'down' && focus.focusSelector('[data-group-position="0"]');
    case 'groups':
      return direction === 'up' && focus.focusTabs();
    case 'channels':
      // Recent rows are all drawn; of the others this is the end.
      return focused?.dataset.recentIndex !== undefined && focusSibling(navigator, direction === 'up');
    case 'preview':
      // With the fullscreen button focused, up finds no match and goes to the application. Without
      // the exclusion the button would match itself and swallow the key.
      return focus.focusSelector(
        direction === 'up' ? '[data-mini-fullscreen]:not(.focused)' : '[data-mini-versions]',
      );
    default:
      return (!focused && focus.focusInSight()) || navigator.move(direction);
  }
}

function moveSideways({ focus, navigator }: ListKeysContext, direction: 'left' | 'right'): boolean {
  const { focused } = navigator;
  const isLeft = direction === 'left';
  switch (focused && partOf(focused)) {
    case 'actions':
      // Left has nowhere to go from the outermost column, yet it counts as used.
      return isLeft || focus.focusGroupColumn();
    case 'tabs':
      if (focusSibling(navigator, isLeft)) return true;
      return isLeft ? focus.focusActionColumn() : focus.focusChannelColumn();
    case 'groups':
      return isLeft ? focus.focusActionColumn() : focus.focusChannelColumn();
    case 'channels':
      return isLeft ? focus.focusGroupColumn() : focus.focusSelector('[data-mini-fullscreen]');
    case 'preview':
      return isLeft && focus.focusChannelColumn();
    default:
      return navigator.move(direction);
  }
}

function focusSibling(navigator: SpatialNavigator, before: boolean): boolean {
  const { focused } = navigator;
  const sibling = before ? focused?.previousElementSibling : focused?.nextElementSibling;
  // At either end there is no sibling, and false lets the caller choose the next column or pass
  // the key on.
  if (!(sibling instanceof HTMLElement)) return false;
  navigator.focus(sibling);
  return true;
}

/**
 * The first attribute that matches decides, so the order of the tests matters: an element that
 * carries several is handled by the earliest branch only.
 */
function activate(context: ListKeysContext, { dataset }: HTMLElement): void {
  const { contents, preview, actions, editor } = context;
  if (dataset.miniFullscreen !== undefined) {
    preview.enlarge();
  } else if (dataset.miniVersions !== undefined) {
    preview.openPreviewVersionPicker();
  } else if (dataset.favoriteManage !== undefined) {
    preview.stopMiniPreview();
    editor.enterFavoriteManagement();
  } else if (dataset.playlist !== undefined) {
    context.selectPlaylist(dataset.playlist);
  } else if (dataset.liveViewToggle !== undefined) {
    context.toggleCategoryView();
  } else if (dataset.liveAction !== undefined) {
    actions.runAction(dataset.liveAction as LiveActionId);
  } else if (dataset.group !== undefined) {
    context.selectGroup(dataset.group);
  } else if (dataset.recentIndex !== undefined) {
    // The item is looked up when the key comes, not when the row was drawn, so a position that no
    // longer exists gives undefined and nothing plays.
    const item = contents.recentItems[Number(dataset.recentIndex)];
    if (item?.kind === 'live') preview.playLivePreviewOrFull(item.channelIndex);
    else if (item) void preview.playRecentCatchup(item);
  } else if (dataset.listPosition !== undefined) {
    const position = Number(dataset.listPosition);
    const station = contents.rows[position];
    if (!station) return;
    // In favourite mode the same key sets or removes the star and starts no playback.
    if (actions.favoriteMode) toggleFavorite(context, station, position);
    else preview.activateLiveGroup(station);
  }
}

function toggleFavorite(
  { contents, focus }: ListKeysContext,
  station: ChannelVersionGroup,
  position: number,
): void {
  toggleFavoriteStation(station.primary.globalIndex);
  const last = contents.rows.length - 1; // among the favourites, the row itself has gone
  // The rows are read after the toggle. If the last of five favourites goes, position 4 becomes
  // min(4, 3) = 3; if the one at position 1 goes, the focus stays at 1, on the row that moved up.
  // With no rows left, last is -1 and the groups take the focus.
  if (last >= 0) focus.focusRow(Math.min(position, last));
  else focus.focusGroupColumn();
}

/** Plays the channel of a typed number, and shows where it is. */
function tune({ focus, preview }: ListKeysContext, index: number): void {
  // A number without a channel stops here, before the playing mark, the focus or the player is
  // touched.
  if (!channelStore.getByIndex(index)) return;
  preview.playingIndex = index;
  focus.revealChannel(index);
  preview.playFull(index);
}
