/**
 * Turns the text of one XMLTV guide into guide channels and programmes while it arrives, and keeps only what the viewer
 * can use. It never fails on what a guide holds: bad elements are counted and left out.
 */
import { DAY } from '../../config/durations';
import { createLogger } from '../log/logger';
import { ownText } from '../shared-texts';
import type { GuideChannel, GuideData, Programme } from './guide-types';
import { ProgrammeTexts, truncateText } from './programme-texts';
import {
  completeElement,
  findChildElement,
  findTagEnd,
  readElementText,
  readXmlAttribute,
  skipName,
  skipSpace,
  XmlAttributes,
  type XmlElement,
} from './xml-scanner';
import { parseXmltvDate, type XmltvDate } from './xmltv-date';

export interface XMLTVParserOptions {
  /** The present; times in ms. */
  nowMs?: number;
  retainPastDays?: number;
  retainFutureDays?: number;
  /** What ended longer ago is kept only for channels with an archive. */
  recentPastMs?: number;
  /** Without wanted ids and names every channel is. */
  channelIds?: ReadonlySet<string>;
  /** In lower case. */
  channelNames?: ReadonlySet<string>;
  /** Keeps the channels that aren't wanted, too, without their programmes. */
  retainChannelCatalog?: boolean;
  archiveChannelIds?: ReadonlySet<string>;
  /** In lower case. */
  archiveChannelNames?: ReadonlySet<string>;
  maxProgrammes?: number;
  /** Of those that have not ended. */
  maxProgrammesPerChannel?: number;
  maxDescriptionChars?: number;
}

/** Takes the records over as they are found; the parser then keeps none of them, and leaves their order to it. */
export interface XMLTVSink {
  channel(id: string, channel: GuideChannel): void;
  programme(id: string, programme: Programme): void;
}

export interface XMLTVParseStats {
  channelsSeen: number;
  channelsKept: number;
  programmesSeen: number;
  /** Of wanted channels. */
  programmesMatched: number;
  programmesKept: number;
  /** Without a valid start and a stop after it. */
  skippedDate: number;
  /** Too long ago or too far ahead. */
  skippedRange: number;
  skippedFilter: number;
  droppedBudget: number;
  droppedPerChannel: number;
  /** Without the id that they need, or never ended. */
  malformed: number;
}

/** What the parser remembers of a channel whose programmes it keeps. */
interface ChannelProgress {
  readonly programmes: Programme[];
  lastStart: number;
  /** Kept ones that have not ended. */
  upcoming: number;
  isUnordered: boolean;
}

/** A class because it is faster: the engine puts literals of which many stay into its slow memory at once. */
class ParsedProgramme implements Programme {
  constructor(
    public start: number,
    public stop: number,
    public title: string,
    public description: string,
    public category: string,
    public icon: string,
  ) {}
}

const DEFAULT_RETAIN_DAYS = 7;
/** Further names are kept only when the viewer's channels are called so. */
const KEPT_NAMES = 4;
const LEADING_PUNCTUATION = /^[\s.,;:·•–—-]+/;

const logger = createLogger('XMLTV');

/** Reads one guide; then it is used up. */
export class XMLTVParser {
  readonly stats: XMLTVParseStats = {
    channelsSeen: 0,
    channelsKept: 0,
    programmesSeen: 0,
    programmesMatched: 0,
    programmesKept: 0,
    skippedDate: 0,
    skippedRange: 0,
    skippedFilter: 0,
    droppedBudget: 0,
    droppedPerChannel: 0,
    malformed: 0,
  };
  /** What isn't read yet. */
  private text = '';
  /** An element that isn't complete is looked at again when there is twice as much: its end may be far away. */
  private worthReading = 0;
  private ended = false;
  private readonly channels: Record<string, GuideChannel> = Object.create(null);
  private readonly texts = new ProgrammeTexts(ownText);
  private readonly progress = new Map<string, ChannelProgress>();
  /** Null when every channel is wanted. */
  private readonly accepted: Set<string> | null;
  private readonly archive: Set<string>;
  private readonly declared = new Set<string>();
  /** Their programmes came before the channel itself, which might have been accepted by its name. */
  private readonly refusedEarly = new Set<string>();
  private readonly now: number;
  private readonly minTime: number;
  private readonly maxTime: number;
  private readonly recentPastTime: number;
  private lastStop: { text?: string | undefined; date: XmltvDate | null } = { date: null };
  private sourceName = '';
  private tzOffsetMinutes: number | null = null;

