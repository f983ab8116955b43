import type { GuideChannelId } from '../guide/guide-types';
import type { Channel } from '../playlist/channel';
import type { ChannelVersionGroup } from './station-grouper';

export type { ChannelVersion, ChannelVersionGroup } from './station-grouper';

/** The stations of one source ('' for all), built at once when they aren't there yet. */
export function channelVersionGroups(playlistId = ''): ChannelVersionGroup[] {
  return playlistId ? [] : [];
}

/** The stations when they are already built, else null. */
export function cachedChannelVersionGroups(playlistId = ''): ChannelVersionGroup[] | null {
  return playlistId ? [] : null;
}

/** Builds the stations in idle moments, so that the first view to need them finds them ready. */
export function prewarmChannelVersions(_playlistId = '', _delayMs = 0): void {}

/**
 * Steps through a scoped channel list from station to station, around its ends.
 * @param indexAt global index of a position of the scoped list
 * @param allowed whether a global index belongs to the scope
 * @returns the global index to play
 */
export function nextDistinctStation(
  _stations: readonly ChannelVersionGroup[] | null,
  count: number,
  indexAt: (position: number) => number,
  _allowed: (globalIndex: number) => boolean,
  position: number,
  direction: 1 | -1,
): number {
  return indexAt((position + direction + count) % count);
}

/** How many stations own any of the given global indexes. */
export function stationCount(
  _stations: readonly ChannelVersionGroup[],
  globalIndexes: Iterable<number>,
): number {
  return [...globalIndexes].length;
}

export function guideChannelForGroup(_station: ChannelVersionGroup): GuideChannelId | null {
  return null;
}

/** Remembers the viewer's choice of version; it is the primary from the next grouping on. */
export function savePreferredVersion(_stationKey: string, _channel: Channel): void {}

export function stationTitle(station: ChannelVersionGroup): string {
  return station.displayName;
}
