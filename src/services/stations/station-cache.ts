import { ALL_CHANNELS, type Channel } from '../playlist/channel';
import { nextTurn } from '../timing/next-turn';
import { requestIdleSlice } from './idle-slice';
import { type ChannelVersionGroup, ChannelVersionGrouper } from './station-grouper';

/** The channel list, as far as grouping needs it. */
export interface StationSource {
  readonly channels: readonly Channel[];
  readonly groupsRevision: number;
  getByGroup(groupId: string, playlistId?: string): readonly Channel[];
  indexOf(channel: Channel): number;
}

/** A build in slices. */
interface PendingBuild {
  playlistId: string;
  /** Made by the first slice. */
  grouper: ChannelVersionGrouper | null;
  cancel: () => void;
}

/** Short enough for every frame to be drawn in time. */
const SLICE_MS = 12;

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

  /** Builds them at once, going on from where a build in slices stands. */
  get(playlistId: string): ChannelVersionGroup[] {
    const finished = this.getFinished(playlistId);
    if (finished) return finished;
    const grouper = this.takePending(playlistId) ?? this.createGrouper(playlistId);
    grouper.step();
    return this.finish(playlistId, grouper);
  }

  /** Builds them as fast as the page can bear without a pause in its pictures. */
  async prepare(playlistId: string): Promise<void> {
    while (!this.getFinished(playlistId)) {
      const grouper = this.takePending(playlistId) ?? this.createGrouper(playlistId);
      const build: PendingBuild = { playlistId, grouper, cancel: () => {} };
      this.replacePending(build);
      while (this.isPending(build) && !this.advance(build, SLICE_MS)) await nextTurn();
    }
  }

  /** Builds them in idle moments, beginning after the delay. */
  prewarm(playlistId: string, delayMs: number): void {
    if (this.getFinished(playlistId) || this.pending?.playlistId === playlistId) return;
    const timer = setTimeout(() => this.advanceWhenIdle(build), delayMs);
    const build: PendingBuild = { playlistId, grouper: null, cancel: () => clearTimeout(timer) };
    this.replacePending(build);
  }

  private advanceWhenIdle(build: PendingBuild): void {
    build.cancel = requestIdleSlice((sliceMs) => {
      if (this.isPending(build) && !this.advance(build, sliceMs)) this.advanceWhenIdle(build);
    });
  }

  /** One slice; true when the stations are complete. */
  private advance(build: PendingBuild, sliceMs: number): boolean {
    build.grouper ??= this.createGrouper(build.playlistId);
    if (!build.grouper.step(performance.now() + sliceMs)) return false;
    this.pending = null;
    this.finish(build.playlistId, build.grouper);
    return true;
  }

  /** False once the channel list changed or the stations were needed at once. */
  private isPending(build: PendingBuild): boolean {
    this.forgetOutdated();
    return this.pending === build;
  }

  private finish(playlistId: string, { result }: ChannelVersionGrouper): ChannelVersionGroup[] {
    this.finished.set(playlistId, result);
    return result;
  }

  /** What a pending build of this source has done so far. */
  private takePending(playlistId: string): ChannelVersionGrouper | null {
    if (this.pending?.playlistId !== playlistId) return null;
    const { grouper } = this.pending;
    this.replacePending(null);
    return grouper;
  }

  private replacePending(build: PendingBuild | null): void {
    this.pending?.cancel();
    this.pending = build;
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
    this.replacePending(null);
  }
}
