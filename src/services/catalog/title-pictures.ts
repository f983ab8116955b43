/** Where a title's pictures are, and the year that stands beside its name. */

import { CONFIG } from '../../config/config';
import type { TitleGroup } from './title-group';
import { expandTmdbImage, tmdbImagePath } from './tmdb-images';

const { TMDB } = CONFIG;

/** Empty when there is none. */
export function posterUrl(title: TitleGroup): string {
  const icon = providerPicture(title);
  const path = title.poster || tmdbImagePath(icon);
  const base = globalThis.devicePixelRatio >= 2 ? TMDB.POSTER_BASE_2X : TMDB.POSTER_BASE;
  return path ? base + path : expandTmdbImage(icon);
}

/** For a whole screen; the provider's picture when the film database has none. Empty when there is none. */
export function backdropUrl(title: TitleGroup): string {
  return title.backdrop ? TMDB.IMAGE_BASE + title.backdrop : expandTmdbImage(providerPicture(title));
}

/** Without facts it is the year on which the copies' names agree; 0 when unknown. */
export function titleYear({ year, versions }: TitleGroup): number {
  if (year) return year;
  const years = versions
    .map(({ name }) => Number(/\(((?:19|20)\d\d)\)/.exec(name)?.[1] ?? 0))
    .filter(Boolean);
  return years.every((other) => other === years[0]) ? (years[0] ?? 0) : 0;
}

function providerPicture({ versions }: TitleGroup): string {
  return versions.find(({ icon }) => icon !== '')?.icon ?? '';
}
