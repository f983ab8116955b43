/** Finds what is known of a title beyond its record: one thing after the other, each as soon as it is there. */

import { collectionsContaining, type TitleCollection } from '../../../services/catalog/rows/collections';
import { similarTitles } from '../../../services/catalog/rows/recommendations';
import { enrichTitles } from '../../../services/catalog/title-enrichment';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { createInputYield, runGeneratorAsync } from '../../../services/timing/input-yield';
import { popularLogoPath } from '../../../services/tmdb/popular-logos';
import {
  fetchTitleDetails,
  logoImageUrl,
  NO_DETAILS,
  type TitleDetails,
} from '../../../services/tmdb/title-details';
import { tmdbResolver } from '../../../services/tmdb/title-facts';
import { fetchTitleRecommendations } from '../../../services/tmdb/title-recommendations';
import { decodePicture } from '../../toolkit/decode-picture';
import { afterNextFrame } from '../../toolkit/frame-drawing';
import type { CatalogHost } from '../catalog-host';

export interface Found {
  details: TitleDetails;
  /** A picture that is there; until then the title's name stands in its place. */
  logo: string;
  related: readonly TitleGroup[];
  collections: readonly TitleCollection[];
}

/**
 * Shared by all titles as the start; `add` builds a new object each time, so this one stays empty.
 */
const NOTHING_FOUND: Found = { details: NO_DETAILS, logo: '', related: [], collections: [] };

/**
 * Two searches run side by side and report through `add`, which drops whatever arrives after their
 * signal has ended.
 */
export class TitleDiscovery {
  found = NOTHING_FOUND;
  private requests = new AbortController();

  constructor(private readonly host: CatalogHost) {}

  /** Ends with the title, and with every break. */
  get signal(): AbortSignal {
    return this.requests.signal;
  }

  /** @param known what was found before */
  begin(known = NOTHING_FOUND): void {
    this.found = known;
    this.search();
  }

  /**
   * Keeps `found`, so a later `search` goes on from there.
   */
  end(): void {
    this.requests.abort();
  }

  /** Looks for what is still missing; also after a break. */
  search(): void {
    // An aborted controller can't be used again, so each search gets its own.
    this.end();
    this.requests = new AbortController();
    // Held for this run: after a restart `this.signal` belongs to the newer search.
    const { signal } = this;
    const group = this.host.currentGroup;
    if (!group) return;
    void this.findRelated(group, signal);
    void this.loadDetails(group, signal);
  }

  private async loadDetails(group: TitleGroup, signal: AbortSignal): Promise<void> {
    const kind = this.host.kind.catalogKind;
    if (group.tmdbId && !group.canonicalName) {
      // It didn't come from the home, which knows its titles.
      await enrichTitles([group], tmdbResolver(kind)).catch(() => {});
      // Stores nothing new, but draws the page again after the enrichment.
      this.add({}, signal);
    }
    // Not awaited yet, so that the details are requested while this picture loads.
    const knownLogo = this.showLogo(popularLogoPath(kind, group.tmdbId), signal);
    // Compared by identity: details that were found before a break are not requested again.
    if (this.found.details === NO_DETAILS) {
      const details = await fetchTitleDetails(kind, group.tmdbId, signal).catch(() => NO_DETAILS);
      // After a failure `found.details` is still `NO_DETAILS`, so the next search tries again.
      if (signal.aborted || details === NO_DETAILS) return;
      this.add({ details }, signal);
    }
    // Once the first logo is in, `showLogo` returns early; without this wait both could load and
    // the second would replace the first.
    await knownLogo;
    await this.showLogo(this.found.details.logo, signal);
  }

  private async showLogo(path: string, signal: AbortSignal): Promise<void> {
    if (!path || this.found.logo) return;
    const logo = logoImageUrl(path);
    // Decoded beforehand, so the name gives way only to a picture that can be shown; if decoding
    // yields false, the name stays.
    if (await decodePicture(logo)) this.add({ logo }, signal);
  }

  /**
   * Works in two rounds: titles similar by what is at hand, then once more when the
   * recommendations have been fetched.
   */
  private async findRelated(group: TitleGroup, signal: AbortSignal): Promise<void> {
    const { home, kind } = this.host;
    const { titleRecommendations: recommendations } = home;
    // Related titles alone aren't enough: a break may have come between the two rounds.
    if (this.found.related.length > 0 && recommendations.has(group.tmdbId)) return;
    await new Promise<void>(afterNextFrame); // the page comes first: all titles are gone through
    const groups = home.genreCatalog?.groups;
    if (signal.aborted || !groups) return;
    const findSimilar = (former?: readonly TitleGroup[]) =>
      runGeneratorAsync(similarTitles(group, groups, home.recommendationContext, former), createInputYield());
    const related = await findSimilar();
    // Shown before the request below, so the rows don't wait for the network.
    this.add({ related, collections: collectionsContaining(group, groups) }, signal);

    if (recommendations.has(group.tmdbId)) return;
    const ids = await fetchTitleRecommendations(kind.catalogKind, group.tmdbId, signal);
    // An empty answer isn't stored, so a later search asks again.
    if (signal.aborted || ids.length === 0) return;
    // Kept by the home, so it outlasts this search and spares the next one the request.
    recommendations.set(group.tmdbId, ids);
    this.add({ related: await findSimilar(related) }, signal);
  }

  /**
   * Merges over what is there: `{ logo }` leaves details and related titles alone. Outside the
   * detail mode the result is kept but not drawn.
   */
  private add(found: Partial<Found>, signal: AbortSignal): void {
    if (signal.aborted) return;
    this.found = { ...this.found, ...found };
    if (this.host.mode === 'detail') this.host.page.renderDetail();
  }
}
