/** The series of an account. */

import type { CatalogViewHandlers } from '../catalog/catalog-host';
import { CatalogView } from '../catalog/catalog-view';
import { SERIES } from './series';
import { SERIES_LISTS } from './series-lists';
import { SeriesPage } from './series-page';

/**
 * The page is passed as a function because it needs the host, which it gets from the base class.
 * Everything particular to series comes in through these arguments.
 */
export class SeriesView extends CatalogView {
  constructor(container: HTMLElement, handlers: CatalogViewHandlers) {
    super(container, SERIES, SERIES_LISTS, (host) => new SeriesPage(host), handlers);
  }
}
