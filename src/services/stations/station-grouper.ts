import {
  type ChannelNameParts,
  isSeparatorName,
  normalizeChannelText,
  parseChannelName,
} from '../channels/channel-name';
import { countryOfPlainName } from '../channels/countries';
import { type GroupNameParts, parseGroupName } from '../channels/group-name';
import { type Channel, providerGroup, UNCATEGORIZED_GROUP } from '../playlist/channel';
import { createRecordMemo } from '../playlist/record-memo';
import { createInterner } from '../shared-texts';
import { streamKey } from '../sources/stream-keys';
import { foldAbbreviatedStations } from './abbreviated-names';
import { separateNamedStations } from './named-stations';
import { choosePrimaryVersion, disambiguateVersionLabels, versionChoices } from './version-labels';

/** One of the copies in which a provider lists a station. */
export interface ChannelVersion {
  channel: Channel;
  /** Position in the channel store's list. */
  globalIndex: number;
  /** Short text that tells the copies apart, such as "HD". */
  label: string;
  groupName: string;
}

/** A station: all channels that show the same programme. */
export interface ChannelVersionGroup {
  key: string;
  displayName: string;
  /** At least one, in channel-list order. */
  versions: ChannelVersion[];
  /** The version that plays when the station is chosen. */
  primary: ChannelVersion;
  /** The viewer has just chosen the primary, so that it stands for the station in every category too. */
  isChosen?: true;
  /** Placeholder feeds of an events category, folded into one. */
  idle?: true;
}

/** A provider's category, as far as its channels are grouped by it. */
interface Category extends GroupNameParts {
  /** The one that the category is named after, or ''. */
  country: string;
}

/** What a channel's name says, remembered for as long as it keeps it. */
interface ChannelGroupingInfo {
  name: string;
  group: string;
  /** Null for a heading between the channels. */
  parts: ChannelNameParts | null;
}

/** How many channels are handled between two looks at the clock. */
const COUNTING_BATCH = 1024;
const BUILDING_BATCH = 256;

/** Feeds of one name but for the numbers count as placeholders from this many on, and from this share. */
const MIN_IDLE_FEEDS = 3;
const MIN_IDLE_SHARE = 0.1;

const infos = createRecordMemo<ChannelGroupingInfo>();

/**
 * Groups a channel list into stations. Lists of hundreds of thousands of channels are normal, so the work can
 * be done in slices.
 */
export class ChannelVersionGrouper {
  private stations: ChannelVersionGroup[] = [];
  private readonly categories = new Map<string, Category>();
  /** By station key the first country that has the station, and its guide id there. */
  private readonly homes = new Map<string, { country: string; id: string }>();
  private readonly groupNames = new Map<string, string>();
  private readonly internLabel = createInterner();
  private readonly steps = this.group();

  /** @param readPreferred station key to the stream key of the version the viewer chose; read once */
  constructor(
    private readonly channels: readonly Channel[],
    private readonly indexOf: (channel: Channel) => number,
    private readonly readPreferred: () => Readonly<Record<string, string>>,
  ) {}

  /** Goes on until the deadline (on the page's monotonic clock); true when the stations are complete. */
  step(deadline = Number.POSITIVE_INFINITY): boolean {
    while (!this.steps.next().done) if (performance.now() >= deadline) return false;
    return true;
  }

  /** The stations, once `step` answered true. */
  get result(): ChannelVersionGroup[] {
    return this.stations;
  }

  private isEventCategory(category: string): boolean {
    return this.categoryParts(category).events;
  }

  private *group(): Generator<void, void> {
    const idleTemplates = yield* this.findIdleTemplates();
    const regular = new Map<string, ChannelVersionGroup>();
    const idle = new Map<string, ChannelVersionGroup>();
    const stationWords: string[] = [];
    for (let i = 0; i < this.channels.length; i++) {
      if (i % BUILDING_BATCH === BUILDING_BATCH - 1) yield;
      const channel = this.channels[i]!;
      const { parts } = channelGroupingInfo(channel);
      if (!parts) continue;
      const category = providerGroup(channel);
      if (idleTemplates.get(category)?.has(nameTemplate(channel.name))) {
        this.addIdleFeed(idle, channel, category);
      } else if (this.addVersion(regular, channel, parts, category)) stationWords.push(parts.keyWords);
    }
    const folded = yield* foldAbbreviatedStations([...regular.values()], stationWords, COUNTING_BATCH);
    const stations = yield* separateNamedStations(folded, COUNTING_BATCH);
    this.stations = [...stations, ...idle.values()];
    const choices = versionChoices(this.readPreferred());
    for (let i = 0; i < this.stations.length; i++) {
      if (i % BUILDING_BATCH === BUILDING_BATCH - 1) yield;
      const station = this.stations[i]!;
      disambiguateVersionLabels(station.versions);
      station.primary = choosePrimaryVersion(station, choices);
    }
  }

