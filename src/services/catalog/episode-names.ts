/** What the name of an episode says: its series, its code, and its title when it has one. */

import type { ResumePoint } from '../storage/user-data-records';

export interface EpisodeBadge {
  /** "S02 · E05" */
  code: string;
  /** Empty when the name only counts. */
  title: string;
}

const CODE = /^S(\d+)E(\d+)$/;
const UP_TO_CODE = /^.*S\d{1,3}E\d{1,4}[\s\-–—:]*/is;

/** "Show · S02E05 · Its title", or without one. */
export function joinTitleParts(name: string, code: string, title = ''): string {
  return [name, code, title].filter(Boolean).join(' · ');
}

/** The first part of an episode's name is the series. */
export function splitTitleParts(name: string): string[] {
  return name.split(/ [·—] /);
}

/** "S1 · E2", for the viewer. */
export function spacedEpisodeCode(season: string | number, episode: string | number): string {
  return `S${season} · E${episode}`;
}

/** Read from the name under which an episode is remembered. */
export function episodeBadge({ kind, name }: Pick<ResumePoint, 'kind' | 'name'>): EpisodeBadge | null {
  const parts = splitTitleParts(name);
  const code = kind === 'episode' && CODE.exec(parts[1] ?? parts[0]!);
  if (!code) return null;
  const [, season = '', episode = ''] = code;
  const title = episodeTitleAfterCode(parts.slice(2).join(' '));
  return {
    code: spacedEpisodeCode(season, episode),
    title: isGenericEpisodeTitle(title, Number(episode)) ? '' : title,
  };
}

/** "Show - S01E03 - The Pilot" is "The Pilot"; a text without a code stays as it is. */
export function episodeTitleAfterCode(text: string): string {
  return text.replace(UP_TO_CODE, '').trim();
}

/** "Episode 5" is no title of episode 5. */
export function isGenericEpisodeTitle(title: string, episode: number): boolean {
  const text = title.trim();
  const number = /(\d{1,4})\D*$/.exec(text)?.[1];
  return number !== undefined && text.split(/\s+/).length <= 3 && Number(number) === episode;
}
