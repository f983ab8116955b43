/** What the online search is asked for: a film or an episode, or what the viewer typed. */

import { CONFIG } from '../../../config/config';
import { cleanTitleName } from '../../catalog/title-names';
import type { VodPlayback } from '../../catalog/vod-playback';
import { cachedMovieHash } from '../../media/movie-hash';
import { readVersionFacts, versionFactsKey } from '../../media/version-facts';
import { answerWithin } from '../../timing/waiting';
import { tmdbResolver } from '../../tmdb/title-facts';

export interface SubtitleQuery {
  type: 'movie' | 'episode';
  title: string;
  imdbId?: string;
  tmdbId?: number;
  year?: number;
  season?: number;
  episode?: number;
  /** Names the copy by its bytes. */
  movieHash?: string;
  copyFrameRate?: number;
  /** The viewer's own words; nothing else is searched for then. */
  manualQuery?: string;
}

/** A film or episode that plays, or one that a page only shows. */
export type QueriedTitle = Pick<VodPlayback, 'kind' | 'title' | 'historyName' | 'searchMeta'> &
  Partial<Pick<VodPlayback, 'accountId' | 'itemId'>>;

/** Never fails. */
export async function buildSubtitleQuery(item: QueriedTitle): Promise<SubtitleQuery> {
  const { kind, accountId = '', itemId = '', searchMeta } = item;
  const [title, movieHash] = await Promise.all([
    canonicalSearchTitle(item),
    cachedMovieHash(versionFactsKey(accountId, kind, itemId)),
  ]);
  // Nobody reads the facts of single episodes.
  const copyFrameRate = kind === 'vod' ? readVersionFacts(accountId, kind, itemId)?.frameRate : undefined;
  return {
    type: kind === 'episode' ? 'episode' : 'movie',
    title,
    ...searchMeta,
    ...(movieHash && { movieHash }),
    ...(copyFrameRate && { copyFrameRate }),
  };
}

/** The title as the film database has it, else as the provider writes it. Never fails, and doesn't wait for long. */
export async function canonicalSearchTitle({
  kind,
  title,
  historyName,
  searchMeta,
}: QueriedTitle): Promise<string> {
  const name = cleanTitleName(historyName || title);
  const id = searchMeta?.tmdbId;
  const facts = id ? tmdbResolver(kind === 'episode' ? 'series' : 'movies') : null;
  if (!id || !facts) return name;
  const asked = facts.resolve([String(id)]).then(
    (records) => records.get(String(id))?.title ?? name,
    () => name,
  );
  return answerWithin(CONFIG.PLAYER.SUBTITLE_SEARCH_TIMEOUT, asked, name);
}
