/** The page of a film: what it is, its copies, and the ways to play it. */

import type { XtreamVodStream } from '../../services/xtream/xtream-records';
import type { CatalogHost, CatalogItem, TitlePage } from '../catalog/catalog-host';
import { html } from '../toolkit/html';
import { morph } from '../toolkit/morph';

export class FilmPage implements TitlePage {
  readonly prompt = null;
  private film: XtreamVodStream | null = null;

  constructor(private readonly host: CatalogHost) {}

  async openDetail(item: CatalogItem): Promise<void> {
    this.film = item as XtreamVodStream;
    this.host.home.parkHome();
    this.host.mode = 'detail';
    this.renderDetail();
  }
  renderDetail(): void {
    const { container, extras } = this.host;
    if (this.film)
      morph(container, html`<div class="detail-scroll">${extras.detailTitleBlock(this.film.name)}</div>`);
  }
  clearDetail(): void {
    this.film = null;
  }
  endRequests(): void {}
  resume(): void {
    this.renderDetail();
  }
  opinionKey(): string {
    return this.host.currentGroup?.key ?? '';
  }
  selectExtra(): boolean {
    return false;
  }
  async resumeExtras() {
    return {};
  }
  continueTiles() {
    return [];
  }
  watchlistTiles() {
    return [];
  }
}
