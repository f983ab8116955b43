/** The page of a film: what it is, its copies, and the ways to play it. */

import { translate } from '../../i18n/translate';
import { cachedVodInfo } from '../../services/catalog/xtream-lists';
import { readMovieHash } from '../../services/media/movie-hash';
import type { PreviewCandidate } from '../../services/media/preview-choice';
import { previewKey } from '../../services/media/preview-strips';
import { versionFactsKey } from '../../services/media/version-facts';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import type { ResumePoint } from '../../services/storage/user-data-records';
import { embeddedSubtitleKey } from '../../services/subtitles/embedded-subtitles';
import type { XtreamVodInfo, XtreamVodStream } from '../../services/xtream/xtream-records';
import type { TitlePage } from '../catalog/catalog-host';
import { isMatroska, type SubtitledTitle } from '../catalog/detail/subtitled-title';
import { playButton } from '../catalog/detail/title-frame';
import {
  type OpenedCopy,
  type ProviderFacts,
  type ShownTitle,
  TitlePageBase,
} from '../catalog/detail/title-page';
import { lengthText } from '../catalog/detail/title-rows';
import { versionLabel } from '../catalog/detail/version-buttons';
import { listPlayedCopy } from '../catalog/watchlist';
import { filmPlayback, filmResumePoint, filmSearchMeta } from './film-playback';
import { FILMS, filmOf, filmUrl } from './films';

/** The film shown, and what is known of it. */
interface ShownFilm extends ShownTitle {
  /**
   * Item ids, facts and addresses of the copies are all looked up under this account.
   */
  account: PlaylistSource;
  /** The copy that plays. */
  film: XtreamVodStream;
  /**
   * Null until `load` has fetched it, unless `begin` could carry over what was known before.
   */
  info: XtreamVodInfo | null;
  /** Opened from the viewer's list. */
  isFromWatchlist: boolean;
}

/**
 * `begin` makes the record of the shown film, `load` fills it in place, and `renderDetail`,
 * `prepare` and the playing methods read it from `shown`. They may run before the details arrive,
 * so each copes with `info` being null.
 */
export class FilmPage extends TitlePageBase<ShownFilm> implements TitlePage {
  /**
   * Carries `info` and the watchlist mark over from the last record, so the poster and plot
   * needn't vanish while another copy loads, and a film opened from the list still has its queue
   * after a change of copy.
   */
  protected begin({ account, item, identity, fromWatchlist }: OpenedCopy, last: ShownFilm | null): ShownFilm {
    return {
      ...{ account, film: item as XtreamVodStream, identity, info: last?.info ?? null, isComplete: false },
      isFromWatchlist: fromWatchlist || (last?.isFromWatchlist ?? false),
    };
  }

  /**
   * Fetches the details first, because drawing and the subtitle search both use them, then runs
   * the slower checks.
   */
  protected async load(shown: ShownFilm, signal: AbortSignal): Promise<void> {
    const { host, subtitles } = this;
    const { account, film } = shown;
    try {
      // A null answer doesn't wipe out details carried over by `begin`.
      shown.info = (await cachedVodInfo(account, film.streamId, signal)) ?? shown.info;
    } catch (error) {
      // The error is reported and loading goes on: the page is still drawn with what the film's
      // list entry says.
      host.requestFailed('Movie detail load', error, signal);
    }
    // The methods below read `this.shown`, which may be another film once this load is aborted.
    if (signal.aborted) return;
    this.renderDetail();
    this.prepare();
    const searched = { kind: 'vod', title: film.name, searchMeta: this.searchMeta(shown) } as const;
    // Started here but awaited only at the end, so the online check runs alongside the probing of
    // versions.
    const checked = subtitles.checkOnline(searched, signal);
    // Nothing here uses the result, so the load doesn't wait for it.
    void readMovieHash(versionFactsKey(account.id, 'vod', film.streamId), filmUrl(account, film), signal);
    const { currentGroup } = host;
    if (currentGroup) {
      await host.versions.probeCurrentGroupVersions(currentGroup, signal, () => {
        // Probing may still call back after the abort. Otherwise previews and subtitles are looked
        // at again, since newly read version facts can change which copy suits.
        if (signal.aborted) return;
        this.prepare();
        subtitles.readWhenAsGood();
      });
    }
    await checked;
  }

  // What is on the page

  renderDetail(restoreFocus = true): void {
    const { host, shown } = this;
    // Late calls are harmless to other screens: without a film, or outside the detail mode,
    // nothing is drawn.
    if (!shown || host.mode !== 'detail') return;
    const { film, info } = shown;
    // With a resume point there are two buttons, resume first and main, and the other then says it
    // plays from the start. Without one, a single main play button remains.
    const canResume = this.resumePoint(shown) !== null;
    const play = translate(canResume ? 'catalog.playFromStart' : 'catalog.play');
    const playButtons = [playButton({ key: 'play', label: play, isMain: !canResume })];
    if (canResume) {
      playButtons.unshift(playButton({ key: 'resume', label: translate('common.resume'), isMain: true }));
    }
    this.frame.draw(
      {
        ...{ item: film, poster: info?.poster || film.poster, plot: info?.plot ?? '', playButtons },
        facts: this.facts(shown),
        retryButton: this.subtitles.retryButton(),
        subtitles: this.subtitles.box(),
      },
      restoreFocus,
    );
  }

