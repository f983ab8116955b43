import { ALL_CHANNELS, type Channel } from '../playlist/channel';
import { nextTurn } from '../timing/waiting';
import { type ChannelVersionGroup, ChannelVersionGrouper } from './station-grouper';

/** The channel list, as far as grouping needs it. */
export interface StationSource {
  readonly channels: readonly Channel[];
  readonly groupsRevision: number;
  getByGroup(groupId: string, playlistId?: string): readonly Channel[];
  indexOf(channel: Channel): number;
}

/** Short enough for every frame to be drawn in time. */
const SLICE_MS = 12;
/** A list of at most this many channels is grouped at once. */
const SHORT_LIST = 2000;
/** How often a page that asks for stations under way gives them a slice. */
const HURRY_MS = 100;

/** The stations of each source, kept until the channel list changes. */
export class StationCache {
  private readonly finished = new Map<string, ChannelVersionGroup[]>();
  /** Begun; whoever needs a source's stations takes its build further. */
  private readonly building = new Map<string, ChannelVersionGrouper>();
  private seenChannels: readonly Channel[] | null = null;
  private seenRevision = -1;
  private hurriedAt = Number.NEGATIVE_INFINITY;
  /** Somebody went without stations that were under way. */
  private isAwaited = false;

  constructor(
    private readonly source: StationSource,
    private readonly readPreferred: () => Readonly<Record<string, string>>,
    private readonly onAwaited: () => void = () => {},
  ) {}

  /** Those that are built. */
  get lists(): Iterable<ChannelVersionGroup[]> {
    this.forgetOutdated();
    return this.finished.values();
  }

  /** Null when they aren't built yet. */
  getFinished(playlistId: string): ChannelVersionGroup[] | null {
    this.forgetOutdated();
    return this.finished.get(playlistId) ?? null;
  }

  /** Builds them at once, going on from where a build in slices stands. */
  get(playlistId: string): ChannelVersionGroup[] {
    if (!this.getFinished(playlistId)) this.advance(playlistId, Number.POSITIVE_INFINITY);
    return this.finished.get(playlistId)!;
  }

  /** For a drawing that can't wait: null while those of a long list are being built. `onAwaited` says when they are there. */
  getSoon(playlistId: string): ChannelVersionGroup[] | null {
    if (this.source.channels.length <= SHORT_LIST) return this.get(playlistId);
    if (!this.getFinished(playlistId) && performance.now() - this.hurriedAt > HURRY_MS) {
      this.prewarm(playlistId, 0);
      this.advance(playlistId, SLICE_MS);
      this.hurriedAt = performance.now();
    }
    const finished = this.finished.get(playlistId) ?? null;
    this.isAwaited ||= !finished;
    return finished;
  }

  /** Builds them as fast as the page can bear without a pause in its pictures. */
  async prepare(playlistId: string): Promise<void> {
    while (!this.getFinished(playlistId)) {
      this.advance(playlistId, SLICE_MS);
      await nextTurn();
    }
  }

  /** Builds them in idle moments, beginning after the delay. */
  prewarm(playlistId: string, delayMs: number): void {
    if (this.getFinished(playlistId) || this.building.has(playlistId)) return;
    const grouper = this.begin(playlistId);
    const advance = (sliceMs: number) => {
      this.forgetOutdated();
      if (this.building.get(playlistId) !== grouper) return;
      this.advance(playlistId, sliceMs);
      requestIdleSlice(advance);
    };
    setTimeout(() => requestIdleSlice(advance), delayMs);
  }

  private advance(playlistId: string, sliceMs: number): void {
    const grouper = this.building.get(playlistId) ?? this.begin(playlistId);
    if (!grouper.step(performance.now() + sliceMs)) return;
    this.building.delete(playlistId);
    this.finished.set(playlistId, grouper.result);
    if (!this.isAwaited) return;
    this.isAwaited = false;
    this.onAwaited();
  }

  private begin(playlistId: string): ChannelVersionGrouper {
    const channels = this.source.getByGroup(ALL_CHANNELS, playlistId || undefined);
    const indexOf = (channel: Channel) => this.source.indexOf(channel);
    const grouper = new ChannelVersionGrouper(channels, indexOf, this.readPreferred);
    this.building.set(playlistId, grouper);
    return grouper;
  }

  private forgetOutdated(): void {
    const { channels, groupsRevision } = this.source;
    if (channels === this.seenChannels && groupsRevision === this.seenRevision) return;
    this.seenChannels = channels;
    this.seenRevision = groupsRevision;
    this.finished.clear();
    this.building.clear();
  }
}

/** A busy page gives a slice at the latest after this. */
const IDLE_TIMEOUT_MS = 100;

/** Runs some work, for at most the given time, when the page has nothing else to do. */
function requestIdleSlice(run: (sliceMs: number) => void): void {
  if (typeof requestIdleCallback !== 'function') {
    setTimeout(() => run(SLICE_MS));
    return;
  }
  requestIdleCallback(
    (idle) => run(idle.didTimeout ? SLICE_MS : Math.max(1, Math.min(SLICE_MS, idle.timeRemaining()))),
    { timeout: IDLE_TIMEOUT_MS },
  );
}
