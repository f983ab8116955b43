/** The one channel list of the system: every screen that shows or plays live channels reads it here. */
import { Changes } from '../changes';
import type { Channel, EpgSource, PlaylistTab } from '../playlist/channel';
import type { SearchHits } from '../search/field-search';
import { isSourceEnabled, sourceDisplayName } from '../sources/playlist-source';
import { streamKey, urlKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import { eachInTurns, runGeneratorSync, runInTurns } from '../timing/page-turns';
import { channelCustomization } from './channel-customization';
import {
  type ChannelHolder,
  ChannelLoading,
  enabledSources,
  type LoadedChannels,
  type ProgressListener,
} from './channel-loading';
import { inLiveCountries, LiveGroups, type LiveRegion, withinLiveCountries } from './live-countries';
import type { SimpleCategory } from './simple-categories';
import { VisibleChannels } from './visible-channels';

export type { LiveRegion } from './live-countries';
export type { PlaylistLoadProgress } from './refresh-sources';

export interface FoundChannel {
  channel: Channel;
  index: number;
}

/** The merged channels kept in memory. */
interface HeldChannels {
  readonly channels: readonly Channel[];
  readonly groups: LiveGroups;
  /** The choice of countries that cut the list; null when it is whole. */
  readonly countries: readonly string[] | null;
  readonly loadedAt: number;
}

const NO_CHANNELS: HeldChannels = {
  channels: [],
  groups: new LiveGroups(new Map()),
  countries: null,
  loadedAt: 0,
};

export class ChannelStore implements ChannelHolder {
  /** The guides that the sources name. */
  epgSources: readonly EpgSource[] = [];
  playlistTabs: readonly PlaylistTab[] = [];
  /** Rises with every new list, so that screens notice. */
  groupsRevision = 0;
  private readonly changes = new Changes();
  /** Other channels or groups are there, or in another order. */
  readonly onChange = this.changes.onChange;

  private held = NO_CHANNELS;
  private list = VisibleChannels.empty();
  /** Stands for the whole list until that is there. */
  private first: FoundChannel | null = null;
  private includeHidden = false;
  /** Something was hidden when that was chosen; what has come to light since wants its guide. */
  private hadHidden = false;
  /** Rises with every change of what makes the visible list out of the held one. */
  private rules = 0;
  /** Lists that are being made ready. */
  private arriving = 0;
  private readonly loading = new ChannelLoading(this);

  /** All channels of the enabled sources in the chosen countries, before the viewer's edits. */
  get allChannels(): readonly Channel[] {
    return this.held.channels;
  }

  /** Another list is about to be in place: what belongs to its channels may be filed under their addresses already. */
  get isChanging(): boolean {
    return this.arriving > 0;
  }

  /** The visible channels; a channel's position is its index everywhere. A rebuilt list is a new object. */
  get channels(): readonly Channel[] {
    return this.list.channels;
  }

  /** When the channels came from the sources; a cached list keeps its time. 0 for none. */
  get loadedAt(): number {
    return this.held.loadedAt;
  }

  /** Shown group names, in display order. */
  get groups(): readonly string[] {
    return this.list.indexes.groups;
  }

  /** Sources are stored, but none is enabled. */
  get allSourcesDisabled(): boolean {
    const sources = StorageService.getPlaylists();
    return sources.length > 0 && !sources.some(isSourceEnabled);
  }

  /** Nothing but a wrong address keeps the channels away. */
  get gotNoPlaylist(): boolean {
    return this.loading.gotNoPlaylist;
  }

  /** Why an enabled source has no new channels: its server keeps silent so far, or it gave none when last asked. */
  missingReason(sourceId: string): 'awaited' | 'failed' | null {
    if (this.loading.awaitedIds.includes(sourceId)) return 'awaited';
    return StorageService.getPlaylistFailStreaks()[sourceId] ? 'failed' : null;
  }

  // Filling the store

  /**
   * From the cache when it is good, else from the network.
   * @param onCacheMiss called before the sources are asked, which may take long
   * @param onRenewed when given, a list that is too old will do at first; called when the sources have answered
   */
  load(
    onProgress?: ProgressListener,
    onCacheMiss?: () => void,
    onRenewed?: () => void,
  ): Promise<readonly Channel[]> {
    return this.loading.load(onProgress, onCacheMiss, onRenewed);
  }

  refresh(onProgress?: ProgressListener): Promise<readonly Channel[]> {
    return this.loading.refresh(onProgress);
  }

  /** A channel of the list that is about to come, which can play already. */
  holdFirst(found: FoundChannel): void {
    if (this.channels.length === 0) this.first = found;
  }

  /** Empties the store; a load under way no longer counts. */
  reset(): void {
    this.clear();
    this.loading.abandon();
  }

  clear(): void {
    this.epgSources = [];
    this.playlistTabs = [];
    this.held = NO_CHANNELS;
    this.show(VisibleChannels.empty());
  }

  /** Works in slices, so that the page stays responsive, and puts everything in place at once. */
  async holdChannels(loaded: LoadedChannels, isWanted: () => boolean): Promise<boolean> {
    const { rules } = this;
    this.arriving++;
    const next = await runInTurns(this.prepare(loaded)).finally(() => this.arriving--);
    if (!isWanted()) return false;
    if (rules !== this.rules) return this.holdChannels(loaded, isWanted); // made by rules that changed meanwhile
    this.held = next.held;
    this.epgSources = loaded.epgSources;
    this.playlistTabs = buildPlaylistTabs();
    this.show(next.list);
    StorageService.migrateFavoriteKeys(this.channels);
    return true;
  }

  // What makes the visible list

  /** Applies the viewer's edits, the parental lock and the country choice anew. */
  applyCustomization(): void {
    this.rules++;
    this.show(runGeneratorSync(this.customize(this.held)));
  }

  /**
   * Puts a channel right before or after another one, for good.
   * @param groupId the group inside which the viewer moved it
   */
  moveChannel(key: string, other: string, after: boolean, groupId: string): void {
    const { channels } = this;
    const all = this.allChannels.length > channels.length ? this.allChannels.map(streamKey) : [];
    channelCustomization.moveChannel(channels.map(streamKey), key, other, after, groupId, all);
    this.rules++;
    const moved = this.list.withMoved(key, other, after);
    if (moved) this.show(moved);
    else this.applyCustomization();
  }

  /** While true, hidden channels are listed too (for the editor). */
  setIncludeHidden(include: boolean): void {
    if (include === this.includeHidden) return;
    this.includeHidden = include;
    this.rules++;
    const { hadHidden } = this;
    this.hadHidden = channelCustomization.hasHidden;
    if (hadHidden || this.hadHidden) this.applyCustomization();
  }

  /** Region keys, or null for all. Settles when the new list is in place. */
  async setLiveCountries(regions: readonly string[] | null): Promise<void> {
    StorageService.setLiveCountries(regions);
    this.rules++;
    const { held, epgSources } = this;
    const choice = StorageService.getLiveCountries();
    if (!held.countries || choice?.every((region) => held.countries?.includes(region))) {
      // another list that came in meanwhile already follows the choice
      await this.holdChannels({ ...held, epgSources }, () => this.held === held);
    } else await this.loading.reread();
  }

  /** The channels whose guide is worth loading: never hidden ones. */
  getEpgEligibleChannels(): readonly Channel[] {
    return this.showsHidden ? runGeneratorSync(this.customized(this.held, false)) : this.channels;
  }

  // Looking things up

  /** The channels of a group id, limited to a source when one is given. The lists are shared: only read them. */
  getByGroup(groupId: string, playlistId?: string): readonly Channel[] {
    return this.list.byGroup(groupId, playlistId, StorageService.getFavorites);
  }

  getGroupCount(groupId: string, playlistId?: string): number {
    return this.getByGroup(groupId, playlistId).length;
  }

  /** Shown group names of a source, or of all. */
  getGroupsForPlaylist(playlistId?: string): string[] {
    return [...this.list.indexes.groupsOf(playlistId)];
  }

  /** The key under which the viewer's edits of a shown group are filed. */
  getGroupKeyForDisplay(name: string): string {
    return this.list.indexes.groupKey(name);
  }

  getSimpleCategories(playlistId?: string, homeRegion = ''): readonly SimpleCategory[] {
    return this.list.simple.categoriesOf(playlistId, homeRegion);
  }

  /** Shown group names inside a simple category. */
  simpleCategoryMembers(categoryId: string, playlistId?: string): readonly string[] {
    return this.list.simple.members(categoryId, playlistId);
  }

  /** The same list object while the groups stay the same. */
  getLiveRegions(homeRegion = ''): readonly LiveRegion[] {
    return this.held.groups.regionsFor(homeRegion);
  }

  getByIndex(index: number): Channel | null {
    return this.channels[index] ?? (this.first?.index === index ? this.first.channel : null);
  }

  /** By identity; -1 when the channel is not visible. */
  indexOf(channel: Channel): number {
    return this.list.indexes.indexOf(channel);
  }

  /** The same for a channel of an earlier list, too: lists are renewed while the viewer chooses. */
  placeOf(channel: Channel): number {
    const index = this.indexOf(channel);
    return index < 0 ? this.indexOfKey(streamKey(channel)) : index;
  }

  indexOfKey(key: string): number {
    return key ? this.list.indexes.firstWithKey(key) : -1;
  }

  /** By stream key, or by the older address key where only one channel has it, or only one of that name. */
  resolveChannelKey(key: string, name?: string): FoundChannel | null {
    const index = this.list.indexes.findKey(key, name);
    const channel = this.getByIndex(index);
    return channel && { channel, index };
  }

  /** Where the last watched channel is now; the stored index when no key was stored. */
  resolveLastChannelIndex(key: string, index: number): number {
    if (this.first && streamKey(this.first.channel) === key) return this.first.index;
    return key ? this.list.indexes.findUniqueKey(key) : index;
  }

  /** For when the background search is not available. */
  searchLocalRanked(query: string, limit: number, playlistId?: string): SearchHits<Channel> {
    return this.list.search(query, limit, playlistId);
  }

  private get showsHidden(): boolean {
    return this.includeHidden || StorageService.getShowHiddenChannels();
  }

  private show(list: VisibleChannels): void {
    this.list = list;
    this.first = null;
    this.groupsRevision++;
    this.changes.tell();
  }

  private *prepare(loaded: LoadedChannels): Generator<void, { held: HeldChannels; list: VisibleChannels }> {
    yield* eachInTurns(loaded.channels, rememberKeys);
    const groups = loaded.groups ?? (yield* LiveGroups.of(loaded.channels));
    yield;
    const choice = StorageService.getLiveCountries();
    const moved = channelCustomization.regroupedKeys();
    const kept = choice && inLiveCountries(loaded.channels, choice, groups.regions, moved);
    const { loadedAt = 0 } = loaded;
    const held = { channels: kept ?? loaded.channels, groups, countries: kept && choice, loadedAt };
    return { held, list: yield* this.customize(held) };
  }

  private *customize(held: HeldChannels): Generator<void, VisibleChannels> {
    const visible = yield* this.customized(held, this.showsHidden);
    yield;
    return yield* VisibleChannels.build(visible, channelCustomization, held.channels);
  }

  private *customized(
    { channels, groups }: HeldChannels,
    includeHidden: boolean,
  ): Generator<void, readonly Channel[]> {
    const visible = yield* channelCustomization.applyTo(channels, includeHidden);
    const choice = StorageService.getLiveCountries();
    if (!choice) return visible;
    yield;
    return withinLiveCountries(visible, choice, groups.regions, channelCustomization.customGroups);
  }
}

/** Both are made only once, and some of those who ask for the keys of all channels know no pause. */
function rememberKeys(channel: Channel): void {
  streamKey(channel);
  urlKey(channel);
}

function buildPlaylistTabs(): PlaylistTab[] {
  return enabledSources().map((source) => ({ id: source.id, name: sourceDisplayName(source) }));
}

export const channelStore = new ChannelStore();
