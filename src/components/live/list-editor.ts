/** What the live list asks of the editor of its channels and groups. */

import type { Channel } from '../../services/playlist/channel';
import type { SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import type { SpatialNavigator } from '../toolkit/spatial-navigator';

export interface ListEditor {
  /** Without an editor, the list offers nothing that needs one. */
  readonly isPresent: boolean;
  readonly isChannelEditing: boolean;
  readonly isManagingFavorites: boolean;

  enterEditMode(group: string): void;
  exitEditMode(): void;
  enterFavoriteManagement(): void;

  /** True when the editor used the action. */
  handleAction(action: KeyAction): boolean;
  handleBack(): boolean;
  /** True once after a drag: the click that ends it means nothing. */
  consumePointerClick(): boolean;
  finishPointerDrag(): void;

  /** Called whenever the focus moves. */
  trackFocus(element: HTMLElement | null): void;
  /** The key of the element to focus after the next drawing, given the one that has the focus. */
  takeRefocusKey(focusedKey: string | null): string | null;
  /** An open picker's element that takes the focus. */
  focusGroupPicker(): HTMLElement | null;
  focusTextInput(): void;
  syncEpgPickerScroll(): void;

  renderFooter(favoritesHint: boolean): SafeMarkup | null;
  renderGroupPicker(): SafeMarkup | null;
  renderChannelEditStatus(channel: Channel): SafeMarkup | null;

  groupKeyForDisplay(name: string): string;
  isGroupHidden(key: string): boolean;
  isGroupGrabbed(key: string): boolean;
  isGroupRenaming(key: string): boolean;
  isSimpleHidden(id: string): boolean;
  isSimpleGrabbed(id: string): boolean;
  isChannelHidden(channel: Channel): boolean;
  isChannelGrabbed(channel: Channel): boolean;
  isChannelRenaming(channel: Channel): boolean;
  isFavoriteSelected(channel: Channel): boolean;
}

/** What an editor asks of the list. */
export interface ListEditorHooks {
  render(): void;
  /** One row up or down in the group rail or the channel column; false at its end. */
  moveListFocus(delta: 1 | -1): boolean;
  onChannelsChanged(): void;
  onEpgMappingChanged(): void;
  onEpgOffsetChanged(): void;
  getCurrentGroup(): string;
  getCurrentPlaylist(): string;
  showGroup(id: string): void;
  collapseGroup(id: string): void;
  groupFold(id: string): 'open' | 'folded' | 'none';
  setLocation(group: string, playlist: string): void;
}

export type CreateListEditor = (
  container: HTMLElement,
  navigator: SpatialNavigator,
  hooks: ListEditorHooks,
) => ListEditor;

const no = () => false;
const nothing = () => {};
const none = () => null;

export const NO_EDITOR: ListEditor = {
  isPresent: false,
  isChannelEditing: false,
  isManagingFavorites: false,
  enterEditMode: nothing,
  exitEditMode: nothing,
  enterFavoriteManagement: nothing,
  handleAction: no,
  handleBack: no,
  consumePointerClick: no,
  finishPointerDrag: nothing,
  trackFocus: nothing,
  takeRefocusKey: (focusedKey) => focusedKey,
  focusGroupPicker: none,
  focusTextInput: nothing,
  syncEpgPickerScroll: nothing,
  renderFooter: none,
  renderGroupPicker: none,
  renderChannelEditStatus: none,
  groupKeyForDisplay: (name) => name,
  isGroupHidden: no,
  isGroupGrabbed: no,
  isGroupRenaming: no,
  isSimpleHidden: no,
  isSimpleGrabbed: no,
  isChannelHidden: no,
  isChannelGrabbed: no,
  isChannelRenaming: no,
  isFavoriteSelected: no,
};
