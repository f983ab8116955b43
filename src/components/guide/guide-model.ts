/** What the guide shows, whichever layout draws it: a station of a group, a day, and which part has the focus. */

import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { clamp } from '../../services/clamp';
import { epgStore } from '../../services/guide/epg-store';
import type { GuideChannelId, Programme } from '../../services/guide/guide-types';
import { ALL_CHANNELS } from '../../services/playlist/channel';
import { streamKey } from '../../services/sources/stream-keys';
import { ChannelSelection } from '../../services/stations/channel-selection';
import { type ChannelVersionGroup, guideChannelForGroup } from '../../services/stations/station-versions';
import type { KeyAction } from '../toolkit/key-action';
import { guideDays, todayIndex } from './guide-days';

/** "legend" is the way to the reminders, "layout" the switch between timeline and list. */
export type FocusArea =
  'playlists' | 'filters' | 'dates' | 'legend' | 'layout' | 'timeline' | 'channels' | 'programmes';

export class GuideModel {
  readonly selection = new ChannelSelection('station');
  focusCol: FocusArea = 'channels';
  filterFocus: 'group' | 'search' = 'group';
  playlistFocusIdx = 0;
  /** False while the tab bar has the focus: nothing here is marked then. */
  isMarked = true;
  /** Of a channel of the selected station: its index changes with the channel list. */
  private selectedKey = '';
  /** The start of the chosen day: guides may gain earlier ones. None for today, which goes on with the clock. */
  private day = Number.NaN;

  get stations(): readonly ChannelVersionGroup[] {
    return this.selection.stations;
  }

  /** A channel of the selected station; -1 for none. */
  get selectedChannelIdx(): number {
    return this.selectedKey ? channelStore.indexOfKey(this.selectedKey) : -1;
  }

  set selectedChannelIdx(index: number) {
    const channel = channelStore.getByIndex(index);
    this.selectedKey = channel ? streamKey(channel) : '';
  }

  /** Of the selected station; -1 when nothing is listed. */
  get position(): number {
    const { length } = this.stations;
    return length === 0 ? -1 : Math.max(0, this.selection.find(this.selectedChannelIdx));
  }

  get station(): ChannelVersionGroup | undefined {
    return this.stations[this.position];
  }

  get days(): readonly number[] {
    return guideDays();
  }

  /** Its position among the days. */
  get selectedDay(): number {
    const position = this.days.indexOf(this.day);
    return position >= 0 ? position : todayIndex(this.days);
  }

  set selectedDay(position: number) {
    const { days } = this;
    this.day = (position === todayIndex(days) ? undefined : days[position]) ?? Number.NaN;
  }

  /** '' for all sources, then theirs; none where there is nothing to choose. */
  get tabIds(): readonly string[] {
    const { playlistTabs } = channelStore;
    return playlistTabs.length > 1 ? ['', ...playlistTabs.map(({ id }) => id)] : [];
  }

  /** Whether the focus is in a part, and shows. */
  hasFocus(area: FocusArea): boolean {
    return this.isMarked && this.focusCol === area;
  }

  /** Before a drawing: what was chosen may have gone. */
  follow(): void {
    const { selection, tabIds } = this;
    selection.followStore();
    this.playlistFocusIdx = clamp(this.playlistFocusIdx, 0, tabIds.length - 1);
    if (this.focusCol === 'playlists' && tabIds.length === 0) this.focusCol = 'filters';
    // While a search runs, the station that was selected may still be among the results.
    if (!selection.isSearching) this.selectAt(this.position);
  }

  selectAt(position: number): void {
    const { stations } = this;
    const station = stations[clamp(position, 0, stations.length - 1)];
    const { selectedChannelIdx: selected } = this;
    const isSelected = station?.versions.some(({ globalIndex }) => globalIndex === selected);
    if (!isSelected) this.selectedChannelIdx = station?.primary.globalIndex ?? -1;
  }

  /** Where no station is listed, the focus is with what decides on that. */
  leaveEmptyStations(area: 'timeline' | 'channels'): void {
    if (this.focusCol === area && !this.station && !this.selection.isSearching) this.focusFilter('group');
  }

  selectGroup(id: string): void {
    this.selection.select(id, this.selection.source);
    this.selectAt(0);
  }

  selectPlaylist(id: string): void {
    this.selection.select(ALL_CHANNELS, id);
    this.selectAt(0);
  }

  /** The next drawing shows today. */
  resetDay(): void {
    this.day = Number.NaN;
  }

  moveInTabs(action: KeyAction): void {
    const { playlistFocusIdx: focused, tabIds } = this;
    if (action === 'left') this.playlistFocusIdx = Math.max(0, focused - 1);
    else if (action === 'right') this.playlistFocusIdx = Math.min(tabIds.length - 1, focused + 1);
    else if (action === 'select') this.selectPlaylist(tabIds[focused] ?? '');
  }

  /** Without a guide there are no days: then what stands beyond them has the focus. */
  focusDays(beyond: 'filters' | 'legend'): void {
    if (this.days.length > 0) this.focusCol = 'dates';
    else if (beyond === 'legend') this.focusCol = 'legend';
    else this.focusFilter('search');
  }

  focusFilter(control: GuideModel['filterFocus']): void {
    this.focusCol = 'filters';
    this.filterFocus = control;
  }

  focusTabs(): void {
    this.focusCol = 'playlists';
    this.playlistFocusIdx = Math.max(0, this.tabIds.indexOf(this.selection.source));
  }
}

/** Also of a station that has other versions: the guide of the first one that has any. */
export function guideOf(station: ChannelVersionGroup | undefined): GuideChannelId | null {
  return station ? guideChannelForGroup(station) : null;
}

/** Where a station has no programmes. */
export function emptyText(): string {
  return translate(epgStore.isAwaited ? 'common.loading' : 'epg.noData');
}

/** Of programmes in order, never two with one start: the focus goes by it. */
export function withoutTwins(programmes: readonly Programme[]): Programme[] {
  return programmes.filter(({ start }, i) => start !== programmes[i - 1]?.start);
}

export function stateOf({ start, stop }: Programme, now: number): 'past' | 'live' | 'future' {
  if (stop <= now) return 'past';
  return start > now ? 'future' : 'live';
}
