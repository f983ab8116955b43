/** The episodes of a series: their order, their names, and which one the viewer will want next. */

import { episodeTitleAfterCode, isGenericEpisodeTitle } from '../../services/catalog/episode-names';
import type { XtreamEpisode, XtreamSeriesInfo } from '../../services/xtream/xtream-records';

/** The same in every copy of a series. */
export type EpisodeNumbers = Pick<XtreamEpisode, 'season' | 'episode'>;

/** How far the viewer was, and when. */
export interface WatchedMark extends EpisodeNumbers {
  finished: boolean;
  /** Milliseconds since 1970. */
  at: number;
}

/** Season after season, each in the provider's order. */
export function allEpisodes({ seasons, episodesBySeason }: XtreamSeriesInfo): XtreamEpisode[] {
  return seasons.flatMap((season) => episodesBySeason.get(season) ?? []);
}

/** "S1E2" */
export function episodeCode({ season, episode }: EpisodeNumbers): string {
  return `S${season}E${episode}`;
}

/** Episodes by their codes. Where the provider gave several the same numbers, each keeps a place: "S1E2", "S1E2/2". */
export function episodesByPlace(episodes: readonly XtreamEpisode[]): Map<string, XtreamEpisode> {
  const counts = new Map<string, number>();
  return new Map(
    episodes.map((episode) => {
      const code = episodeCode(episode);
      const count = (counts.get(code) ?? 0) + 1;
      counts.set(code, count);
      return [count > 1 ? `${code}/${count}` : code, episode];
    }),
  );
}

/** The first of equals. */
export function latestByTime(marks: readonly WatchedMark[]): WatchedMark | null {
  return marks.reduce<WatchedMark | null>((last, mark) => (last && last.at >= mark.at ? last : mark), null);
}

/** The episode that an unfinished mark is in, else the next one. Specials count only where there is nothing else. */
export function nextEpisodeAfter(
  episodes: readonly XtreamEpisode[],
  mark: WatchedMark | null,
): XtreamEpisode | null {
  const inSeasons = episodes.filter(({ season }) => season > 0).sort((a, b) => orderOf(a) - orderOf(b));
  if (!mark) return inSeasons[0] ?? episodes[0] ?? null;
  const marked = mark.finished ? undefined : episodes.find((one) => orderOf(one) === orderOf(mark));
  return marked ?? inSeasons.find((one) => orderOf(one) > orderOf(mark)) ?? null;
}

function orderOf({ season, episode }: EpisodeNumbers): number {
  return season * 100_000 + episode;
}

/**
 * What a copy calls its episodes, by their ids; without those that it only counts. "Part 3" of episode 3 is a name
 * where another episode bears a number that isn't its own.
 */
export function episodeNames(info: XtreamSeriesInfo): Map<string, string> {
  const titled = allEpisodes(info).map((one) => ({ one, title: episodeTitleAfterCode(one.title) }));
  const countedOtherwise = new Set(
    titled
      .filter(({ one, title }) => hasOtherNumber(title, one.episode))
      .map(({ title }) => titleStem(title)),
  );
  const names = new Map<string, string>();
  for (const { one, title } of titled) {
    const isName = !isGenericEpisodeTitle(title, one.episode) || countedOtherwise.has(titleStem(title));
    if (title && isName) names.set(one.id, title);
  }
  return names;
}

function hasOtherNumber(title: string, episode: number): boolean {
  const number = LAST_NUMBER.exec(title)?.[1];
  return number !== undefined && title.split(/\s+/).length <= 3 && Number(number) !== episode;
}

/** "Part 3" and "PART 12" are "part". */
function titleStem(title: string): string {
  return title.replace(LAST_NUMBER, '').trim().toLocaleLowerCase();
}

const LAST_NUMBER = /(\d{1,4})\D*$/;
