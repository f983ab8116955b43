/**
 * The records that flow from a playlist source to every screen. Plain data: they are copied between the
 * worker and the page and packed into the cache.
 */
import type { TimeshiftCandidate } from '../streams/catchup-urls';
import { eachInTurns } from '../timing/page-turns';

/** The group of a channel that has none. Shown through `groupDisplayName`. */
export const UNCATEGORIZED_GROUP = 'builtin:uncategorized';

/** Ids by which lists of channels are selected. */
export const ALL_CHANNELS = 'builtin:all';
export const RECENTLY_WATCHED = 'builtin:recently-watched';
export const FAVORITES = 'builtin:favorites';
export const SOURCE_GROUP_PREFIX = 'source:';
export const SIMPLE_GROUP_PREFIX = 'simple:';

/** The group id of a provider group. */
export function sourceGroupId(group: string): string {
  return SOURCE_GROUP_PREFIX + group;
}

/** How the archive of a channel is reached. */
export interface CatchupDescriptor {
  /** Type as the playlist gives it; "xtream" marks an archive of an Xtream account. */
  catchup: string;
  /** Address template; a channel offers catch-up exactly when it is not empty. */
  catchupSource: string;
  /** Archive depth; 0 means no stated limit. */
  catchupDays: number;
  catchupStreamId?: string;
  /** Id of the source whose account serves the archive. */
  catchupAccountId?: string;
  catchupTimeZone?: string;
  catchupTimeOffsetMinutes?: number;
}

/** Player options by lower-case name, "http-user-agent" and "http-referrer" among them. */
export type StreamProperties = Record<string, string>;

export interface Channel extends CatchupDescriptor {
  /** Guide id, or empty. */
  id: string;
  /** Shown name; the viewer may have replaced it (see `sourceName`). */
  name: string;
  logo: string;
  /** Shown group; the viewer may have replaced it (see `sourceGroup`). */
  group: string;
  /** Absolute, else as the playlist gives it. The channel's identity (`streamKey`) rests on it, so it never changes. */
  url: string;
  extras: StreamProperties | null;
  /** The sources that carry this address, in source order. */
  playlistIds: string[];
  /** Every group of a list of groups; `group` is the first. */
  sourceGroups?: string[];
  channelNumber?: number;
  tvgShift?: number;
  radio?: boolean;
  /** Entry attributes without a field of their own, and Kodi properties under "kodiprop:" and their name. */
  sourceAttributes?: Record<string, string>;
  httpHeaders?: Record<string, string>;
  /** Ready archive addresses to try instead of built ones. */
  catchupSources?: TimeshiftCandidate[];
  /** The provider's name, only while another one is shown. */
  sourceName?: string;
  /** The provider's group, only while another one is shown. */
  sourceGroup?: string;
  /** The group the channel is filed under, only while its label differs from it. */
  groupKey?: string;
}

/** A channel with every field at its default. */
export function newChannel(name: string, url = ''): Channel {
  return {
    id: '',
    name,
    logo: '',
    group: UNCATEGORIZED_GROUP,
    url,
    extras: null,
    playlistIds: [],
    catchup: '',
    catchupSource: '',
    catchupDays: 0,
  };
}

/** The group as the provider names it, whatever the viewer made of it. */
export function providerGroup(channel: Channel): string {
  return channel.sourceGroup ?? channel.group;
}

/** How many channels each provider group has. */
export function* groupSizes(channels: readonly Channel[]): Generator<void, Map<string, number>> {
  const sizes = new Map<string, number>();
  yield* eachInTurns(channels, (channel) => {
    const group = providerGroup(channel);
    sizes.set(group, (sizes.get(group) ?? 0) + 1);
  });
  return sizes;
}

export type PlaylistFormat =
  'extended-m3u' | 'simple-m3u' | 'hls-master' | 'hls-media' | 'dash' | 'xmltv' | 'json' | 'html' | 'unknown';

export interface PlaylistIssue {
  level: 'warning' | 'error';
  /** Short kebab-case word. */
  code: string;
  message: string;
  /** From 1; 1 also for findings about the whole document. */
  line: number;
}

/** What one playlist holds. */
export interface PlaylistParseResult {
  channels: Channel[];
  /** In order of first appearance. */
  groups: string[];
  /** The first of `epgUrls`, or empty. */
  epgUrl: string;
  epgUrls: string[];
  headerAttributes: Record<string, string>;
  maxConnections?: number;
  name?: string;
  format: PlaylistFormat;
  issues: PlaylistIssue[];
}

/** A guide that the sources (or the viewer) name. */
export interface EpgSource {
  url: string;
  /** The sources that name it; empty for the viewer's own. */
  playlistIds: string[];
  kind: 'xtream' | 'm3u' | 'manual';
  /** The viewer's shift of this guide; absent means 0. */
  offsetMinutes?: number;
}

/** The viewer's own guide comes first, unless a source names the same one. */
export function withOwnGuide(sources: readonly EpgSource[], ownUrl: string): readonly EpgSource[] {
  if (!ownUrl || sources.some(({ url }) => url === ownUrl)) return sources;
  return [{ url: ownUrl, playlistIds: [], kind: 'manual' }, ...sources];
}

/** One source as the source tabs show it. */
export interface PlaylistTab {
  id: string;
  name: string;
}
