/** Where a title's pictures are, and the year that stands beside its name. */

import { CONFIG } from '../../config/config';
import type { TitleGroup } from './title-group';
import { bracketedYear } from './title-names';
import { expandTmdbImage, tmdbImagePath } from './tmdb-images';

const { TMDB } = CONFIG;

/** The page's size, which the window draws as large as the screen allows. */
const PAGE = { width: 1920, height: 1080 };
/** A little less than two: browsers round the size of a screen. */
const DENSE_SCREEN = 1.99;

/** Empty when there is none. */
export function posterUrl(title: TitleGroup): string {
  const icon = providerPicture(title);
  const path = title.poster || tmdbImagePath(icon);
  const base = pixelRatio() >= DENSE_SCREEN ? TMDB.POSTER_BASE_2X : TMDB.POSTER_BASE;
  return path ? base + path : expandTmdbImage(icon);
}

/** For a whole screen; the provider's picture when the film database has none. Empty when there is none. */
export function backdropUrl(title: TitleGroup): string {
  return title.backdrop ? TMDB.IMAGE_BASE + title.backdrop : expandTmdbImage(providerPicture(title));
}

/** Without facts it is the year on which the copies' names agree; 0 when unknown. */
export function titleYear({ year, versions }: TitleGroup): number {
  if (year) return year;
  const years = versions.map(({ name }) => bracketedYear(name)).filter(Boolean);
  return years.every((other) => other === years[0]) ? (years[0] ?? 0) : 0;
}

function providerPicture({ versions }: TitleGroup): string {
  return versions.find(({ icon }) => icon !== '')?.icon ?? '';
}

/** Pixels of the screen for each of the page: two on a 4K screen, however the system scales its windows. */
function pixelRatio(): number {
  const { width, height } = globalThis.screen;
  return globalThis.devicePixelRatio * Math.max(1, Math.min(width / PAGE.width, height / PAGE.height));
}
