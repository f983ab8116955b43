import type { Channel } from '../playlist/channel';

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
  error?: string;
}

export interface ChannelHealthSummary {
  total: number;
  unknown: number;
  healthy: number;
  suspect: number;
  unavailable: number;
}

export interface HealthCheckOptions {
  signal?: AbortSignal;
  /** Completes when the viewer isn't pausing the check. */
  waitWhilePaused?: () => Promise<void>;
  onProgress?: (summary: ChannelHealthSummary & { completed: number }) => void;
}

/** One health record for each channel, from checks and from playback. */
export class ChannelHealthStore {
  /** Loads the stored records, once. */
  async initialize(): Promise<void> {}

  getRecord(_channel: Channel): ChannelHealthRecord | null {
    return null;
  }

  getSummary(channels: readonly Channel[]): ChannelHealthSummary {
    return { total: channels.length, unknown: channels.length, healthy: 0, suspect: 0, unavailable: 0 };
  }

  async checkAll(
    channels: readonly Channel[],
    _options: HealthCheckOptions = {},
  ): Promise<ChannelHealthSummary> {
    return this.getSummary(channels);
  }

  async recordPlaybackFailure(_channel: Channel, _reason: string): Promise<void> {}

  /** True when the channel had a record, which is now healthy. */
  async recordPlaybackSuccess(_channel: Channel, _latencyMs: number): Promise<boolean> {
    return false;
  }

  /** Forgets every record; used right after the cache was cleared. */
  reset(): void {}
}

export const channelHealth = new ChannelHealthStore();
