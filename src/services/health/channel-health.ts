import { CONFIG } from '../../config/config';
import { readChannelHealth, writeChannelHealth } from '../cache/category-caches';
import { Changes } from '../changes';
import { createLogger } from '../log/logger';
import type { Channel } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { wait } from '../timing/waiting';
import { checkStreamHealth, classifyProbeError } from './stream-check';

export type ChannelHealthStatus = 'healthy' | 'suspect' | 'unavailable';

/** What is known about one channel's stream. Times in ms since the epoch. */
export interface ChannelHealthRecord {
  status: ChannelHealthStatus;
  /** Since the last success. */
  consecutiveFailures: number;
  lastCheckedAt: number;
  lastHealthyAt?: number;
  /** Of the successful probe or start of playback. */
  latencyMs?: number;
  /** Code of the last failure. */
  error?: string;
}

/** How many channels of a list are in which state. */
export interface ChannelHealthSummary {
  total: number;
  unknown: number;
  healthy: number;
  suspect: number;
  unavailable: number;
}

export interface HealthCheckOptions {
  signal?: AbortSignal;
  /** Completes when the check may go on. It stands back at once when the signal ends, and then waits again. */
  waitWhilePaused?: () => Promise<AbortSignal>;
  onProgress?: (summary: ChannelHealthSummary & { completed: number }) => void;
}

type HealthRecords = ReadonlyMap<string, ChannelHealthRecord>;

const { CONCURRENCY, FAILURES_UNTIL_UNAVAILABLE } = CONFIG.CHANNEL_HEALTH;
const STATUSES: readonly unknown[] = ['healthy', 'suspect', 'unavailable'] satisfies ChannelHealthStatus[];
const REFUSALS: ReadonlySet<string> = new Set(['http_403', 'http_429']);
/** Until a provider has noticed that a stream isn't watched any more. */
const STREAM_END_MS = 500;

const logger = createLogger('ChannelHealth');

/** One health record for each channel, from checks and from playback. */
export class ChannelHealthStore {
  private records = new Map<string, ChannelHealthRecord>();
  private loading: Promise<void> | null = null;
  /** Rises with every change of the records. */
  private version = 0;
  private readonly changes = new Changes();
  readonly onChange = this.changes.onChange;
  private remembered: {
    channels: readonly Channel[];
    version: number;
    summary: ChannelHealthSummary;
  } | null = null;

  /** Loads the stored records, once. */
  initialize(): Promise<void> {
    this.loading ??= this.load();
    return this.loading;
  }

  getRecord(channel: Channel): ChannelHealthRecord | null {
    return this.records.get(streamKey(channel)) ?? null;
  }

  getSummary(channels: readonly Channel[]): ChannelHealthSummary {
    const { remembered, version } = this;
    if (remembered?.channels === channels && remembered.version === version) return { ...remembered.summary };
    const summary = healthSummary(channels, this.records);
    this.remembered = { channels, version, summary };
    return { ...summary };
  }

  /** Probes every distinct stream, a few at a time. */
  async checkAll(
    channels: readonly Channel[],
    { signal, waitWhilePaused, onProgress }: HealthCheckOptions = {},
  ): Promise<ChannelHealthSummary> {
    await this.initialize();
    const distinct = withDistinctKeys(channels);
    const left = [...distinct];
    // Kept up to date: to count 50,000 channels for each one takes too long. Playback reports change records as well.
    const summary = this.getSummary(distinct);
    const statusOf = (channel: Channel) => this.getRecord(channel)?.status ?? 'unknown';
    const counted = new Map(distinct.map((channel) => [channel, statusOf(channel)] as const));
    let completed = 0;
    while (left.length) {
      const turn = await waitWhilePaused?.();
      if (signal?.aborted) break;
      const whileWanted = AbortSignal.any([signal, turn].flatMap((each) => each ?? []));
      const changed = new Map<string, ChannelHealthRecord>();
      const refused: Channel[] = [];
      const probe = async (channel: Channel, isAlone: boolean) => {
        const key = streamKey(channel);
        const record = await this.check(key, channel, isAlone, whileWanted);
        const status = statusOf(channel);
        summary[counted.get(channel)!]--;
        summary[status]++;
        counted.set(channel, status);
        if (record === 'refused') {
          refused.push(channel);
          return;
        }
        if (record) changed.set(key, record);
        if (signal?.aborted) return;
        if (turn?.aborted) {
          left.unshift(channel);
          return;
        }
        completed++;
        onProgress?.({ ...summary, completed });
      };
      await Promise.all(left.splice(0, CONCURRENCY).map((channel) => probe(channel, false)));
      for (const channel of refused) {
        await wait(STREAM_END_MS, whileWanted).catch(() => {});
        await probe(channel, true);
      }
      // A playback report may have replaced a record since.
      for (const [key, record] of changed) if (this.records.get(key) !== record) changed.delete(key);
      if (changed.size) await writeChannelHealth(changed);
    }
    return this.getSummary(distinct);
  }

