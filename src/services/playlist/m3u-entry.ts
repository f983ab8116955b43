/** Reads the directives of one playlist entry into the fields of its channel. */
import { isRecord } from '../json-values';
import { type Channel, newChannel, UNCATEGORIZED_GROUP } from './channel';

/** The attributes that fill each field of a channel; the first that isn't empty wins. */
const FIELD_SOURCES = {
  id: ['tvg-id'],
  name: ['tvg-name'],
  logo: ['tvg-logo', 'logo'],
  group: ['group-title'],
  catchup: ['catchup', 'catchup-type'],
  catchupSource: ['catchup-source'],
  catchupDays: ['catchup-days', 'tvg-rec'],
  channelNumber: ['tvg-chno', 'channel-number', 'tvg-num'],
  tvgShift: ['tvg-shift', 'timeshift'],
  radio: ['radio'],
} as const;

const KNOWN_EXTINF_ATTRIBUTES: ReadonlySet<string> = new Set(Object.values(FIELD_SOURCES).flat());

type Field = keyof typeof FIELD_SOURCES;

/** Entries with the same attributes in the same order. */
interface EntryLayout {
  /** Matches an entry written the usual way; its groups are the values. */
  pattern: RegExp;
  /** The groups that fill each field. */
  fields: Record<Field, number[]>;
  /** Attributes without a field. */
  others: [name: string, group: number][];
}

/**
 * Reads the entry lines of one playlist. Nearly all have the layout of the line before, and one ready pattern
 * reads them several times faster than a look at every attribute.
 */
export class EntryReader {
  private layout: EntryLayout | null = null;
  private readonly layouts = new Map<string, EntryLayout>();

  /** Opens an entry from what follows "#EXTINF:". */
  parseExtinf(text: string): Channel {
    const match = this.layout?.pattern.exec(text);
    if (this.layout && match) return makeChannel(this.layout, match, text, match[0].length);

    const { names, values, titleIndex } = scanAttributes(text, DURATION.exec(text)![0].length);
    this.layout = this.layoutOf(names);
    const titleStart = titleIndex < 0 ? text.length : titleIndex + 1;
    return makeChannel(this.layout, ['', ...values], text, titleStart);
  }

  private layoutOf(names: readonly string[]): EntryLayout {
    const key = names.join(' ');
    if (key.length > MAX_LAYOUT_LENGTH) return newLayout([]); // no pattern can be that long
    let layout = this.layouts.get(key);
    if (!layout) {
      layout = newLayout(names);
      if (this.layouts.size < MAX_LAYOUTS) this.layouts.set(key, layout);
    }
    return layout;
  }
}

const MAX_LAYOUTS = 200;
/** Of all attribute names of an entry; usual are a hundred letters. */
const MAX_LAYOUT_LENGTH = 10_000;
const DURATION = /^[ \t]*[-+]?[\d.]*/;

function newLayout(names: readonly string[]): EntryLayout {
  const pairs = names.map((name) => `[ \\t]*${name.replace(/[^\w-]/g, '\\$&')}="([^"]*)"`);
  const groups = new Map(names.map((name, index) => [name.toLowerCase(), index + 1]));
  const groupsOf = (field: Field) => FIELD_SOURCES[field].flatMap((name) => groups.get(name) ?? []);
  return {
    pattern: new RegExp(`${DURATION.source}${pairs.join('')}[ \\t]*,`),
    fields: {
      id: groupsOf('id'),
      name: groupsOf('name'),
      logo: groupsOf('logo'),
      group: groupsOf('group'),
      catchup: groupsOf('catchup'),
      catchupSource: groupsOf('catchupSource'),
      catchupDays: groupsOf('catchupDays'),
      channelNumber: groupsOf('channelNumber'),
      tvgShift: groupsOf('tvgShift'),
      radio: groupsOf('radio'),
    },
    others: [...groups].filter(([name]) => !KNOWN_EXTINF_ATTRIBUTES.has(name)),
  };
}

/** @param titleStart behind the comma that ends the attributes */
function makeChannel(
  { fields, others }: EntryLayout,
  values: readonly string[],
  text: string,
  titleStart: number,
): Channel {
  const id = firstText(values, fields.id);
  const channel = newChannel(
    firstText(values, fields.name).trim() || text.slice(titleStart).trim() || id || 'Unknown',
  );
  channel.id = id;
  channel.logo = firstText(values, fields.logo);
  channel.catchup = firstText(values, fields.catchup);
  channel.catchupSource = firstText(values, fields.catchupSource);
  channel.catchupDays = leadingInteger(firstText(values, fields.catchupDays)) ?? 0;
  applyGroupTitle(channel, firstText(values, fields.group), false);
  const number = leadingInteger(firstText(values, fields.channelNumber));
  if (number !== null) channel.channelNumber = number;
  const shift = leadingNumber(firstText(values, fields.tvgShift));
  if (shift !== null) channel.tvgShift = shift;
  const radio = firstText(values, fields.radio);
  if (radio === 'true' || radio === '1') channel.radio = true;
  if (others.length) {
    channel.sourceAttributes = {};
    for (const [name, group] of others) channel.sourceAttributes[name] = values[group]!;
  }
  return channel;
}

