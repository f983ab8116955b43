/**
 * The simple category tree of the live list, built from the providers' group names: groups without a region at
 * the top, then one entry for each region with its kinds of channels below.
 */
import { COUNTRY_NAMES } from '../../config/country-names';
import type { MessageKey } from '../../i18n/messages/en';
import { SIMPLE_GROUP_PREFIX, sourceGroupId } from '../playlist/channel';
import { countriesInText, countryOfWholeName, isNameOfCountry } from './countries';
import { isEventWord, parseGroupName } from './group-name';

/** One entry of the tree. The list is flat and in display order; an entry's children follow it. */
export interface SimpleCategory {
  id: string;
  label: string;
  /** Shown instead of the label. */
  labelKey?: MessageKey;
  depth: 0 | 1 | 2;
  /** The provider groups whose channels the entry shows. */
  members: string[];
  region: string;
  /** Set on the entries of regions that have one. */
  country: string;
}

/** The groups of one kind in one region, such as all "SPORT" ones. */
interface SubGroup {
  base: string;
  members: string[];
}

interface Region {
  key: string;
  country: string;
  /** By base; the groups of events, whatever their names, are one. */
  subGroups: Map<string, SubGroup>;
}

/** Also the base under which a region's events are filed; lower case, so that no group's own base is like it. */
const EVENTS_SUFFIX = '~events';
/** Channels that repeat one programme all day belong to no category. */
const ALWAYS_ON_WORDS = new Set(['24/7', '24-7', '247', '24X7']);
const GENERAL_CHANNEL_WORDS = new Set([
  'GENERAL',
  'GENERALE',
  'GENERALES',
  'ALLGEMEIN',
  'GENERALISTE',
  'GÉNÉRALISTE',
]);
/** A shorter base is too common an ending. */
const MIN_SUFFIX_BASE = 3;

const { compare } = new Intl.Collator();

/** @param homeRegion alpha-2 code of the country to list first, or '' */
export function buildSimpleCategories(groupNames: readonly string[], homeRegion = ''): SimpleCategory[] {
  const { regions, others } = sortGroups(groupNames);
  regroupByRegion(regions);
  for (const region of regions.values()) mergeSuffixBases(region.subGroups);
  return [
    ...others.map(regionlessCategory),
    ...orderRegions([...regions.values()], homeRegion.toUpperCase()).flatMap(regionCategories),
  ];
}

/** Provider group name to region key; groups without a region are absent. */
export function groupRegions(groupNames: readonly string[]): Map<string, string> {
  const regions = new Map<string, string>();
  for (const { depth, region, members } of buildSimpleCategories(groupNames)) {
    if (depth === 0 && region) for (const member of members) regions.set(member, region);
  }
  for (const name of groupNames) {
    const region = regions.has(name) ? '' : parseGroupName(name).region;
    if (region) regions.set(name, region);
  }
  return regions;
}

/** The id of the events entry that holds this one (or is it), else ''. */
export function eventsParentId(id: string): string {
  const at = id.indexOf(EVENTS_SUFFIX);
  return at < 0 ? '' : id.slice(0, at + EVENTS_SUFFIX.length);
}

function sortGroups(groupNames: readonly string[]): { regions: Map<string, Region>; others: SubGroup[] } {
  const regions = new Map<string, Region>();
  const bases = new Map<string, string[]>();
  const others = new Map<string, SubGroup>();
  for (const name of groupNames) {
    const { region: key, base, events } = parseGroupName(name);
    if (base.split(' ').some((word) => ALWAYS_ON_WORDS.has(word))) continue;
    if (!key) {
      addMembers(others, base || name, [name]);
      continue;
    }
    const region = regions.get(key) ?? { key, country: '', subGroups: new Map() };
    regions.set(key, region);
    addMembers(region.subGroups, events ? EVENTS_SUFFIX : base, [name]);
    const regionBases = bases.get(key);
    if (regionBases) regionBases.push(base);
    else bases.set(key, [base]);
  }
  for (const region of regions.values()) {
    const eventGroups = region.subGroups.get(EVENTS_SUFFIX)?.members.length ?? 0;
    region.country = countGroupCountries(region.key, bases.get(region.key) ?? [], eventGroups);
  }
  return { regions, others: [...others.values()] };
}

