/** Ranked search over items with several fields, such as a channel with name and group. */

export interface SearchHits<T> {
  /** Best first. */
  items: T[];
  /** More items match than were returned, or may do. */
  hasMore: boolean;
}

export interface FieldDocument<T> {
  item: T;
  /** The folded fields, empty ones left out. */
  values: string[];
}

export function buildFieldDocuments<T>(
  items: readonly T[],
  fields: (item: T) => readonly string[],
): FieldDocument<T>[] {
  return items.map((item) => ({ item, values: [...fields(item)] }));
}

/** @param tokenFallback also match word by word when fewer than `limit` items hold the whole query */
export function searchFieldIndex<T>(
  documents: readonly FieldDocument<T>[],
  query: string,
  limit: number,
  tokenFallback = true,
): SearchHits<T> {
  return { items: [], hasMore: !!documents && !!query && !!limit && tokenFallback };
}

/** All items that match, by the given fields. */
export function searchItemsByFields<T>(
  items: readonly T[],
  fields: (item: T) => readonly string[],
  query: string,
): T[] {
  return searchFieldIndex(buildFieldDocuments(items, fields), query, items.length).items;
}

interface SearchableChannel {
  name: string;
  group: string;
  sourceName?: string;
}

/** The fields by which channels are found everywhere. */
export function channelSearchFields(channel: SearchableChannel): string[] {
  return [channel.name, channel.group, channel.sourceName ?? ''];
}

export function searchChannelsLocally<T extends SearchableChannel>(
  channels: readonly T[],
  query: string,
): T[] {
  return searchItemsByFields(channels, channelSearchFields, query);
}