  private facts(shown: ShownFilm): string[] {
    const { film, info } = shown;
    const { extras } = this.host;
    // The length in the version facts goes before the provider's. `||` lets a zero fall through: 0
    // in the facts and 5400 in the details gives 5400.
    const seconds = FILMS.versionFactsForItem(film)?.durationSeconds || info?.durationSecs || 0;
    return [
      this.year(shown),
      lengthText(seconds),
      this.genres(shown),
      extras.originalTitleLine(),
      extras.detailRating(film.rating),
      FILMS.resolutionForItem(film),
    ];
  }

  protected known({ film, info }: ShownFilm): ProviderFacts {
    return { item: film, details: info };
  }

  selectExtra(element: HTMLElement): boolean {
    const { host, shown } = this;
    const { action, watchlistId } = element.dataset;
    // Comes before the check for a shown film, as a watchlist tile stands among the categories,
    // where none need be open. The press counts as handled even if the entry is gone.
    if (watchlistId) {
      this.openListed(watchlistId);
      return true;
    }
    if (!shown || host.mode !== 'detail') return false;
    if (action === 'play' || action === 'resume') {
      // `startPlayback` reads `shown` when it is called, not when the button was pressed, hence
      // its own null check.
      this.start.play(() => this.startPlayback(action === 'resume'));
      return true;
    }
    return this.selectShared(element, shown.film, shown.info?.poster);
  }

  // Playing

  private startPlayback(resume: boolean): void {
    const { host, shown } = this;
    if (!shown) return;
    // Zero means from the start: either the viewer chose so, or no resume point is left.
    const resumeSecs = (resume && this.resumePoint(shown)?.position) || 0;
    const { originalLanguage = '', versions } = host.currentGroup ?? {};
    // Must come before `filmPlayback`, which finds the queue by this copy's id. If another copy
    // were still the listed one, the film wouldn't be found and nothing would follow it.
    listPlayedCopy(FILMS.watchlistEntryFor(shown.film, shown.account.id), versions);
    const title = host.extras.detailDisplayName(shown.film.name);
    const tmdbId = this.tmdbId(shown);
    host.handlers.onPlayVod(filmPlayback({ ...shown, title, tmdbId, originalLanguage, resumeSecs }));
  }

  /**
   * Looks through all copies of the current group, so a film begun in another copy can be resumed
   * here.
   */
  private resumePoint({ film }: ShownFilm): ResumePoint | null {
    return filmResumePoint(film, this.host.currentGroup?.versions);
  }

  private searchMeta(shown: ShownFilm) {
    return filmSearchMeta(shown.info, this.tmdbId(shown));
  }

  /** The title's copies, and the one shown in any case. */
  private copies({ account, film }: ShownFilm): XtreamVodStream[] {
    const listed = (this.host.currentGroup?.versions ?? []).map(
      (entry) => FILMS.itemFromIndex(account.id, entry) as XtreamVodStream,
    );
    // The shown copy goes first when the group lacks it or there is no group, so the result is
    // never empty.
    return listed.some(({ streamId }) => streamId === film.streamId) ? listed : [film, ...listed];
  }

  protected subtitledTitle(): SubtitledTitle | null {
    const { shown } = this;
    if (!shown) return null;
    const { account, film } = shown;
    // An empty or non-numeric database number becomes 0 or NaN, and `||` turns either into
    // undefined.
    const key = embeddedSubtitleKey(Number(this.tmdbId(shown)) || undefined, account.id, film.streamId);
    // Only Matroska copies are offered for reading embedded subtitles, so the list may be empty
    // even though the film has copies.
    const copies = this.copies(shown)
      .filter(isMatroska)
      .map((copy) => ({
        url: filmUrl(account, copy),
        label: versionLabel(copy.name),
        languages: FILMS.versionFactsForItem(copy)?.subtitleLanguages ?? null,
      }));
    return { key, languageKey: key, heardLanguage: this.heardLanguage(film), copies };
  }

  protected prepare(): void {
    const { shown } = this;
    if (!shown) return;
    const { account, film } = shown;
    const candidate = (copy: XtreamVodStream): PreviewCandidate => ({
      key: previewKey(account.id, 'vod', copy.streamId),
      url: filmUrl(account, copy),
      facts: FILMS.versionFactsForItem(copy),
    });
    const resumeSecs = this.resumePoint(shown)?.position ?? 0;
    // Passes the shown copy and all candidates with the facts known now. The callback runs
    // `prepare` again, which reads facts and resume position afresh.
    this.previews.start(candidate(film), this.copies(shown).map(candidate), resumeSecs, () => this.prepare());
  }

  // The viewer's lists

  private openListed(id: string): void {
    const { account, home } = this.host;
    const entry =
      account && StorageService.getWatchlist(account.id, 'vod').find(({ itemId }) => itemId === id);
    // The entry may have left the list since its tile was drawn; then nothing opens.
    if (!entry) return;
    // Set before opening, because the page takes copies, resume point and original language from
    // the current group.
    this.host.currentGroup = home.groupForVersion(id);
    void this.openDetail(filmOf(entry), true);
  }
}
