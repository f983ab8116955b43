/**
 * What a television's own service adds to the settings page: where phones and computers find its setup page, and the
 * playlist files that were sent there.
 */

import { translate, translatePlural } from '../../i18n/translate';
import { type ServiceInfo, setupClient } from '../../services/companion/setup-client';
import { uploadClient, uploadIdFromUrl } from '../../services/companion/upload-client';
import { isSourceEnabled, type PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import { scanPanelMarkup } from '../setup/pairing-panel';
import { query, queryAll } from '../toolkit/elements';
import { controlButtonMarkup } from '../toolkit/form-controls';
import { html, type SafeMarkup } from '../toolkit/html';
import { showToast } from '../toolkit/toast';
import { buttonMarkup, rowMarkup } from './setting-row';
import type { SettingsView } from './settings-view';
import { sourceHeadMarkup } from './source-cards';

/**
 * Storage holds the playlists and the service holds the files. The two draw methods build their
 * part from what is known at that moment, and the refresh methods ask the service first and then
 * draw again. Both parts can therefore be drawn at any time, in any order, once `render` has added
 * their containers.
 */
export class LocalSetup {
  private lanOpen = false;
  /**
   * Null until the service has answered; an opened panel then says that the setup page is
   * unavailable.
   */
  private info: ServiceInfo | null = null;

  constructor(private readonly view: SettingsView) {}

  /** After the page has been drawn. */
  render(): void {
    const { container } = this.view;
    query('#settings-general', container)?.insertAdjacentHTML(
      'beforeend',
      '<div class="settings-group" id="local-setup"></div>',
    );
    query('#service-entries', container)?.insertAdjacentHTML('beforeend', '<div id="upload-entries"></div>');
    // What is already known is drawn at once, and the requests below draw over it when they are
    // answered, so the page doesn't wait for the service.
    this.drawSetup();
    this.drawUploads();
    void this.refreshSetupInfo();
    void this.refreshUploads();
  }

  /**
   * False leaves the element to whoever else handles presses. The removal runs on by itself, so
   * true means that the press was taken, not that the file is gone.
   */
  activate(element: HTMLElement): boolean {
    const { uploadUrl } = element.dataset;
    if (uploadUrl !== undefined) void this.removeUpload(uploadUrl);
    else if (element.id === 'lan-setup') {
      this.lanOpen = !this.lanOpen;
      this.drawSetup();
      // The code to scan is below the button, where the focus doesn't lead.
      if (this.lanOpen) query('#local-setup', this.view.container)?.scrollIntoView({ block: 'center' });
    } else return false;
    return true;
  }

  async refreshSetupInfo(): Promise<void> {
    // Without its container on the page there is nothing to fill, and the service isn't asked.
    if (!query('#local-setup', this.view.container)) return;
    this.info = await setupClient.getInfo();
    this.drawSetup();
  }

  /** Switches that weren't saved yet stay as they are. */
  async refreshUploads(): Promise<void> {
    await uploadClient.reconcile();
    this.drawUploads();
  }

  private async removeUpload(url: string): Promise<void> {
    const id = uploadIdFromUrl(url);
    // An address that yields no id has no file to delete at the service, but its playlist still
    // leaves the storage below.
    if (id) await uploadClient.remove(id);
    // Storage is read after the wait, so changes made meanwhile aren't overwritten. The match is
    // by address, because the button carries that and not the id.
    StorageService.setPlaylists(StorageService.getPlaylists().filter((source) => source.url !== url));
    showToast(translate('settings.uploadRemoved'));
    await this.refreshUploads();
  }

  private drawSetup(): void {
    // Closed, the button itself names the setup; open, it says Close, and the name moves to the
    // row's title.
    const button = buttonMarkup('lan-setup', translate(this.lanOpen ? 'common.close' : 'settings.lanSetup'));
    const text = {
      title: this.lanOpen ? translate('settings.lanSetup') : '',
      hint: translate('settings.lanSetupHint'),
    };
    this.view.redraw(
      '#local-setup',
      html`${rowMarkup(text, button)}${this.lanOpen ? setupMarkup(this.info) : null}`,
    );
  }

  private drawUploads(): void {
    const entries = queryAll('[data-source-entry="upload"]', this.view.container);
    // The switches are read from the page before it is redrawn, as an unsaved choice exists
    // nowhere else. A playlist saved as on but switched off here gives false, and `??` keeps that
    // false; just an upload that had no card yet takes its stored state.
    const shown = new Map(
      entries.map((entry) => [entry.dataset.id, query('[data-enabled]', entry)?.dataset.enabled === 'true']),
    );
    const uploads = StorageService.getPlaylists().filter(({ source }) => source === 'upload');
    this.view.redraw(
      '#upload-entries',
      html`${uploads.map((upload) => uploadEntryMarkup(upload, shown.get(upload.id) ?? isSourceEnabled(upload)))}`,
    );
  }
}

function setupMarkup(info: ServiceInfo | null): SafeMarkup {
  if (!info) {
    return html`<div class="settings-row" id="setup-info" data-key="setup-info">
      <p class="settings-row-hint" role="status">${translate('settings.setupUnavailable')}</p></div>`;
  }
  const { setupUrl, manualUrl, pairingCode } = info;
  const byHand = html`<p class="pair-manual">${translate('settings.setupOpenInBrowser')} <span
      class="pair-site">${manualUrl}</span></p>
    <p class="pair-manual">${translate('settings.setupPairingPrompt')} <span class="pair-code">${pairingCode}</span></p>`;
  return html`<div class="settings-row" id="setup-info" data-key="setup-info">${scanPanelMarkup(
    setupUrl,
    translate('settings.setupScanQr'),
    byHand,
  )}</div>`;
}

function uploadEntryMarkup({ id, name, url, count }: PlaylistSource, isOn: boolean): SafeMarkup {
  // A count of 0 is still shown; an unknown one leaves the name alone, without a dot. "From the
  // phone" with 3 gives "From the phone · 3 channels".
  const channels = count === undefined ? [] : [translatePlural('channel.count', count)];
  const look = isOn ? '' : 'is-off';
  // `drawUploads` finds the card by its entry kind and reads the id back from here, so these
  // attributes must stay in step with it.
  return html`<div class="settings-group source-card ${look}" data-source-entry="upload" data-id="${id}"
    data-key="${id}">
    <div class="upload-row">
      <p class="source-field-label">${[name, ...channels].join(' · ')}</p>
      ${controlButtonMarkup(html`data-upload-url="${url}"`, translate('common.remove'))}
    </div>
    ${sourceHeadMarkup(translate('settings.kindFile'), isOn)}
  </div>`;
}
