/** What the home of films or series consists of: rows of titles. */

import type { ResolutionFilter } from '../../storage/settings/catalog-settings';
import type { ResumePoint } from '../../storage/user-data-records';
import type { CatalogKind } from '../catalog-entry';
import type { TitleGroup } from '../title-group';

export interface CatalogRow {
  /** A genre's number in the film database, or one of `ROWS`. Focus and scrolling are remembered by it. */
  id: number;
  name: string;
  /** May be more than the row shows. */
  titles: readonly TitleGroup[];
  /** How many it shows; `TMDB.ROW_TITLE_CAP` without it. */
  titleLimit?: number;
  /** Where more titles belong to the row than it holds. */
  titleCount?: number;
  /** A rank for each title, such as "7.". */
  prefixes?: readonly string[];
  /** Where each title goes on, by its key, the newest first. */
  resumeEntries?: ReadonlyMap<string, readonly ResumePoint[]>;
}

/** The rows that are no genre's. Rows of a language count down from -300, collections from -400. */
export const ROWS = {
  popularNow: -1,
  newReleases: -2,
  imdbTop: -3,
  recentlyAdded: -4,
  continueWatching: -5,
  highlyRated: -6,
  classics: -7,
  underRadar: -8,
  trueStories: -10,
  pickedForYou: -11,
  becauseYouWatched: -12,
  basedOnBook: -13,
  superheroes: -14,
  becauseYouWatchedToo: -15,
  anime: -16,
  acclaimedAnime: -17,
  language: -300,
  collection: -400,
} as const;

/** Films or series of one account, arranged in rows. */
export interface GenreCatalog {
  kind: CatalogKind;
  rows: readonly CatalogRow[];
  groups: readonly TitleGroup[];
  /** Titles whose genres are known. */
  resolvedCount: number;
  tmdbIds: readonly string[];
  /** Set when it was not built but read back as it was last shown. */
  snapshot?: { personalRows: readonly CatalogRow[]; building: boolean; filter: ResolutionFilter };
}
