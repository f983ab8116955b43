/** The series whose page is open: which copy shows, where the viewer is in it, and what comes next. */

import type { TitleGroup } from '../../services/catalog/title-group';
import { type PreviewCandidate, previewFactsFromProbe } from '../../services/media/preview-choice';
import { previewKey } from '../../services/media/preview-strips';
import { readVersionFacts } from '../../services/media/version-facts';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import type { ResumePoint } from '../../services/storage/user-data-records';
import type { XtreamEpisode, XtreamSeries, XtreamSeriesInfo } from '../../services/xtream/xtream-records';
import { isMatroska, type SubtitleCopy } from '../catalog/detail/subtitled-title';
import { versionLabel } from '../catalog/detail/version-buttons';
import { episodeUrl } from './episode-playback';
import { allEpisodes, latestByTime, nextEpisodeAfter, type WatchedMark } from './episodes';
import type { SeriesCopies } from './series-copies';

export class OpenSeries {
  /** 0 until the first copy is known. */
  season = 0;
  /** The viewer has asked for this one's subtitles. */
  private picked: { episode: XtreamEpisode; at: number } | null = null;
  /** Most likely to play next: subtitles and pictures are made for it. */
  prepared: XtreamEpisode | null = null;
  /** Everything that the page asks for was answered. */
  isComplete = false;
  /** The first answer about this copy has come, or has failed. */
  isAnswered = false;
  /** Play was pressed before the episodes were known. */
  playsOnceKnown = false;
  /** Where episodes go on, by their places in the series. */
  private left: ReadonlyMap<string, ResumePoint> = new Map();

  /** @param identity of the page: the title, and whose account it belongs to */
  constructor(
    readonly account: PlaylistSource,
    readonly series: XtreamSeries,
    readonly identity: string,
    readonly copies: SeriesCopies,
  ) {
    this.chooseSeason();
  }

  /** The same title in another copy; the season stays when that has it. */
  inCopy(series: XtreamSeries): OpenSeries {
    const { season, picked, prepared } = this;
    const next = new OpenSeries(this.account, series, this.identity, this.copies);
    Object.assign(next, { season, picked, prepared });
    next.chooseSeason();
    return next;
  }

  chooseSeason(): void {
    const { info } = this;
    if (info && !this.episodesOfSeason.length) this.season = info.seasons[0] ?? 0;
  }

  get info(): XtreamSeriesInfo | null {
    return this.copies.info(this.series.seriesId);
  }

  get episodes(): XtreamEpisode[] {
    return this.info ? allEpisodes(this.info) : [];
  }

  get episodesOfSeason(): readonly XtreamEpisode[] {
    return this.info?.episodesBySeason.get(this.season) ?? NO_EPISODES;
  }

  /** In the copy shown, for an episode of any copy. */
  ownEpisode(id: string): XtreamEpisode | undefined {
    const episode = this.copies.episodeWithId(id);
    return episode && this.copies.episodeIn(this.series.seriesId, episode);
  }

  /** The prepared episode is that of another copy after the page went over to this one. */
  isPrepared(episode: XtreamEpisode | null | undefined): boolean {
    const { copies, prepared } = this;
    if (!prepared || !episode) return prepared === (episode ?? null);
    return copies.placeOf(prepared) === copies.placeOf(episode);
  }

  // Where the viewer is

  /** Reads anew where episodes were left. An episode goes on where any copy of it was. */
  refresh(): void {
    const points = StorageService.getResumeList(this.account.id); // the newest comes first
    const left = points.flatMap((point): [string, ResumePoint][] => {
      const episode = point.kind === 'episode' ? this.copies.episodeWithId(point.itemId) : undefined;
      return episode && point.position > 0 ? [[this.copies.placeOf(episode), point]] : [];
    });
    this.left = new Map(left.reverse());
  }

  resumePoint(episode: XtreamEpisode): ResumePoint | null {
    return this.left.get(this.copies.placeOf(episode)) ?? null;
  }

  /** What the page's first button plays: the episode that was left last, else the first one. */
  nextUp(): { episode: XtreamEpisode; isLeft: boolean } | null {
    const { episodes } = this;
    const atOf = (episode: XtreamEpisode) => this.resumePoint(episode)?.updatedAt ?? 0;
    const [last] = episodes.filter((episode) => atOf(episode) > 0).sort((a, b) => atOf(b) - atOf(a));
    const episode = last ?? episodes[0];
    return episode ? { episode, isLeft: last !== undefined } : null;
  }

  pick(episode: XtreamEpisode): void {
    this.picked = { episode, at: Date.now() };
  }

  /** What to get ready: the viewer's choice until more was watched, else the episode after the last one watched. */
  toPrepare(group: TitleGroup | null): XtreamEpisode | null {
    const { picked } = this;
    const last = this.lastWatched(group);
    return picked && !(last && last.at > picked.at) ? picked.episode : nextEpisodeAfter(this.episodes, last);
  }

  private lastWatched(group: TitleGroup | null): WatchedMark | null {
    const { account, copies, series } = this;
    const ids = new Set([series.seriesId, ...(group?.versions ?? []).map(({ id }) => id)]);
    const watched = StorageService.getWatchHistory(account.id, 'series').flatMap(
      ({ itemId, lastEpisode, watchedAt }) =>
        lastEpisode && ids.has(itemId) ? { ...lastEpisode, at: watchedAt } : [],
    );
    const left = [...this.left.values()].flatMap(({ itemId, updatedAt }) => {
      const episode = copies.episodeWithId(itemId);
      return episode
        ? { season: episode.season, episode: episode.episode, finished: false, at: updatedAt }
        : [];
    });
    return latestByTime([...watched, ...left]);
  }

  // The files of the prepared episode: that of the copy shown comes first

  subtitleFiles(group: TitleGroup | null): SubtitleCopy[] {
    const { account, copies, prepared, series } = this;
    if (!prepared) return [];
    const nameOf = (copyId: string) => group?.versions.find(({ id }) => id === copyId)?.name ?? series.name;
    return copies
      .episodeCopies(prepared, series.seriesId)
      .filter(({ episode }) => isMatroska(episode))
      .map(({ copyId, episode }) => ({
        url: episodeUrl(account, episode),
        label: versionLabel(nameOf(copyId)),
        languages: readVersionFacts(account.id, 'episode', copyId)?.subtitleLanguages ?? null,
      }));
  }

  previewFiles(): PreviewCandidate[] {
    const { account, copies, prepared, series } = this;
    const files = prepared ? copies.episodeCopies(prepared, series.seriesId) : [];
    return files.map(({ episode }) => ({
      key: previewKey(account.id, 'episode', episode.id),
      url: episodeUrl(account, episode),
      facts: previewFactsFromProbe(episode.video, episode.durationSecs),
    }));
  }
}

const NO_EPISODES: readonly XtreamEpisode[] = [];