  /** For each events category the names, without their numbers, that only hold a place. */
  private *findIdleTemplates(): Generator<void, Map<string, Set<string>>> {
    const counts = new Map<string, { channels: number; templates: Map<string, number> }>();
    for (let i = 0; i < this.channels.length; i++) {
      if (i % COUNTING_BATCH === COUNTING_BATCH - 1) yield;
      const channel = this.channels[i]!;
      const category = providerGroup(channel);
      if (!this.isEventCategory(category) || isSeparatorName(channel.name)) continue;
      const count = counts.get(category) ?? { channels: 0, templates: new Map<string, number>() };
      counts.set(category, count);
      const template = nameTemplate(channel.name);
      count.channels++;
      count.templates.set(template, (count.templates.get(template) ?? 0) + 1);
    }
    const idle = new Map<string, Set<string>>();
    for (const [category, { channels, templates }] of counts) {
      const least = Math.max(MIN_IDLE_FEEDS, channels * MIN_IDLE_SHARE);
      idle.set(category, new Set([...templates].flatMap(([name, count]) => (count >= least ? name : []))));
    }
    return idle;
  }

  /** Returns whether the station is new. */
  private addVersion(
    stations: Map<string, ChannelVersionGroup>,
    channel: Channel,
    { groupKey, displayName, versionLabel, market }: ChannelNameParts,
    category: string,
  ): boolean {
    const country = market || !groupKey ? '' : this.categoryParts(category).country;
    const key = country ? this.keyInCountry(groupKey, channel.id, country) : groupKey || streamKey(channel);
    return addToStation(stations, key, displayName || channel.name, this.version(channel, versionLabel));
  }

  /** Bulgaria and Croatia each have a "Nova TV": one station only when both have the same guide id. */
  private keyInCountry(key: string, id: string, country: string): string {
    const home = this.homes.get(key);
    if (!home) this.homes.set(key, { country, id });
    const isSame = !home || home.country === country || (id !== '' && id === home.id);
    return isSame ? key : `${key}@${country}`;
  }

  private addIdleFeed(stations: Map<string, ChannelVersionGroup>, channel: Channel, category: string): void {
    const { region, base } = this.categoryParts(category);
    const version = this.version(channel, normalizeChannelText(channel.name) || channel.name);
    const key = `idle:${region}|${base}`;
    if (addToStation(stations, key, base || normalizeChannelText(category), version)) {
      stations.get(key)!.idle = true;
    }
  }

  private version(channel: Channel, label: string): ChannelVersion {
    let groupName = this.groupNames.get(channel.group);
    if (groupName === undefined) {
      groupName = channel.group === UNCATEGORIZED_GROUP ? '' : normalizeChannelText(channel.group);
      this.groupNames.set(channel.group, groupName);
    }
    return { channel, globalIndex: this.indexOf(channel), label: this.internLabel(label), groupName };
  }

  private categoryParts(category: string): Category {
    let parts = this.categories.get(category);
    if (!parts) {
      parts = { ...parseGroupName(category), country: countryOfPlainName(category) };
      this.categories.set(category, parts);
    }
    return parts;
  }
}

function addToStation(
  stations: Map<string, ChannelVersionGroup>,
  key: string,
  displayName: string,
  version: ChannelVersion,
): boolean {
  const station = stations.get(key);
  if (station) station.versions.push(version);
  else stations.set(key, { key, displayName, versions: [version], primary: version });
  return !station;
}

function channelGroupingInfo(channel: Channel): ChannelGroupingInfo {
  const known = infos.get(channel);
  if (known?.name === channel.name && known.group === channel.group) return known;
  const { name, group } = channel;
  const info = { name, group, parts: isSeparatorName(name) ? null : parseChannelName(name, group) };
  infos.set(channel, info);
  return info;
}

/** What the names of numbered feeds have in common. */
function nameTemplate(name: string): string {
  return name
    .toLowerCase()
    .replace(/[0-9]+/g, '#')
    .replace(/[^a-z#\u00c0-\uffff]+/g, '')
    .replace(/#+/g, '#');
}
