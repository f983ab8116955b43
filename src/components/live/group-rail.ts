/** The group rail: how many channels there are, the sources' tabs, and the groups of the selected source. */

import { currentLocale, translatePlural } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { homeCountry } from '../../services/channels/countries';
import { groupIconMarkup } from '../../services/channels/group-icons';
import { recentlyWatched } from '../../services/channels/recently-watched';
import { Memo } from '../../services/memo';
import {
  ALL_CHANNELS,
  FAVORITES,
  RECENTLY_WATCHED,
  SIMPLE_GROUP_PREFIX,
} from '../../services/playlist/channel';
import { countInGroup, simpleStationCount } from '../../services/stations/category-stations';
import { isListed } from '../../services/stations/channel-selection';
import {
  cachedChannelVersionGroups,
  channelVersionGroups,
  prepareChannelVersions,
} from '../../services/stations/station-versions';
import { StorageService } from '../../services/storage/storage-service';
import {
  builtinEntries,
  foldersAround,
  type GroupEntry,
  providerGroupEntries,
  simpleGroupEntries,
  VIEW_TOGGLE_ID,
} from '../channels/group-entries';
import { sourceTabs } from '../channels/source-tabs';
import { CHEVRON_LEFT_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import { LongList } from '../toolkit/long-list';
import { tickBox } from '../toolkit/tick-box';
import { isEditing } from './list-editor';
import { COLUMN_SIZE, type ListParts } from './list-view';

/** A 60 px row and its margin. */
const GROUP_ROW_STRIDE = 68;
/** It lies over the top of the rail. */
const REGION_HEADER_HEIGHT = 42;

/** What is drawn of an entry. An editor adds its own to it. */
export interface GroupRow {
  entry: GroupEntry;
  /** More classes of the row. */
  states?: string;
  /** Takes the place of the name. */
  field?: SafeMarkup;
  /** Takes the place of the number of channels. */
  mark?: SafeMarkup | null;
}

export class GroupRail {
  readonly list: LongList;
  private startGroupChosen = false;
  /** Ends when the viewer goes elsewhere while a source's stations are built. */
  private choice = new AbortController();
  private readonly unfolded = new Set<string>();
  private readonly entriesMemo = new Memo<readonly GroupEntry[]>();

  constructor(private readonly live: ListParts) {
    const { container, navigator } = live;
    this.list = new LongList({
      ...COLUMN_SIZE,
      root: () => container,
      key: 'group-list-spacer',
      position: 'data-group-position',
      pitch: GROUP_ROW_STRIDE,
      showsItemBefore: true, // the region's name may lie over it
      count: () => this.entries.length,
      items: () => {
        const { entries } = this;
        return (position, place) => this.renderEntry(entries[position]!, place);
      },
      positionOfKey: (key) => this.entries.findIndex(({ id }) => `g:${id}` === key),
      focus: navigator,
      onDrawn: () => {
        const header = container.querySelector('.region-header');
        if (header) header.textContent = this.regionInSight;
      },
    });
  }

  get entries(): readonly GroupEntry[] {
    const { selection, editor } = this.live;
    const { source, group } = selection;
    const { channels, groupsRevision } = channelStore;
    const isSimple = this.usesSimpleCategories;
    const home = homeCountry();
    const open = new Set([...this.unfolded, ...foldersAround(group)]);
    const choices = [source, currentLocale(), isSimple, home, isEditing(editor), JSON.stringify([...open])];
    return this.entriesMemo.get([channels, groupsRevision, ...choices], () => [
      ...builtinEntries(!isEditing(editor)),
      ...(isSimple
        ? simpleGroupEntries(channelStore.getSimpleCategories(source, home), open)
        : providerGroupEntries(channelStore.getGroupsForPlaylist(source))),
    ]);
  }

  foldOf(id: string): 'open' | 'folded' | 'none' {
    const entry = this.entries.find((other) => other.id === id);
    if (!entry?.expandable) return 'none';
    return entry.expanded ? 'open' : 'folded';
  }

  unfold(id: string): void {
    if (this.foldOf(id) !== 'none') this.unfolded.add(id);
  }

  fold(id: string): void {
    this.unfolded.delete(id);
  }

  focusCurrentGroup(): boolean {
    return this.list.focus(this.entries.findIndex(({ id }) => id === this.live.selection.group));
  }

  // Choosing

  /** A folder opens and closes in place as well as being shown. */
  selectGroup(id: string): void {
    const isShown = id === this.live.selection.group;
    if (isShown && this.foldOf(id) === 'open') this.fold(id);
    else this.unfold(id);
    this.showGroup(id);
  }

  showGroup(id: string): void {
    const { group, source } = this.live.selection;
    if (id !== group) StorageService.setLiveGroup(id);
    this.setLocation(id, source);
    this.live.render();
  }

  /** The list stays as it is until the source's stations are there. */
  async selectSource(id: string): Promise<void> {
    this.choice.abort();
    this.choice = new AbortController();
    const { signal } = this.choice;
    if (!cachedChannelVersionGroups(id)) await prepareChannelVersions(id);
    if (signal.aborted) return;
    this.setLocation(ALL_CHANNELS, id);
    this.live.render();
  }

  toggleCategoryView(): void {
    const next = StorageService.getLiveCategoryView() === 'simple' ? 'provider' : 'simple';
    StorageService.setLiveCategoryView(next);
    this.setLocation(ALL_CHANNELS, this.live.selection.source);
    this.live.render();
  }

  /** Neither drawn nor stored here. */
  setLocation(group: string, source: string): void {
    const { selection } = this.live;
    this.choice.abort();
    if (group === selection.group && source === selection.source) return;
    selection.select(group, source);
    this.live.column.list.restart();
  }

  // Drawing

  /** The group to open with is found with the first channels; later a group or a source may have gone. */
  followStore(): void {
    const { selection } = this.live;
    if (!this.startGroupChosen && channelStore.channels.length > 0) {
      this.startGroupChosen = true;
      selection.select(this.startGroup(), selection.source);
    }
    selection.followStore();
  }

  /** The group shown last, else what the viewer has made their own; an evening doesn't begin with an empty list. */
  private startGroup(): string {
    const wanted = [StorageService.getLiveGroup(), FAVORITES, RECENTLY_WATCHED];
    return wanted.find((id) => id !== null && this.hasChannels(id)) ?? ALL_CHANNELS;
  }

  private hasChannels(id: string): boolean {
    if (id === FAVORITES) return channelStore.getGroupCount(FAVORITES) > 0;
    if (id === RECENTLY_WATCHED) return recentlyWatched.getItems().length > 0;
    return isListed(id, ''); // also in a region that is folded now
  }

  /** Works out what a drawing shows behind the groups, one after another: each takes a while in a long list. */
  *prepare(): Generator<void, void> {
    const { source } = this.live.selection;
    const stations = channelVersionGroups(source);
    for (const entry of this.entries) {
      yield;
      if (cachedChannelVersionGroups(source) !== stations) return; // all is different again
      this.countOf(entry);
    }
  }

  markup(): SafeMarkup {
    const count = this.countOf({ id: ALL_CHANNELS });
    return html`<div class="group-rail" data-key="group-rail" data-nav-container>
      <div class="group-rail-count">${translatePlural('channel.count', count)}</div>
      ${sourceTabs(this.live.selection.source, (id) => html`data-focusable data-playlist="${id}"`)}
      <div class="group-rail-window">
        <div class="region-header" data-key="region-header" dir="auto" aria-hidden="true">${this.regionInSight}</div>
        <div class="group-list" data-key="group-list">${this.list.markup()}</div>
      </div>
    </div>`;
  }

  private get usesSimpleCategories(): boolean {
    return StorageService.getLiveCategoryView() === 'simple' && !this.live.editor?.isManagingFavorites;
  }

  /** The region that the topmost groups in sight belong to. */
  private get regionInSight(): string {
    return regionHeader(this.entries, this.list.positionAt(REGION_HEADER_HEIGHT));
  }

  private countOf({ id }: Pick<GroupEntry, 'id'>): number {
    const { selection, editor } = this.live;
    const { source, group } = selection;
    if (id === RECENTLY_WATCHED) {
      return id === group ? selection.channels.length : recentlyWatched.getItems(source).length;
    }
    const isSimple = id === ALL_CHANNELS ? this.usesSimpleCategories : id.startsWith(SIMPLE_GROUP_PREFIX);
    if (!isSimple || editor?.isChannelEditing) return countInGroup(id, source);
    return id === ALL_CHANNELS ? channelVersionGroups(source).length : simpleStationCount(id, source);
  }

  private renderEntry(entry: GroupEntry, place: SafeMarkup): SafeMarkup {
    const { selection, editor } = this.live;
    const { id, label, depth = 0, expandable, expanded } = entry;
    if (id === VIEW_TOGGLE_ID) return toggleRow(label, place, this.usesSimpleCategories);
    const { states = '', field, mark } = editor?.markGroup({ entry }) ?? {};
    const level = depth > 0 ? `group-nested ${depth === 2 ? 'group-nested-2' : ''}` : '';
    return html`<div class="group-row ${id === selection.group ? 'active' : ''} ${level} ${states}"
      data-key="g:${id}" data-focusable data-group="${id}" ${place}>
      <span class="group-icon">${raw(groupIconMarkup(label, entry.events ? 'events' : entry.builtin))}</span>
      ${field ?? html`<span class="group-name" dir="auto">${label}</span>`}
      ${expandable ? html`<span class="group-caret ${expanded ? 'is-open' : ''}">${raw(CHEVRON_LEFT_ICON)}</span>` : null}
      ${mark ?? html`<span class="group-count">${this.countOf(entry)}</span>`}
    </div>`;
  }
}

function toggleRow(label: string, place: SafeMarkup, isOn: boolean): SafeMarkup {
  return html`<div class="group-row view-toggle ${isOn ? 'is-on' : ''}" data-key="g:${VIEW_TOGGLE_ID}" data-focusable
    data-live-view-toggle role="checkbox" aria-checked="${isOn}" ${place}>
    ${tickBox(isOn)}
    <span class="group-name">${label}</span>
  </div>`;
}

/** The region whose nested entries stand at the given position; nothing where a top entry does. */
function regionHeader(entries: readonly GroupEntry[], position: number): string {
  if (!entries[position]?.depth) return '';
  return entries.slice(0, position).findLast(({ depth }) => depth === 0)?.label ?? '';
}
