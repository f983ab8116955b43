/**
 * All that is known of the station of a channel, whatever group or source a screen shows. A channel is named by its
 * index in the channel store; its station is the one among the channels of all sources.
 */
import { channelStore } from '../channels/channel-store';
import { epgStore } from '../guide/epg-store';
import type { GuideChannelId, Programme } from '../guide/guide-types';
import { streamKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import {
  allStationLists,
  type ChannelVersion,
  type ChannelVersionGroup,
  channelVersionGroups,
  guideChannelForGroup,
  stationAt,
  stationChanges,
  stationsSoon,
  stationTitle,
} from './station-versions';
import { chosenVersion, versionChoices } from './version-labels';

/** Stations that were still being built when somebody asked are there now, or stand for another version. */
export const { onChange: onStationsChange } = stationChanges;

/** Never holds the page up: null also while the stations of a very long list are being built. */
export function stationOf(index: number): ChannelVersionGroup | null {
  const stations = index < 0 ? null : stationsSoon();
  return stations && stationAt(stations, index);
}

/** Its title, else the channel's own name. */
export function stationName(index: number): string {
  const station = stationOf(index);
  return station ? stationTitle(station) : (channelStore.getByIndex(index)?.name ?? '');
}

/** All versions in order, the channel itself among them. */
export function versionIndexes(index: number): number[] {
  const versions = stationOf(index)?.versions.map(({ globalIndex }) => globalIndex);
  return versions ?? (channelStore.getByIndex(index) ? [index] : []);
}

/** Under these is stored what belongs to the station. */
export function versionKeys(index: number, station = stationOf(index)): string[] {
  if (station) return station.versions.map(({ channel }) => streamKey(channel));
  const channel = channelStore.getByIndex(index);
  return channel ? [streamKey(channel)] : [];
}

/** The version that stands for the station: the viewer's choice, else the best one. */
export function shownVersion(index: number): number {
  return stationOf(index)?.primary.globalIndex ?? index;
}

/** The version that the viewer chose, if any. */
export function chosenVersionOf(station: ChannelVersionGroup): ChannelVersion | undefined {
  return chosenVersion(station, versionChoices(StorageService.getPreferredLiveVersions()));
}

/** Stored; every list's row of the station stands for the version from now on. */
export function savePreferredVersion(
  { key }: ChannelVersionGroup,
  { channel, globalIndex }: ChannelVersion,
): void {
  StorageService.setPreferredLiveVersion(key, streamKey(channel));
  for (const stations of allStationLists()) {
    const station = stationAt(stations, globalIndex);
    const version = station?.versions.find((other) => other.globalIndex === globalIndex);
    if (!station || !version) continue;
    station.primary = version;
    station.isChosen = true;
  }
  stationChanges.tell();
}

/** Any starred version makes the station a favourite. */
export function isFavoriteStation(index: number): boolean {
  return versionKeys(index).some(StorageService.isFavorite);
}

/** Stars the channel, or takes the stars of all versions away. True when the station is a favourite now. */
export function toggleFavoriteStation(index: number): boolean {
  const channel = channelStore.getByIndex(index);
  if (!channel) return false;
  const keys = new Set(versionKeys(index, stationAt(channelVersionGroups(), index)));
  const favorites = StorageService.getFavorites();
  const others = favorites.filter((key) => !keys.has(key));
  const isAdded = others.length === favorites.length;
  StorageService.setFavorites(isAdded ? [...favorites, streamKey(channel)] : others);
  return isAdded;
}

/** The channel's own guide, else that of the first other version that has one. */
export function guideChannelOf(index: number): GuideChannelId | null {
  const channel = channelStore.getByIndex(index);
  const own = channel && epgStore.findChannelId(channel);
  if (own) return own;
  const station = stationOf(index);
  return station && guideChannelForGroup(station);
}

export function nowOn(index: number): Programme | null {
  const id = guideChannelOf(index);
  return id ? epgStore.getNowPlaying(id) : null;
}

export function nextOn(index: number): Programme | null {
  const id = guideChannelOf(index);
  return (id ? epgStore.getUpcoming(id, 1)[0] : null) ?? null;
}
