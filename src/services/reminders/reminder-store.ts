/**
 * Reminders of programmes that start later. They are made in the guide, which isn't built yet, so none is ever
 * due; what a profile already holds stays untouched.
 */

export interface ProgrammeReminder {
  /** The channel's `streamKey` when the reminder was made. */
  channelKey: string;
  channelName: string;
  playlistIds?: string[];
  epgSourceUrl?: string;
  title: string;
  startMs: number;
  stopMs: number;
  answered?: boolean;
}

export class ReminderStore {
  /** Set by television builds that run their own local service. */
  devMode = false;

  prune(): void {}

  dueNow(): ProgrammeReminder[] {
    return [];
  }

  listManageable(): ProgrammeReminder[] {
    return [];
  }

  remove(_channelKey: string, _startMs: number): void {}

  reschedulePending(): void {}

  backfillSourceIds(): void {}

  /** The viewer shifted guides: reminders of their programmes move along. Offsets in minutes by guide address. */
  migrateEpgOffsets(
    _old: Readonly<Record<string, number>>,
    _new: Readonly<Record<string, number>>,
    _guideUrlByChannelKey: ReadonlyMap<string, string>,
  ): void {}

  resolveLaunchChannel(_params: unknown): number {
    return -1;
  }

  resolveChannelIndex(_channelKey: string): number {
    return -1;
  }
}

export const reminderStore = new ReminderStore();
