/** Stores what the settings page shows, in an order in which nothing of the viewer's gets lost. */

import { translate } from '../../i18n/translate';
import { forgetFormerCatalogs } from '../../services/catalog/catalog-index';
import { channelStore } from '../../services/channels/channel-store';
import { epgStore } from '../../services/guide/epg-store';
import { reminderStore } from '../../services/reminders/reminder-store';
import { usageEvents } from '../../services/reporting/usage-events';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { streamKey, urlKey } from '../../services/sources/stream-keys';
import type { Setting, SettingConsequence } from '../../services/storage/settings/setting';
import { SETTINGS } from '../../services/storage/settings/settings';
import { StorageService } from '../../services/storage/storage-service';
import { showToast } from '../toolkit/toast';
import { PAGE_SETTINGS, shownValue } from './setting-row';
import { isSameSource, readSources, showStatus } from './source-cards';

/** What the page holds beside the controls of single settings. */
export interface PageState {
  page: HTMLElement;
  /** Those that the cards of the page were made of. */
  drawnSources: readonly PlaylistSource[];
  /** Guide address to minutes. */
  guideOffsets: Readonly<Record<string, number>>;
  /** Null when the page shows no choice. */
  subtitleLanguages: readonly string[] | null;
}

/** Null when the sources or the guide address could not be stored: then everything is as it was, the page too. */
export function saveSettings(state: PageState): 'apply' | 'reload' | null {
  const { page } = state;
  const sources = StorageService.getPlaylists();
  const guideUrl = StorageService.getEpgUrl();
  const next = readSources(page, sources, state.drawnSources);
  const changes = PAGE_SETTINGS.flatMap((setting) => changeOf(setting, page) ?? []);
  const loading = changes.filter(({ follows }) => follows === 'reload');

  reminderStore.backfillSourceIds(); // while the channels still have the sources that they came from
  if (!loading.every((change) => change.store()) || !StorageService.setPlaylists(next.sources)) {
    for (const change of loading) change.undo();
    showToast(translate('app.saveFailed'));
    return null;
  }
  forgetFormerCatalogs(sources, next.sources);
  for (const { card, account } of next.doubles) {
    showStatus(card, { text: translate('settings.sameServiceAs', { name: account }), kind: '' });
  }
  if (next.converted > 0) showToast(translate('settings.playlistIsXtream'));

  for (const change of changes) if (!loading.includes(change)) change.store();
  const consequences = new Set(changes.map(({ follows }) => follows));
  if (consequences.has('usage')) usageEvents.discard();
  if (consequences.has('channels')) channelStore.applyCustomization();
  if (state.subtitleLanguages) saveSubtitleLanguages(state.subtitleLanguages);
  const hasOtherOffsets = saveGuideOffsets(state.guideOffsets, guideUrl);

  const hasOtherSources =
    sources.length !== next.sources.length ||
    sources.some((source, index) => !isSameSource(source, next.sources[index]!));
  return hasOtherSources || hasOtherOffsets || loading.length > 0 ? 'reload' : 'apply';
}

/** Before the channel editor opens: whether hidden channels are listed must already hold there. */
export function saveShowHidden(page: HTMLElement): void {
  if (changeOf(SETTINGS.ShowHiddenChannels, page)?.store()) channelStore.applyCustomization();
}

interface Change {
  readonly follows: SettingConsequence | undefined;
  /** False when the new value could not be stored. */
  store(): boolean;
  undo(): void;
}

/** Null when the page shows what is stored, or nothing at all. */
function changeOf<T>(setting: Setting<T>, page: HTMLElement): Change | null {
  const before = StorageService.readSetting(setting);
  const shown = shownValue(setting, page);
  if (shown === undefined || shown === before) return null;
  return {
    follows: setting.row?.follows,
    store: () => StorageService.writeSetting(setting, shown),
    undo: () => StorageService.writeSetting(setting, before),
  };
}

/** Until the viewer chooses others, the languages follow the one of the interface. */
function saveSubtitleLanguages(languages: readonly string[]): void {
  if (languages.join() !== StorageService.getSubtitleLanguagePriority().join()) {
    StorageService.setSubtitleLanguagePriority(languages);
  }
}

/** True when other corrections hold now. What is filed under a programme's time moves along with it. */
function saveGuideOffsets(chosen: Readonly<Record<string, number>>, formerUrl: string): boolean {
  const before = StorageService.getEpgOffsets();
  if (!isSameRecord(before, chosen)) {
    const guides = guideUrlByChannelKey();
    reminderStore.migrateEpgOffsets(before, chosen, guides);
    StorageService.migrateCatchupEpgOffsets(before, chosen, guides);
  }
  const { [formerUrl]: _own, ...others } = chosen;
  const isGone =
    formerUrl !== StorageService.getEpgUrl() && !channelStore.epgSources.some(({ url }) => url === formerUrl);
  const offsets = isGone ? others : chosen;
  if (isSameRecord(before, offsets)) return false;
  StorageService.setEpgOffsets(offsets);
  return true;
}

/** Under the older address key only where no other channel has it. */
function guideUrlByChannelKey(): Map<string, string> {
  const guides = new Map<string, string>();
  const byAddress = new Map<string, string | null>();
  for (const channel of channelStore.channels) {
    const url = epgStore.getSourceUrl(channel);
    if (!url) continue;
    guides.set(streamKey(channel), url);
    const key = urlKey(channel);
    byAddress.set(key, byAddress.has(key) ? null : url);
  }
  for (const [key, url] of byAddress) if (url && !guides.has(key)) guides.set(key, url);
  return guides;
}

function isSameRecord(a: Readonly<Record<string, number>>, b: Readonly<Record<string, number>>): boolean {
  const urls = Object.keys(a);
  return urls.length === Object.keys(b).length && urls.every((url) => a[url] === b[url]);
}
