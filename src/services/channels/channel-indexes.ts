/** Everything that is looked up in the visible channel list, built once for each list. */
import type { Channel } from '../playlist/channel';
import { streamKey, urlKey } from '../sources/stream-keys';
import { displayGroupKey } from './apply-customization';
import { eachInTurns } from './page-turns';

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

  static *build(channels: readonly Channel[], edits: GroupEdits): Generator<void, ChannelIndexes> {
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
    indexes.all = { channels, byGroup, groups: indexes.orderGroups(byGroup, edits, edits.customGroups) };
    for (const [id, source] of bySource) {
      indexes.sources.set(id, { ...source, groups: indexes.orderGroups(source.byGroup, edits) });
    }
    return indexes;
  }

  /**
   * The same channels with one of them right before or after another: quick enough to follow a held key. Takes most
   * from these indexes, which are no good afterwards. Null where several channels share a key.
   */
  withMoved(key: string, other: string, after: boolean, edits: GroupEdits): ChannelIndexes | null {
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
    moved.all = moved.reordered(this.all, channel, edits, edits.customGroups);
    for (const id of channel.playlistIds) {
      moved.sources.set(id, moved.reordered(this.of(id), channel, edits));
    }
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
  private reordered(
    { channels, byGroup }: ChannelSet,
    channel: Channel,
    edits: GroupEdits,
    customGroups?: readonly string[],
  ): ChannelSet {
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
    return {
      channels: isWhole ? this.channels : reorder(channels),
      byGroup,
      groups: this.orderGroups(byGroup, edits, customGroups),
    };
  }

  /** In the viewer's order; the others as their first channels stand. */
  private orderGroups(
    byGroup: ReadonlyMap<string, readonly Channel[]>,
    edits: GroupEdits,
    customGroups: readonly string[] = [],
  ): string[] {
    const seen = [...byGroup]
      .map(([group, [first]]) => ({ group, position: this.findStreamKey(streamKey(first!)) }))
      .sort((a, b) => a.position - b.position)
      .map(({ group }) => group);
    const names = new Set([...seen, ...customGroups.map((key) => edits.groupLabel(key))]);
    return [...names]
      .map((group, position) => ({ group, rank: edits.groupRank(this.groupKey(group), position) }))
      .sort((a, b) => a.rank - b.rank)
      .map(({ group }) => group);
  }
}

function addTo(groups: Map<string, Channel[]>, group: string, channel: Channel): void {
  const members = groups.get(group);
  if (members) members.push(channel);
  else groups.set(group, [channel]);
}
