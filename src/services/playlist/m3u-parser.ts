/**
 * Turns the text of a playlist into channels while it arrives. It never fails on content: what it dislikes
 * becomes an issue, and the caller judges.
 */
import { ownText } from '../shared-texts';
import { parseXtreamStreamUrl, xtreamTimeshiftTemplate } from '../streams/xtream-urls';
import {
  type Channel,
  newChannel,
  type PlaylistFormat,
  type PlaylistIssue,
  type PlaylistParseResult,
  UNCATEGORIZED_GROUP,
} from './channel';
import {
  applyExtHttp,
  applyGroupTitle,
  applyPlayerOption,
  channelNameFromUrl,
  EntryReader,
  parseM3UAttributes,
} from './m3u-entry';
import { detectPlaylistFormat, FORMAT_SAMPLE_UNITS } from './playlist-format';
import { decodePlaylistBytes, LineSplitter } from './playlist-text';

export interface M3UParserOptions {
  /** Further issues are dropped. */
  maxIssues?: number;
  /** Parsing stops after this many channels; 0 sets no limit. */
  maxChannels?: number;
  /** May change the channel; false drops it. */
  acceptChannel?: (channel: Channel) => boolean;
  /**
   * Compared for equality with the number of collected channels after each one is added. Left out
   * it counts as 0, which is never reached, so a batch receiver then gets everything at once from
   * `finish`.
   */
  channelBatchSize?: number;
  /**
   * Takes over a batch of channels. Their texts still hold on to the text received: a receiver that keeps
   * them takes a copy, as the way from the worker to the page does.
   */
  onChannelBatch?: (channels: Channel[]) => void;
}

const MAX_PARSE_ISSUES = 500;
const GUIDE_ATTRIBUTES = ['url-tvg', 'x-tvg-url', 'tvg-url'];
/**
 * A scheme and a colon are enough; slashes are not asked for.
 */
const ABSOLUTE = /^[a-z][a-z0-9+.-]*:/i;
/**
 * Holds for `/a`, `./a` and `../a`, but not for `live/a`, which could as well be plain text.
 */
const RELATIVE = /^\.{0,2}\//;

type Family = 'playlist' | 'manifest' | 'foreign';

/**
 * A format that is not listed counts as 'playlist'. That includes 'unknown', so text without any
 * known marker is still searched for channels.
 */
const FAMILIES: Partial<Record<PlaylistFormat, Family>> = {
  'hls-master': 'manifest',
  'hls-media': 'manifest',
  dash: 'manifest',
  xmltv: 'foreign',
  json: 'foreign',
  html: 'foreign',
};

/** Reads one document; then it is used up. */
export class M3UParser {
  private readonly lines = new LineSplitter((line) => this.takeLine(line));
  private readonly entries = new EntryReader();
  private sample = '';
  private format: PlaylistFormat | null = null;
  private family: Family = 'playlist';
  /** Lines held back until the format is known. */
  private pendingLines: string[] = [];
  /**
   * Counts blank lines too, and held lines only when they are replayed, so the numbers in issues
   * match the text received.
   */
  private lineNo = 0;
  /** Opened by the last entry line, still waiting for its location. */
  private current: Channel | null = null;
  /**
   * Accepted channels that no batch has taken yet. With a batch receiver this is only the
   * remainder, so totals must come from `acceptedChannels`.
   */
  private channels: Channel[] = [];
  private acceptedChannels = 0;
  /** In order of first appearance; one shared copy of each name. */
  private readonly groups = new Map<string, string>();
  private lastGroup = '';
  private readonly issues: PlaylistIssue[] = [];
  private readonly headerAttributes: Record<string, string> = {};
  private epgUrls: string[] = [];
  private maxConnections: number | undefined;
  private playlistName = '';
  private sawHeader = false;
  private stopped = false;
  private finished = false;

  constructor(
    private readonly sourceUrl = '',
    private readonly options: M3UParserOptions = {},
  ) {}

