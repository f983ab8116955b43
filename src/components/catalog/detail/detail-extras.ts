/** What a title's page shows that isn't the provider's: names, plot, opinions, cast, similar titles. */

import { cleanTitleName } from '../../../services/catalog/title-names';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { CatalogHost, ExtrasPart } from '../catalog-host';

export class DetailExtras implements ExtrasPart {
  readonly isPersonOpen = false;

  constructor(private readonly host: CatalogHost) {}

  beginDetailExtras(_versionId: string, _isSameTitle: boolean): void {}
  endRequests(): void {}
  detailTitleBlock(copyName: string): SafeMarkup {
    return html`<h1 class="detail-title">${this.detailDisplayName(copyName)}</h1>`;
  }
  detailDisplayName(copyName: string): string {
    return this.host.currentGroup?.displayName || cleanTitleName(copyName) || copyName;
  }
  detailRating(providerRating: string): string {
    return providerRating;
  }
  detailOverview(providerPlot: string): string {
    return this.host.currentGroup?.overview || providerPlot;
  }
  detailBackdropUrl(): string {
    return '';
  }
  detailTrailerKey(): string {
    return '';
  }
  titleTmdbId(providerTmdbId: string): string {
    return this.host.currentGroup?.tmdbId || providerTmdbId;
  }
  originalTitleLine(): string {
    return '';
  }
  plotBlock(overview: string): SafeMarkup | null {
    return overview ? html`<p class="detail-plot">${overview}</p>` : null;
  }
  opinionButtons(): SafeMarkup | null {
    return null;
  }
  toggleOpinion(_opinion: 1 | -1): void {}
  detailExtras(): SafeMarkup | null {
    return null;
  }
  afterDrawing(): void {}
  closePerson(): boolean {
    return false;
  }
  select(_element: HTMLElement): boolean {
    return false;
  }
}
