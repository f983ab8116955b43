/** The page of a series: what it is, its copies, its seasons and episodes. */

import { translate } from '../../i18n/translate';
import { titleKey } from '../../services/catalog/catalog-entry';
import { episodeTitleAfterCode } from '../../services/catalog/episode-names';
import { localizedGenreName } from '../../services/catalog/rows/genre-names';
import type { TitleGroup } from '../../services/catalog/title-group';
import { cleanTitleName } from '../../services/catalog/title-names';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import { cachedSeriesInfo } from '../../services/catalog/xtream-lists';
import { createLogger } from '../../services/log/logger';
import { readMovieHash } from '../../services/media/movie-hash';
import { type PreviewCandidate, previewFactsFromProbe } from '../../services/media/preview-choice';
import { previewKey } from '../../services/media/preview-strips';
import { readVersionFacts, type VersionProbeItem, versionFactsKey } from '../../services/media/version-facts';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { readStreamResolution, resolutionLabel } from '../../services/stations/stream-resolutions';
import { StorageService } from '../../services/storage/storage-service';
import type { ResumePoint } from '../../services/storage/user-data-records';
import { embeddedSubtitleKey } from '../../services/subtitles/embedded-subtitles';
import { subtitleTitleKey } from '../../services/subtitles/title-languages';
import type { XtreamEpisode, XtreamSeries, XtreamSeriesInfo } from '../../services/xtream/xtream-records';
import type { CatalogHost, CatalogItem, Overlay, TitlePage, VersionExtent } from '../catalog/catalog-host';
import { PageStart } from '../catalog/detail/page-start';
import { PreviewPrefetch } from '../catalog/detail/preview-prefetch';
import { pageIdentity, playButton, TitleFrame, toggleWatchlist } from '../catalog/detail/title-frame';
import { type SubtitledTitle, TitleSubtitles } from '../catalog/detail/title-subtitles';
import { versionLabel } from '../catalog/detail/version-buttons';
import { html, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { numberRanges } from '../toolkit/number-ranges';
import { showToast } from '../toolkit/toast';
import { SERIES, seriesOf } from './all-series';
import { type EpisodeFacts, EpisodeList } from './episode-list';
import { episodeUrl, playbackInSeries, type SeriesToPlay } from './episode-playback';
import {
  allEpisodes,
  type EpisodeNumbers,
  episodeCode,
  findEpisode,
  latestByTime,
  nextEpisodeAfter,
  type WatchedMark,
} from './episodes';
import { SeriesCopies } from './series-copies';

/** The series shown, and what is known of it. */
interface ShownSeries {
  account: PlaylistSource;
  /** The copy that plays. */
  series: XtreamSeries;
  identity: string;
  /** Of this title and no other. */
  copies: SeriesCopies;
  isLoading: boolean;
  season: number;
  /** The viewer wants this one's subtitles. */
  picked: EpisodeNumbers | null;
  /** Most likely to play next: subtitles and pictures are made for it. */
  prepared: EpisodeNumbers | null;
  /** Everything that the page asks for was answered. */
  isComplete: boolean;
}

/** More copies than that are never looked into. */
const MAX_OTHER_COPIES = 60;

const log = createLogger('Series');

export class SeriesPage implements TitlePage {
  private shown: ShownSeries | null = null;
  /** Ends with the page, and when playback begins. */
  private requests = new AbortController();
  private readonly frame: TitleFrame;
  private readonly list: EpisodeList;
  private readonly subtitles: TitleSubtitles;
  private readonly previews = new PreviewPrefetch();
  private readonly start: PageStart;

  constructor(private readonly host: CatalogHost) {
    this.frame = new TitleFrame(host);
    this.list = new EpisodeList(
      host,
      (episode) => this.episodeFacts(episode),
      (id) => this.sameEpisode(id),
    );
    this.subtitles = new TitleSubtitles(host.container, () => this.subtitledTitle(), {
      onChange: () => this.renderDetail(),
      onProgress: (text) => this.start.prompt.setProgress(text),
      onReadEnd: () => this.start.subtitlesEnded(),
    });
    this.start = new PageStart(this.subtitles, this.previews, {
      endReads: () => this.endReads(),
      resumePreviews: () => this.prepareNext(),
    });
  }

  get prompt(): Overlay {
    const { menu } = this.subtitles;
    return menu.visible ? menu : this.start.prompt;
  }

  // Opening and leaving

  async openDetail(item: CatalogItem): Promise<void> {
    const { host } = this;
    const { account } = host;
    if (!account || !host.requestSignal) return;
    const series = item as XtreamSeries;
    if (!host.currentGroup?.versions.some(({ id }) => id === series.seriesId)) {
      host.currentGroup = host.home.groupForVersion(series.seriesId);
    }
    const identity = pageIdentity(host, series);
    const last = host.mode === 'detail' && this.shown?.identity === identity ? this.shown : null;
    this.requests.abort();
    this.requests = new AbortController();
    if (!last) {
      this.start.cancel();
      this.subtitles.forget();
      this.list.restart();
    }
    this.shown = {
      ...{ copies: new SeriesCopies(), season: Number.NaN, picked: null, prepared: null, ...last },
      ...{ account, series, identity, isLoading: true, isComplete: false },
    };
    this.showInfo(this.shown);
    host.home.parkHome();
    host.mode = 'detail';
    host.extras.beginDetailExtras(series.seriesId, last !== null);
    this.subtitles.announceOnline(last !== null);
    this.renderDetail();
    await this.load(this.shown, this.requests.signal);
  }

  /** Everything that takes a request. What was read before is there at once, so it can be asked for again. */
  private async load(shown: ShownSeries, signal: AbortSignal): Promise<void> {
    const { host, subtitles } = this;
    const { account, copies, series } = shown;
    try {
      const info = await cachedSeriesInfo(account, series.seriesId, signal);
      if (info) copies.add(series.seriesId, info);
    } catch (error) {
      host.requestFailed('Series detail load', error, signal);
    }
    if (signal.aborted) return;
    this.showInfo(shown);
    shown.isLoading = false;
    this.renderDetail();
    this.prepareNext();
    const info = this.infoOf(shown);
    const first = info && allEpisodes(info)[0];
    const checked = subtitles.checkOnline(first ? this.searchedEpisode(shown, first) : null, signal);
    if (host.currentGroup) await this.readOtherCopies(shown, host.currentGroup, signal);
    await checked;
    if (!signal.aborted) shown.isComplete = true;
  }

  /** The season stays when the copy has it. */
  private showInfo(shown: ShownSeries): void {
    const info = this.infoOf(shown);
    if (!info) return;
    shown.isLoading = false;
    if (!info.seasons.includes(shown.season)) shown.season = info.seasons[0] ?? 0;
  }

  /** Other copies may name the episodes, have better files, or be the better choice. */
  private async readOtherCopies(shown: ShownSeries, group: TitleGroup, signal: AbortSignal): Promise<void> {
    const { host } = this;
    const { account, copies, series } = shown;
    const ids = new Set(group.versions.map(({ id }) => id));
    ids.delete(series.seriesId);
    if (ids.size === 0) return;
    host.versions.markVersionsScanning(group, true);
    const others = [...ids].slice(0, MAX_OTHER_COPIES);
    await Promise.all(
      others.map(async (id) => {
        if (copies.info(id)) return;
        const info = await cachedSeriesInfo(account, id, signal).catch(() => null);
        if (info && !signal.aborted) copies.add(id, info);
      }),
    );
    if (signal.aborted) return;
    this.renderDetail();
    this.prepareNext();
    // The copy shown comes first: known like the others, it won't be left for a worse one.
    const unknown = [series.seriesId, ...others].flatMap((id) => this.probeItem(shown, group, id));
    if (unknown.length === 0) host.versions.markVersionsScanning(null, true);
    await host.versions.runVersionProbe(group, unknown, signal, () => {
      if (!signal.aborted) this.subtitles.readWhenAsGood();
    });
  }

  /** A copy is known by its first episode's file. */
  private probeItem(
    { account, copies }: ShownSeries,
    { versions }: TitleGroup,
    id: string,
  ): VersionProbeItem[] {
    const info = copies.info(id);
    const first = info?.episodesBySeason.get(info.seasons[0] ?? 0)?.[0];
    if (!first || readVersionFacts(account.id, 'episode', id)) return [];
    const label = versions.find((version) => version.id === id)?.name ?? '';
    return [{ accountId: account.id, kind: 'episode', itemId: id, url: episodeUrl(account, first), label }];
  }

  clearDetail(): void {
    this.endRequests();
    this.subtitles.forget();
    this.frame.forget();
    this.shown = null;
  }

  endRequests(): void {
    this.start.cancel();
    this.endReads();
    void this.previews.stop();
  }

  private endReads(): void {
    this.requests.abort();
    this.subtitles.stop();
  }

  resume(): void {
    const { shown } = this;
    if (!shown) return;
    if (this.requests.signal.aborted) this.requests = new AbortController();
    this.renderDetail();
    if (shown.isComplete) this.prepareNext();
    else void this.load(shown, this.requests.signal);
  }

  // What is on the page

  renderDetail(restoreFocus = true): void {
    const { host, list, shown } = this;
    if (!shown || host.mode !== 'detail') return;
    const { series, season } = shown;
    const info = this.infoOf(shown);
    const next = info && this.nextUp(shown, info);
    const isMarked = host.nav.focused?.classList.contains('focused') ?? true;
    list.beforeDrawing(info?.episodesBySeason.get(season) ?? []);
    const { hasFocus } = list;
    this.frame.draw(
      {
        ...{ item: series, poster: series.poster, plot: info?.about.plot ?? '' },
        facts: this.facts(shown, info),
        playButtons: next ? [next] : [],
        retryButton: this.subtitles.retryButton(shown.prepared ? ` · ${episodeCode(shown.prepared)}` : ''),
        subtitles: this.subtitles.box(),
        below: this.seasons(shown, info),
      },
      restoreFocus && !hasFocus,
    );
    if (host.extras.isPersonOpen) return;
    list.afterDrawing();
    if (hasFocus && (!isMarked || host.handlers.tabBarFocused())) host.nav.clearHighlight();
  }

  private seasons({ isLoading, season }: ShownSeries, info: XtreamSeriesInfo | null): SafeMarkup {
    if (info && info.seasons.length > 0) return this.list.markup(info, season);
    const message = isLoading ? 'common.loading' : info ? 'catalog.noEpisodes' : 'catalog.loadEpisodesFailed';
    return html`<p class="season-message" data-key="seasons" role="status">${translate(message)}</p>`;
  }

  private facts({ series }: ShownSeries, info: XtreamSeriesInfo | null): string[] {
    const { extras, currentGroup } = this.host;
    const [year = ''] = /\d{4}/.exec(info?.about.releaseDate ?? '') ?? [];
    const list = numberRanges(this.versionExtent(series.seriesId)?.seasons ?? []);
    const genres = (currentGroup?.genres ?? []).map((id) => localizedGenreName('series', id)).filter(Boolean);
    return [
      year || String(currentGroup?.year || ''),
      list && translate('catalog.versionSeasons', { list }),
      genres.slice(0, 3).join(', ') || (info?.about.genre ?? ''),
      extras.originalTitleLine(),
      extras.detailRating(series.rating),
    ];
  }

  /** The episode that was left last, else the first one. */
  private nextUp(shown: ShownSeries, info: XtreamSeriesInfo): SafeMarkup | null {
    const episodes = allEpisodes(info);
    const left = episodes.flatMap((episode) => {
      const point = this.resumePoint(shown, episode);
      return point ? { episode, at: point.updatedAt } : [];
    });
    const [last] = left.sort((a, b) => b.at - a.at);
    const episode = last?.episode ?? episodes[0];
    if (!episode) return null;
    const place = ` S${episode.season} · E${episode.episode}`;
    return playButton({
      ...{ key: 'play-next', isMain: true, data: { 'episode-id': episode.id } },
      label: translate(last ? 'common.resume' : 'catalog.play') + place,
    });
  }

  private episodeFacts(episode: XtreamEpisode): EpisodeFacts {
    const { shown, subtitles } = this;
    const { accountId = '', seriesId = '' } = shown?.series ?? {};
    const minutes = Math.floor(episode.durationSecs / 60);
    const isRead = subtitles.isReading && isSame(shown?.prepared, episode);
    return {
      name: shown?.copies.nameOf(episode, this.host.versions.versionOrder(seriesId)) ?? '',
      canResume: shown !== null && this.resumePoint(shown, episode) !== null,
      facts: [
        minutes > 0 ? translate('catalog.minutes', { count: minutes }) : '',
        resolutionLabel(readStreamResolution(accountId, 'episode', episode.id)),
      ],
      subtitles: subtitles.areWanted ? (isRead ? 'reading' : 'offered') : null,
    };
  }

  versionExtent(copyId: string): VersionExtent | null {
    return this.shown?.copies.extent(copyId) ?? null;
  }

  opinionKey(): string {
    const { shown } = this;
    if (this.host.currentGroup) return this.host.currentGroup.key;
    const number = shown ? (this.infoOf(shown)?.about.tmdbId ?? '') : '';
    return shown ? titleKey(number, shown.series.name, shown.series.seriesId) : '';
  }

  // Keys

  moveExtraFocus(action: KeyAction): boolean {
    return !this.host.extras.isPersonOpen && this.list.move(action);
  }

  handleExtraScroll(element: Element): boolean {
    if (this.host.mode !== 'detail' || element !== this.frame.scroller) return false;
    this.list.onScroll(element);
    return true;
  }

  selectExtra(element: HTMLElement): boolean {
    const { host, shown } = this;
    const { action, episodeId, episodeSubs, resumeEpisode, season } = element.dataset;
    if (resumeEpisode) {
      const point = host.account && StorageService.getResume(host.account.id, 'episode', resumeEpisode);
      if (point) void host.saved.playSavedEntry(point);
      return true;
    }
    if (!shown || host.mode !== 'detail') return false;
    if (this.subtitles.select(element)) return true;
    if (episodeSubs) this.readSubtitlesOf(shown, episodeSubs);
    else if (season) this.selectSeason(shown, Number(season));
    else if (episodeId) this.playEpisode(shown, episodeId);
    else if (action === 'watchlist') {
      toggleWatchlist(host, shown.series);
      this.renderDetail();
    } else if (action === 'like' || action === 'dislike') {
      host.extras.toggleOpinion(action === 'like' ? 1 : -1);
    } else return false;
    return true;
  }

  private selectSeason(shown: ShownSeries, season: number): void {
    shown.season = season;
    this.list.restart();
    this.renderDetail();
  }

  // Playing

  private playEpisode(shown: ShownSeries, id: string): void {
    const isRead = isSame(shown.prepared, shown.copies.episodeWithId(id));
    this.start.play(() => this.startEpisode(id), isRead);
  }

  private startEpisode(id: string): void {
    const { host, shown } = this;
    const info = shown && this.infoOf(shown);
    if (!shown || !info) return;
    const episodes = allEpisodes(info);
    const playback = playbackInSeries(this.seriesToPlay(shown), episodes, id);
    const episode = episodes.find((one) => one.id === id);
    if (!playback || !episode) return;
    const resumeSecs = this.resumePoint(shown, episode)?.position ?? 0;
    host.handlers.onPlayVod({ ...playback, resumeSecs });
  }

  private seriesToPlay(shown: ShownSeries): SeriesToPlay {
    const { extras, currentGroup, versions } = this.host;
    const { account, series, copies } = shown;
    const order = versions.versionOrder(series.seriesId);
    return {
      ...{ account, series, title: extras.detailDisplayName(series.name), tmdbId: this.tmdbId(shown) },
      originalLanguage: currentGroup?.originalLanguage ?? '',
      episodeName: (episode) => copies.nameOf(episode, order),
    };
  }

  /** An episode goes on where any copy of it was left. */
  private resumePoint({ account, copies, series }: ShownSeries, episode: XtreamEpisode): ResumePoint | null {
    const points = copies
      .episodeCopies(episode, series.seriesId)
      .flatMap((copy) => StorageService.getResume(account.id, 'episode', copy.episode.id) ?? [])
      .filter(({ position }) => position > 0);
    return points.sort((a, b) => b.updatedAt - a.updatedAt)[0] ?? null;
  }

  // Preparing the next episode

  /** Makes subtitles and pictures for the episode that will most likely play. */
  private prepareNext(): void {
    const { host, previews, shown } = this;
    const info = shown && this.infoOf(shown);
    if (!shown || !info || host.mode !== 'detail') return;
    const wanted = shown.picked ?? nextEpisodeAfter(allEpisodes(info), this.lastWatched(shown));
    if (!isSame(shown.prepared, wanted) && !this.subtitles.isReading) {
      this.subtitles.forget();
      shown.prepared = wanted && { season: wanted.season, episode: wanted.episode };
      this.renderDetail();
    }
    this.subtitles.readWhenAsGood();
    const episode = shown.prepared && findEpisode(info, shown.prepared);
    if (!episode) {
      void previews.stop();
      return;
    }
    const { account, copies, series } = shown;
    const { signal } = this.requests;
    void readMovieHash(
      versionFactsKey(account.id, 'episode', episode.id),
      episodeUrl(account, episode),
      signal,
    );
    const [own, ...others] = copies
      .episodeCopies(episode, series.seriesId)
      .map((copy) => previewCandidate(account, copy.episode));
    if (!own) return;
    const resumeSecs = this.resumePoint(shown, episode)?.position ?? 0;
    const begun = previews.start(own, [own, ...others], resumeSecs, () => this.prepareNext());
    if (!begun) return;
    const source = begun.key === own.key ? 'own' : 'sibling';
    log.info(
      'Scrubbing pictures for an episode',
      'event=preview.episode',
      `episode=${episodeCode(episode)}`,
      `source=${source}`,
      `resume=${Math.round(resumeSecs)}`,
    );
  }

  private lastWatched({ account, copies, series }: ShownSeries): WatchedMark | null {
    const ids = new Set([series.seriesId, ...(this.host.currentGroup?.versions ?? []).map(({ id }) => id)]);
    const watched = StorageService.getWatchHistory(account.id, 'series').flatMap(
      ({ itemId, lastEpisode, watchedAt }) =>
        lastEpisode && ids.has(itemId) ? { ...lastEpisode, at: watchedAt } : [],
    );
    const left = StorageService.getResumeList(account.id).flatMap(({ kind, itemId, updatedAt }) => {
      const episode = kind === 'episode' ? copies.episodeWithId(itemId) : undefined;
      return episode
        ? { season: episode.season, episode: episode.episode, finished: false, at: updatedAt }
        : [];
    });
    return latestByTime([...watched, ...left]);
  }

  private readSubtitlesOf(shown: ShownSeries, id: string): void {
    const episode = shown.copies.episodeWithId(id);
    if (!episode) return;
    if (this.subtitles.isReading) {
      if (shown.prepared && !isSame(shown.prepared, episode)) {
        showToast(translate('catalog.subtitlesBusyEpisode', { code: episodeCode(shown.prepared) }));
      }
      return;
    }
    shown.picked = { season: episode.season, episode: episode.episode };
    if (!isSame(shown.prepared, episode)) {
      this.subtitles.forget();
      shown.prepared = shown.picked;
    }
    void this.subtitles.readNow();
    this.prepareNext();
  }

  private subtitledTitle(): SubtitledTitle | null {
    const { shown } = this;
    if (!shown) return null;
    const { account, copies, series, prepared } = shown;
    const { currentGroup } = this.host;
    const tmdbId = Number(this.tmdbId(shown)) || undefined;
    const languageKey = subtitleTitleKey(account.id, tmdbId, series.seriesId);
    const title = { languageKey, originalLanguage: currentGroup?.originalLanguage ?? '' };
    const files = prepared ? copies.episodeCopies(prepared, series.seriesId) : [];
    const [own] = files;
    if (!prepared || !own) return { ...title, key: '', copies: [] };
    const nameOfCopy = (id: string) =>
      currentGroup?.versions.find((version) => version.id === id)?.name ?? series.name;
    return {
      ...title,
      key: embeddedSubtitleKey(tmdbId, account.id, own.episode.id, prepared),
      lead: `${episodeCode(prepared)}: `,
      noneText: translate('catalog.subtitlesNotInFile'),
      copies: files
        .filter(({ episode }) => episode.containerExtension.toLowerCase() === 'mkv')
        .map(({ copyId, episode }) => ({
          url: episodeUrl(account, episode),
          label: versionLabel(nameOfCopy(copyId)),
          languages: readVersionFacts(account.id, 'episode', copyId)?.subtitleLanguages ?? null,
        })),
    };
  }

  private searchedEpisode(shown: ShownSeries, { season, episode }: XtreamEpisode) {
    const tmdbId = Number(this.tmdbId(shown));
    return {
      kind: 'episode',
      title: this.host.extras.detailDisplayName(shown.series.name),
      searchMeta: { season, episode, ...(tmdbId > 0 && { tmdbId }) },
    } as const;
  }

  private infoOf({ copies, series }: ShownSeries): XtreamSeriesInfo | null {
    return copies.info(series.seriesId);
  }

  private tmdbId(shown: ShownSeries): string {
    return this.host.extras.titleTmdbId(this.infoOf(shown)?.about.tmdbId ?? '');
  }

  /** In the copy shown, for an episode of any copy. */
  private sameEpisode(id: string): XtreamEpisode | undefined {
    const { shown } = this;
    const episode = shown?.copies.episodeWithId(id);
    return shown && episode ? findEpisode(this.infoOf(shown), episode) : undefined;
  }

  // The viewer's lists

  async resumeExtras({ accountId, itemId, watchlistOwner }: ResumePoint): Promise<Partial<VodPlayback>> {
    const { account, home } = this.host;
    const seriesId = watchlistOwner?.itemId;
    if (!account || account.id !== accountId || !seriesId) return {};
    const info = await cachedSeriesInfo(account, seriesId, new AbortController().signal);
    const entry = home.getIndexEntries().find(({ id }) => id === seriesId);
    const item = entry ? SERIES.itemFromIndex(accountId, entry) : SERIES.fallbackItem(accountId, seriesId);
    if (!info || !item) return {};
    const series = item as XtreamSeries;
    const group = home.groupForVersion(seriesId);
    const ownId = info.about.tmdbId === group?.rejectedTmdbId ? '' : info.about.tmdbId;
    const wanted: SeriesToPlay = {
      ...{ account, series, title: group?.displayName || cleanTitleName(series.name) || series.name },
      ...{ tmdbId: group?.tmdbId || ownId, originalLanguage: group?.originalLanguage ?? '' },
      episodeName: ({ title }) => episodeTitleAfterCode(title),
    };
    const playback = playbackInSeries(wanted, allEpisodes(info), itemId);
    if (!playback) return {};
    const { seriesEpisodes, episodeQueue, subtitles, searchMeta } = playback;
    return { seriesEpisodes, episodeQueue, subtitles, searchMeta };
  }

  continueTiles(): SafeMarkup[] {
    const { account, browse } = this.host;
    const points = account ? StorageService.getResumeList(account.id) : [];
    return points
      .filter(({ kind }) => kind === 'episode')
      .map(
        ({ itemId, name, poster }) => html`<div class="catalog-tile" data-focusable data-key="r:${itemId}"
          data-resume-episode="${itemId}">
          ${browse.posterCell(name, poster)}
          <div class="catalog-tile-name">${name}</div>
        </div>`,
      );
  }

  watchlistTiles(): SafeMarkup[] {
    const { account, browse } = this.host;
    const listed = account ? StorageService.getWatchlist(account.id, 'series') : [];
    return listed.map((entry) => browse.tile(seriesOf(entry)));
  }
}

function previewCandidate(account: PlaylistSource, episode: XtreamEpisode): PreviewCandidate {
  return {
    key: previewKey(account.id, 'episode', episode.id),
    url: episodeUrl(account, episode),
    facts: previewFactsFromProbe(episode.video, episode.durationSecs),
  };
}

function isSame(one: EpisodeNumbers | null | undefined, other: EpisodeNumbers | null | undefined): boolean {
  return one?.season === other?.season && one?.episode === other?.episode;
}
