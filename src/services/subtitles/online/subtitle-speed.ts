/**
 * How well a subtitle fits a copy's speed. Films run at 24 pictures a second, and a little faster on European
 * television: a subtitle made for one runs away from the other.
 */

import { formatCueTime, isAssFormat } from '../subtitle-text';
import type { OnlineSubtitleResult } from './online-result';

export type FrameRateFamily = 'pal' | 'film' | 'unknown';

const PAL_RATE = 25;
const PAL_TO_FILM = PAL_RATE / 23.976023976023978;
/** Filmed off a cinema's screen: such copies are cut and timed in their own way. */
const CAM_RELEASE = /(?:^|[^a-z\d])(?:hd)?(?:cam|ts|telesync|tc|telecine)(?:$|[^a-z\d])/i;

export function frameRateFamily(fps = 0): FrameRateFamily {
  if (!(fps > 0)) return 'unknown';
  return Math.abs(fps - PAL_RATE) < 0.05 ? 'pal' : 'film';
}

/** The speed of most results, which is most likely the film's. */
export function dominantFrameRateFamily(results: readonly OnlineSubtitleResult[]): FrameRateFamily {
  const families = results.map(({ fps }) => frameRateFamily(fps));
  const pal = families.filter((family) => family === 'pal').length;
  const film = families.filter((family) => family === 'film').length;
  if (pal + film < 2 || pal === film) return 'unknown';
  return pal > film ? 'pal' : 'film';
}

/** 0 fits best, 3 worst. */
export function releaseRank(
  { releaseName, fileName, fps }: OnlineSubtitleResult,
  dominant: FrameRateFamily,
): number {
  if (CAM_RELEASE.test(releaseName || fileName)) return 3;
  const family = frameRateFamily(fps);
  if (family === 'unknown') return 1;
  return dominant === 'unknown' || dominant === family ? 0 : 2;
}

/** By which its times have to be multiplied. A copy whose own speed isn't known gets them as they are. */
export function speedFactorFor(
  { fps }: OnlineSubtitleResult,
  dominant: FrameRateFamily,
  copyFrameRate = 0,
): number {
  const isStretched =
    frameRateFamily(fps) === 'pal' && dominant === 'film' && frameRateFamily(copyFrameRate) === 'film';
  return isStretched ? PAL_TO_FILM : 1;
}

/** The file with all its times multiplied. */
export function retimeSubtitle(text: string, format: string, factor: number): string {
  if (factor === 1) return text;
  if (isAssFormat(format)) {
    return text.replace(
      /^(Dialogue:[^,\n]*,\s*)(\d+:\d\d:\d\d\.\d\d)(\s*,\s*)(\d+:\d\d:\d\d\.\d\d)/gm,
      (_, opening: string, start: string, comma: string, end: string) =>
        opening + retimeAss(start, factor) + comma + retimeAss(end, factor),
    );
  }
  return text.replace(/^.*-->.*$/gm, (line) =>
    line.replace(
      /(?:(\d{1,3}):)?(\d{1,3}):(\d{1,3})([,.])(\d{3})/g,
      (_, hours = '0', minutes: string, seconds: string, point: string, ms: string) => {
        const at = (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) * 1000 + Number(ms);
        return formatCueTime(Math.round(at * factor) / 1000, point === ',' ? 'srt' : 'vtt');
      },
    ),
  );
}

function retimeAss(time: string, factor: number): string {
  const [hours, minutes, seconds] = time.split(':').map(Number) as [number, number, number];
  const at = hours * 360_000 + minutes * 6000 + Math.round(seconds * 100);
  return formatCueTime(Math.round(at * factor) / 100, 'ass');
}
