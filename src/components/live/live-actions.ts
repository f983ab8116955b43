/** What the buttons of the action column do, and the questions they ask. */

import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { FAVORITES } from '../../services/playlist/channel';
import { StorageService } from '../../services/storage/storage-service';
import { liveCountriesPickerConfig } from '../onboarding/picker-configs';
import { ChecklistPicker } from '../toolkit/checklist-picker';
import { ConfirmationPrompt } from '../toolkit/confirmation-prompt';
import type { KeyAction } from '../toolkit/key-action';
import { showToast } from '../toolkit/toast';
import { actionButtons, type LiveAction, type LiveActionId } from './action-column';
import type { ListEditor } from './list-editor';
import type { LivePreview } from './live-preview';

export interface LiveActionsContext {
  readonly editor: ListEditor;
  readonly preview: Pick<LivePreview, 'previewIndex' | 'playingIndex' | 'playFull' | 'stopMiniPreview'>;
  render(full?: boolean): void;
  showChanges(): Promise<void>;
  showGroup(id: string): void;
  enterEditMode(): void;
  /** The channel of the focused row, or -1. */
  focusedChannel(): number;
  focusGroupColumn(): void;
  focusActionColumn(): void;
  onChannelsChanged(): void;
  onReload(): void;
}

export class LiveActions {
  /** While on, OK on a station adds it to the favourites or takes it out. */
  favoriteMode = false;
  /** The action column is entered on it. */
  lastAction: LiveActionId = 'favorites';
  private readonly countries = new ChecklistPicker();
  private readonly reloadPrompt = new ConfirmationPrompt('reload-prompt');

  constructor(private readonly context: LiveActionsContext) {}

  get buttons(): LiveAction[] {
    const { editor } = this.context;
    return actionButtons({
      favoriteMode: this.favoriteMode,
      canEdit: editor.isPresent,
      isEditing: editor.isChannelEditing,
      hasRegions: channelStore.getLiveRegions().length > 0,
    });
  }

  runAction(id: LiveActionId): void {
    const { editor } = this.context;
    this.lastAction = id;
    switch (id) {
      case 'favorites':
        this.setFavoriteMode(false);
        this.context.showGroup(FAVORITES);
        this.context.focusGroupColumn();
        break;
      case 'favorite-mode':
        this.setFavoriteMode(!this.favoriteMode);
        break;
      case 'edit':
        this.setFavoriteMode(false);
        if (editor.isChannelEditing) editor.exitEditMode();
        else this.context.enterEditMode();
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

  setFavoriteMode(on: boolean): void {
    if (on === this.favoriteMode) return;
    this.favoriteMode = on;
    if (on) {
      this.context.preview.stopMiniPreview();
      showToast(translate('live.favoriteModeOn'));
    }
    this.context.render(false);
  }

  /** True while a question is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    return this.reloadPrompt.handleAction(action) || this.countries.handleAction(action);
  }

  /** Closes the innermost layer of the actions, favourite mode among them. */
  handleBack(): boolean {
    if (this.reloadPrompt.handleAction('back')) return true;
    if (this.favoriteMode) {
      this.setFavoriteMode(false);
      return true;
    }
    return this.countries.handleAction('back');
  }

  dismissPrompt(): void {
    this.reloadPrompt.hide();
    this.countries.hide();
  }

  private goFullscreen(): void {
    const { preview } = this.context;
    const candidates = [preview.previewIndex, this.context.focusedChannel(), preview.playingIndex];
    const index = candidates.find((candidate) => candidate >= 0) ?? -1;
    if (channelStore.getByIndex(index)) preview.playFull(index);
    else showToast(translate('live.fullscreenNothing'));
  }

  private chooseCountries(): void {
    this.countries.show({
      ...liveCountriesPickerConfig(StorageService.getLiveCountries()),
      onDone: (choice, changed) => {
        this.context.focusActionColumn();
        if (changed) void this.applyCountries(choice);
      },
    });
  }

  private async applyCountries(choice: readonly string[] | null): Promise<void> {
    await channelStore.setLiveCountries(choice);
    this.context.onChannelsChanged();
    await this.context.showChanges();
    this.context.focusActionColumn();
  }

  private askForReload(): void {
    this.reloadPrompt.show({
      title: translate('live.reloadTitle'),
      message: translate('live.reloadMessage'),
      confirmLabel: translate('live.actionReload'),
      cancelLabel: translate('common.cancel'),
      onConfirm: () => this.context.onReload(),
      onCancel: () => this.context.focusActionColumn(),
    });
  }
}
