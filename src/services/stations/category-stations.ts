/** The channels and the stations of one group, in the order in which lists show them. */
import { channelCustomization } from '../channels/channel-customization';
import { channelStore } from '../channels/channel-store';
import { type Channel, FAVORITES, SIMPLE_GROUP_PREFIX, sourceGroupId } from '../playlist/channel';
import { foldText } from '../search/text-fold';
import type { ChannelVersion, ChannelVersionGroup } from './station-grouper';
import {
  cachedChannelVersionGroups,
  channelVersionGroups,
  stationAt,
  stationCount,
  stationsSoon,
} from './station-versions';

/** By the list of all stations and the category. */
const orderedStations = new WeakMap<readonly ChannelVersionGroup[], Map<string, ChannelVersionGroup[]>>();
const orderedChannels = new WeakMap<readonly ChannelVersionGroup[], Channel[]>();
/** Counting takes a while in a long list. */
const stationCounts = new WeakMap<readonly ChannelVersionGroup[], Map<string, number>>();

/**
 * The channels of a group as the lists show them, so that channel up and down follow these. A favourite belongs to
 * the station: a source that has only other versions of it lists the first of them.
 */
export function channelsInGroup(groupId: string, playlistId = ''): readonly Channel[] {
  if (groupId === FAVORITES && playlistId) return favoritesOf(playlistId);
  return categoryStationChannels(groupId, playlistId) ?? channelStore.getByGroup(groupId, playlistId);
}

/** How many channels a group has. */
export function countInGroup(groupId: string, playlistId = ''): number {
  return groupId === FAVORITES
    ? channelsInGroup(groupId, playlistId).length
    : channelStore.getGroupCount(groupId, playlistId);
}

/** How many stations a simple category has. */
export function simpleStationCount(categoryId: string, playlistId = ''): number {
  const stations = channelVersionGroups(playlistId);
  const counts = stationCounts.get(stations) ?? new Map<string, number>();
  stationCounts.set(stations, counts);
  let count = counts.get(categoryId);
  if (count === undefined) {
    const channels = channelStore.getByGroup(categoryId, playlistId);
    count = stationCount(
      stations,
      channels.map((channel) => channelStore.indexOf(channel)),
    );
    counts.set(categoryId, count);
  }
  return count;
}

function favoritesOf(playlistId: string): Channel[] {
  const isHere = ({ playlistIds }: Channel) => playlistIds.includes(playlistId);
  const starred = new Set(channelStore.getByGroup(FAVORITES));
  const stations = stationsSoon();
  const here = new Set<Channel>();
  for (const channel of starred) {
    const station = stations && stationAt(stations, channelStore.indexOf(channel));
    const versions = station ? station.versions.map((version) => version.channel).filter(isHere) : [];
    if (isHere(channel)) here.add(channel);
    else if (versions[0] && !versions.some((version) => starred.has(version))) here.add(versions[0]);
  }
  return [...here].sort((a, b) => channelStore.indexOf(a) - channelStore.indexOf(b));
}

/** The stations of one category, each with a version of that category as primary. */
export function categoryVersionGroups(
  stations: readonly ChannelVersionGroup[],
  categoryId: string,
  channels: readonly Channel[],
  playlistId = '',
): ChannelVersionGroup[] {
  if (!usesNaturalOrder(categoryId, playlistId)) return restrictGroupsToChannels(stations, channels);
  const ordered = orderedStations.get(stations) ?? new Map<string, ChannelVersionGroup[]>();
  orderedStations.set(stations, ordered);
  let result = ordered.get(categoryId);
  if (!result) {
    result = sortStations(restrictGroupsToChannels(stations, channels));
    ordered.set(categoryId, result);
  }
  return result;
}

/** Null when the category isn't shown in the order of its stations, or these aren't built yet. */
function categoryStationChannels(categoryId: string, playlistId: string): Channel[] | null {
  const stations = usesNaturalOrder(categoryId, playlistId) ? cachedChannelVersionGroups(playlistId) : null;
  if (!stations) return null;
  const channels = channelStore.getByGroup(categoryId, playlistId || undefined);
  const ordered = categoryVersionGroups(stations, categoryId, channels, playlistId);
  let result = orderedChannels.get(ordered);
  if (!result) {
    const members = new Set(channels);
    result = ordered
      .flatMap(({ versions }) => versions.map(({ channel }) => channel))
      .filter((channel) => members.has(channel));
    orderedChannels.set(ordered, result);
  }
  return result;
}

function restrictGroupsToChannels(
  stations: readonly ChannelVersionGroup[],
  channels: readonly Channel[],
): ChannelVersionGroup[] {
  const members = new Set(channels);
  return stations.flatMap((station) => {
    if (members.has(station.primary.channel)) return station;
    const primary = station.versions.find(({ channel }) => members.has(channel));
    return primary ? categoryRow(station, primary) : [];
  });
}

/** A copy that stands for a version of the category, until the viewer chooses another. */
function categoryRow(station: ChannelVersionGroup, own: ChannelVersion): ChannelVersionGroup {
  return {
    ...station,
    get primary() {
      return station.isChosen ? station.primary : own;
    },
  };
}

/** By name, unless the viewer put channels of the category in an order of their own. */
function usesNaturalOrder(categoryId: string, playlistId: string): boolean {
  if (!categoryId.startsWith(SIMPLE_GROUP_PREFIX)) return false;
  if (!channelCustomization.hasArranged) return true;
  const members = channelStore.simpleCategoryMembers(categoryId, playlistId || undefined);
  return ![categoryId, ...members.map(sourceGroupId)].some((id) => channelCustomization.isArranged(id));
}

/** By name, the placeholders last. */
function sortStations(stations: readonly ChannelVersionGroup[]): ChannelVersionGroup[] {
  const named = stations
    .filter(({ idle }) => !idle)
    .map((station) => ({ station, key: naturalNameKey(station.displayName) }))
    .sort((a, b) => (a.key < b.key ? -1 : a.key > b.key ? 1 : 0));
  return [...named.map(({ station }) => station), ...stations.filter(({ idle }) => idle)];
}

/** Orders names without regard to accents and plurals, and numbers by value. */
function naturalNameKey(name: string): string {
  return foldText(name)
    .replace(/\b([a-z]{2,}[a-rt-z])s\b/g, '$1')
    .replace(/0*([0-9]+)/g, (_, digits: string) => String.fromCharCode(48 + digits.length) + digits);
}
