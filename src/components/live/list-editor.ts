/**
 * Where the editor of channels and groups plugs into the live list: it adds its marks to rows that don't know it, takes
 * keys before the list does, and draws its footer into the list.
 */

import type { ChannelRow } from '../channels/channel-row';
import type { SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import type { NavDirection } from '../toolkit/nav-geometry';
import type { SpatialNavigator } from '../toolkit/spatial-navigator';
import type { GroupRow } from './group-rail';

/** While either mode is on, every channel has a row of its own, in the order of the channel list. */
export interface ListEditor {
  readonly isChannelEditing: boolean;
  readonly isManagingFavorites: boolean;
  enterEditMode(group: string): void;
  exitEditMode(): void;
  enterFavoriteManagement(): void;

  /** True when the editor used the action. */
  handleAction(action: KeyAction): boolean;
  /** Closes one thing; false when nothing was open. */
  handleBack(): boolean;
  /** True once after a drag: the click that ends it means nothing. */
  consumePointerClick(): boolean;
  /** The pointer has left the list. */
  finishPointerDrag(): void;
  /** The focus has moved. */
  trackFocus(element: HTMLElement | null): void;

  /** Adds states, marks at the row's end, or a field in place of the name. */
  markChannel(row: ChannelRow): ChannelRow;
  markGroup(row: GroupRow): GroupRow;
  /** @param favoritesHint the list shows favourites, which can be managed */
  renderFooter(favoritesHint: boolean): SafeMarkup | null;

  /** Before each drawing: the `data-key` that shall have the focus after it, or "ch:" and a channel's index. */
  takeRefocusKey(focusedKey: string | null): string | null;
  /** After each drawing: gives an open text field the keyboard. */
  focusTextInput(): void;
}

/** What an editor asks of the list, which follows the changes of channels and favourites by itself. */
export interface ListEditorHooks {
  /** Draws the list in the next frame: for what only the editor knows has changed. */
  render(): void;
  /** Moves the focus as an arrow does at rest. */
  moveFocus(direction: NavDirection): void;
  onEpgMappingChanged(): void;
  getCurrentGroup(): string;
  getCurrentPlaylist(): string;
  /** Unfolds a group that can be, and shows its channels. */
  showGroup(id: string): void;
  collapseGroup(id: string): void;
  groupFold(id: string): 'open' | 'folded' | 'none';
  /** Neither drawn nor stored. */
  setLocation(group: string, playlist: string): void;
}

export type CreateListEditor = (
  container: HTMLElement,
  navigator: SpatialNavigator,
  hooks: ListEditorHooks,
) => ListEditor;

export function isEditing(editor: ListEditor | null): boolean {
  return editor !== null && (editor.isChannelEditing || editor.isManagingFavorites);
}
