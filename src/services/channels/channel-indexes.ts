/** Everything that is looked up in the visible channel list, built once for each list. */
import { type Channel, providerGroup } from '../playlist/channel';
import { streamKey, urlKey } from '../sources/stream-keys';
import { eachInTurns } from '../timing/page-turns';
import { displayGroupKey } from './apply-customization';

/** What the viewer's edits say about groups. */
export interface GroupEdits {
  readonly customGroups: readonly string[];
  groupLabel(key: string): string;
  /** Smaller ranks stand first. */
  groupRank(key: string, position: number): number;
}

/** The channels of one source, or of all. */
interface ChannelSet {
  channels: readonly Channel[];
  byGroup: Map<string, Channel[]>;
  /** In display order. */
  groups: readonly string[];
}

const NOTHING: ChannelSet = { channels: [], byGroup: new Map(), groups: [] };

export class ChannelIndexes {
  /** Position of the last channel with a key. */
  private readonly positions: Map<string, number>;
  /** Keys that several channels have. */
  private readonly sharedKeys: Set<string>;
  private readonly groupKeyByDisplay: Map<string, string>;
  private readonly sources: Map<string, ChannelSet>;
  private all: ChannelSet = NOTHING;
  private positionsByUrlKey: Map<string, number> | null = null;

  private constructor(
    readonly channels: readonly Channel[],
    former?: ChannelIndexes,
  ) {
    this.positions = former?.positions ?? new Map();
    this.sharedKeys = former?.sharedKeys ?? new Set();
    this.groupKeyByDisplay = former?.groupKeyByDisplay ?? new Map();
    this.sources = former?.sources ?? new Map();
  }

  /** @param provided the channels as the provider has them: groups that the viewer hasn't sorted stand as there */
  static *build(
    channels: readonly Channel[],
    edits: GroupEdits,
    provided = channels,
  ): Generator<void, ChannelIndexes> {
    const indexes = new ChannelIndexes(channels);
    const byGroup = new Map<string, Channel[]>();
    const bySource = new Map<string, { channels: Channel[]; byGroup: Map<string, Channel[]> }>();
    yield* eachInTurns(channels, (channel, position) => {
      indexes.addKey(streamKey(channel), position);
      if (channel.group) addTo(byGroup, channel.group, channel);
      for (const id of channel.playlistIds) {
        let source = bySource.get(id);
        if (!source) {
          source = { channels: [], byGroup: new Map() };
          bySource.set(id, source);
        }
        source.channels.push(channel);
        if (channel.group) addTo(source.byGroup, channel.group, channel);
      }
    });

    for (const [group, members] of byGroup)
      indexes.groupKeyByDisplay.set(group, displayGroupKey(members[0]!));
    for (const key of edits.customGroups) indexes.groupKeyByDisplay.set(edits.groupLabel(key), key);
    const places = yield* GroupPlaces.of(provided);
    const own = edits.customGroups.map((key) => edits.groupLabel(key));
    const groups = indexes.orderGroups([...byGroup.keys(), ...own], edits, places.all);
    indexes.all = { channels, byGroup, groups };
    for (const [id, source] of bySource) {
      const sourceGroups = indexes.orderGroups([...source.byGroup.keys()], edits, places.ofSource(id));
      indexes.sources.set(id, { ...source, groups: sourceGroups });
    }
    return indexes;
  }

  /**
   * The same channels with one of them right before or after another: quick enough to follow a held key. Takes most
   * from these indexes, which are no good afterwards. Null where several channels share a key.
   */
  withMoved(key: string, other: string, after: boolean): ChannelIndexes | null {
    const from = this.findStreamKey(key);
    const target = this.findStreamKey(other);
    const channel = this.channels[from];
    if (this.sharedKeys.size > 0 || !channel || target < 0 || from === target) return null;
    const to = target + (after ? 1 : 0) - (from < target ? 1 : 0);
    const channels = this.channels.toSpliced(from, 1).toSpliced(to, 0, channel);
    const moved = new ChannelIndexes(channels, this);
    for (let position = Math.min(from, to); position <= Math.max(from, to); position++) {
      moved.positions.set(streamKey(channels[position]!), position);
    }
    moved.all = moved.reordered(this.all, channel);
    for (const id of channel.playlistIds) moved.sources.set(id, moved.reordered(this.of(id), channel));
    return moved;
  }

  /** Shown group names in display order, groups of the viewer's own without channels among them. */
  get groups(): readonly string[] {
    return this.all.groups;
  }

  groupsOf(playlistId?: string): readonly string[] {
    return this.of(playlistId).groups;
  }

  channelsOf(playlistId?: string): readonly Channel[] {
    return this.of(playlistId).channels;
  }

  inGroup(group: string, playlistId?: string): readonly Channel[] {
    return this.of(playlistId).byGroup.get(group) ?? [];
  }

  /** The key under which edits of a shown group are filed. */
  groupKey(group: string): string {
    return this.groupKeyByDisplay.get(group) ?? group;
  }

