/**
 * What is known of the copies of one series. They help each other out: one names the episodes that another only counts,
 * or has a file that subtitles and pictures can be read from.
 */

import { episodeTitleAfterCode } from '../../services/catalog/episode-names';
import type { XtreamEpisode, XtreamSeriesInfo } from '../../services/xtream/xtream-records';
import type { VersionExtent } from '../catalog/catalog-host';
import { allEpisodes, episodeNames, episodesByPlace } from './episodes';

interface KnownCopy {
  info: XtreamSeriesInfo;
  /** By their places in the series. */
  episodes: ReadonlyMap<string, XtreamEpisode>;
  /** By the episodes' ids. */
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
  /** Of every copy's episodes, by their ids: the same episode has the same place in each copy. */
  private readonly places = new Map<string, string>();

  add(copyId: string, info: XtreamSeriesInfo): void {
    const all = allEpisodes(info);
    const seasons = info.seasons.filter((season) => info.episodesBySeason.get(season)?.length);
    const episodes = episodesByPlace(all);
    for (const [place, episode] of episodes) {
      this.episodesById.set(episode.id, episode);
      this.places.set(episode.id, place);
    }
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
    for (const copyId of new Set([...order, ...this.copies.keys()])) {
      const name = this.copies.get(copyId)?.names.get(this.episodeIn(copyId, episode)?.id ?? '');
      if (name) return name;
    }
    return episodeTitleAfterCode(episode.title);
  }

  /** An episode in every copy that has it, that of `firstId` first. */
  episodeCopies(wanted: XtreamEpisode, firstId: string): EpisodeCopy[] {
    const ids = new Set([firstId, ...this.copies.keys()]);
    return [...ids].flatMap((copyId) => {
      const episode = this.episodeIn(copyId, wanted);
      return episode ? { copyId, episode } : [];
    });
  }

  /** The episode of any copy, as this one has it. */
  episodeIn(copyId: string, wanted: XtreamEpisode): XtreamEpisode | undefined {
    return this.copies.get(copyId)?.episodes.get(this.placeOf(wanted));
  }

  /** The same for an episode in all copies. */
  placeOf({ id }: XtreamEpisode): string {
    return this.places.get(id) ?? '';
  }

  /** Whichever copy it belongs to. */
  episodeWithId(id: string): XtreamEpisode | undefined {
    return this.episodesById.get(id);
  }
}
