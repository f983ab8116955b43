/** How far programmes were watched from a channel's archive, as long as the archive holds them. */

import { CONFIG } from '../../../config/config';
import { DAY, MINUTE } from '../../../config/durations';
import { copyValue, type UserData } from '../user-data';
import { type CatchupProgress, programmeKey } from '../user-data-records';
import type { StoredCatchupProgress } from '../user-datasets';
import { surplusKeys } from './newest-entries';

/** Guide address to minutes. */
type GuideOffsets = Readonly<Record<string, number>>;

export function catchupRecords(data: UserData) {
  /** What is still in an archive. The rest is only hidden, as the clock may be wrong. */
  const current = (now: number): ReadonlyMap<string, StoredCatchupProgress> =>
    new Map([...data.entries('catchupProgress')].filter(([, entry]) => entry.expiresAt > now));

  const store = (key: string, progress: StoredCatchupProgress): void => {
    const { MAX_PROGRESS_ENTRIES } = CONFIG.CATCHUP;
    const entries = data.entries('catchupProgress');
    const surplus = surplusKeys(entries, key, MAX_PROGRESS_ENTRIES, ({ updatedAt }) => updatedAt);
    data.change('catchupProgress', [[key, progress]], surplus);
  };

  /** Programme times are keys: when the viewer shifts a guide or a channel, the entries move along. */
  const moveAll = (moveEntry: (entry: StoredCatchupProgress) => StoredCatchupProgress): void => {
    let hasMoved = false;
    const moved = new Map<string, StoredCatchupProgress>();
    for (const entry of data.entries('catchupProgress').values()) {
      const next = moveEntry(entry);
      const key = programmeKey(next.channelKey, next.progStart);
      const rival = moved.get(key);
      if (!rival || next.updatedAt >= rival.updatedAt) moved.set(key, next);
      hasMoved ||= next !== entry;
    }
    if (hasMoved) data.replace('catchupProgress', moved);
  };

  return {
    /** The fallback key finds progress that an earlier version stored. */
    getCatchupProgress(
      channelKey: string,
      progStart: number,
      now = Date.now(),
      fallbackKey = '',
    ): CatchupProgress | null {
      if (!channelKey) return null;
      const entries = current(now);
      const entry =
        entries.get(programmeKey(channelKey, progStart)) ??
        (fallbackKey && entries.get(programmeKey(fallbackKey, progStart)));
      return entry ? withoutExpiry(entry) : null;
    },

    /** One entry for each programme of the channel. */
    getCatchupProgressList(channelKey: string, now = Date.now(), fallbackKey = ''): CatchupProgress[] {
      if (!channelKey) return [];
      const entries = [...current(now).values()];
      const byStart = new Map<number, CatchupProgress>();
      for (const key of new Set([channelKey, fallbackKey])) {
        for (const entry of entries) {
          if (entry.channelKey === key && !byStart.has(entry.progStart)) {
            byStart.set(entry.progStart, withoutExpiry(entry));
          }
        }
      }
      return [...byStart.values()];
    },

    /** Newest first. */
    getAllCatchupProgress: (now = Date.now()): CatchupProgress[] =>
      Array.from(current(now).values(), withoutExpiry).sort((a, b) => b.updatedAt - a.updatedAt),

    /** Finished programmes are kept too, so that lists can tell them from unfinished ones. */
    setCatchupProgress(progress: CatchupProgress, archiveDays: number): void {
      const days = archiveDays > 0 ? archiveDays : CONFIG.CATCHUP.FALLBACK_RETENTION_DAYS;
      const isBegun = progress.completed || progress.position >= CONFIG.CATCHUP.RESUME_MIN_SECS;
      const key = programmeKey(progress.channelKey, progress.progStart);
      if (isBegun) store(key, { ...progress, expiresAt: progress.progEnd + days * DAY });
      else data.change('catchupProgress', [], [key]);
    },

    clearCatchupProgress(channelKey: string, progStart: number): void {
      data.change('catchupProgress', [], [programmeKey(channelKey, progStart)]);
    },

    migrateCatchupEpgOffsets(
      oldOffsets: GuideOffsets,
      newOffsets: GuideOffsets,
      guideUrlByChannelKey: ReadonlyMap<string, string>,
    ): void {
      moveAll((entry) => {
        const url = entry.epgSourceUrl || guideUrlByChannelKey.get(entry.channelKey);
        const minutes = url ? (newOffsets[url] ?? 0) - (oldOffsets[url] ?? 0) : 0;
        return minutes ? { ...shifted(entry, minutes), epgSourceUrl: url } : entry;
      });
    },

    /** The viewer shifted the programmes of one channel. */
    shiftCatchupProgress(channelKey: string, minutes: number): void {
      moveAll((entry) => (minutes && entry.channelKey === channelKey ? shifted(entry, minutes) : entry));
    },
  };
}

function shifted(entry: StoredCatchupProgress, minutes: number): StoredCatchupProgress {
  const shift = minutes * MINUTE;
  return {
    ...entry,
    progStart: entry.progStart + shift,
    progEnd: entry.progEnd + shift,
    expiresAt: entry.expiresAt + shift,
  };
}

function withoutExpiry({ expiresAt: _, ...progress }: StoredCatchupProgress): CatchupProgress {
  return copyValue(progress);
}