  /** By identity; -1 for a channel that isn't listed. */
  indexOf(channel: Channel): number {
    const key = streamKey(channel);
    const position = this.positions.get(key) ?? -1;
    if (this.channels[position] === channel) return position;
    return this.sharedKeys.has(key) ? this.channels.indexOf(channel) : -1;
  }

  /** The first channel with a stream key, or -1. */
  firstWithKey(key: string): number {
    if (!this.sharedKeys.has(key)) return this.positions.get(key) ?? -1;
    return this.channels.findIndex((channel) => streamKey(channel) === key);
  }

  /** The last channel with a stream key, or -1. */
  findStreamKey(key: string): number {
    return this.positions.get(key) ?? -1;
  }

  /** By stream key, or by the older address key where only one channel has it, or only one of that name; else -1. */
  findKey(key: string, name?: string): number {
    const position = this.positions.get(key) ?? this.urlKeyPositions().get(key);
    if (position !== -1 || !name) return position ?? -1;
    const named = this.channels.filter(
      (channel) => urlKey(channel) === key && (channel.name === name || channel.sourceName === name),
    );
    return named.length === 1 ? this.channels.indexOf(named[0]!) : -1;
  }

  /** Like `findKey`, but -1 as soon as several channels answer to the key in either form. */
  findUniqueKey(key: string): number {
    const answers = this.channels.flatMap((channel, position) =>
      streamKey(channel) === key || urlKey(channel) === key ? position : [],
    );
    return answers.length === 1 ? answers[0]! : -1;
  }

  private of(playlistId?: string): ChannelSet {
    return playlistId ? (this.sources.get(playlistId) ?? NOTHING) : this.all;
  }

  private addKey(key: string, position: number): void {
    const { size } = this.positions;
    this.positions.set(key, position);
    if (this.positions.size === size) this.sharedKeys.add(key);
  }

  /**
   * Of the channels whose older key is another than their stream key; -1 for one that several have. Only asked for
   * keys that no channel has any more, so built only then.
   */
  private urlKeyPositions(): Map<string, number> {
    if (!this.positionsByUrlKey) {
      const positions = new Map<string, number>();
      this.channels.forEach((channel, position) => {
        const key = urlKey(channel);
        if (key !== streamKey(channel)) positions.set(key, positions.has(key) ? -1 : position);
      });
      this.positionsByUrlKey = positions;
    }
    return this.positionsByUrlKey;
  }

  /** A set of which one channel has moved. */
  private reordered({ channels, byGroup, groups }: ChannelSet, channel: Channel): ChannelSet {
    const place = this.findStreamKey(streamKey(channel));
    const reorder = (list: readonly Channel[]) => {
      const others = list.filter((other) => other !== channel);
      const at = others.findIndex((other) => this.findStreamKey(streamKey(other)) > place);
      others.splice(at < 0 ? others.length : at, 0, channel);
      return others;
    };
    const members = byGroup.get(channel.group);
    if (members) byGroup.set(channel.group, reorder(members));
    const isWhole = channels.length === this.channels.length;
    return { channels: isWhole ? this.channels : reorder(channels), byGroup, groups };
  }

  /** In the viewer's order; the others in their places. */
  private orderGroups(
    names: readonly string[],
    edits: GroupEdits,
    places: ReadonlyMap<string, number>,
  ): string[] {
    const placeOf = (key: string) => places.get(key) ?? Number.MAX_SAFE_INTEGER;
    return [...new Set(names)]
      .map((group) => ({ group, key: this.groupKey(group) }))
      .sort((a, b) => placeOf(a.key) - placeOf(b.key))
      .map(({ group, key }, position) => ({ group, rank: edits.groupRank(key, position) }))
      .sort((a, b) => a.rank - b.rank)
      .map(({ group }) => group);
  }
}

/**
 * Where groups stand by themselves, by their keys: where the provider has the first channel, whatever the viewer has
 * hidden and moved. A group of the viewer's own stands where its first channel came from.
 */
class GroupPlaces {
  readonly all = new Map<string, number>();
  private readonly sources = new Map<string, Map<string, number>>();

  static *of(provided: readonly Channel[]): Generator<void, GroupPlaces> {
    const places = new GroupPlaces();
    const moved: [channel: Channel, position: number][] = [];
    yield* eachInTurns(provided, (channel, position) => {
      const group = providerGroup(channel);
      places.add(channel, group, position);
      if (displayGroupKey(channel) !== group) moved.push([channel, position]);
    });
    for (const [channel, position] of moved) places.add(channel, displayGroupKey(channel), position);
    return places;
  }

  ofSource(id: string): ReadonlyMap<string, number> {
    return this.sources.get(id) ?? this.all;
  }

  private add({ playlistIds }: Channel, group: string, position: number): void {
    if (!this.all.has(group)) this.all.set(group, position);
    for (const id of playlistIds) {
      const places = this.sources.get(id);
      if (!places) this.sources.set(id, new Map([[group, position]]));
      else if (!places.has(group)) places.set(group, position);
    }
  }
}

function addTo(groups: Map<string, Channel[]>, group: string, channel: Channel): void {
  const members = groups.get(group);
  if (members) members.push(channel);
  else groups.set(group, [channel]);
}
