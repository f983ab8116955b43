/** The page of a series: what it is, its copies, its seasons and episodes. */

import type { XtreamSeries } from '../../services/xtream/xtream-records';
import type { CatalogHost, CatalogItem, TitlePage } from '../catalog/catalog-host';
import { html } from '../toolkit/html';
import { morph } from '../toolkit/morph';

export class SeriesPage implements TitlePage {
  readonly prompt = null;
  private series: XtreamSeries | null = null;

  constructor(private readonly host: CatalogHost) {}

  async openDetail(item: CatalogItem): Promise<void> {
    this.series = item as XtreamSeries;
    this.host.home.parkHome();
    this.host.mode = 'detail';
    this.renderDetail();
  }
  renderDetail(): void {
    const { container, extras } = this.host;
    if (this.series)
      morph(container, html`<div class="detail-scroll">${extras.detailTitleBlock(this.series.name)}</div>`);
  }
  clearDetail(): void {
    this.series = null;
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
