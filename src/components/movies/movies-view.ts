import { CatalogView, type CatalogViewHandlers } from '../catalog/catalog-view';

/** The films section. */
export class MoviesView extends CatalogView {
  constructor(container: HTMLElement, handlers: CatalogViewHandlers) {
    super(container, handlers, 'movies');
  }
}