  /** The next piece of the text; pieces may end anywhere. */
  write(text: string): void {
    if (this.finished) throw new Error('M3U parser is already finished');
    if (this.stopped) return;
    if (this.format === null) {
      // Takes only what the sample still lacks, so its length lands exactly on the limit and the
      // equality test below can hold. With 60,000 units collected, a piece of 10,000 adds 5,536.
      this.sample += text.slice(0, FORMAT_SAMPLE_UNITS - this.sample.length);
      // Has to come before the splitter gets this piece: deciding replays the held lines, and the
      // lines of this piece must follow them.
      if (this.sample.length === FORMAT_SAMPLE_UNITS) this.decideFormat();
    }
    this.lines.write(text);
  }

  /** The whole text at once, instead of pieces. */
  writeComplete(text: string): void {
    // A sample or a decided format means that pieces have already come in; their lines would get
    // mixed with this text.
    if (this.format !== null || this.sample) throw new Error('M3U parser already contains streamed input');
    this.sample = text.slice(0, FORMAT_SAMPLE_UNITS);
    // Deciding at once, however short the text is, spares holding lines back: `write` then finds
    // the format set and each line is processed directly.
    this.decideFormat();
    this.write(text);
  }

  finish(): PlaylistParseResult {
    if (this.finished) throw new Error('M3U parser is already finished');
    this.finished = true;
    // Hands out a last line that has no break. In a short text the format is still open here, so
    // that line joins the held ones and is replayed with them by `decideFormat`.
    this.lines.finish();
    if (this.format === null) this.decideFormat();
    switch (this.family) {
      case 'playlist':
        return this.finishPlaylist();
      case 'manifest':
        return this.finishManifest();
      case 'foreign':
        this.report('error', 'wrong-format', `Expected an M3U playlist but received ${this.format}`, 1);
        return this.result([], []);
    }
  }

  private finishPlaylist(): PlaylistParseResult {
    if (this.current) this.reportOrphan(this.current, this.lineNo);
    if (!this.sawHeader) this.report('warning', 'missing-extm3u', 'Playlist has no #EXTM3U header', 1);
    // Asks the counter, because `channels` may be empty after the last full batch.
    if (!this.acceptedChannels) this.report('error', 'no-channels', 'No playable entries were found', 1);
    // Flushing leaves a fresh empty list behind, so with a batch receiver the result carries no
    // channels, only groups, issues and header data.
    if (this.options.onChannelBatch && this.channels.length) this.flushChannelBatch();
    return this.result(this.channels, [...this.groups.keys()]);
  }

  /** The address leads to a stream instead of a list: it is the one channel. */
  private finishManifest(): PlaylistParseResult {
    if (this.sourceUrl) {
      // This channel goes straight into the result: neither `acceptChannel` nor `onChannelBatch`
      // gets to see it.
      const channel = newChannel(channelNameFromUrl(this.sourceUrl), this.sourceUrl);
      return this.result([channel], [UNCATEGORIZED_GROUP]);
    }
    // Both HLS formats share one code, so the issue is either 'hls-without-source' or
    // 'dash-without-source'.
    const kind = this.format === 'dash' ? 'dash' : 'hls';
    const message = `${kind.toUpperCase()} input requires its source URL`;
    this.report('error', `${kind}-without-source`, message, 1);
    return this.result([], []);
  }

  private result(channels: Channel[], groups: string[]): PlaylistParseResult {
    const result: PlaylistParseResult = {
      channels,
      groups,
      epgUrl: this.epgUrls[0] ?? '',
      epgUrls: this.epgUrls,
      headerAttributes: this.headerAttributes,
      format: this.format ?? 'unknown',
      issues: this.issues,
    };
    // Without a usable value the field is left out instead of being set to undefined; the same
    // goes for the name.
    if (this.maxConnections !== undefined) result.maxConnections = this.maxConnections;
    if (this.playlistName) result.name = this.playlistName;
    return result;
  }

  private decideFormat(): void {
    this.format = detectPlaylistFormat(this.sample).format;
    this.family = FAMILIES[this.format] ?? 'playlist';
    this.sample = '';
    // The format and family are set by now, as `processLine` depends on both. The list is taken
    // out first so that the held lines can be released after the replay.
    const held = this.pendingLines;
    this.pendingLines = [];
    for (const line of held) this.processLine(line);
  }

  private takeLine(line: string): void {
    if (this.format === null) this.pendingLines.push(line);
    else this.processLine(line);
  }

