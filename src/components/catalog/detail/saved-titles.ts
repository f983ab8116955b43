/** The viewer's own lists among the films or series: the watchlist, and what goes on. */

import { translate } from '../../../i18n/translate';
import { spacedEpisodeCode } from '../../../services/catalog/episode-names';
import { groupTitlesSync, type TitleGroup } from '../../../services/catalog/title-group';
import { posterUrl } from '../../../services/catalog/title-pictures';
import { hiddenVersionTest } from '../../../services/catalog/visible-index';
import type { VodPlayback } from '../../../services/catalog/vod-playback';
import { StorageService } from '../../../services/storage/storage-service';
import {
  type ResumePoint,
  titleIdOf,
  type WatchlistEntry,
} from '../../../services/storage/user-data-records';
import { sourceCredentials } from '../../../services/streams/xtream-urls';
import { answerWithin } from '../../../services/timing/waiting';
import { hideToast, showToast } from '../../toolkit/toast';
import type { CatalogHost, SavedPart } from '../catalog-host';
import { toggleListed } from '../watchlist';
import { ResumeChoiceMenu } from './resume-choice-menu';
import { resumedPlayback } from './resumed-playback';

/** The longest that a title which goes on waits for what its page would know. */
const RESUME_EXTRAS_WAIT_MS = 2500;
/** A longer wait is announced. */
const UNNOTICED_MS = 300;

export class SavedTitles implements SavedPart {
  readonly overlay = new ResumeChoiceMenu();
  /** Ends when another title is asked for. */
  private starting: AbortController | null = null;

  constructor(private readonly host: CatalogHost) {}

  // The watchlist

  toggleGroupWatchlist(group: TitleGroup): boolean | undefined {
    const { account, kind, versions } = this.host;
    if (!account) return undefined;
    const best = versions.bestVersion(group);
    if (!best) return undefined;
    const entry = kind.watchlistEntryFor(kind.itemFromIndex(account.id, best), account.id);
    return toggleListed({ ...entry, poster: posterUrl(group) || entry.poster }, group.versions);
  }

  watchlistIds(): ReadonlySet<string> {
    return new Set(this.watchlist().map(({ itemId }) => itemId));
  }

  /** Titles that the catalogue lacks are made of what the list knows, unless they are locked or hidden copies. */
  watchlistTitles(): TitleGroup[] {
    const { account, home } = this.host;
    if (!account) return [];
    const ids = this.watchlist().map(({ itemId }) => itemId);
    const locked = home.lockedAmong(ids.filter((id) => !home.groupForVersion(id)));
    const isHidden = hiddenVersionTest(account.id);
    const titles = this.watchlist().flatMap((entry) => {
      const isSecret = locked.has(entry.itemId) || isHidden(entry);
      return home.groupForVersion(entry.itemId) ?? (isSecret ? [] : titleOf(entry));
    });
    return [...new Set(titles)];
  }

  private watchlist(): WatchlistEntry[] {
    const { account, kind } = this.host;
    return account ? StorageService.getWatchlist(account.id, kind.watchlistKind) : [];
  }

  // What goes on

  confirmResumeChoice(point: ResumePoint, group: TitleGroup): void {
    const { container, versions } = this.host;
    this.starting?.abort();
    this.starting = null; // an ended signal knows where it was ended, and would keep that home for as long
    const { season, episode } = point.searchMeta ?? {};
    const code =
      point.kind === 'episode' && season && episode ? ` ${spacedEpisodeCode(season, episode)}` : '';
    this.overlay.show({
      anchor: cardPlace(container),
      resumeLabel: translate('common.resume') + code,
      onResume: () => void this.playSavedEntry(point),
      onDetails: () => void versions.openGroup(group),
      onRemove: () => this.removeFromContinue(group),
    });
  }

  async playSavedEntry({ accountId, kind, itemId }: ResumePoint): Promise<void> {
    const { account, container, handlers, home, mode, requestSignal } = this.host;
    const credentials = account && sourceCredentials(account);
    if (!credentials || !requestSignal || accountId !== account.id || kind !== this.host.kind.resumeKind)
      return;
    const point = StorageService.getResume(accountId, kind, itemId);
    if (!point) return;
    this.starting?.abort();
    this.starting = new AbortController();
    const signal = AbortSignal.any([this.starting.signal, requestSignal]);
    const extras = await withinWait(this.host.lists.resumeExtras(this.host, point));
    if (signal.aborted || this.host.mode !== mode || !container.checkVisibility()) return;
    handlers.onPlayVod(resumedPlayback(point, credentials, home.groupForVersion(titleIdOf(point)), extras));
  }

  /** All episodes of all copies of a series. */
  private removeFromContinue(group: TitleGroup): void {
    const { account, home, kind } = this.host;
    if (!account) return;
    const copies = new Set(group.versions.map(({ id }) => id));
    for (const point of StorageService.getResumeList(account.id)) {
      if (point.kind === kind.resumeKind && copies.has(titleIdOf(point))) {
        StorageService.clearResume(account.id, point.kind, point.itemId);
      }
    }
    showToast(translate('catalog.removedContinue'));
    if (home.genreCatalog) home.showGenreHome();
  }
}

/** Where the card with the focus stands on the home. One that still glides there arrives at once. */
function cardPlace(container: HTMLElement): DOMRect | null {
  for (const animation of container.getAnimations({ subtree: true })) {
    if (animation instanceof CSSTransition) animation.finish();
  }
  return container.querySelector('.genre-home .focused')?.getBoundingClientRect() ?? null;
}

/** Nothing when it fails or takes too long. */
async function withinWait(extras: Promise<Partial<VodPlayback>>): Promise<Partial<VodPlayback>> {
  const loading = translate('common.loading');
  const notice = setTimeout(() => showToast(loading, RESUME_EXTRAS_WAIT_MS), UNNOTICED_MS);
  const answer = await answerWithin(
    RESUME_EXTRAS_WAIT_MS,
    extras.catch(() => ({})),
    {},
  );
  clearTimeout(notice);
  hideToast(loading);
  return answer;
}

function titleOf(entry: WatchlistEntry): TitleGroup[] {
  const { itemId: id, name, poster: icon, categoryId, containerExtension: ext = '', addedAt } = entry;
  const listed = { dedupKey: `watchlist:${entry.kind}:${id}`, addedAt: Math.round(addedAt / 1000) };
  return groupTitlesSync([{ id, name, icon, categoryId, ext, tmdbId: '', ...listed }]);
}
