/** Actors and directors: who they are, and what of theirs the viewer's library has. */

import { CONFIG } from '../../config/config';
import type { CatalogKind } from '../catalog/catalog-index';
import type { TitleGroup } from '../catalog/title-group';
import type { PlaylistSource } from '../sources/playlist-source';
import type { TitlePerson } from './title-details';

export interface PersonDetails {
  id: number;
  name: string;
  biography: string;
  /** As the film database writes it: YYYY-MM-DD. */
  birthday: string;
  placeOfBirth: string;
  profilePath: string;
}

export interface PersonTitle {
  kind: CatalogKind;
  group: TitleGroup;
}

export async function fetchPersonDetails(
  _person: TitlePerson,
  _signal: AbortSignal,
): Promise<PersonDetails | null> {
  return null;
}

/** Films and series, the newest first. */
export async function fetchPersonTitles(
  _person: TitlePerson,
  _account: PlaylistSource,
  _signal: AbortSignal,
): Promise<PersonTitle[]> {
  return [];
}

/** Empty without a path. */
export function profileImageUrl(path: string): string {
  return path && CONFIG.TMDB.PROFILE_BASE + path;
}
