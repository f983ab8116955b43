/**
 * The live list as the next start opens it, kept as it will be drawn: the first screen then stands before any channel
 * is read, however many there are. The real list is laid over it, element by element, as soon as it is there.
 */

import { CONFIG } from '../../config/config';
import { currentLocale } from '../../i18n/translate';
import { readCatalogCache, writeCatalogCache } from '../../services/cache/category-caches';
import { cachedListTime } from '../../services/cache/playlist-cache';
import { channelCustomization } from '../../services/channels/channel-customization';
import { channelStore, type FoundChannel } from '../../services/channels/channel-store';
import { homeCountry } from '../../services/channels/countries';
import { parentalLock } from '../../services/parental/parental-lock';
import { fnv1aHex } from '../../services/sources/stream-keys';
import { ChannelSelection } from '../../services/stations/channel-selection';
import { prepareChannelVersions } from '../../services/stations/station-versions';
import { StorageService } from '../../services/storage/storage-service';
import { queryAll } from '../toolkit/elements';
import { raw } from '../toolkit/html';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';
import { ChannelColumn } from './channel-column';
import type { ChannelList } from './channel-list';
import { GroupRail } from './group-rail';
import { isEditing } from './list-editor';
import { type ListParts, listMarkup } from './list-view';
import { LivePreview } from './live-preview';

interface StoredList {
  /** What decided on every row. */
  state: string;
  markup: string;
  /** The channel that plays at start, if the viewer wants that. */
  lastChannel: FoundChannel | null;
}

/** Of both columns. */
const ROWS = '[data-list-position], [data-group-position]';
const CACHE_KEY = 'live_list_v1';
/** A burst of changes is written once. */
const SAVE_DELAY_MS = 400;
/** These change by themselves, and come with the real rows. */
const PASSING = '.channel-row:not([data-recent-index]) .channel-detail, .channel-health';

export class ListSnapshot {
  /** It stands in the place of the list, which is still being read. */
  isShown = false;
  /** What the viewer asked for meanwhile, in its order. */
  private waiting: (() => void)[] = [];
  private savedState = '';
  private saving: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly live: ChannelList) {}

  /**
   * False when there is none for what the viewer has now.
   * @param signal ends when no list comes any more
   */
  async show(signal: AbortSignal): Promise<boolean> {
    const [loadedAt, stored] = await Promise.all([cachedListTime(), readCatalogCache<StoredList>(CACHE_KEY)]);
    if (signal.aborted || loadedAt === null || stored?.data.state !== stateOf(loadedAt)) return false;
    this.savedState = stored.data.state;
    morph(this.live.container, raw(stored.data.markup));
    this.isShown = true;
    if (stored.data.lastChannel) channelStore.holdFirst(stored.data.lastChannel);
    return true;
  }

  /** The real list can be drawn, or there is none. False when no snapshot stood. */
  end(): boolean {
    const { isShown } = this;
    this.isShown = false;
    return isShown;
  }

  // The viewer

  /** A step to a row beside the focused one is taken at once, everything else when the real list stands. */
  handleAction(action: KeyAction, detail?: KeyDetail): boolean {
    const { navigator } = this.live;
    const { focused } = navigator;
    const isFirst = this.waiting.length === 0;
    if (isFirst && action === 'up' && focused?.dataset.listPosition === '0') return false;
    if (isFirst && focused?.matches(ROWS) && (action === 'up' || action === 'down')) {
      const next = action === 'up' ? focused.previousElementSibling : focused.nextElementSibling;
      if (next instanceof HTMLElement) {
        navigator.focus(next);
        return true;
      }
    }
    this.wait(() => {
      if (isFirst && focused?.isConnected) navigator.focus(focused); // a pointer may have moved it since
      this.live.handleAction(action, detail);
    });
    return true;
  }

  wait(run: () => void): void {
    this.waiting.push(run);
  }

  /** The viewer takes back what still waits, or goes elsewhere; false when nothing did. */
  forgetWaiting(): boolean {
    return this.waiting.splice(0).length > 0;
  }

  /** The real list stands. */
  runWaiting(): void {
    for (const run of this.waiting.splice(0)) run();
  }

  // Keeping it

  /** For the next start. */
  saveSoon(): void {
    clearTimeout(this.saving);
    this.saving = setTimeout(() => void this.save(), SAVE_DELAY_MS);
  }

  private async save(): Promise<void> {
    const { loadedAt } = channelStore;
    if (!loadedAt || stateOf(loadedAt) === this.savedState) return;
    await prepareChannelVersions();
    const { editor, actions } = this.live;
    if (isEditing(editor) || actions.favoriteMode) return; // their end draws the list again
    this.savedState = stateOf(channelStore.loadedAt);
    const stored: StoredList = {
      state: this.savedState,
      markup: new OpeningList(this.live).markup(),
      lastChannel: lastChannel(),
    };
    await writeCatalogCache(CACHE_KEY, stored, null);
  }
}

function lastChannel(): FoundChannel | null {
  const key = StorageService.getLastChannelKey();
  const index = channelStore.resolveLastChannelIndex(key, StorageService.getLastChannel());
  const channel = channelStore.getByIndex(index);
  return channel && { channel, index };
}

/** Everything that decides which groups and channels the next start shows, and how. */
function stateOf(loadedAt: number): string {
  const state = [
    import.meta.url, // another build may draw it otherwise
    CONFIG.VERSION,
    loadedAt,
    currentLocale(),
    homeCountry(),
    parentalLock.stateKey(),
    channelCustomization.record,
    StorageService.getShowHiddenChannels(),
    StorageService.getLiveCountries(),
    StorageService.getLiveCategoryView(),
    StorageService.getLiveGroup(),
    StorageService.getPreferredLiveVersions(),
    StorageService.getFavorites(),
    StorageService.getRecentlyWatchedLive(),
    StorageService.getAllCatchupProgress(),
  ];
  return fnv1aHex(JSON.stringify(state));
}

/** The list from its top, in the group that a start chooses, with nothing playing. */
class OpeningList implements ListParts {
  readonly container = document.createElement('div');
  /** Nothing has the focus here. One that moves it would watch the page for as long as that lives. */
  readonly navigator = { focused: null, focus() {} };
  readonly selection = new ChannelSelection('station');
  readonly editor: ListParts['editor'];
  readonly actions: ListParts['actions'];
  readonly preview = new LivePreview({
    onChannelSelect() {},
    onStopPreview() {},
    onChange() {},
    onArchiveGone() {},
    scope: () => this.selection.scope,
  });
  readonly rail = new GroupRail(this);
  readonly column = new ChannelColumn(this);

  constructor({ editor, actions }: ChannelList) {
    this.editor = editor;
    this.actions = actions;
  }

  render(): void {}

  markup(): string {
    this.rail.followStore();
    const template = document.createElement('template');
    template.innerHTML = listMarkup(this).value;
    for (const element of queryAll(PASSING, template.content)) element.remove();
    return template.innerHTML;
  }
}
