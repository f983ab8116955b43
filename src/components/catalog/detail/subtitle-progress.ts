/** How far the reading of subtitles out of a film's file has come, and how the page says so. */

import type { MessageKey } from '../../../i18n/messages/en';
import { translateWithLanguage } from '../../../services/languages/language-names';
import type { EmbeddedSubtitleProgress } from '../../../services/subtitles/embedded-subtitles';

export interface SubtitleReadProgress {
  /** Never 100: then it is over. */
  percent: number;
  /** Milliseconds since 1970. */
  startedAt: number;
  lang: string;
}

/** Below these nobody can tell how long it will take. */
const MIN_PERCENT = 5;
const MIN_SECONDS = 3;

/** Null while copies are only looked at. */
export function subtitleReadProgress(
  { stage, done, total, lang = '' }: EmbeddedSubtitleProgress,
  previous: SubtitleReadProgress | null,
  now = Date.now(),
): SubtitleReadProgress | null {
  if (stage !== 'reading' || total <= 0) return null;
  const percent = Math.min(99, Math.round((done / total) * 100));
  return { percent, startedAt: previous?.lang === lang ? previous.startedAt : now, lang };
}

/** Seconds left, in steps that don't flicker; null while nobody can tell. */
export function subtitleReadEta(
  { percent, startedAt }: SubtitleReadProgress,
  now = Date.now(),
): number | null {
  const seconds = (now - startedAt) / 1000;
  if (percent < MIN_PERCENT || seconds < MIN_SECONDS) return null;
  const left = (seconds * (100 - percent)) / percent;
  return left > 20 ? Math.round(left / 10) * 10 : Math.max(5, Math.round(left / 5) * 5);
}

/** The line on the page. */
export function subtitleReadingText(progress: SubtitleReadProgress, now = Date.now()): string {
  return say(progress, now, ['catalog.subtitlesReadingProgress', 'catalog.subtitlesReadingProgressNoTime']);
}

/** The line of the question whether to wait. */
export function subtitleWaitText(progress: SubtitleReadProgress, now = Date.now()): string {
  return say(progress, now, ['catalog.subtitlesWaitProgress', 'catalog.subtitlesWaitProgressNoTime']);
}

function say(
  progress: SubtitleReadProgress,
  now: number,
  [withTime, withoutTime]: readonly [MessageKey, MessageKey],
): string {
  const { percent, lang } = progress;
  const seconds = subtitleReadEta(progress, now);
  return seconds === null
    ? translateWithLanguage(withoutTime, lang, { percent })
    : translateWithLanguage(withTime, lang, { percent, seconds });
}
