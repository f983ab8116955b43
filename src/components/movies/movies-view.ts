/** The films of an account. */

import type { CatalogViewHandlers } from '../catalog/catalog-host';
import { CatalogView } from '../catalog/catalog-view';
import { FILM_LISTS } from './film-lists';
import { FilmPage } from './film-page';
import { FILMS } from './films';

/**
 * The page is passed as a factory because its host comes from the base class, which calls it with
 * one.
 */
export class MoviesView extends CatalogView {
  constructor(container: HTMLElement, handlers: CatalogViewHandlers) {
    super(container, FILMS, FILM_LISTS, (host) => new FilmPage(host), handlers);
  }
}