function addMembers(subGroups: Map<string, SubGroup>, base: string, members: readonly string[]): void {
  const subGroup = subGroups.get(base);
  if (subGroup) subGroup.members.push(...members);
  else subGroups.set(base, { base, members: [...members] });
}

/** Moves a group named after another country to that country's region: "|DE| FRANCE" is French. */
function regroupByRegion(regions: Map<string, Region>): void {
  const homes = new Map<string, Region>();
  for (const region of regions.values()) {
    if (region.country && !homes.has(region.country)) homes.set(region.country, region);
  }
  const filed = [...regions.values()].flatMap((region) =>
    [...region.subGroups.values()].map((subGroup) => ({ region, ...subGroup })),
  );
  for (const { region, base, members } of filed) {
    const country = countryOfWholeName(base);
    if (!country || country === region.country) continue;
    let target = homes.get(country);
    if (!target) {
      let key = country;
      while (regions.has(key)) key += '+'; // taken by a region that isn't this country
      target = { key, country, subGroups: new Map() };
      homes.set(country, target);
      regions.set(target.key, target);
    }
    region.subGroups.delete(base);
    addMembers(target.subGroups, base, members);
  }
  for (const [key, { subGroups }] of regions) if (!subGroups.size) regions.delete(key);
}

/** Files "SKY SPORT" under "SPORT" where there is such a group. */
function mergeSuffixBases(subGroups: Map<string, SubGroup>): void {
  const byLength = [...subGroups.values()].sort((a, b) => a.base.length - b.base.length);
  for (const { base, members } of byLength) {
    const suffix = shortestSuffix(base, (candidate) => subGroups.has(candidate));
    if (!suffix) continue;
    addMembers(subGroups, suffix, members);
    subGroups.delete(base);
  }
}

function shortestSuffix(base: string, exists: (suffix: string) => boolean): string {
  for (let at = base.lastIndexOf(' '); at > 0; at = base.lastIndexOf(' ', at - 1)) {
    const suffix = base.slice(at + 1);
    if (suffix.length >= MIN_SUFFIX_BASE && exists(suffix)) return suffix;
  }
  return '';
}

/** The home region first, then the others; countries before what is none, also where two regions are home. */
function orderRegions(regions: Region[], home: string): Region[] {
  const rank = ({ key, country }: Region) =>
    (home && (country === home || key === home) ? 0 : 2) + (country ? 0 : 1);
  return regions.sort((a, b) => rank(a) - rank(b) || compare(labelOfRegion(a), labelOfRegion(b)));
}

function labelOfRegion({ key, country }: Pick<Region, 'key' | 'country'>): string {
  return COUNTRY_NAMES[country] ?? key;
}

function regionlessCategory({ base, members }: SubGroup): SimpleCategory {
  const [group = ''] = members;
  const entry = { depth: 0, members, region: '', country: '' } as const;
  return members.length === 1
    ? { ...entry, id: sourceGroupId(group), label: group }
    : { ...entry, id: `${SIMPLE_GROUP_PREFIX}/${base}`, label: base };
}

/** A region's entry and, when it has several kinds of channels, theirs. */
function regionCategories({ key, country, subGroups }: Region): SimpleCategory[] {
  const id = SIMPLE_GROUP_PREFIX + key;
  const all = [...subGroups.values()];
  const top: SimpleCategory = {
    id,
    label: labelOfRegion({ key, country }),
    depth: 0,
    members: all.flatMap(({ members }) => members),
    region: key,
    country,
  };
  if (all.length < 2) return [top];
  const kinds = all.filter(({ base }) => base !== EVENTS_SUFFIX);
  const events = subGroups.get(EVENTS_SUFFIX)?.members ?? [];
  return [top, ...channelKinds(kinds, top), ...eventsCategories(events, top)];
}

