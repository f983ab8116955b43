/** What the rows for this viewer are made from: opinions, languages, and what goes well with the titles watched. */

import { CONFIG } from '../../../config/config';
import type { CatalogIndexEntry } from '../../../services/catalog/catalog-entry';
import type { CatalogKind } from '../../../services/catalog/catalog-index';
import { otherKindTasteSources } from '../../../services/catalog/rows/other-kind-taste';
import {
  type RecommendationContext,
  type TasteSource,
  tasteSources,
} from '../../../services/catalog/rows/recommendations';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { viewerLanguages } from '../../../services/languages/viewer-languages';
import type { PlaylistSource } from '../../../services/sources/playlist-source';
import { StorageService } from '../../../services/storage/storage-service';
import type { WatchHistoryEntry } from '../../../services/storage/user-data-records';
import { runConcurrently } from '../../../services/timing/task-queue';
import { fetchTitleRecommendations } from '../../../services/tmdb/title-recommendations';

const { TMDB } = CONFIG;
const KEY_WITH_NUMBER = 'tmdb:';

export interface ViewerTasteHandlers {
  /** More is known now: the rows may be others. */
  onLearned(): void;
}

/** Lives as long as an account's home. */
export class ViewerTaste {
  private readonly asked = new Set<string>();
  private otherKind: readonly TasteSource[] | null = null;

  /** @param recommended filled here; it outlives the account, since the film database is the same for all */
  constructor(
    private readonly account: PlaylistSource,
    private readonly kind: CatalogKind,
    private readonly recommended: Map<string, readonly string[]>,
    private readonly lifetime: AbortSignal,
    private readonly handlers: ViewerTasteHandlers,
  ) {}

  get context(): RecommendationContext {
    const { account, kind, recommended, otherKind } = this;
    return { ...contextWithoutHome(account.id, kind, recommended), otherKind: otherKind ?? [] };
  }

  /** Before there are titles: the numbers of those watched last, and of those the viewer likes. */
  prepare(entries: readonly CatalogIndexEntry[]): void {
    const { account, kind } = this;
    const history = StorageService.getWatchHistory(account.id, kind).slice(0, TMDB.TASTE_HISTORY_ITEMS);
    const watched = new Set(history.map(({ itemId }) => itemId));
    // Among hundreds of thousands of copies that takes a while.
    const seen = watched.size > 0 ? entries.filter(({ id }) => watched.has(id)) : [];
    const numbers = seen.map(({ tmdbId }) => tmdbId);
    const liked = Object.entries(this.context.opinions)
      .filter(([key, opinion]) => opinion === 1 && key.startsWith(KEY_WITH_NUMBER))
      .map(([key]) => key.slice(KEY_WITH_NUMBER.length));
    void this.learn([...numbers, ...liked]);
  }

  /** The numbers of the titles that shape the rows. What isn't known of them yet is asked for. */
  shapingTitles(history: readonly WatchHistoryEntry[], titles: readonly TitleGroup[]): string[] {
    const { opinions } = this.context;
    const watched = tasteSources(history, titles, opinions).slice(0, TMDB.TASTE_HISTORY_ITEMS);
    const liked = titles.filter(({ key }) => opinions[key] === 1);
    const numbers = [...watched.map(({ group }) => group), ...liked].map(({ tmdbId }) => tmdbId);
    const known = numbers.filter(Boolean);
    void this.learn(known);
    return known;
  }

  private async learn(numbers: readonly string[]): Promise<void> {
    const { kind, recommended, asked, lifetime } = this;
    const news = [...new Set(numbers)].filter((id) => id && !recommended.has(id) && !asked.has(id));
    let isMore = false;
    const ask = async (id: string): Promise<void> => {
      if (lifetime.aborted) return;
      const ids = await fetchTitleRecommendations(kind, id, lifetime);
      if (lifetime.aborted || ids.length === 0) return; // it may be that nobody answered: the title's page asks again
      recommended.set(id, ids);
      isMore = true;
    };
    for (const id of news) asked.add(id);
    void this.learnOtherKind();
    await runConcurrently(news, TMDB.CONCURRENCY, ask);
    if (isMore && !lifetime.aborted) this.handlers.onLearned();
  }

  /** Its index may have to be read from the provider first. */
  private async learnOtherKind(): Promise<void> {
    if (this.otherKind) return;
    this.otherKind = [];
    try {
      this.otherKind = await otherKindTasteSources(this.account, this.kind, this.lifetime);
    } catch {
      // The rows go without it for as long as the account stays.
    }
    if (this.otherKind.length > 0 && !this.lifetime.aborted) this.handlers.onLearned();
  }
}

/** What is known where no home was made. */
export function contextWithoutHome(
  accountId: string,
  kind: CatalogKind,
  recommended: ReadonlyMap<string, readonly string[]>,
): RecommendationContext {
  const opinions = StorageService.getTitleOpinions(accountId, kind);
  return { recommended, opinions, languages: viewerLanguages(), otherKind: [] };
}