  private processLine(line: string): void {
    // The splitter goes on delivering the rest of a piece after the channel limit was reached;
    // those lines end here.
    if (this.stopped) return;
    this.lineNo++;
    // HLS manifests pass, because their #EXTM3U and #PLAYLIST lines still fill the header data and
    // the name.
    if (this.family === 'foreign' || this.format === 'dash') return;
    const text = line.trim(); // takes a byte-order mark away, too
    if (!text) return;
    if (!text.startsWith('#')) {
      // In an HLS manifest such lines name segments or variants, not channels.
      if (this.family === 'playlist') this.processLocation(text);
      return;
    }
    // A short cut for the usual spelling. `#extinf:` or a tag without its colon takes the longer
    // way through `processDirective` and opens an entry all the same.
    if (text.startsWith('#EXTINF:') && this.family === 'playlist') {
      this.openEntry(text.slice(8));
      return;
    }
    // Always matches, since the text starts with '#' and the rest may be empty. `#EXTGRP:News`
    // gives the tag `#EXTGRP` and the value `News`; in `#EXTM3U url-tvg=...` no colon follows, so
    // the value starts with the space.
    const tag = /^#[a-z0-9-]*/i.exec(text)![0];
    const value = text.slice(text.charAt(tag.length) === ':' ? tag.length + 1 : tag.length);
    this.processDirective(tag.toUpperCase(), value);
  }

  private processDirective(tag: string, value: string): void {
    if (tag === '#EXTM3U') {
      this.applyHeader(value);
      return;
    }
    if (tag === '#PLAYLIST') {
      this.playlistName = ownText(value.trim());
      return;
    }
    // The two tags above also count in manifests; everything below belongs to playlist entries.
    if (this.family !== 'playlist') return;
    if (tag === '#EXTINF') {
      this.openEntry(value);
      return;
    }
    const entry = this.current;
    // Options apply to the entry opened before them. Ahead of the first #EXTINF, or after a
    // location has closed the entry, they have no effect.
    if (!entry) return;
    switch (tag) {
      case '#EXTGRP':
        applyGroupTitle(entry, value, true);
        break;
      case '#EXTVLCOPT':
        applyPlayerOption(entry, value, false);
        break;
      case '#KODIPROP':
        applyPlayerOption(entry, value, true);
        break;
      case '#EXTHTTP':
        if (!applyExtHttp(entry, value)) {
          this.report('warning', 'bad-exthttp', 'EXTHTTP payload is not valid JSON', this.lineNo);
        }
    }
  }

  private applyHeader(value: string): void {
    this.sawHeader = true;
    const { values } = parseM3UAttributes(value);
    // A further header adds to the earlier ones and replaces values of the same name.
    for (const [name, text] of Object.entries(values)) this.headerAttributes[name] = ownText(text);
    // Reads the merged attributes, so a second header without guide addresses keeps the earlier
    // ones. The order of `GUIDE_ATTRIBUTES` decides which address comes first and becomes
    // `epgUrl`: `url-tvg="a, b"` with `x-tvg-url="b,c"` gives a, b, c.
    const urls = GUIDE_ATTRIBUTES.flatMap((name) => (this.headerAttributes[name] ?? '').split(','));
    this.epgUrls = [...new Set(urls.map((url) => url.trim()).filter(Boolean))];
    const connections = Number.parseInt(values['max-conn'] ?? '', 10);
    // A missing or unreadable number is NaN and fails the comparison, as do 0 and negative values;
    // an earlier valid limit then stays.
    if (connections > 0) this.maxConnections = connections;
  }

  private openEntry(value: string): void {
    // The new entry's line is already counted, so the issue names the line before it, the last one
    // that could have held the location.
    if (this.current) this.reportOrphan(this.current, this.lineNo - 1);
    this.current = this.entries.parseExtinf(value);
  }