/** The general channels as one entry, then the other kinds by name. */
function channelKinds(kinds: SubGroup[], { id, region, country }: SimpleCategory): SimpleCategory[] {
  const entries = kinds
    .sort((a, b) => compare(a.base, b.base))
    .map(
      ({ base, members }): SimpleCategory => ({
        id: `${id}/${base}`,
        label: base,
        depth: 1,
        members,
        region,
        country: '',
      }),
    );
  const isGeneral = ({ label }: SimpleCategory) =>
    isNameOfCountry(label, country) || GENERAL_CHANNEL_WORDS.has(label);
  const general = entries.filter(isGeneral);
  const others = entries.filter((entry) => !isGeneral(entry));
  const [first] = general;
  if (!first) return others;
  const members = general.flatMap((entry) => entry.members);
  return [{ ...first, labelKey: 'live.tvChannels', members }, ...others];
}

function eventsCategories(members: string[], { id, region }: SimpleCategory): SimpleCategory[] {
  if (!members.length) return [];
  const events: SimpleCategory = {
    id: id + EVENTS_SUFFIX,
    label: '',
    labelKey: 'live.eventsPpv',
    depth: 1,
    members,
    region,
    country: '',
  };
  return [events, ...eventSubcategories(events)];
}

/** One entry for each kind of event, when there are several; those without a kind come last. */
function eventSubcategories({ id, members, region }: SimpleCategory): SimpleCategory[] {
  const kinds = new Map<string, SubGroup>();
  for (const group of members) addMembers(kinds, eventKind(parseGroupName(group).base), [group]);
  if (kinds.size < 2) return [];
  return [...kinds.values()]
    .sort((a, b) => Number(!a.base) - Number(!b.base) || compare(a.base, b.base))
    .map(({ base, members }) => ({
      id: `${id}/${base}`,
      label: base,
      ...(base ? {} : { labelKey: 'live.otherEvents' }),
      depth: 2,
      members,
      region,
      country: '',
    }));
}

/** What is left of an event group's name without "EVENTS" and remarks in brackets. */
function eventKind(base: string): string {
  return base
    .split(' ')
    .filter((word) => !isEventWord(word) && !/^[(⁽]/.test(word))
    .join(' ');
}

/** Region prefixes that are no country codes. */
const REGION_CODE_ALIASES: Readonly<Record<string, string>> = { UK: 'GB', USA: 'US' };

/**
 * The country of a region, judged by its groups: "AR" may be Argentina or everything in Arabic.
 * @param bases the names of its groups without the region
 * @param eventGroups how many of them hold events, whose names speak of many countries
 * @returns an alpha-2 code, or '' for a region of many countries
 */
function countGroupCountries(region: string, bases: readonly string[], eventGroups: number): string {
  const own = REGION_CODE_ALIASES[region] ?? region;
  const counts = new Map<string, number>();
  let foreign = 0;
  for (const base of bases) {
    const countries = countriesInText(base);
    for (const country of countries) counts.set(country, (counts.get(country) ?? 0) + 1);
    if (countries.some((country) => country !== own)) foreign++;
  }
  const ownCount = counts.get(own) ?? 0;
  if (ownCount * 60 >= bases.length) return own;

  const plainGroups = bases.length - eventGroups;
  let mostNamed = '';
  for (const [country, count] of counts) if (count > (counts.get(mostNamed) ?? 0)) mostNamed = country;
  if ((counts.get(mostNamed) ?? 0) * 2 > plainGroups) return mostNamed;

  const speaksOfItself = ownCount === 0 && foreign * 10 < bases.length && Object.hasOwn(COUNTRY_NAMES, own);
  return speaksOfItself && plainGroups >= 2 ? own : '';
}
