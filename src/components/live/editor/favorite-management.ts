/** Lets the viewer select several favourites and remove them at once. */

import { translate } from '../../../i18n/translate';
import { channelStore } from '../../../services/channels/channel-store';
import { type Channel, FAVORITES } from '../../../services/playlist/channel';
import { streamKey } from '../../../services/sources/stream-keys';
import { StorageService } from '../../../services/storage/storage-service';
import { STAR_ICON } from '../../toolkit/glyphs';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import type { SpatialNavigator } from '../../toolkit/spatial-navigator';
import { tickBox } from '../../toolkit/tick-box';
import { showToast } from '../../toolkit/toast';
import type { ListEditorHooks } from '../list-editor';
import { editTargetForElement } from './edit-target';
import { colourKey, doneKeys, hintBar, keyButton, keyHint, OK_KEY } from './hint-bar';

export interface FavoriteManagementHandlers {
  onDone(): void;
}

/**
 * The set of ticks is also the switch of the mode: null means off, an empty set means on with
 * nothing ticked. Ticks are stream keys, not rows, so they hold when the list is drawn again.
 * Nothing is stored until removeSelected; leaving before that only drops the ticks.
 */
export class FavoriteManagement {
  /** The stream keys of the selected channels; null at rest. */
  private selection: Set<string> | null = null;

  constructor(
    private readonly navigator: SpatialNavigator,
    private readonly hooks: ListEditorHooks,
    private readonly handlers: FavoriteManagementHandlers,
  ) {}

  get isOn(): boolean {
    return this.selection !== null;
  }

  start(): void {
    this.selection = new Set();
  }

  end(): void {
    this.selection = null;
  }

  /** False when the list is to do it: it shows another group or source, which ends the management. */
  handleAction(action: KeyAction): boolean {
    const { hooks } = this;
    const { favoriteAction, playlist, group } = this.navigator.focused?.dataset ?? {};
    // OK on a button of the hint bar stands for that button's colour: with favoriteAction "red"
    // focused, 'select' becomes 'red'. Any other key keeps its own meaning there.
    const wanted = (action === 'select' && favoriteAction) || action;
    switch (wanted) {
      case 'up':
      case 'down':
      case 'left':
      case 'right':
        hooks.moveFocus(wanted);
        break;
      case 'channel_up':
      case 'channel_down':
        hooks.moveFocus(wanted === 'channel_up' ? 'up' : 'down');
        break;
      case 'select':
        // Something with a playlist or a group in its dataset is a way to another list, not a
        // favourite. The mode ends first, then false lets the caller act on the same key press.
        if (playlist === undefined && group === undefined) this.toggleFocused();
        else {
          this.handlers.onDone();
          return false;
        }
        break;
      case 'blue':
        this.selectAll();
        break;
      case 'red':
        this.removeSelected();
        break;
      case 'yellow':
        this.handlers.onDone();
    }
    // An action without a case above does nothing, yet counts as handled, so the list doesn't act
    // on it either.
    return true;
  }

  isSelected(channel: Channel): boolean {
    return this.selection?.has(streamKey(channel)) ?? false;
  }

  /** The box to tick in a channel's row. */
  tick(channel: Channel): SafeMarkup {
    const isOn = this.isSelected(channel);
    return html`<span role="checkbox" aria-checked="${isOn}">${tickBox(isOn)}</span>`;
  }

  hints(): SafeMarkup {
    const count = this.selection?.size ?? 0;
    // The blue key does both, so its label turns with the state that selectAll will look at.
    const all = translate(this.isAllSelected ? 'channel.favoriteDeselectAll' : 'channel.favoriteSelectAll');
    const button = (key: 'blue' | 'red' | 'yellow', keys: SafeMarkup | null, label: string) =>
      keyButton(keys, label, html`data-key="favorite:${key}" data-favorite-action="${key}"`);
    return hintBar(STAR_ICON, translate('channel.favoriteManage'), [
      keyHint(OK_KEY, translate('channel.favoriteSelect')),
      button('blue', colourKey('blue'), all),
      button('red', colourKey('red'), translate('channel.favoriteRemoveSelected', { count })),
      button('yellow', doneKeys(), translate('channel.editDone')),
    ]);
  }

  /** Of the selected source. */
  private get favorites(): string[] {
    return channelStore.getByGroup(FAVORITES, this.hooks.getCurrentPlaylist()).map(streamKey);
  }

  private get isAllSelected(): boolean {
    const { favorites, selection } = this;
    // every() is true for an empty list, so without the length check a source with no favourites
    // would offer to deselect them all.
    return favorites.length > 0 && favorites.every((key) => selection?.has(key));
  }

  private toggleFocused(): void {
    const target = editTargetForElement(this.navigator.focused);
    if (!target || !this.selection) return;
    // delete() tells whether the key was there, so one call both tests and unticks; only a key
    // that was missing is added.
    if (!this.selection.delete(target.key)) this.selection.add(target.key);
    this.hooks.render();
  }

  private selectAll(): void {
    // The set is replaced, not added to. With 2 of 5 favourites ticked the first press ticks all
    // 5, the next one leaves none.
    this.selection = new Set(this.isAllSelected ? [] : this.favorites);
    this.hooks.render();
  }

  private removeSelected(): void {
    const { selection } = this;
    if (!selection?.size) {
      showToast(translate('channel.favoriteSelectFirst'));
      return;
    }
    // Filters the stored list rather than the favourites shown for one source; otherwise those of
    // the other sources would be lost on saving.
    const kept = StorageService.getFavorites().filter((key) => !selection.has(key));
    // When storing fails the ticks stay, so the removal can be tried again.
    if (!StorageService.setFavorites(kept)) return; // the storage tells the viewer
    // Empty, not null: the mode goes on, and the removed keys no longer count in the hint.
    this.selection = new Set();
    this.hooks.render();
  }
}
