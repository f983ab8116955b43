/** The page of a series: what it is, its copies, its seasons and episodes. */

import { colon } from '../../i18n/punctuation';
import { translate } from '../../i18n/translate';
import { spacedEpisodeCode } from '../../services/catalog/episode-names';
import type { TitleGroup } from '../../services/catalog/title-group';
import { cachedSeriesInfo } from '../../services/catalog/xtream-lists';
import { createLogger } from '../../services/log/logger';
import { readMovieHash } from '../../services/media/movie-hash';
import { readVersionFacts, type VersionProbeItem, versionFactsKey } from '../../services/media/version-facts';
import { StorageService } from '../../services/storage/storage-service';
import { readStreamResolution, resolutionLabel } from '../../services/streams/stream-resolutions';
import { embeddedSubtitleKey } from '../../services/subtitles/embedded-subtitles';
import type { QueriedTitle } from '../../services/subtitles/online/subtitle-query';
import { subtitleTitleKey } from '../../services/subtitles/title-languages';
import { RetryPause } from '../../services/timing/retry-pause';
import type { XtreamEpisode, XtreamSeries } from '../../services/xtream/xtream-records';
import type { TitlePage, VersionExtent } from '../catalog/catalog-host';
import type { SubtitledTitle } from '../catalog/detail/subtitled-title';
import { playButton, titleButton } from '../catalog/detail/title-frame';
import { type OpenedCopy, type ProviderFacts, TitlePageBase } from '../catalog/detail/title-page';
import { lengthText } from '../catalog/detail/title-rows';
import { listPlayedCopy } from '../catalog/watchlist';
import { html, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { numberRanges } from '../toolkit/number-ranges';
import { showToast } from '../toolkit/toast';
import { type EpisodeFacts, EpisodeList } from './episode-list';
import { episodeUrl, playbackInSeries } from './episode-playback';
import { allEpisodes, episodeCode } from './episodes';
import { OpenSeries } from './open-series';
import { SERIES } from './series';
import { SeriesCopies } from './series-copies';

/** More copies than that are never looked into. */
const MAX_OTHER_COPIES = 60;

/**
 * Counts whole series, each with what was read of its copies.
 */
const MAX_REMEMBERED_SERIES = 8;

/**
 * Play and Try again share this key, so the focus stays on the button when a redraw swaps one for
 * the other.
 */
const PLAY_NEXT = 'play-next';

const log = createLogger('Series');

export class SeriesPage extends TitlePageBase<OpenSeries> implements TitlePage {
  /**
   * Made when the page is, before any series is open; `begin` replaces it for each new title.
   */
  private list = this.newList();
  /** Of the series opened last, by the identity of their pages. */
  private readonly lastCopies = new Map<string, SeriesCopies>();

  // Opening

  protected begin({ account, item, identity }: OpenedCopy, last: OpenSeries | null): OpenSeries {
    // With `last` the same title goes on in another copy, and the episode list is kept. Otherwise
    // a fresh list is made, so that no focus or scroll position of the former series is carried
    // over.
    const series = item as XtreamSeries;
    if (last) return last.inCopy(series);
    this.list = this.newList();
    return new OpenSeries(account, series, identity, this.copiesOf(identity));
  }

  /** Back from a similar title, the page is complete at once, and its focus where it was. */
  private copiesOf(identity: string): SeriesCopies {
    // A `Map` keeps the order of insertion, so deleting and setting again moves this series to the
    // end and leaves the one unused longest in front. With eight remembered, opening a ninth makes
    // the size 9, and the first key goes.
    const copies = this.lastCopies.get(identity) ?? new SeriesCopies();
    this.lastCopies.delete(identity);
    this.lastCopies.set(identity, copies);
    const [oldest] = this.lastCopies.keys();
    if (this.lastCopies.size > MAX_REMEMBERED_SERIES && oldest) this.lastCopies.delete(oldest);
    return copies;
  }

  /**
   * The callbacks look at `this.shown` when they are called, not when the list is made. That lets
   * the list exist before a series is open, and they always answer for the current one.
   */
  private newList(): EpisodeList {
    return new EpisodeList(
      this.host,
      (episode) => this.episodeFacts(episode),
      (id) => this.shown?.ownEpisode(id),
    );
  }

  /**
   * Reads the copy shown, draws it, and only then looks at the others, so the viewer doesn't wait
   * for them. After every wait the signal is asked, as the viewer may have opened something else
   * by then.
   */
  protected async load(shown: OpenSeries, signal: AbortSignal): Promise<void> {
    const { host, subtitles } = this;
    const { account, copies, series } = shown;
    try {
      const info = await cachedSeriesInfo(account, series.seriesId, signal);
      if (info) copies.add(series.seriesId, info);
    } catch (error) {
      host.requestFailed('Series detail load', error, signal);
      // Not awaited: the page goes on to say that loading failed while the retries run behind it.
      void this.awaitEpisodes(shown, signal);
    }
    if (signal.aborted) return;
    // The flag and the season must be set before drawing: the buttons, the message and the list
    // all depend on them.
    shown.isAnswered = true;
    shown.chooseSeason();
    this.renderDetail();
    // When playback starts at once, the preparing, the subtitle search and the reading of other
    // copies are left out.
    if (this.playAwaited(shown)) return;
    this.prepare();
    // Started here but awaited last, so the search runs alongside the reading of the copies.
    const checked = subtitles.checkOnline(this.searchedEpisode(shown), signal);
    if (host.currentGroup) await this.readCopies(shown, host.currentGroup, signal);
    await checked;
  }

  /** Once the provider is back its episodes show by themselves; until then nothing moves on the page. */
  private async awaitEpisodes({ account, series }: OpenSeries, signal: AbortSignal): Promise<void> {
    const pause = new RetryPause();
    // An empty answer counts like a failure, and neither throws, so the loop just goes on.
    const isThere = () => cachedSeriesInfo(account, series.seriesId, signal).then(Boolean, () => false);
    // The pause comes first, since a read has only just failed.
    do await pause.wait(signal);
    while (!signal.aborted && !(await isThere()));
    // The title is opened again as a whole, which runs `load` anew, rather than patching the page
    // in place.
    if (!signal.aborted) void this.openDetail(series);
  }

  /** What the files have; other copies may also name the episodes, or be the better choice. */
  private async readCopies(shown: OpenSeries, group: TitleGroup, signal: AbortSignal): Promise<void> {
    const { versions } = this.host;
    const { account, copies, series } = shown;
    // A set, so that an id listed twice in the group is read once.
    const ids = new Set(group.versions.map(({ id }) => id));
    ids.delete(series.seriesId);
    if (ids.size > 0) versions.markVersionsScanning(group, true);
    // In a group of 75 copies, 74 are others, and the last 14 of them are left out.
    const others = [...ids].slice(0, MAX_OTHER_COPIES);
    // The reads run together. Each has its own `catch`, because a single rejection would otherwise
    // end the wait for all of them.
    await Promise.all(
      others.map(async (id) => {
        // Already known from an earlier visit, as the copies of recent series are remembered.
        if (copies.info(id)) return;
        const info = await cachedSeriesInfo(account, id, signal).catch(() => null);
        if (info && !signal.aborted) copies.add(id, info);
      }),
    );
    if (signal.aborted) return;
    // Drawn again because episode names may now come from another copy, and prepared again because
    // another file may now be the better one.
    this.renderDetail();
    this.prepare();
    // The copy shown comes first: known like the others, it won't be left for a worse one.
    const unknown = [series.seriesId, ...others].flatMap((id) => probeItem(shown, group, id));
    if (unknown.length === 0) versions.markVersionsScanning(null, true);
    // Runs for results as they come in, so subtitles needn't wait for the last copy.
    await versions.runVersionProbe(group, unknown, signal, () => {
      if (!signal.aborted) this.subtitles.readWhenAsGood();
    });
  }

  /** Episodes that couldn't be had are asked for again. */
  override resume(): void {
    // Only a series without info is reset. With `isAnswered` false the page shows Play and no
    // failure text, as on its first load. This has to happen before the base class resumes.
    if (this.shown && !this.shown.info) Object.assign(this.shown, { isComplete: false, isAnswered: false });
    super.resume();
  }

  // What is on the page

  renderDetail(restoreFocus = true): void {
    const { host, list, shown } = this;
    // Late answers also end up here, when the page may be closed already.
    if (!shown || host.mode !== 'detail') return;
    const { series, prepared, info } = shown;
    shown.refresh();
    // Noted before the drawing, which may mark the focus anew; the last line needs to know how it
    // was. Having no focus counts as marked.
    const isMarked = host.nav.focused?.classList.contains('focused') ?? true;
    list.beforeDrawing(shown.episodesOfSeason);
    // Read after `beforeDrawing`. When the focus is in the list, the frame must not move it to one
    // of its own buttons.
    const { hasFocus } = list;
    const missing = this.missingText(shown);
    this.frame.draw(
      {
        ...{ item: series, poster: series.poster, plot: info?.about.plot ?? '' },
        facts: this.facts(shown),
        playButtons: this.playButtons(shown),
        retryButton: this.subtitles.retryButton(prepared ? ` · ${episodeCode(prepared)}` : ''),
        subtitles: missing
          ? html`<p class="title-subtitles title-subtitles-lines" data-key="missing" role="status">${missing}</p>`
          : this.subtitles.box(),
        below: missing ? null : this.seasons(shown),
      },
      restoreFocus && !hasFocus,
    );
    if (host.extras.isPersonOpen) return;
    const { focused } = host.nav;
    // Measured before `afterDrawing`, which can change heights above the focused element.
    // `holdInSight` gets the old position to keep it in place.
    const top = focused?.getBoundingClientRect().top ?? 0;
    list.afterDrawing(); // episodes may be higher than they were taken for
    if (focused?.classList.contains('focused') && restoreFocus && !hasFocus) {
      this.frame.holdInSight(focused, top);
    }
    // The list's focus keeps its place but loses its highlight if it had none before, or if the
    // tab bar has the focus now. Otherwise two things would look focused.
    if (hasFocus && (!isMarked || host.handlers.tabBarFocused())) host.nav.clearHighlight();
  }

  /** Why nothing can be played: said under the buttons, where the viewer looks. */
  private missingText({ info, isAnswered }: OpenSeries): string {
    // Empty while loading and when there are seasons. An answer with `seasons: []` says there are
    // no episodes; no info at all says loading failed.
    if (!isAnswered || info?.seasons.length) return '';
    return translate(info ? 'catalog.noEpisodes' : 'catalog.loadEpisodesFailed');
  }

  private seasons({ info, season }: OpenSeries): SafeMarkup {
    return info?.seasons.length // else its episodes are asked for again
      ? this.list.markup(info, season)
      : html`<p class="detail-message" data-key="seasons" role="status">${translate('common.loading')}</p>`;
  }

  private facts(shown: OpenSeries): string[] {
    const { series } = shown;
    const { extras } = this.host;
    // Seasons come from the copy shown, not from the whole group. If none are known the text is
    // empty, and no sentence is built around it.
    const list = numberRanges(this.versionExtent(series.seriesId)?.seasons ?? []);
    return [
      this.year(shown),
      list && translate('catalog.versionSeasons', { list }),
      this.genres(shown),
      extras.originalTitleLine(),
      extras.detailRating(series.rating),
    ];
  }

  private playButtons(shown: OpenSeries): SafeMarkup[] {
    // There are four cases: an episode to play or resume, a failed load with Try again, a series
    // without episodes and so without a button, and a series still loading.
    const next = shown.nextUp();
    if (!next) {
      if (shown.isAnswered) {
        const button = { key: PLAY_NEXT, label: translate('welcome.tryAgain'), isMain: true };
        return shown.info ? [] : [titleButton(button)];
      }
      // Until the episodes are known: whoever opens a series and presses OK wants to watch it.
      const text = translate(shown.playsOnceKnown ? 'common.loading' : 'catalog.play');
      // This button carries no episode id, so a press reaches the `PLAY_NEXT` branches of
      // `selectExtra` instead of playing directly.
      return [playButton({ key: PLAY_NEXT, label: text, isMain: true })];
    }
    const { id, season, episode } = next.episode;
    // For season 1, episode 1 the test sees `Play S1 · E1`; an episode left halfway gets the word
    // for resuming instead.
    const word = translate(next.isLeft ? 'common.resume' : 'catalog.play');
    const label = `${word} ${spacedEpisodeCode(season, episode)}`;
    return [playButton({ key: PLAY_NEXT, label, isMain: true, data: { 'episode-id': id } })];
  }

  private episodeFacts(episode: XtreamEpisode): EpisodeFacts {
    const { host, shown, subtitles } = this;
    if (!shown) return { name: '', canResume: false, facts: [], subtitles: null };
    const { account, copies, series } = shown;
    // Subtitles are read for one episode at a time, the prepared one, so only its row can say so.
    const isRead = subtitles.isReading && shown.isPrepared(episode);
    // The name may come from any copy, in the order the versions are ranked; length, picture size
    // and resume point belong to this episode's own file.
    return {
      name: copies.nameOf(episode, host.versions.versionOrder(series.seriesId)),
      canResume: shown.resumePoint(episode) !== null,
      facts: [
        lengthText(episode.durationSecs),
        resolutionLabel(readStreamResolution(account.id, 'episode', episode.id)),
      ],
      subtitles: subtitles.areWanted ? (isRead ? 'reading' : 'offered') : null,
    };
  }

  /**
   * Null until a series is open, and for a copy that hasn't been read.
   */
  versionExtent(copyId: string): VersionExtent | null {
    return this.shown?.copies.extent(copyId) ?? null;
  }

  protected known({ info, series }: OpenSeries): ProviderFacts {
    return { item: series, details: info?.about ?? null };
  }

  // Keys

  moveExtraFocus(action: KeyAction): boolean {
    return !this.host.extras.isPersonOpen && this.list.move(action);
  }

  /**
   * True tells the caller that the scrolling was this page's; other elements and modes are left to
   * it.
   */
  handleExtraScroll(element: Element): boolean {
    if (this.host.mode !== 'detail' || element !== this.frame.scroller) return false;
    this.list.onScroll(element);
    return true;
  }

  /**
   * Goes from the most specific data to the least and returns whether the press was used. Tiles
   * for resuming come first because they are chosen from the lists, where no page need be open.
   */
  selectExtra(element: HTMLElement): boolean {
    const { host, shown } = this;
    const { episodeId, episodeSubs, resumeEpisode, season } = element.dataset;
    if (resumeEpisode) {
      const point = host.account && StorageService.getResume(host.account.id, 'episode', resumeEpisode);
      if (point) void host.saved.playSavedEntry(point);
      // Used up even if the saved point is gone in the meantime.
      return true;
    }
    if (!shown || host.mode !== 'detail') return false;
    // The values are strings, so season `"0"` still counts as set and is chosen like the others.
    if (episodeSubs) this.readSubtitlesOf(shown, episodeSubs);
    else if (season) this.selectSeason(shown, Number(season));
    else if (episodeId) this.playEpisode(shown, episodeId);
    else if (element.dataset.action === PLAY_NEXT && shown.isAnswered) void this.openDetail(shown.series);
    else if (element.dataset.action === PLAY_NEXT) {
      // The press is only noted here. `load` picks it up through `playAwaited`, and until then the
      // button says it is loading.
      shown.playsOnceKnown = true;
      this.renderDetail();
    } else return this.selectShared(element, shown.series);
    return true;
  }

  private selectSeason(shown: OpenSeries, season: number): void {
    // Set before the drawing, which takes the episodes of the chosen season from `shown`.
    shown.season = season;
    this.list.restart();
    this.renderDetail();
  }

  // Playing

  /** True when Play was pressed while the episodes were loading, and the viewer still waits there. */
  private playAwaited(shown: OpenSeries): boolean {
    const { container, handlers, nav } = this.host;
    const next = shown.nextUp();
    const isAwaited = shown.playsOnceKnown && nav.focused?.dataset.key === PLAY_NEXT;
    // Cleared whatever the outcome, so one press starts playback at most once.
    shown.playsOnceKnown = false;
    // The press no longer counts if the focus has moved off the button, the tab bar has it, or the
    // view is hidden.
    if (!next || !isAwaited || handlers.tabBarFocused() || !container.checkVisibility()) return false;
    this.playEpisode(shown, next.episode.id);
    return true;
  }

  private playEpisode(shown: OpenSeries, id: string): void {
    // The start is handed over as a callback, together with whether this episode is the one
    // prepared.
    this.start.play(() => this.startEpisode(id), shown.isPrepared(shown.ownEpisode(id)));
  }

  private startEpisode(id: string): void {
    const { host, shown } = this;
    // Looked up again by id, since this runs from a callback and the page may have changed since
    // the press.
    const episode = shown?.ownEpisode(id);
    if (!shown || !episode) return;
    const { account, copies, episodes, series } = shown;
    const order = host.versions.versionOrder(series.seriesId);
    const wanted = {
      ...{ account, series, title: host.extras.detailDisplayName(series.name), tmdbId: this.tmdbId(shown) },
      originalLanguage: host.currentGroup?.originalLanguage ?? '',
      episodeName: (one: XtreamEpisode) => copies.nameOf(one, order),
    };
    // Gets all versions of the group, not only the copy that plays.
    listPlayedCopy(SERIES.watchlistEntryFor(series, account.id), host.currentGroup?.versions);
    const playback = playbackInSeries(wanted, episodes, episode.id);
    // Without a saved position the episode starts at 0.
    const resumeSecs = shown.resumePoint(episode)?.position ?? 0;
    if (playback) host.handlers.onPlayVod({ ...playback, resumeSecs });
  }

  // Getting the next episode ready

  /** Makes subtitles and pictures for the episode that will most likely play. */
  protected prepare(): void {
    // Can be called again and again: after loading, after the copies are read, and by the previews
    // themselves. It changes the prepared episode only if another is wanted, and never while
    // subtitles are being read, as their result belongs to the present one.
    const { host, previews, requests, shown, subtitles } = this;
    if (!shown || host.mode !== 'detail') return;
    const wanted = shown.toPrepare(host.currentGroup);
    if (!shown.isPrepared(wanted) && !subtitles.isReading) {
      // What was found for the former episode is dropped before the new one takes its place.
      subtitles.forget();
      shown.prepared = wanted;
      this.renderDetail();
    }
    subtitles.readWhenAsGood();
    // Taken from `shown` only now, because `prepared` may just have changed.
    const { account, copies, prepared, series } = shown;
    const files = shown.previewFiles();
    // The prepared episode may come from another copy, so its counterpart in the copy shown is
    // looked up.
    const episode = prepared && copies.episodeIn(series.seriesId, prepared);
    const [own] = files;
    // Without an episode or a file, pictures still being made for something else are stopped.
    if (!episode || !own) {
      void previews.stop();
      return;
    }
    void readMovieHash(versionFactsKey(account.id, 'episode', episode.id), own.url, requests.signal);
    const resumeSecs = shown.resumePoint(episode)?.position ?? 0;
    const begun = previews.start(own, files, resumeSecs, () => this.prepare());
    // Nothing new was begun, so there is nothing to log.
    if (!begun) return;
    log.info(
      'Scrubbing pictures for an episode',
      'event=preview.episode',
      `episode=${episodeCode(episode)}`,
      `source=${begun.key === own.key ? 'own' : 'sibling'}`,
      `resume=${Math.round(resumeSecs)}`,
    );
  }

  private readSubtitlesOf(shown: OpenSeries, id: string): void {
    const episode = shown.ownEpisode(id);
    if (!episode) return;
    const { prepared } = shown;
    if (this.subtitles.isReading) {
      // A second press on the episode being read is ignored silently; a press on another one is
      // told which episode is in the way.
      if (prepared && !shown.isPrepared(episode)) {
        showToast(translate('catalog.subtitlesBusyEpisode', { code: episodeCode(prepared) }));
      }
      return;
    }
    if (!shown.isPrepared(episode)) this.subtitles.forget();
    // The pick comes before `prepare` below, which asks `shown` what to prepare and should find
    // the viewer's own choice.
    shown.pick(episode);
    shown.prepared = episode;
    void this.subtitles.readNow();
    this.prepare();
  }

  protected subtitledTitle(): SubtitledTitle | null {
    const { shown } = this;
    if (!shown) return null;
    const { account, copies, prepared, series } = shown;
    const { currentGroup } = this.host;
    // Zero or text that isn't a number becomes undefined, so no false id gets into the keys.
    const tmdbId = Number(this.tmdbId(shown)) || undefined;
    const title = {
      languageKey: subtitleTitleKey(account.id, tmdbId, series.seriesId),
      heardLanguage: this.heardLanguage(series),
    };
    const own = prepared && copies.episodeIn(series.seriesId, prepared);
    // The title alone is still of use for its languages; without an episode in this copy there are
    // no files to read.
    if (!own) return { ...title, key: '', copies: [] };
    return {
      ...title,
      key: embeddedSubtitleKey(tmdbId, account.id, own.id, own),
      lead: episodeCode(own) + colon(),
      noneText: translate('catalog.subtitlesNotInFile'),
      copies: shown.subtitleFiles(currentGroup),
    };
  }

  /** Whoever has subtitles for the first episode has them for the others. */
  private searchedEpisode(shown: OpenSeries): QueriedTitle | null {
    const [first] = shown.episodes;
    if (!first) return null;
    const { season, episode } = first;
    // Zero and `NaN` both fail the `> 0` test below, and the id is then left out of the search
    // altogether.
    const tmdbId = Number(this.tmdbId(shown));
    return {
      kind: 'episode',
      title: this.host.extras.detailDisplayName(shown.series.name),
      searchMeta: { season, episode, ...(tmdbId > 0 && { tmdbId }) },
    };
  }
}

/** A copy is known by its first episode's file. */
function probeItem({ account, copies }: OpenSeries, group: TitleGroup, id: string): VersionProbeItem[] {
  // Gives a list of one or none, so that `flatMap` drops the copies that need no probe: those
  // without a known episode and those whose facts are already stored.
  const info = copies.info(id);
  const [first] = info ? allEpisodes(info) : [];
  if (!first || readVersionFacts(account.id, 'episode', id)) return [];
  const label = group.versions.find((version) => version.id === id)?.name ?? '';
  // The address is the first episode's, but the facts are filed under the id of the series copy.
  // `versionFactsForItem` in `SERIES` looks them up by that same id.
  return [{ accountId: account.id, kind: 'episode', itemId: id, url: episodeUrl(account, first), label }];
}
