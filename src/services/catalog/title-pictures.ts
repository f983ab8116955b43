/** Where a title's pictures are, and the year that stands beside its name. */

import { CONFIG } from '../../config/config';
import type { TitleGroup } from './title-group';

const { TMDB } = CONFIG;

/** Empty when there is none. */
export function posterUrl({ poster, versions }: TitleGroup): string {
  const base = globalThis.devicePixelRatio >= 2 ? TMDB.POSTER_BASE_2X : TMDB.POSTER_BASE;
  return poster ? base + poster : (versions.find(({ icon }) => icon)?.icon ?? '');
}

/** For a whole screen; the provider's picture when the film database has none. Empty when there is none. */
export function backdropUrl({ backdrop, versions }: TitleGroup): string {
  return backdrop ? TMDB.IMAGE_BASE + backdrop : (versions.find(({ icon }) => icon)?.icon ?? '');
}

/** 0 when unknown. */
export function titleYear({ year }: TitleGroup): number {
  return year;
}