function firstText(values: readonly string[], groups: readonly number[]): string {
  for (const group of groups) if (values[group]) return values[group];
  return '';
}

function leadingInteger(text: string): number | null {
  const number = text ? Number.parseInt(text, 10) : Number.NaN;
  return Number.isNaN(number) ? null : number;
}

function leadingNumber(text: string): number | null {
  const number = text ? Number.parseFloat(text) : Number.NaN;
  return Number.isFinite(number) ? number : null;
}

/** `explicit`: the entry's own group line, which overrides the attribute. */
export function applyGroupTitle(channel: Channel, value: string, explicit: boolean): void {
  const title = value.trim();
  if (!title) return;
  const replaces = explicit || channel.group === UNCATEGORIZED_GROUP;
  if (!title.includes(';')) {
    if (explicit) delete channel.sourceGroups;
    if (replaces) channel.group = title;
    return;
  }
  const parts = title.split(';').flatMap((part) => part.trim() || []);
  if (!parts[0]) return;
  const before = explicit ? [] : (channel.sourceGroups ?? (replaces ? [] : [channel.group]));
  channel.sourceGroups = [...new Set([...before, ...parts])];
  if (replaces) channel.group = parts[0];
}

export function applyPlayerOption(channel: Channel, value: string, isKodiProperty: boolean): void {
  const equals = value.indexOf('=');
  if (equals < 1) return;
  const key = value.slice(0, equals).trim().toLowerCase();
  const option = value.slice(equals + 1).trim();
  channel.extras ??= {};
  channel.extras[key] = option;
  if (!isKodiProperty) return;
  channel.sourceAttributes ??= {};
  channel.sourceAttributes[`kodiprop:${key}`] = option;
}

/** The entry's request headers, a JSON object. False when the value is none. */
export function applyExtHttp(channel: Channel, value: string): boolean {
  let parsed: unknown;
  try {
    parsed = JSON.parse(value);
  } catch {
    return false;
  }
  if (!isRecord(parsed)) return false;

  const headers: Record<string, string> = {};
  for (const [name, header] of Object.entries(parsed)) if (typeof header === 'string') headers[name] = header;
  channel.httpHeaders = headers;
  channel.extras ??= {};
  const header = (wanted: string) =>
    Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1] ?? '';
  const userAgent = header('user-agent');
  const referrer = header('referer') || header('referrer');
  if (userAgent) channel.extras['http-user-agent'] = userAgent;
  if (referrer) channel.extras['http-referrer'] = referrer;
  return true;
}

/** "http://host/live/News%20One.m3u8" is called "News One". */
export function channelNameFromUrl(url: string): string {
  const parsed = URL.parse(url);
  const file = parsed?.pathname.split('/').findLast(Boolean) ?? '';
  try {
    return decodeURIComponent(file.replace(/\.[^./]*$/, '')) || parsed?.hostname || 'Stream';
  } catch {
    return 'Stream';
  }
}

interface AttributeList {
  /** As written. */
  names: string[];
  values: string[];
  /** Of the comma that ended the list, behind which a title may stand; -1 without one. */
  titleIndex: number;
}

const NAME = /[ \t]*([^ \t=,]*)[ \t]*(=?)[ \t]*/y;
/**
 * A quote within quotes, as in name="The "Big" One", is followed by another one before the next pair or the title. One
 * that follows "=" begins the next value, and the one before it was forgotten.
 */
const VALUE = /"([^"]*(?:(?<!=)"(?=[^"=,]*")[^"]*)*)"?|'([^']*(?:(?<!=)'(?=[^'=,]*')[^']*)*)'?|([^ \t,]*)/y;

/** Reads pairs up to a comma outside quotes. Words without a value are skipped. */
function scanAttributes(text: string, start = 0): AttributeList {
  const names: string[] = [];
  const values: string[] = [];
  let at = start;
  for (;;) {
    NAME.lastIndex = at;
    const [, name = '', equals] = NAME.exec(text)!;
    at = NAME.lastIndex;
    if (equals) {
      VALUE.lastIndex = at;
      const value = VALUE.exec(text)!;
      at = VALUE.lastIndex;
      if (!name) continue;
      names.push(name);
      values.push(value[1] ?? value[2] ?? value[3] ?? '');
    } else if (at >= text.length) return { names, values, titleIndex: -1 };
    else if (text.charAt(at) === ',') return { names, values, titleIndex: at };
  }
}

/** The values by lower-case name; of several with one name the last counts. */
export function parseM3UAttributes(
  text: string,
  start = 0,
): { values: Record<string, string>; titleIndex: number } {
  const { names, values, titleIndex } = scanAttributes(text, start);
  const pairs = names.map((name, index) => [name.toLowerCase(), values[index]!]);
  return { values: Object.fromEntries(pairs), titleIndex };
}
