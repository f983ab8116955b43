/**
 * Finds the live stream behind a channel's address. An account's playlist also lists every film and series;
 * only its live catalogue tells them apart.
 */
import { normalizeStreamUrl } from '../sources/stream-keys';
import { httpUrlOrEmpty, parseXtreamStreamUrl } from '../streams/xtream-urls';
import type { Channel } from './channel';

export interface LiveCatalogEntry {
  streamId: string;
  directSource: string;
}

/** The stream id of a channel's address, or empty. */
export type LiveCatalogMatcher = (url: string) => string;

const ON_DEMAND_PATHS: readonly (string | undefined)[] = ['movie', 'series', 'vod'];

/**
 * Indexes the catalogue once and returns a lookup that tries the exact address, then the
 * normalized one, then the id in an Xtream path, then the id in the query. An id from a path or
 * query counts only when the catalogue has it.
 */
export function createLiveCatalogMatcher(
  catalog: readonly LiveCatalogEntry[],
  baseUrl = '',
): LiveCatalogMatcher {
  const ids = new Set<string>();
  const byUrl = new Map<string, string>();
  const byNormalizedUrl = new Map<string, string>();
  for (const { streamId, directSource } of catalog) {
    ids.add(streamId);
    if (!directSource || !httpUrlOrEmpty(directSource)) continue;
    addUnlessAmbiguous(byUrl, directSource, streamId);
    addUnlessAmbiguous(byNormalizedUrl, normalizeStreamUrl(directSource), streamId);
  }

  return (url) => {
    const hasQuery = url.includes('?');
    const direct =
      byUrl.get(url) ??
      (hasQuery && byNormalizedUrl.size ? byNormalizedUrl.get(normalizeStreamUrl(url)) : undefined);
    // An ambiguous address yields '' here, not undefined, so the search ends instead of trusting
    // the id in its path.
    if (direct !== undefined) return direct;
    if (isOnDemand(url)) return '';
    const stream = parseXtreamStreamUrl(url) ?? (baseUrl ? parseXtreamStreamUrl(url, baseUrl) : null);
    if (stream && ids.has(stream.streamId)) return stream.streamId;
    if (!hasQuery) return '';
    const query = URL.parse(url)?.searchParams;
    const id = query?.get('stream_id') || query?.get('stream') || '';
    return ids.has(id) ? id : '';
  };
}

/** Two streams behind one address: it tells neither. */
function addUnlessAmbiguous(streams: Map<string, string>, url: string, streamId: string): void {
  // The stored '' is final: a third stream with this address finds it known and different from its
  // own id, and stores '' again.
  const known = streams.get(url);
  streams.set(url, known === undefined || known === streamId ? streamId : '');
}

function isOnDemand(url: string): boolean {
  // The kind stands fourth from the end: "/movie/u/p/1.mp4" gives "movie". A shorter path or an
  // unreadable address gives undefined, which is not in the list.
  const segments = URL.parse(url)?.pathname.split('/').filter(Boolean);
  return ON_DEMAND_PATHS.includes(segments?.at(-4)?.toLowerCase());
}

export type LiveFilterKind = 'none' | 'unavailable' | 'live_catalog';

export function liveFilterKind(hasCatalog: boolean, baseUrl: string): LiveFilterKind {
  if (hasCatalog) return 'live_catalog';
  return baseUrl ? 'unavailable' : 'none';
}

/** Keeps only the channels that an account's live catalogue confirms; without one, all but films and episodes. */
export class LiveCatalogFilter {
  readonly kind: LiveFilterKind;
  readonly accept?: (channel: Channel) => boolean;
  dropped = 0;

  constructor(catalog: readonly LiveCatalogEntry[] | undefined, baseUrl = '') {
    this.kind = liveFilterKind(catalog !== undefined, baseUrl);
    // `accept` stays undefined here, so nothing is filtered or counted.
    if (this.kind === 'none') return;
    // An empty catalogue is still a catalogue: it confirms no channel, and all are dropped.
    const match = catalog && createLiveCatalogMatcher(catalog, baseUrl);
    this.accept = (channel) => {
      const streamId = match?.(channel.url);
      // Besides judging, this records the id for catch-up; one the channel already has is kept.
      if (streamId) channel.catchupStreamId ??= streamId;
      const isLive = match ? streamId !== '' : !isOnDemand(channel.url);
      if (!isLive) this.dropped++;
      return isLive;
    };
  }
}