  constructor(
    private readonly options: XMLTVParserOptions = {},
    private readonly sink?: XMLTVSink,
  ) {
    const { channelIds, channelNames, archiveChannelIds, recentPastMs = Number.POSITIVE_INFINITY } = options;
    const { retainPastDays = DEFAULT_RETAIN_DAYS, retainFutureDays = DEFAULT_RETAIN_DAYS } = options;
    this.accepted = channelIds?.size || channelNames?.size ? new Set(channelIds) : null;
    this.archive = new Set(archiveChannelIds);
    this.now = options.nowMs ?? Date.now();
    this.minTime = this.now - retainPastDays * DAY;
    this.maxTime = this.now + retainFutureDays * DAY;
    this.recentPastTime = this.now - recentPastMs;
  }

  /** Programmes were refused whose channel turned out to be wanted: a second reading finds them. */
  get needsOrderRetry(): boolean {
    const { accepted } = this;
    return accepted !== null && [...this.refusedEarly].some((id) => accepted.has(id));
  }

  /** With those accepted by their names. */
  get acceptedChannelIds(): ReadonlySet<string> {
    return this.accepted ?? new Set();
  }

  get archiveChannelIds(): ReadonlySet<string> {
    return this.archive;
  }

  /** The next piece of the text; pieces may end anywhere. */
  write(text: string): void {
    if (this.ended) throw new Error('Cannot write XMLTV after finish');
    this.text += text;
    if (text && this.text.length >= this.worthReading) this.read(false);
  }

  finish(): GuideData {
    if (this.ended) throw new Error('XMLTV parser already finished');
    this.read(true);
    this.ended = true;
    const programmes: GuideData['programmes'] = Object.create(null);
    if (!this.sink) {
      for (const [id, { programmes: list, isUnordered }] of this.progress) {
        programmes[id] = isUnordered ? list.sort((a, b) => a.start - b.start) : list;
      }
    }
    this.logSummary();
    return {
      channels: this.channels,
      programmes,
      ...(this.options.retainChannelCatalog && { channelCatalogComplete: true }),
      ...(this.sourceName && { sourceName: this.sourceName }),
      tzOffsetMinutes: this.tzOffsetMinutes,
    };
  }

  // Finding the elements

  /** Handles every element that is complete. `final`: no more text will come. */
  private read(final: boolean): void {
    const { text } = this;
    let at = text.indexOf('<');
    while (at >= 0) {
      const end = this.readAt(text, at);
      if (end < 0) break;
      at = text.indexOf('<', end);
    }
    const isIncomplete = at >= 0;
    if (isIncomplete && final) this.stats.malformed++;
    this.text = isIncomplete && !final ? text.slice(at) : '';
    this.worthReading = 2 * this.text.length;
  }

  /** Handles what begins with the "<" at a position. Where it ends; -1 while that isn't known. */
  private readAt(text: string, at: number): number {
    const second = text.charAt(at + 1);
    if (second === '!' || second === '?') return skipMarkup(text, at);
    const tagEnd = findTagEnd(text, at + 1);
    if (tagEnd < 0) return -1;
    const nameStart = skipSpace(text, at + 1);
    const name = text.slice(nameStart, skipName(text, nameStart));
    if (name !== 'programme' && name !== 'channel') {
      if (name === 'tv' && !this.sourceName) this.readSourceName(text, at + 1, tagEnd);
      return tagEnd + 1;
    }
    const element = completeElement(text, name, at, tagEnd);
    if (!element) return -1;
    if (name === 'programme') this.handleProgramme(text, element);
    else this.handleChannel(text, element);
    return element.end;
  }

  private readSourceName(text: string, start: number, end: number): void {
    const read = (name: string) => readXmlAttribute(text, name, start, end)?.trim();
    this.sourceName = ownText(read('source-info-name') || read('generator-info-name') || '');
  }

