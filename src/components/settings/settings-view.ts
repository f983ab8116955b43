/** The settings page. So far it holds the viewer's services: they can be added and removed, and setup run again. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import type { PairingPayload } from '../../services/pairing/pairing-payload';
import { type PlaylistSource, sourceDisplayName } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import type { AppView } from '../app/app-view';
import { ConfirmationPrompt } from '../toolkit/confirmation-prompt';
import { html } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';
import { SpatialNavigator } from '../toolkit/spatial-navigator';
import { showToast } from '../toolkit/toast';
import type { SettingsResult } from './settings-result';

const KINDS: Record<NonNullable<PlaylistSource['source']>, MessageKey> = {
  url: 'settings.kindPlaylistLink',
  xtream: 'settings.kindXtream',
  upload: 'settings.kindFile',
};

type SettingsAppView = Pick<
  AppView,
  'render' | 'handleAction' | 'isPromptVisible' | 'dismissPrompt' | 'restoreFocusRing'
>;

export class SettingsView implements SettingsAppView {
  private readonly nav: SpatialNavigator;
  private readonly prompt = new ConfirmationPrompt();

  constructor(
    private readonly container: HTMLElement,
    private readonly onSave: (result: SettingsResult) => unknown,
    _onChannelsChanged: () => void,
    _onManageReminders: () => void,
    private readonly onRunSetup: () => void,
    _onPhoneSource: (payload: PairingPayload) => void,
    private readonly onAddSource: () => void,
  ) {
    this.nav = new SpatialNavigator(container);
  }

  get isPromptVisible(): boolean {
    return this.prompt.visible;
  }

  render(): void {
    const sources = StorageService.getPlaylists();
    const services = sources.map(
      (source) => html`<button type="button" class="plain-row" data-key="source:${source.id}" data-focusable
        data-source-id="${source.id}"><span class="plain-row-name">${sourceDisplayName(source)}</span
        ><span class="plain-row-note">${translate(KINDS[source.source ?? 'url'])}</span></button>`,
    );
    morph(
      this.container,
      html`<div class="plain-page" data-nav-container>
        <h1 class="plain-title">${translate('settings.yourServices')}</h1>
        ${services.length > 0 ? services : html`<p class="plain-text">${translate('settings.noServices')}</p>`}
        <div class="plain-actions">
          <button type="button" class="plain-button" id="add-service" data-focusable>${translate(
            'settings.addService',
          )}</button>
          <button type="button" class="plain-button" id="run-setup" data-focusable>${translate(
            'settings.runSetup',
          )}</button>
        </div>
      </div>`,
    );
    this.nav.focusFirst();
  }

  /** False when Up found nothing above. */
  handleAction(action: KeyAction): boolean {
    if (this.prompt.handleAction(action)) return true;
    switch (action) {
      case 'select':
        this.activate(this.nav.focused);
        break;
      case 'up': {
        const moved = this.nav.move('up');
        if (!moved) this.nav.clearHighlight(); // the tab bar takes the focus
        return moved;
      }
      case 'down':
      case 'left':
      case 'right':
        this.nav.move(action);
    }
    return true;
  }

  dismissPrompt(): void {
    this.prompt.hide();
  }

  /** True when a dropdown was open. */
  dismissDropdown(): boolean {
    return false;
  }

  clearFocusRing(): void {
    this.nav.clearHighlight();
  }

  restoreFocusRing(): void {
    if (this.nav.focused) this.nav.focus(this.nav.focused);
  }

  focusFirstSource(): void {
    this.focusById('add-service');
  }

  focusRunSetup(): void {
    this.focusById('run-setup');
  }

  focusReminderEntry(): void {}

  startPairing(): void {}

  stopPairing(): void {}

  private focusById(id: string): void {
    const button = this.container.querySelector<HTMLElement>(`#${id}`);
    if (button) this.nav.focus(button);
  }

  private activate(element: HTMLElement | null): void {
    if (element?.id === 'add-service') this.onAddSource();
    else if (element?.id === 'run-setup') this.onRunSetup();
    else if (element?.dataset.sourceId) this.askToRemove(element.dataset.sourceId);
  }

  private askToRemove(id: string): void {
    const source = StorageService.getPlaylists().find((candidate) => candidate.id === id);
    if (!source) return;
    this.prompt.show({
      title: sourceDisplayName(source),
      message: '',
      confirmLabel: translate('common.remove'),
      cancelLabel: translate('common.cancel'),
      onConfirm: () => this.remove(id),
      onCancel: () => {},
    });
  }

  private remove(id: string): void {
    const others = StorageService.getPlaylists().filter((source) => source.id !== id);
    if (StorageService.setPlaylists(others)) this.onSave('reload');
    else showToast(translate('app.saveFailed'));
  }
}
