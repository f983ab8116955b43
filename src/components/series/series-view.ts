import { CatalogView, type CatalogViewHandlers } from '../catalog/catalog-view';

/** The series section. */
export class SeriesView extends CatalogView {
  constructor(container: HTMLElement, handlers: CatalogViewHandlers) {
    super(container, handlers, 'series');
  }
}
