/** Where films and episodes go on. Versions of one title are items of their own, but share one point. */

import { CONFIG } from '../../../config/config';
import { isPlaybackFinished } from '../../catalog/playback-finished';
import { copyValue } from '../copy-value';
import type { UserData } from '../user-data';
import { itemKey, type ResumePoint } from '../user-data-records';

export function resumeRecords(data: UserData) {
  const siblingsOf = (point: ResumePoint): string[] =>
    [...data.entries('resume')].filter(([, other]) => isSameTitle(point, other)).map(([key]) => key);

  return {
    getResume: (accountId: string, kind: ResumePoint['kind'], itemId: string): ResumePoint | null =>
      copyValue(data.entries('resume').get(itemKey({ accountId, kind, itemId })) ?? null),

    /** Of all kinds, newest first. */
    getResumeList(accountId: string): ResumePoint[] {
      const own = [...data.entries('resume').values()].filter((point) => point.accountId === accountId);
      return copyValue(own.sort((a, b) => b.updatedAt - a.updatedAt));
    },

    /** A title that has hardly begun or is finished keeps no point. */
    setResume(point: ResumePoint): void {
      const isFinished = isPlaybackFinished(point.position, point.duration, point.kind);
      const isBegun = point.position >= CONFIG.XTREAM.RESUME_MIN_SECS;
      const key = itemKey(point);
      // A look into another version must not cost the place where the first one stopped.
      const siblings = isFinished || isBegun ? siblingsOf(point) : [];
      if (isBegun && !isFinished) data.change('resume', [[key, point]], siblings);
      else data.change('resume', [], [key, ...siblings]);
    },

    clearResume(accountId: string, kind: ResumePoint['kind'], itemId: string): void {
      const key = itemKey({ accountId, kind, itemId });
      const point = data.entries('resume').get(key);
      if (point) data.change('resume', [], [key, ...siblingsOf(point)]);
    },

    clearResumeList(accountId: string, kind: ResumePoint['kind']): void {
      const own = [...data.entries('resume')].filter(
        ([, point]) => point.accountId === accountId && point.kind === kind,
      );
      data.change(
        'resume',
        [],
        own.map(([key]) => key),
      );
    },
  };
}

/**
 * Whether the other point is of another version of the same title. An episode bears its series' id, so without a
 * number of its own it can't be told from the others.
 */
function isSameTitle(point: ResumePoint, other: ResumePoint): boolean {
  const [title, otherTitle] = [point.searchMeta, other.searchMeta];
  if (!title?.tmdbId || (point.kind === 'episode' && !title.episode)) return false;
  return (
    other.accountId === point.accountId &&
    other.kind === point.kind &&
    other.itemId !== point.itemId &&
    otherTitle?.tmdbId === title.tmdbId &&
    otherTitle.season === title.season &&
    otherTitle.episode === title.episode
  );
}
