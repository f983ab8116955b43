/** The rows of the home that are no genre's: what is popular, new, praised, or about the same thing. */

import type { TitleGroup } from '../title-group';

const LEAST_VOTES = 50;
/** Few votes pull a rating towards the average one. */
const AVERAGE_RATING = 6.5;
const AVERAGE_WEIGHT = 250;
const ANIMATION = 16;

/** 0 to 10; 0 where too few have voted. */
export function weightedRating({ voteAverage, voteCount }: TitleGroup): number {
  if (voteCount < LEAST_VOTES || !voteAverage) return 0;
  const weight = voteCount / (voteCount + AVERAGE_WEIGHT);
  return voteAverage * weight + AVERAGE_RATING * (1 - weight);
}

export function isAnime({ keywords, originalLanguage, genres }: TitleGroup): boolean {
  return keywords.includes('anime') || (originalLanguage === 'ja' && genres.includes(ANIMATION));
}