  private processLocation(line: string): void {
    const url = this.addressOf(line);
    let channel = this.current;
    // Cleared before any of the exits below, so that a dropped channel's name and options can't
    // pass to the next location.
    this.current = null;
    if (!channel) {
      // A location without an entry is normal in a plain list. Only in text of unknown format must
      // it look like an address: `Not found` becomes an issue, `/live/1` a channel.
      if (this.format === 'unknown' && !ABSOLUTE.test(line) && !RELATIVE.test(line)) {
        this.report(
          'warning',
          'unrecognized-line',
          'Ignored a line that is not a stream location',
          this.lineNo,
        );
        return;
      }
      channel = newChannel(channelNameFromUrl(url));
    }
    channel.url = url;
    // Needs the address set just above, because the template is built from it. A source given by
    // the playlist is kept.
    if (channel.catchup && !channel.catchupSource) applyXtreamTemplate(channel);
    // Asked before groups are shared and channels counted: a changed group is listed under its new
    // name, and a dropped channel adds no group and doesn't count toward the limit.
    if (this.options.acceptChannel && !this.options.acceptChannel(channel)) return;
    this.accept(channel);
  }

  /** As written; but a stream named by its place beside the playlist is found only from there. */
  private addressOf(location: string): string {
    if (!this.sourceUrl || ABSOLUTE.test(location)) return location;
    // `live/1` beside a playlist in `/lists/` becomes `/lists/live/1` on the same host. What can't
    // be resolved stays as written.
    return URL.parse(location, this.sourceUrl)?.href ?? location;
  }

  private accept(channel: Channel): void {
    // Both counts are at least 1 when compared below, so the default 0 never matches: no limit,
    // and no batch before the end.
    const { maxChannels = 0, channelBatchSize = 0, onChannelBatch } = this.options;
    channel.group = this.sharedGroup(channel.group);
    if (channel.sourceGroups) {
      channel.sourceGroups = channel.sourceGroups.map((group) => this.sharedGroup(group));
    }
    this.channels.push(channel);
    this.acceptedChannels++;
    if (onChannelBatch && this.channels.length === channelBatchSize) this.flushChannelBatch();
    // The channel that reaches the limit is still kept, and the warning comes even if nothing
    // follows it. An unfilled batch waits for `finishPlaylist`.
    if (this.acceptedChannels === maxChannels) {
      this.report('warning', 'channel-limit', `Stopped after ${maxChannels} channels`, this.lineNo);
      this.stopped = true;
    }
  }

  private sharedGroup(name: string): string {
    if (name === this.lastGroup) return this.lastGroup; // entries come group by group
    let shared = this.groups.get(name);
    if (shared === undefined) {
      // Only the first appearance is copied; later channels of the group get this same string
      // instead of their own piece of the received text.
      shared = ownText(name);
      this.groups.set(shared, shared);
    }
    this.lastGroup = shared;
    return shared;
  }

  private flushChannelBatch(): void {
    const batch = this.channels;
    // Replaced before the call, so the receiver owns its array and the parser never touches it
    // again.
    this.channels = [];
    this.options.onChannelBatch?.(batch);
  }

  private reportOrphan(entry: Channel, line: number): void {
    this.report('warning', 'orphan-extinf', `"${entry.name}" has no stream URL; skipped`, line);
  }

  private report(level: PlaylistIssue['level'], code: string, message: string, line: number): void {
    // Errors count toward the limit as warnings do, and a limit of 0 records nothing.
    if (this.issues.length < (this.options.maxIssues ?? MAX_PARSE_ISSUES)) {
      this.issues.push({ level, code, message, line });
    }
  }
}

/** An "xc" archive lies with the account that the stream's own address names. */
function applyXtreamTemplate(channel: Channel): void {
  if (channel.catchup.toLowerCase() !== 'xc') return;
  const stream = parseXtreamStreamUrl(channel.url);
  // Without a recognizable stream address the channel stays as it was, still marked "xc" and
  // without a source.
  if (!stream) return;
  channel.catchupSource = xtreamTimeshiftTemplate(stream.credentials, stream.streamId, stream.output);
  channel.catchup = 'xtream';
  channel.catchupStreamId = stream.streamId;
}

export function parsePlaylistText(
  text: string,
  sourceUrl = '',
  options: M3UParserOptions = {},
): PlaylistParseResult {
  const parser = new M3UParser(sourceUrl, options);
  parser.writeComplete(text);
  return parser.finish();
}

export function parsePlaylistBytes(
  bytes: Uint8Array,
  sourceUrl = '',
  options: M3UParserOptions = {},
): PlaylistParseResult {
  return parsePlaylistText(decodePlaylistBytes(bytes), sourceUrl, options);
}
