/** Makes one list of what several sources hold. */
import { createLogger } from '../log/logger';
import type { Channel, EpgSource, PlaylistParseResult } from '../playlist/channel';
import type { PlaylistSource } from '../sources/playlist-source';
import { normalizeXtreamBaseUrl, sourceCredentials, xtreamEpgUrl } from '../streams/xtream-urls';
import { eachInTurns, runInTurns } from './page-turns';

const logger = createLogger('Playlist');

/** Channels by address: the first source that brings one gives its name, group and picture. */
export class SourceMerge {
  /**
   * Holds the same objects as `byUrl`, in the order of their first arrival. A channel must enter
   * both together, or a later source would add its address again.
   */
  readonly channels: Channel[] = [];
  readonly epgSources: EpgSource[] = [];
  private readonly byUrl = new Map<string, Channel>();

  async add(
    source: PlaylistSource,
    result: PlaylistParseResult,
  ): Promise<{ added: number; duplicates: number; guides: number }> {
    // The counts come from the growth of the shared list across the wait below, so one `add` has
    // to end before the next begins. The order of the calls also decides which source's details
    // win.
    const channelsBefore = this.channels.length;
    await runInTurns(eachInTurns(result.channels, (channel) => this.addChannel(source.id, channel)));
    const added = this.channels.length - channelsBefore;
    // Repeats inside the same source count as well: 100 parsed channels that make the list grow by
    // 90 leave 10 duplicates.
    const duplicates = result.channels.length - added;
    logger.debug(`Added ${added} channels (${duplicates} duplicates skipped)`);

    const guidesBefore = this.epgSources.length;
    const credentials = sourceCredentials(source);
    // The account's own guide goes first. If the playlist names the same address, the entry is
    // found again and keeps the kind 'xtream'.
    if (credentials) this.addGuide(source, xtreamEpgUrl(credentials), 'xtream');
    for (const url of result.epgUrls) this.addGuide(source, url, 'm3u');
    return { added, duplicates, guides: this.epgSources.length - guidesBefore };
  }

  private addChannel(sourceId: string, channel: Channel): void {
    const known = this.byUrl.get(channel.url);
    if (!known) {
      // Writes to the parsed channel itself, replacing the ids it came with. Later sources only
      // add their id to this list.
      channel.playlistIds = [sourceId];
      this.byUrl.set(channel.url, channel);
      this.channels.push(channel);
    } else if (!known.playlistIds.includes(sourceId)) known.playlistIds.push(sourceId);
  }

  private addGuide(source: PlaylistSource, address: string, kind: 'xtream' | 'm3u'): void {
    // Compared after the rewriting, so that a loopback address and its reachable form end up as
    // one guide.
    const url = reachableGuideUrl(address, source);
    const known = this.epgSources.find((guide) => guide.url === url);
    if (!known) this.epgSources.push({ url, playlistIds: [source.id], kind });
    else if (!known.playlistIds.includes(source.id)) known.playlistIds.push(source.id);
  }
}

const LOOPBACK_HOSTS = ['localhost', '127.0.0.1'];

/** Some providers name their guide as they see it themselves: on "localhost". It is where the source is. */
function reachableGuideUrl(address: string, source: PlaylistSource): string {
  const url = URL.parse(address);
  const host = URL.parse(
    sourceCredentials(source) ? normalizeXtreamBaseUrl(source.url) : source.url,
  )?.hostname;
  if (!url || !host) {
    logger.warn('Could not parse EPG URL:', address);
    return address;
  }
  // A source that itself runs on the same loopback host keeps the address, since the guide can be
  // reached there.
  if (!LOOPBACK_HOSTS.includes(url.hostname) || url.hostname === host) return address;
  // Only the host changes; port, path and query stay as the provider gave them.
  url.hostname = host;
  logger.info('Rewrote loopback EPG host to', host);
  return url.href;
}