  // Channels

  private handleChannel(text: string, { tagStart, tagEnd, bodyStart, bodyEnd }: XmlElement): void {
    const { stats, accepted, archive, options } = this;
    stats.channelsSeen++;
    const id = ownText(readXmlAttribute(text, 'id', tagStart + 1, tagEnd) ?? '');
    if (!id) {
      stats.malformed++;
      return;
    }
    this.declared.add(id);
    const body = text.slice(bodyStart, bodyEnd);
    const names = readNames(body);
    const isCalled = (wanted: ReadonlySet<string> | undefined) =>
      wanted !== undefined && wanted.size > 0 && names.some((name) => wanted.has(name.toLowerCase()));
    if (isCalled(options.archiveChannelNames)) archive.add(id);
    if (accepted && !accepted.has(id)) {
      if (isCalled(options.channelNames)) {
        accepted.add(id);
      } else {
        stats.skippedFilter++;
        if (!options.retainChannelCatalog) return;
      }
    }
    const [name = id, ...aliases] = names.filter(
      (name, position) => position < KEPT_NAMES || options.channelNames?.has(name.toLowerCase()),
    );
    const channel: GuideChannel = { name, icon: readIcon(body), ...(aliases.length && { aliases }) };
    if (this.sink) this.sink.channel(id, channel);
    else this.channels[id] = channel;
    stats.channelsKept++;
  }

  // Programmes

  private handleProgramme(text: string, { tagStart, tagEnd, bodyStart, bodyEnd }: XmlElement): void {
    const { stats, accepted, now, options } = this;
    stats.programmesSeen++;
    const { channel: id, start, stop } = readProgrammeAttributes(text, tagStart + 1, tagEnd, accepted);
    if (!id) {
      stats.malformed++;
      return;
    }
    if (accepted && !accepted.has(id)) {
      if (!this.declared.has(id) && !this.refusedEarly.has(id)) this.refusedEarly.add(ownText(id));
      stats.skippedFilter++;
      return;
    }
    stats.programmesMatched++;
    // Mostly a programme begins when the one before it ends.
    const from = start === this.lastStop.text ? this.lastStop.date : parseXmltvDate(start);
    const to = parseXmltvDate(stop);
    this.lastStop = { text: stop, date: to };
    if (!from || !to || to.time <= from.time) {
      stats.skippedDate++;
      return;
    }
    if (to.time < this.minTime || from.time > this.maxTime) {
      stats.skippedRange++;
      return;
    }
    this.tzOffsetMinutes ??= from.offsetMinutes;
    if (to.time < this.recentPastTime && !this.archive.has(id)) {
      stats.skippedRange++;
      return;
    }
    const hasEnded = to.time <= now;
    const progress = this.progress.get(id);
    if (!hasEnded && (progress?.upcoming ?? 0) >= (options.maxProgrammesPerChannel ?? Infinity)) {
      stats.droppedPerChannel++;
      return;
    }
    if (stats.programmesKept >= (options.maxProgrammes ?? Infinity)) {
      stats.droppedBudget++;
      return;
    }
    const body = text.slice(bodyStart, bodyEnd);
    this.keep(
      id,
      progress ?? this.startProgress(id),
      hasEnded,
      new ParsedProgramme(
        from.time,
        to.time,
        readChild(body, 'title'),
        cutDescription(readChild(body, 'desc'), options.maxDescriptionChars),
        readChild(body, 'category'),
        readIcon(body),
      ),
    );
  }

  private startProgress(id: string): ChannelProgress {
    const progress: ChannelProgress = {
      programmes: [],
      lastStart: Number.NEGATIVE_INFINITY,
      upcoming: 0,
      isUnordered: false,
    };
    this.progress.set(ownText(id), progress);
    return progress;
  }

  private keep(id: string, progress: ChannelProgress, hasEnded: boolean, programme: Programme): void {
    if (programme.start < progress.lastStart) progress.isUnordered = true;
    progress.lastStart = programme.start;
    if (!hasEnded) progress.upcoming++;
    if (this.sink) this.sink.programme(id, programme);
    else progress.programmes.push(this.texts.share(programme));
    this.stats.programmesKept++;
  }

