import { ALL_CHANNELS, type Channel } from '../playlist/channel';
import { requestIdleSlice } from './idle-slice';
import { type ChannelVersionGroup, ChannelVersionGrouper } from './station-grouper';

/** The channel list, as far as grouping needs it. */
export interface StationSource {
  readonly channels: readonly Channel[];
  readonly groupsRevision: number;
  getByGroup(groupId: string, playlistId?: string): readonly Channel[];
  indexOf(channel: Channel): number;
}

/** A build in idle moments. */
interface PendingBuild {
  playlistId: string;
  /** Made by the first slice. */
  grouper: ChannelVersionGrouper | null;
  cancel: () => void;
}

/** The stations of each source, kept until the channel list changes. */
export class StationCache {
  private readonly finished = new Map<string, ChannelVersionGroup[]>();
  private pending: PendingBuild | null = null;
  private seenChannels: readonly Channel[] | null = null;
  private seenRevision = -1;

  constructor(
    private readonly source: StationSource,
    private readonly readPreferred: () => Readonly<Record<string, string>>,
  ) {}

  /** Null when they aren't built yet. */
  getFinished(playlistId: string): ChannelVersionGroup[] | null {
    this.forgetOutdated();
    return this.finished.get(playlistId) ?? null;
  }

  /** Builds them at once, going on from where a build in idle moments stands. */
  get(playlistId: string): ChannelVersionGroup[] {
    const finished = this.getFinished(playlistId);
    if (finished) return finished;
    const begun = this.pending?.playlistId === playlistId ? this.pending.grouper : null;
    if (this.pending?.playlistId === playlistId) this.dropPending();
    const grouper = begun ?? this.createGrouper(playlistId);
    grouper.step();
    this.finished.set(playlistId, grouper.result);
    return grouper.result;
  }

  /** Builds them in idle moments, beginning after the delay. */
  prewarm(playlistId: string, delayMs: number): void {
    if (this.getFinished(playlistId) || this.pending?.playlistId === playlistId) return;
    this.dropPending();
    const build: PendingBuild = { playlistId, grouper: null, cancel: () => clearTimeout(timer) };
    const timer = setTimeout(() => this.requestSlice(build), delayMs);
    this.pending = build;
  }

  private requestSlice(build: PendingBuild): void {
    build.cancel = requestIdleSlice((sliceMs) => {
      this.forgetOutdated();
      if (this.pending !== build) return;
      build.grouper ??= this.createGrouper(build.playlistId);
      if (build.grouper.step(performance.now() + sliceMs)) {
        this.finished.set(build.playlistId, build.grouper.result);
        this.pending = null;
      } else this.requestSlice(build);
    });
  }

  private createGrouper(playlistId: string): ChannelVersionGrouper {
    const channels = this.source.getByGroup(ALL_CHANNELS, playlistId || undefined);
    return new ChannelVersionGrouper(channels, (channel) => this.source.indexOf(channel), this.readPreferred);
  }

  private forgetOutdated(): void {
    const { channels, groupsRevision } = this.source;
    if (channels === this.seenChannels && groupsRevision === this.seenRevision) return;
    this.seenChannels = channels;
    this.seenRevision = groupsRevision;
    this.finished.clear();
    this.dropPending();
  }

  private dropPending(): void {
    this.pending?.cancel();
    this.pending = null;
  }
}
