/** Addresses of the film database's pictures. An index names them short, as nearly every icon is one. */

import { ENDPOINTS } from '../../config/endpoints';

const TMDB_IMAGE_ROOT = `${ENDPOINTS.tmdbImagesUrl}/t/p/`;
const ROOTS = ['~', TMDB_IMAGE_ROOT, TMDB_IMAGE_ROOT.replace(/^https:/, 'http:')];

/** "~w500/abc.jpg"; any other address stays as it is. */
export function shortenTmdbImage(icon: string): string {
  return icon.startsWith(TMDB_IMAGE_ROOT) ? `~${icon.slice(TMDB_IMAGE_ROOT.length)}` : icon;
}

/** The full address again. Every icon of an index goes through this before it is shown. */
export function expandTmdbImage(icon: string): string {
  return icon.startsWith('~') ? TMDB_IMAGE_ROOT + icon.slice(1) : icon;
}

/** "/abc.jpg", without the size; empty for pictures from elsewhere. */
export function tmdbImagePath(icon: string): string {
  const root = ROOTS.find((start) => icon.startsWith(start));
  if (root === undefined) return '';
  return /^[^/]+(\/.*[^/])$/.exec(icon.slice(root.length))?.[1] ?? '';
}
