/** What the search screen shows: one result for each station, programme and title, in the order of the best hit. */
import type { TitleGroup } from '../catalog/title-group';
import type { Channel } from '../playlist/channel';
import type { SearchHitLists } from './searched-lists';
import type { SearchedProgramme } from './searched-programmes';

export interface Results<T> {
  items: readonly T[];
  /** More may be found with a higher limit. */
  hasMore: boolean;
}

export interface SearchResults {
  /** Each stands for its station. */
  channels: Results<Channel>;
  programmes: Results<SearchedProgramme>;
  movies: Results<TitleGroup>;
  series: Results<TitleGroup>;
}

const NOTHING: Results<never> = { items: [], hasMore: false };
export const NO_RESULTS: SearchResults = {
  channels: NOTHING,
  programmes: NOTHING,
  movies: NOTHING,
  series: NOTHING,
};

/** @param stationOf the channel that stands for a channel's station; null when it is gone */
export function resultsOf(
  { channels, programmes, movies, series }: SearchHitLists,
  stationOf: (channel: Channel) => Channel | null,
): SearchResults {
  const stations = new Set(channels.items.flatMap((channel) => stationOf(channel) ?? []));
  const onStations = programmes.items.flatMap(({ channel, programme }) => {
    const station = stationOf(channel);
    return station ? { channel: station, programme } : [];
  });
  return {
    channels: { items: [...stations], hasMore: channels.hasMore },
    programmes: { items: onStations, hasMore: programmes.hasMore },
    movies: { items: titlesOf(movies.items), hasMore: movies.hasMore },
    series: { items: titlesOf(series.items), hasMore: series.hasMore },
  };
}

export function isEmpty({ channels, programmes, movies, series }: SearchResults): boolean {
  return [channels, programmes, movies, series].every(({ items }) => items.length === 0);
}

/** Each once; those that aren't out yet can't be watched. */
function titlesOf(copies: readonly { title: TitleGroup }[]): TitleGroup[] {
  return [...new Set(copies.map(({ title }) => title))].filter(({ unreleased }) => !unreleased);
}
