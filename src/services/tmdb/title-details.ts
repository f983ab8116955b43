/** What a title's page shows beyond the facts of its record: people, trailer, logo, texts in the viewer's language. */

import { CONFIG } from '../../config/config';
import type { CatalogKind } from '../catalog/catalog-index';

export interface TitlePerson {
  id: number;
  name: string;
  /** Else an actor. */
  director: boolean;
  /** Image path, or empty. */
  profilePath: string;
}

export interface TitleDetails {
  /** Directors first. */
  people: readonly TitlePerson[];
  /** The video service's key of eleven signs, or empty. */
  trailer: string;
  /** Image path, or empty. */
  logo: string;
  overview: string;
  /** In the viewer's language; empty for English. */
  title: string;
}

export const NO_DETAILS: TitleDetails = { people: [], trailer: '', logo: '', overview: '', title: '' };

export async function fetchTitleDetails(
  _kind: CatalogKind,
  _tmdbId: string,
  _signal: AbortSignal,
): Promise<TitleDetails> {
  return NO_DETAILS;
}

/** Title and overview in the viewer's language; for English the title stays empty. */
export async function fetchLocalizedTitle(
  _kind: CatalogKind,
  _tmdbId: string,
  _signal: AbortSignal,
): Promise<{ title: string; overview: string }> {
  return { title: '', overview: '' };
}

/** Empty without a path. */
export function logoImageUrl(path: string): string {
  return path && CONFIG.TMDB.LOGO_BASE + path;
}
