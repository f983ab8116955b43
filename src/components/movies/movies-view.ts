/** The films of an account. */

import type { CatalogViewHandlers } from '../catalog/catalog-host';
import { CatalogView } from '../catalog/catalog-view';
import { FilmPage } from './film-page';
import { FILMS } from './films';

export class MoviesView extends CatalogView {
  constructor(container: HTMLElement, handlers: CatalogViewHandlers) {
    super(container, FILMS, (host) => new FilmPage(host), handlers);
  }
}
