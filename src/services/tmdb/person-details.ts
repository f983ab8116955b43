/** Actors and directors: who they are, and what of theirs the viewer's library has. */

import { CONFIG } from '../../config/config';
import type { CatalogKind } from '../catalog/catalog-entry';
import { getCatalogIndex } from '../catalog/catalog-index';
import { groupAndEnrichTitles } from '../catalog/title-enrichment';
import type { TitleGroup } from '../catalog/title-group';
import { titleYear } from '../catalog/title-pictures';
import { visibleIndexEntries } from '../catalog/visible-index';
import { asText, isFiniteNumber, recordsOf } from '../json-values';
import type { PlaylistSource } from '../sources/playlist-source';
import { inLanguage, type TitlePerson } from './title-details';
import { tmdbResolver } from './title-facts';
import { requestTmdb, typeOf } from './tmdb-requests';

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

/** Null when the film database doesn't know the person. Fails when nobody answers. */
export async function fetchPersonDetails(
  person: TitlePerson,
  signal: AbortSignal,
): Promise<PersonDetails | null> {
  const answer = await requestTmdb(inLanguage(`person/${person.id}`), signal);
  const name = asText(answer.name) || person.name;
  const id = isFiniteNumber(answer.id) ? answer.id : person.id;
  if (!id || !name) return null;
  return {
    ...{ id, name, biography: asText(answer.biography).trim(), birthday: asText(answer.birthday) },
    placeOfBirth: asText(answer.place_of_birth),
    profilePath: asText(answer.profile_path) || person.profilePath,
  };
}

/**
 * Films and series, the newest first. Fails when nobody answers.
 * @param onSome hears of one kind's while the other's index has yet to be read from the provider
 */
export async function fetchPersonTitles(
  person: TitlePerson,
  account: PlaylistSource,
  signal: AbortSignal,
  onSome: (titles: PersonTitle[]) => void,
): Promise<PersonTitle[]> {
  const path = `person/${person.id}/combined_credits`;
  const { cast, crew } = await requestTmdb(path, signal, CONFIG.TMDB.CREDITS_MAX_BYTES);
  const credits = person.director ? recordsOf(crew).filter(({ job }) => job === 'Director') : recordsOf(cast);
  const titlesOf = async (kind: CatalogKind): Promise<PersonTitle[]> => {
    const ofKind = credits.filter(({ media_type: type }) => type === typeOf(kind));
    const ids = new Set(ofKind.map(({ id }) => String(id)));
    if (ids.size === 0) return [];
    const index = await getCatalogIndex(account, kind, { signal }).catch(() => null); // the other kind still shows
    if (!index) return [];
    const entries = visibleIndexEntries(index, account.id).filter(({ tmdbId }) => ids.has(tmdbId));
    const { groups } = await groupAndEnrichTitles(entries, tmdbResolver(kind, { cacheOnly: true }));
    // The provider's number may have been another title's.
    return groups
      .filter(({ tmdbId, unreleased }) => ids.has(tmdbId) && !unreleased)
      .map((group) => ({ kind, group }));
  };
  const kinds = [titlesOf('movies'), titlesOf('series')];
  const some = await Promise.race(kinds);
  if (some.length > 0 && !signal.aborted) onSome(newestFirst(some));
  const titles = newestFirst((await Promise.all(kinds)).flat());
  return signal.aborted ? [] : titles;
}

function newestFirst(titles: readonly PersonTitle[]): PersonTitle[] {
  return titles.toSorted(
    (a, b) =>
      titleYear(b.group) - titleYear(a.group) || a.group.displayName.localeCompare(b.group.displayName),
  );
}

/** Empty without a path. */
export function profileImageUrl(path: string): string {
  return path && CONFIG.TMDB.PROFILE_BASE + path;
}