  /** One failure to play says enough: the channel is unavailable. */
  async recordPlaybackFailure(channel: Channel, reason: string): Promise<void> {
    await this.initialize();
    const key = streamKey(channel);
    const failures = (this.records.get(key)?.consecutiveFailures ?? 0) + 1;
    const record = this.putFailure(key, Math.max(FAILURES_UNTIL_UNAVAILABLE, failures), reason);
    logger.warn(
      'Playback marked channel unavailable',
      'event=channel.health.playback.failed',
      `reason=${reason}`,
      `failures=${record.consecutiveFailures}`,
    );
    await writeChannelHealth(new Map([[key, record]]));
  }

  /**
   * True when the channel had a record, which is now healthy. Others get none: merely being watched gives a
   * channel no mark.
   */
  async recordPlaybackSuccess(channel: Channel, latencyMs: number): Promise<boolean> {
    await this.initialize();
    const key = streamKey(channel);
    if (!this.records.has(key)) return false;
    await writeChannelHealth(new Map([[key, this.putSuccess(key, latencyMs)]]));
    return true;
  }

  /** Forgets every record, also those still being loaded; used right after the cache was cleared. */
  reset(): void {
    this.replaceRecords(new Map());
    this.loading = Promise.resolve();
  }

  private async load(): Promise<void> {
    const { version } = this;
    const stored = await readChannelHealth();
    if (version !== this.version) return; // reset meanwhile
    this.replaceRecords(new Map([...stored].filter(([, record]) => isHealthRecord(record))));
  }

  /**
   * The new record, or null when something else was recorded meanwhile or the check was cancelled. A refusal says
   * something only of a stream that is asked for alone: many accounts allow but one at a time.
   */
  private async check(
    key: string,
    { url, httpHeaders }: Channel,
    isAlone: boolean,
    signal: AbortSignal,
  ): Promise<ChannelHealthRecord | 'refused' | null> {
    const before = this.records.get(key);
    const isOutdated = () => signal.aborted || this.records.get(key) !== before;
    const start = performance.now();
    try {
      await checkStreamHealth(url, httpHeaders, signal);
      return isOutdated() ? null : this.putSuccess(key, Math.round(performance.now() - start));
    } catch (error) {
      if (isOutdated()) return null;
      const code = classifyProbeError(error);
      if (!isAlone && REFUSALS.has(code)) return 'refused';
      const failures = (before?.consecutiveFailures ?? 0) + 1;
      logger.warn(
        'Channel health probe failed',
        'event=channel.health.probe.failed',
        `reason=${code}`,
        `failures=${failures}`,
      );
      return this.putFailure(key, failures, code);
    }
  }

  private putSuccess(key: string, latencyMs: number): ChannelHealthRecord {
    const now = Date.now();
    return this.put(key, {
      status: 'healthy',
      consecutiveFailures: 0,
      lastCheckedAt: now,
      lastHealthyAt: now,
      latencyMs,
    });
  }

  private putFailure(key: string, failures: number, error: string): ChannelHealthRecord {
    const lastHealthyAt = this.records.get(key)?.lastHealthyAt;
    return this.put(key, {
      status: failures >= FAILURES_UNTIL_UNAVAILABLE ? 'unavailable' : 'suspect',
      consecutiveFailures: failures,
      lastCheckedAt: Date.now(),
      ...(lastHealthyAt === undefined ? {} : { lastHealthyAt }),
      error,
    });
  }

  private put(key: string, record: ChannelHealthRecord): ChannelHealthRecord {
    this.records.set(key, record);
    this.noteChange();
    return record;
  }

  private replaceRecords(records: Map<string, ChannelHealthRecord>): void {
    this.records = records;
    this.noteChange();
  }

  private noteChange(): void {
    this.version++;
    this.changes.tell();
  }
}

function healthSummary(channels: readonly Channel[], records: HealthRecords): ChannelHealthSummary {
  const summary = { total: channels.length, unknown: 0, healthy: 0, suspect: 0, unavailable: 0 };
  for (const channel of channels) summary[records.get(streamKey(channel))?.status ?? 'unknown']++;
  return summary;
}

function withDistinctKeys(channels: readonly Channel[]): Channel[] {
  const seen = new Set<string>();
  return channels.filter((channel) => {
    const key = streamKey(channel);
    return !seen.has(key) && seen.add(key);
  });
}

function isHealthRecord(value: unknown): value is ChannelHealthRecord {
  const record = value as ChannelHealthRecord | null;
  return (
    STATUSES.includes(record?.status) &&
    typeof record?.consecutiveFailures === 'number' &&
    typeof record.lastCheckedAt === 'number'
  );
}

export const channelHealth = new ChannelHealthStore();
