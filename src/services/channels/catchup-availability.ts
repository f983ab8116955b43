import { CONFIG } from '../../config/config';
import { DAY } from '../../config/durations';
import type { Channel } from '../playlist/channel';
import { isSourceEnabled } from '../sources/playlist-source';
import { StorageService } from '../storage/storage-service';
import { sourceCredentials } from '../streams/xtream-urls';
import { createXtreamClient } from '../xtream/xtream-client';
import type { XtreamArchiveListing } from '../xtream/xtream-records';

/** Programme start (Unix seconds) to whether the archive has it; null when the provider gave no usable answer. */
export type ArchiveAvailability = ReadonlyMap<number, boolean> | null;

/**
 * "gone": the provider doesn't list the programme any more. "outdated": it is too old by this device's clock, which
 * may be wrong. "unreachable": the channel has no archive address at the moment, as when its provider didn't answer
 * during the last refresh; it may be back with the next one.
 */
export type ArchiveState = 'available' | 'gone' | 'outdated' | 'unreachable';

type ListingsRequest = (accountId: string, streamId: string) => Promise<XtreamArchiveListing[] | null>;

/** Guide and provider may differ by this much about a programme's start. */
const START_TOLERANCE_SECS = 60;

/** Whether past programmes can still be played from the provider's archive. */
export class CatchupAvailability {
  private readonly answers = new Map<string, { availability: ArchiveAvailability; expiresAt: number }>();
  private readonly loading = new Map<string, Promise<ArchiveAvailability>>();

  constructor(private readonly requestListings: ListingsRequest) {}

  /** The fresh cached answer; undefined when there is none. */
  getCached(channel: Channel, now = Date.now()): ArchiveAvailability | undefined {
    const key = archiveKey(channel);
    if (!key) return null;
    const answer = this.answers.get(key);
    if (answer && answer.expiresAt > now) return answer.availability;
    this.answers.delete(key);
    return undefined;
  }

  /** Asks the provider unless a fresh answer is there; several calls for one channel share a request. */
  async load(channel: Channel): Promise<ArchiveAvailability> {
    const cached = this.getCached(channel);
    if (cached !== undefined) return cached;
    const key = archiveKey(channel);
    const running = this.loading.get(key);
    if (running) return running;
    const load = this.request(channel);
    this.loading.set(key, load);
    const isWanted = () => this.loading.get(key) === load;
    try {
      const availability = await load;
      const expiresAt = Date.now() + CONFIG.XTREAM.ARCHIVE_TTL_MS;
      if (isWanted()) this.answers.set(key, { availability, expiresAt });
      return availability;
    } finally {
      if (isWanted()) this.loading.delete(key);
    }
  }

  /** A channel that was not asked yet counts as available. */
  isAvailable(channel: Channel, startMs: number, now = Date.now()): boolean {
    return this.stateOf(channel, startMs, now) === 'available';
  }

  stateOf(channel: Channel, startMs: number, now = Date.now()): ArchiveState {
    if (!channel.catchupSource) return 'unreachable';
    if (channel.catchupDays > 0 && startMs < now - channel.catchupDays * DAY) return 'outdated';
    const availability = this.getCached(channel, now);
    return availability && !hasArchive(availability, Math.floor(startMs / 1000)) ? 'gone' : 'available';
  }

  clear(): void {
    this.answers.clear();
    this.loading.clear();
  }

  private async request({ catchupAccountId, catchupStreamId }: Channel): Promise<ArchiveAvailability> {
    const listings = (await this.requestListings(catchupAccountId ?? '', catchupStreamId ?? '')) ?? [];
    const known = listings.flatMap(({ start, hasArchive }) =>
      hasArchive === null ? [] : [[start, hasArchive] as const],
    );
    return known.length ? new Map(known) : null;
  }
}

/** '' for a channel whose archive the provider doesn't list. */
function archiveKey({ catchupAccountId, catchupStreamId }: Channel): string {
  return catchupAccountId && catchupStreamId ? `${catchupAccountId}:${catchupStreamId}` : '';
}

/** By the first programme that starts at about the time; one that isn't listed counts as there. */
function hasArchive(availability: ReadonlyMap<number, boolean>, start: number): boolean {
  for (let at = start - START_TOLERANCE_SECS; at <= start + START_TOLERANCE_SECS; at++) {
    const listed = availability.get(at);
    if (listed !== undefined) return listed;
  }
  return true;
}

async function requestStoredAccount(
  accountId: string,
  streamId: string,
): Promise<XtreamArchiveListing[] | null> {
  const source = StorageService.getPlaylists().find(({ id }) => id === accountId);
  const credentials = source && isSourceEnabled(source) ? sourceCredentials(source) : null;
  return credentials && createXtreamClient(credentials, accountId).getArchiveListings(streamId);
}

export const catchupAvailability = new CatchupAvailability(requestStoredAccount);
