/** The buttons at the left edge of the live list: what they do, and the questions they ask. */

import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import { channelStore } from '../../services/channels/channel-store';
import { FAVORITES } from '../../services/playlist/channel';
import { StorageService } from '../../services/storage/storage-service';
import { liveCountriesPickerConfig } from '../setup/picker-configs';
import { ChecklistPicker } from '../toolkit/checklist-picker';
import { ConfirmationPrompt } from '../toolkit/confirmation-prompt';
import {
  EDIT_ICON,
  FULLSCREEN_ICON,
  GLOBE_OUTLINE_ICON,
  HEART_PLUS_ICON,
  RESTART_ICON,
  STAR_ICON,
} from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import { COLOUR_KEY_NAMES, type ColourKey, type KeyAction } from '../toolkit/key-action';
import { hideToast, showToast } from '../toolkit/toast';
import type { ListEditor } from './list-editor';
import type { LivePreview } from './live-preview';

export type LiveActionId = 'favorites' | 'favorite-mode' | 'edit' | 'fullscreen' | 'countries' | 'reload';

interface LiveAction {
  id: LiveActionId;
  /** Trusted markup. */
  icon: string;
  label: string;
  /** Shown as switched on. */
  on?: boolean;
  /** The colour key that runs it. */
  key?: ColourKey;
}

export interface LiveActionsHandlers {
  /** Favourite mode was switched. */
  onChange(): void;
  onShowGroup(id: string): void;
  /** Favourite mode begins. */
  onChooseFavorites(): void;
  onEdit(): void;
  onReload(): void;
  /** A question has its answer: the focus returns to the button. */
  onAnswered(): void;
  /** The channel of the focused row, or -1. */
  focusedChannel(): number;
}

export class LiveActions {
  /** While on, OK on a station adds it to the favourites or takes it out. */
  favoriteMode = false;
  /** The action column is entered on it. */
  lastAction: LiveActionId = 'favorites';
  private readonly countries = new ChecklistPicker();
  private readonly reloadPrompt = new ConfirmationPrompt('reload-prompt');

  constructor(
    private readonly editor: ListEditor | null,
    private readonly preview: LivePreview,
    private readonly handlers: LiveActionsHandlers,
  ) {}

  runAction(id: LiveActionId): void {
    this.lastAction = id;
    switch (id) {
      case 'favorites':
        this.setFavoriteMode(false);
        this.handlers.onShowGroup(FAVORITES);
        break;
      case 'favorite-mode':
        this.setFavoriteMode(!this.favoriteMode);
        break;
      case 'edit':
        this.setFavoriteMode(false);
        this.handlers.onEdit();
        break;
      case 'fullscreen':
        this.goFullscreen();
        break;
      case 'countries':
        this.chooseCountries();
        break;
      case 'reload':
        this.askForReload();
    }
  }

  /** True while a question is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    return this.reloadPrompt.handleAction(action) || this.countries.handleAction(action);
  }

  /** Closes the innermost layer of the actions, favourite mode among them. */
  handleBack(): boolean {
    if (this.reloadPrompt.handleAction('back')) return true;
    if (!this.favoriteMode) return this.countries.handleAction('back');
    this.setFavoriteMode(false);
    return true;
  }

  dismissPrompt(): void {
    this.reloadPrompt.hide();
    this.countries.hide();
  }

  /** Favourite mode outlasts a look at another section; what it says about the keys is only true here. */
  onShown(): void {
    if (this.favoriteMode) showToast(translate('live.favoriteModeOn'));
  }

  deactivate(): void {
    hideToast(translate('live.favoriteModeOn'));
  }

  /** @param isOpen the focus is on one of the buttons, which then show their names */
  markup(isOpen: boolean): SafeMarkup {
    return html`<div class="live-side ${isOpen ? 'is-open' : ''}" data-key="live-side">
      <div class="live-actions" data-nav-container>${this.buttons().map((action) => this.buttonMarkup(action))}</div>
    </div>`;
  }

  /** From top to bottom. */
  private buttons(): LiveAction[] {
    const { editor, favoriteMode } = this;
    const isEditing = editor?.isChannelEditing ?? false;
    const hasRegions = channelStore.getLiveRegions().length > 0;
    const edit = translate(isEditing ? 'channel.editDone' : 'live.actionEdit');
    const favorite = translate('live.actionFavoriteMode');
    const actions: (LiveAction | false)[] = [
      { id: 'favorites', icon: STAR_ICON, label: translate('live.actionFavorites'), key: 'red' },
      { id: 'favorite-mode', icon: HEART_PLUS_ICON, label: favorite, on: favoriteMode, key: 'green' },
      editor !== null && { id: 'edit', icon: EDIT_ICON, label: edit, on: isEditing, key: 'yellow' },
      { id: 'fullscreen', icon: FULLSCREEN_ICON, label: translate('live.actionFullscreen'), key: 'blue' },
      hasRegions && { id: 'countries', icon: GLOBE_OUTLINE_ICON, label: translate('live.countries') },
      { id: 'reload', icon: RESTART_ICON, label: translate('live.actionReload') },
    ];
    return actions.filter((action) => action !== false);
  }

  private buttonMarkup({ id, icon, label, on, key }: LiveAction): SafeMarkup {
    const isOthers = this.editor?.isChannelEditing && id !== 'edit'; // the editor has a use for their keys
    const hinted = platform.pointer || isOthers ? undefined : key;
    return html`<button type="button" class="live-action ${on ? 'is-on' : ''} ${hinted ? `remote-${hinted}` : ''}"
      data-key="action:${id}" data-focusable data-live-action="${id}" aria-label="${label}" tabindex="-1">
      <span class="live-action-icon">${raw(icon)}</span>
      <span class="live-action-label">${label}</span>
      ${hinted ? html`<span class="live-action-hint">${translate(COLOUR_KEY_NAMES[hinted])}</span>` : null}
    </button>`;
  }

  private setFavoriteMode(on: boolean): void {
    if (on === this.favoriteMode) return;
    this.favoriteMode = on;
    if (on) {
      this.preview.stopMiniPreview();
      showToast(translate('live.favoriteModeOn'));
      this.handlers.onChooseFavorites();
    } else hideToast(translate('live.favoriteModeOn'));
    this.handlers.onChange();
  }

  private goFullscreen(): void {
    const { preview } = this;
    const candidates = [preview.previewIndex, this.handlers.focusedChannel(), preview.playingIndex];
    const index = candidates.find((candidate) => candidate >= 0) ?? -1;
    if (channelStore.getByIndex(index)) preview.playFull(index);
    else showToast(translate('live.fullscreenNothing'));
  }

  private chooseCountries(): void {
    this.countries.show({
      ...liveCountriesPickerConfig(StorageService.getLiveCountries()),
      onDone: (choice, changed) => {
        this.handlers.onAnswered();
        if (changed) void channelStore.setLiveCountries(choice);
      },
    });
  }

  private askForReload(): void {
    this.reloadPrompt.show({
      title: translate('live.reloadTitle'),
      message: translate('live.reloadMessage'),
      confirmLabel: translate('live.actionReload'),
      cancelLabel: translate('common.cancel'),
      onConfirm: () => this.handlers.onReload(),
      onCancel: () => this.handlers.onAnswered(),
    });
  }
}
