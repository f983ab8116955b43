/** Name and overview of the titles that stand in large on the home, looked up when the catalogue lacks them. */

import type { CatalogKind } from '../../../services/catalog/catalog-index';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { createLogger } from '../../../services/log/logger';
import { tmdbLanguage } from '../../../services/tmdb/local-titles';
import { readOverview } from '../../../services/tmdb/overviews';
import { fetchLocalizedTitle } from '../../../services/tmdb/title-details';

const log = createLogger('Catalog');
const MAX_OVERVIEWS = 200;

export class HeroTexts {
  kind: CatalogKind = 'movies';
  /** In the viewer's language; by title key, as all of these. */
  private readonly localized = new Map<string, { title: string; overview: string }>();
  /** The oldest first. An empty one is being looked up, or there is none. */
  private readonly overviews = new Map<string, string>();

  constructor(
    private readonly signal: AbortSignal,
    private readonly onArrived: (title: TitleGroup) => void,
  ) {}

  nameOf({ key, displayName }: TitleGroup): string {
    return this.localized.get(key)?.title || displayName;
  }

  overviewOf({ key, overview }: TitleGroup): string {
    return this.localized.get(key)?.overview || overview || this.overviews.get(key) || '';
  }

  /** For a title that comes without an overview. */
  async findOverview(title: TitleGroup): Promise<void> {
    const { key, tmdbId, overview } = title;
    const { kind, signal, overviews } = this;
    if (!tmdbId || overview || overviews.has(key)) return;
    overviews.set(key, '');
    if (overviews.size > MAX_OVERVIEWS) overviews.delete(overviews.keys().next().value ?? '');
    try {
      const found =
        (await readOverview(kind, tmdbId)) || (await fetchLocalizedTitle(kind, tmdbId, signal)).overview;
      if (!found) return;
      overviews.set(key, found);
      this.onArrived(title);
    } catch (error) {
      overviews.delete(key); // a later drawing asks again
      log.debug('Overview unavailable', 'event=catalog.overview.failed', error);
    }
  }

  /** For a viewer who doesn't read English; or, when asked for, for everybody. */
  async localize(title: TitleGroup, isAskedFor = false): Promise<void> {
    const { key, tmdbId } = title;
    if (!tmdbId || this.localized.has(key) || !(isAskedFor || tmdbLanguage())) return;
    this.localized.set(key, { title: '', overview: '' });
    try {
      const texts = await fetchLocalizedTitle(this.kind, tmdbId, this.signal);
      if (!texts.title && !texts.overview) return;
      this.localized.set(key, texts);
      this.onArrived(title);
    } catch (error) {
      this.localized.delete(key);
      log.debug('Localised title unavailable', 'event=catalog.localized.failed', error);
    }
  }
}
