/** What a title's page shows beyond the facts of its record: people, trailer, logo, texts in the viewer's language. */

import { CONFIG } from '../../config/config';
import type { CatalogKind } from '../catalog/catalog-entry';
import { asRecord, asText, isFiniteNumber, recordsOf } from '../json-values';
import { tmdbLanguage } from './local-titles';
import { requestTmdb, typeOf } from './tmdb-requests';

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

const MAX_DIRECTORS = 8;
const MAX_CAST = 16;
const IMAGES = 'include_image_language=en,null';

/** Empty for a title that the film database can't have. Fails when nobody answers. */
export async function fetchTitleDetails(
  kind: CatalogKind,
  tmdbId: string,
  signal: AbortSignal,
): Promise<TitleDetails> {
  if (!isTmdbId(tmdbId)) return NO_DETAILS;
  const credits = kind === 'movies' ? 'credits' : 'aggregate_credits';
  const path = `${typeOf(kind)}/${tmdbId}`;
  const answer = await requestTmdb(
    inLanguage(`${path}?append_to_response=${credits},videos,images&${IMAGES}`),
    signal,
  );
  let trailer = trailerKey(answer.videos);
  if (!trailer && kind === 'series') {
    const season = await requestTmdb(inLanguage(`${path}/season/1/videos`), signal).catch(() => null);
    trailer = trailerKey(season);
  }
  return {
    people: parseTitleCredits(answer[credits]),
    trailer,
    logo: bestLogoPath(answer.images),
    ...localizedTexts(answer),
  };
}

/** Title and overview in the viewer's language; for English the title stays empty. */
export async function fetchLocalizedTitle(
  kind: CatalogKind,
  tmdbId: string,
  signal: AbortSignal,
): Promise<{ title: string; overview: string }> {
  if (!isTmdbId(tmdbId)) return { title: '', overview: '' };
  return localizedTexts(
    await requestTmdb(inLanguage(`${typeOf(kind)}/${tmdbId}?append_to_response=images&${IMAGES}`), signal),
  );
}

/** The path of a title's logo, or empty. */
export async function fetchTitleLogo(
  kind: CatalogKind,
  tmdbId: string,
  signal: AbortSignal,
): Promise<string> {
  const answer = await requestTmdb(`${typeOf(kind)}/${tmdbId}?append_to_response=images&${IMAGES}`, signal);
  return bestLogoPath(answer.images);
}

/** Empty without a path. */
export function logoImageUrl(path: string): string {
  return path && CONFIG.TMDB.LOGO_BASE + path;
}

export function isTmdbId(id: string): boolean {
  return /^\d+$/.test(id);
}

/** Adds the viewer's language to a path; English is what the film database answers anyway. */
export function inLanguage(path: string): string {
  const language = tmdbLanguage();
  return (language && `${path}${path.includes('?') ? '&' : '?'}language=${language}`) || path;
}

/** Directors, then actors. Who did both is there twice. */
function parseTitleCredits(value: unknown): TitlePerson[] {
  const { crew, cast } = asRecord(value);
  const directors = recordsOf(crew).filter(
    ({ job, jobs }) => job === 'Director' || recordsOf(jobs).some((other) => other.job === 'Director'),
  );
  return [
    ...distinctPeople(directors, true, MAX_DIRECTORS),
    ...distinctPeople(recordsOf(cast), false, MAX_CAST),
  ];
}

function distinctPeople(credits: Record<string, unknown>[], director: boolean, limit: number): TitlePerson[] {
  const people = new Map<number, TitlePerson>();
  for (const { id, name, profile_path: profile } of credits) {
    if (people.size === limit) break;
    if (!isFiniteNumber(id) || id <= 0 || !asText(name) || people.has(id)) continue;
    people.set(id, { id, name: asText(name), director, profilePath: asText(profile) });
  }
  return [...people.values()];
}

/** Official trailers first. */
function trailerKey(videos: unknown): string {
  const trailers = recordsOf(asRecord(videos).results).filter(
    ({ site, type, key }) => site === 'YouTube' && type === 'Trailer' && /^[\w-]{11}$/.test(asText(key)),
  );
  return asText((trailers.find(({ official }) => official === true) ?? trailers[0])?.key);
}

/** English ones first, then those without words; of these the ones that need no drawing, then the best liked. */
function bestLogoPath(images: unknown): string {
  const score = ({ iso_639_1: language, file_path: path, vote_average: votes }: Record<string, unknown>) =>
    (language === 'en' ? 300 : language ? 0 : 200) +
    (asText(path).endsWith('.png') ? 50 : 0) +
    (isFiniteNumber(votes) ? votes : 0);
  const logos = recordsOf(asRecord(images).logos).filter((logo) => asText(logo.file_path) !== '');
  return asText(logos.sort((a, b) => score(b) - score(a))[0]?.file_path);
}

function localizedTexts(answer: Record<string, unknown>): { title: string; overview: string } {
  const title = tmdbLanguage() && (asText(answer.title) || asText(answer.name));
  return { title, overview: asText(answer.overview) };
}
