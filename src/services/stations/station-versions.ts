/** Stations instead of channels: the many copies of one station that providers list count as one. */
import { translate } from '../../i18n/translate';
import { Changes } from '../changes';
import { channelStore } from '../channels/channel-store';
import { epgStore } from '../guide/epg-store';
import type { GuideChannelId } from '../guide/guide-types';
import { StorageService } from '../storage/storage-service';
import { StationCache } from './station-cache';
import type { ChannelVersionGroup } from './station-grouper';

export type { ChannelVersion, ChannelVersionGroup } from './station-grouper';

export const stationChanges = new Changes();

const stationCache = new StationCache(
  channelStore,
  () => StorageService.getPreferredLiveVersions(),
  () => stationChanges.tell(),
);

/** For each global channel index the position of its station or -1, made once for each list of stations. */
const stationPositions = new WeakMap<readonly ChannelVersionGroup[], Int32Array>();

/** The stations of one source ('' for all), built at once when they aren't there yet. */
export function channelVersionGroups(playlistId = ''): ChannelVersionGroup[] {
  return stationCache.get(playlistId);
}

/** The stations when they are already built, else null. */
export function cachedChannelVersionGroups(playlistId = ''): ChannelVersionGroup[] | null {
  return stationCache.getFinished(playlistId);
}

/** The stations of all sources, or null while those of a long list are being built; `stationChanges` says when. */
export function stationsSoon(): ChannelVersionGroup[] | null {
  return stationCache.getSoon('');
}

/** The lists of stations that are built, one for each source that was shown. */
export function allStationLists(): Iterable<ChannelVersionGroup[]> {
  return stationCache.lists;
}

/** Builds the stations without holding the page up. Await it before a first view of a long list asks for them. */
export function prepareChannelVersions(playlistId = ''): Promise<void> {
  return stationCache.prepare(playlistId);
}

/** Builds the stations in idle moments, so that the first view to need them finds them ready. */
export function prewarmChannelVersions(playlistId = '', delayMs = 0): void {
  stationCache.prewarm(playlistId, delayMs);
}

/**
 * Steps through a scoped channel list from station to station, around its ends. A station has one place there, that of
 * its first version: another one further down would lead back up, and the viewer round in circles.
 * @param indexAt global index of a position of the scoped list
 * @param allowed whether a global index belongs to the scope
 * @returns the global index to play
 */
export function nextDistinctStation(
  stations: readonly ChannelVersionGroup[] | null,
  count: number,
  indexAt: (position: number) => number,
  allowed: (globalIndex: number) => boolean,
  position: number,
  direction: 1 | -1,
): number {
  const indexFrom = (start: number, steps: number) =>
    indexAt((((start + steps * direction) % count) + count) % count);
  if (!stations || count < 2) return indexFrom(position, 1);
  const placeOf = (index: number) =>
    stationAt(stations, index)?.versions.find(({ globalIndex }) => allowed(globalIndex))?.globalIndex ??
    index;
  const playing = indexAt(position);
  const current = stationAt(stations, playing);
  const place = placeOf(playing);
  let start = place === playing ? position : 0;
  while (start < count && indexAt(start) !== place) start++;
  for (let steps = 1; steps < count; steps++) {
    const index = indexFrom(start, steps);
    const station = stationAt(stations, index);
    if ((station && station === current) || placeOf(index) !== index) continue;
    return station && allowed(station.primary.globalIndex) ? station.primary.globalIndex : index;
  }
  return indexFrom(position, 1);
}

/** The station that owns a global index, or null. */
export function stationAt(
  stations: readonly ChannelVersionGroup[],
  globalIndex: number,
): ChannelVersionGroup | null {
  return stations[stationPosition(stations, globalIndex)] ?? null;
}

/** Where the station that owns a global index stands, or -1. */
export function stationPosition(stations: readonly ChannelVersionGroup[], globalIndex: number): number {
  return positionsOf(stations)[globalIndex] ?? -1;
}

/** How many stations own any of the given global indexes. */
export function stationCount(
  stations: readonly ChannelVersionGroup[],
  globalIndexes: Iterable<number>,
): number {
  const positions = positionsOf(stations);
  const isCounted = new Uint8Array(stations.length);
  let count = 0;
  for (const index of globalIndexes) {
    const position = positions[index] ?? -1;
    if (isCounted[position] !== 0) continue; // counted, or no station
    isCounted[position] = 1;
    count++;
  }
  return count;
}

/** The guide of the version that plays, else that of the first other version that has one. */
export function guideChannelForGroup({ primary, versions }: ChannelVersionGroup): GuideChannelId | null {
  let id = epgStore.findChannelId(primary.channel);
  for (const version of versions) id ??= version === primary ? null : epgStore.findChannelId(version.channel);
  return id;
}

export function stationTitle({ displayName, idle }: ChannelVersionGroup): string {
  return idle ? translate('live.idleFeeds', { name: displayName }) : displayName;
}

function positionsOf(stations: readonly ChannelVersionGroup[]): Int32Array {
  let positions = stationPositions.get(stations);
  if (!positions) {
    const last = stations.reduce((index, { versions }) => Math.max(index, versions.at(-1)!.globalIndex), -1);
    positions = new Int32Array(last + 1).fill(-1);
    for (const [position, { versions }] of stations.entries()) {
      for (const { globalIndex } of versions) positions[globalIndex] = position;
    }
    stationPositions.set(stations, positions);
  }
  return positions;
}