  private logSummary(): void {
    const { stats } = this;
    logger.info(`Parsed ${stats.channelsKept} channels, ${stats.programmesSeen} programme elements`);
    if (stats.skippedDate) logger.warn(`Skipped ${stats.skippedDate} programmes with unparseable dates`);
    if (stats.skippedRange) logger.info(`Skipped ${stats.skippedRange} programmes outside time range`);
    if (stats.skippedFilter)
      logger.info(`Skipped ${stats.skippedFilter} elements outside the channel filter`);
    if (stats.droppedBudget) {
      logger.warn(
        'Retention ceiling reached; later programmes were dropped',
        'event=epg.budget.exhausted',
        `kept=${stats.programmesKept}`,
        `dropped=${stats.droppedBudget}`,
      );
    }
    if (stats.droppedPerChannel) {
      logger.info(
        'Per-channel programme cap applied',
        'event=epg.per_channel.cap',
        `dropped=${stats.droppedPerChannel}`,
      );
    }
    if (stats.malformed) logger.warn(`Skipped ${stats.malformed} malformed XMLTV elements`);
    logger.info(`Loaded programmes for ${this.progress.size} channels`);
  }
}

/** Behind a comment, an instruction or a declaration. */
function skipMarkup(text: string, at: number): number {
  if (text.startsWith('<!--', at)) return behind(text, '-->', at + 4);
  if (text.startsWith('<?', at)) return behind(text, '?>', at + 2);
  let depth = 0;
  for (let position = at + 2; position < text.length; position++) {
    const sign = text.charAt(position);
    if (sign === '[') depth++;
    else if (sign === ']') depth--;
    else if (sign === '>' && depth <= 0) return position + 1;
    else if (sign === '"' || sign === "'") {
      position = text.indexOf(sign, position + 1);
      if (position < 0) return -1;
    }
  }
  return -1;
}

function behind(text: string, mark: string, from: number): number {
  const at = text.indexOf(mark, from);
  return at < 0 ? -1 : at + mark.length;
}

function readNames(channelBody: string): string[] {
  const names: string[] = [];
  let element = findChildElement(channelBody, 'display-name');
  while (element) {
    const name = readElementText(channelBody, element);
    if (name) names.push(ownText(name));
    element = findChildElement(channelBody, 'display-name', element.end);
  }
  return names;
}

function readChild(body: string, name: string): string {
  const element = findChildElement(body, name);
  return element ? readElementText(body, element) : '';
}

function readIcon(body: string): string {
  const icon = findChildElement(body, 'icon');
  return icon ? (readXmlAttribute(body, 'src', icon.tagStart + 1, icon.tagEnd) ?? '') : '';
}

/** With `accepted`, the times of a programme on any other channel aren't looked for. */
export function readProgrammeAttributes(
  text: string,
  tagStart: number,
  tagEnd: number,
  accepted: ReadonlySet<string> | null,
): { channel?: string; start?: string; stop?: string } {
  const found: { channel?: string; start?: string; stop?: string } = {};
  const attributes = new XmlAttributes(text, tagStart, tagEnd);
  while (attributes.next()) {
    if (found.start === undefined && attributes.isNamed('start')) found.start = attributes.value;
    else if (found.stop === undefined && attributes.isNamed('stop')) found.stop = attributes.value;
    else if (found.channel === undefined && attributes.isNamed('channel')) {
      found.channel = attributes.value;
      if (accepted && !accepted.has(found.channel)) break;
    } else continue;
    if (found.channel !== undefined && found.start !== undefined && found.stop !== undefined) break;
  }
  return found;
}

function cutDescription(text: string, limit = Number.POSITIVE_INFINITY): string {
  const description = text.replace(LEADING_PUNCTUATION, '');
  if (description.length <= limit) return description;
  const space = description.lastIndexOf(' ', limit - 1);
  if (space > limit / 2) return `${description.slice(0, space)}…`;
  return truncateText(description, limit - 1);
}
