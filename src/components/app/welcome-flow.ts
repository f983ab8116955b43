/** What the Welcome screen asks for, from the first source to the first channel. */

import { translate } from '../../i18n/translate';
import { clearPlaylistCache } from '../../services/cache/playlist-cache';
import { channelStore } from '../../services/channels/channel-store';
import { createLogger } from '../../services/log/logger';
import { usageEvents } from '../../services/reporting/usage-events';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { hasXtreamSource } from '../../services/sources/xtream-accounts';
import { StorageService } from '../../services/storage/storage-service';
import { showToast } from '../toolkit/toast';
import type { App } from './app';
import { isCatalogSection } from './data-loader';

const logger = createLogger('App');

export class WelcomeFlow {
  /** The source that was entered last; "Change details" takes it back. */
  private addedId = '';

  constructor(private readonly app: App) {}

  /** Nothing was ever set up here. */
  get isFirstVisit(): boolean {
    return StorageService.getPlaylists().length === 0 && !StorageService.getFirstRunSetupDone();
  }

  openWelcome(): void {
    this.app.views.showView('channels');
    this.app.screens.welcome.show();
  }

  /** Setup is over: the start section opens. */
  finishWelcome(): void {
    const { screens, sections, views } = this.app;
    screens.welcome.hide();
    const startSection = StorageService.getStartupSection();
    const hasXtream = hasXtreamSource();
    if (hasXtream && isCatalogSection(startSection)) {
      sections.switchSection(startSection);
    } else if (hasXtream && channelStore.channels.length === 0) {
      sections.switchSection('movies');
    } else if (startSection === 'epg') {
      views.open('epg');
    }
  }

  async addSource(source: PlaylistSource): Promise<void> {
    if (!StorageService.setPlaylists([...StorageService.getPlaylists(), source])) {
      showToast(translate('app.saveFailed'));
      return;
    }
    usageEvents.track(
      source.url.endsWith('/demo') ? 'demo_chosen' : 'playlist_added',
      source.source ?? 'url',
    );
    this.addedId = source.id;
    const { welcome } = this.app.screens;
    welcome.showLoading();
    try {
      await clearPlaylistCache();
    } catch (error) {
      logger.error('Playlist cache could not be cleared:', error);
      welcome.showFailed(); // trying again loads without clearing
      return;
    }
    if (this.addedId === source.id) await this.app.loader.loadData(); // else the viewer has gone back to the form
  }

  async retry(): Promise<void> {
    this.app.screens.welcome.showLoading();
    await this.app.loader.loadData();
  }

  /** The source is entered anew; a load that still waits for it counts no more. */
  changeDetails(): void {
    this.app.loader.cancel();
    const { addedId } = this;
    this.addedId = '';
    const others = StorageService.getPlaylists().filter(({ id }) => id !== addedId);
    if (!StorageService.setPlaylists(others)) showToast(translate('app.saveFailed'));
    channelStore.reset();
    clearPlaylistCache().catch((error) => logger.warn('Playlist cache could not be cleared:', error));
    this.app.screens.welcome.showForm();
  }

  openSettings(): void {
    const { screens, views } = this.app;
    screens.welcome.hide();
    views.open('settings');
    views.entries.settings.view.focusFirstSource();
  }

  /** Back: out of the application, or to the settings, where one more source was to be added. */
  leave(): void {
    if (StorageService.getPlaylists().length === 0) this.app.exit.backToExit();
    else this.openSettings();
  }
}
