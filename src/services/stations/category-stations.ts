import type { Channel } from '../playlist/channel';
import type { ChannelVersionGroup } from './station-grouper';

/** The stations of one category, each with a version of that category as primary. */
export function categoryVersionGroups(
  stations: ChannelVersionGroup[],
  _categoryId: string,
  _channels: readonly Channel[],
  _playlistId = '',
): ChannelVersionGroup[] {
  return stations;
}

/** A simple category's channels in the order of its stations; null when the category isn't shown that way. */
export function categoryStationChannels(_categoryId: string, _playlistId = ''): Channel[] | null {
  return null;
}
