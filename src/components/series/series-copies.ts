/**
 * What is known of the copies of one series. They help each other out: one names the episodes that another only counts,
 * or has a file that subtitles and pictures can be read from.
 */

import { episodeTitleAfterCode } from '../../services/catalog/episode-names';
import type { XtreamEpisode, XtreamSeriesInfo } from '../../services/xtream/xtream-records';
import type { VersionExtent } from '../catalog/catalog-host';
import { allEpisodes, type EpisodeNumbers, episodeCode, episodeNames } from './episodes';

interface KnownCopy {
  info: XtreamSeriesInfo;
  /** By their codes; of two with the same one, the first. */
  episodes: ReadonlyMap<string, XtreamEpisode>;
  names: ReadonlyMap<string, string>;
  extent: VersionExtent;
}

export interface EpisodeCopy {
  /** Of the series. */
  copyId: string;
  episode: XtreamEpisode;
}

export class SeriesCopies {
  /** In the order in which they became known. */
  private readonly copies = new Map<string, KnownCopy>();
  private readonly episodesById = new Map<string, XtreamEpisode>();

  add(copyId: string, info: XtreamSeriesInfo): void {
    const all = allEpisodes(info);
    const seasons = info.seasons.filter((season) => info.episodesBySeason.get(season)?.length);
    const episodes = new Map(all.toReversed().map((episode) => [episodeCode(episode), episode]));
    for (const episode of all) this.episodesById.set(episode.id, episode);
    this.copies.set(copyId, {
      ...{ info, episodes, names: episodeNames(info) },
      extent: { seasons, episodes: all.length },
    });
  }

  info(copyId: string): XtreamSeriesInfo | null {
    return this.copies.get(copyId)?.info ?? null;
  }

  extent(copyId: string): VersionExtent | null {
    return this.copies.get(copyId)?.extent ?? null;
  }

  /** Empty when no copy has a name for the episode: its number says as much. */
  nameOf(episode: XtreamEpisode, order: readonly string[]): string {
    const code = episodeCode(episode);
    const inOrder = order.flatMap((id) => this.copies.get(id) ?? []);
    const named = [...inOrder, ...this.copies.values()].find(({ names }) => names.has(code));
    return named?.names.get(code) ?? episodeTitleAfterCode(episode.title);
  }

  /** An episode in every copy that has it, that of `firstId` first. */
  episodeCopies(wanted: EpisodeNumbers, firstId: string): EpisodeCopy[] {
    const ids = new Set([firstId, ...this.copies.keys()]);
    return [...ids].flatMap((copyId) => {
      const episode = this.episodeIn(copyId, wanted);
      return episode ? { copyId, episode } : [];
    });
  }

  episodeIn(copyId: string, wanted: EpisodeNumbers): XtreamEpisode | undefined {
    return this.copies.get(copyId)?.episodes.get(episodeCode(wanted));
  }

  /** Whichever copy it belongs to. */
  episodeWithId(id: string): XtreamEpisode | undefined {
    return this.episodesById.get(id);
  }
}
