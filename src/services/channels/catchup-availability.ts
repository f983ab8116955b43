import type { Channel } from '../playlist/channel';

/** Programme start (Unix seconds) to whether the archive has it; null when the provider gave no usable answer. */
export type ArchiveAvailability = Map<number, boolean> | null;

/** Whether past programmes can still be played from the provider's archive. */
export class CatchupAvailability {
  /** The fresh cached answer; undefined when there is none. */
  getCached(_channel: Channel, _now = Date.now()): ArchiveAvailability | undefined {
    return undefined;
  }

  async load(_channel: Channel): Promise<ArchiveAvailability> {
    return null;
  }

  /** A channel that was not asked yet counts as available. */
  isAvailable(_channel: Channel, _startMs: number, _now = Date.now()): boolean {
    return true;
  }

  clear(): void {}
}

export const catchupAvailability = new CatchupAvailability();
