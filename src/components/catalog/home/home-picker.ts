/** The list of genres or of collections, laid over the rows: each opens as a grid. */

import { CONFIG } from '../../../config/config';
import { currentLocale, translate } from '../../../i18n/translate';
import type { GenreCatalog } from '../../../services/catalog/rows/catalog-row';
import { prunedCollections, withoutArticle } from '../../../services/catalog/rows/collections';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { clamp } from '../../../services/clamp';
import { closeBoxButton } from '../../toolkit/close-box';
import { html } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';
import type { GridSource } from './title-grid';

export type PickerKind = 'genre' | 'collections';

interface PickerHandlers {
  onChoose(source: GridSource): void;
  onBack(): void;
}

/**
 * The key identifies an option, since its index shifts when a later catalogue has more genres.
 * source() is called only on choosing, so drawing the list need not filter and sort the titles of
 * each genre.
 */
interface PickerOption {
  key: string;
  name: string;
  source(): GridSource;
}

/** Of the list that shows beside the focused option. */
const MARGIN_PX = 16;
const { COLLECTION_PICKER_MIN_TITLES, COLLECTION_PICKER_MAX } = CONFIG.TMDB;

export class HomePicker {
  readonly element = document.createElement('div');
  private kind: PickerKind | null = null;
  private options: readonly PickerOption[] = [];
  private index = 0;

  constructor(private readonly handlers: PickerHandlers) {
    this.element.className = 'gh-picker';
    this.element.hidden = true;
  }

  /** Also while the grid that was opened from it lies over it. */
  get isOpen(): boolean {
    return this.kind !== null;
  }

  /** To be drawn afterwards. */
  open(kind: PickerKind, catalog: GenreCatalog): void {
    // With nothing to offer the fields stay as they were, so a closed picker stays closed and
    // isOpen stays false.
    const options = pickerOptions(kind, catalog);
    if (options.length === 0) return;
    this.kind = kind;
    this.options = options;
    this.index = 0;
  }

  close(): void {
    this.kind = null;
    this.element.hidden = true;
    this.element.replaceChildren();
  }

  draw(catalog: GenreCatalog, isVisible: boolean): void {
    const { kind } = this;
    // A covered picker is only hidden: kind, options and index survive until the next visible
    // draw.
    this.element.hidden = !kind || !isVisible;
    if (!kind || !isVisible) return;
    // Read before the options are replaced. With the focus on the second option, a new genre ahead
    // of it takes the index from 1 to 2. If the option is gone, the index stays, or falls back to
    // the last one of a shorter list.
    const focused = this.options[this.index]?.key;
    this.options = pickerOptions(kind, catalog);
    const place = this.options.findIndex(({ key }) => key === focused); // others may have come before it
    this.index = place >= 0 ? place : clamp(this.index, 0, this.options.length - 1);
    const options = this.options.map(
      ({ key, name }, index) => html`<button type="button" class="gh-picker-option" data-key="gp:${key}"
        data-genre-option="${index}" data-focusable tabindex="-1">${name}</button>`,
    );
    morph(
      this.element,
      html`<div class="gh-picker-panel" data-key="gh-picker:${kind}" data-box>
        ${closeBoxButton()}
        <h2 class="gh-picker-title">${translate(kind === 'genre' ? 'genre.byGenre' : 'genre.collections')}</h2>
        <div class="gh-picker-list">${options}</div>
      </div>`,
    );
    // The template writes no focused class, so the mark is set once the morph has put the options
    // in their new order.
    this.markFocus();
  }

  handleAction(action: KeyAction): void {
    if (action === 'back') this.handlers.onBack();
    else if (action === 'select') this.choose(this.index);
    else if (action === 'up' || action === 'down') {
      // There is no way round the ends: options[-1] and the one past the last are undefined, so
      // the step is dropped.
      const next = this.index + (action === 'up' ? -1 : 1);
      if (!this.options[next]) return;
      this.index = next;
      this.markFocus();
    }
  }

  choose(index: number): void {
    // The focus moves along, so that coming back from the grid finds it on the chosen option.
    this.index = index;
    this.markFocus();
    const option = this.options[index];
    if (option) this.handlers.onChoose(option.source());
  }

  private markFocus(): void {
    const list = this.element.querySelector<HTMLElement>('.gh-picker-list');
    if (!list) return;
    for (const one of list.querySelectorAll('.focused')) one.classList.remove('focused');
    const option = list.children[this.index] as HTMLElement | undefined;
    if (!option) return;
    option.classList.add('focused');
    // Scrolls just far enough. In a list 500 high and scrolled to 0, an option at 600 with a
    // height of 60 ends at 676 with its margin, so the list scrolls to 176.
    const top = option.offsetTop - MARGIN_PX;
    const bottom = option.offsetTop + option.offsetHeight + MARGIN_PX;
    if (top < list.scrollTop) list.scrollTop = top;
    else if (bottom > list.scrollTop + list.clientHeight) list.scrollTop = bottom - list.clientHeight;
  }
}

export function pickerOptions(kind: PickerKind, catalog: GenreCatalog): readonly PickerOption[] {
  return kind === 'genre' ? genreOptions(catalog) : collectionOptions(catalog);
}

function genreOptions(catalog: GenreCatalog): PickerOption[] {
  // A positive row id is a genre's id, which titlesForGenre() looks for in the titles.
  return catalog.rows
    .filter(({ id }) => id > 0)
    .map(({ id, name }) => ({
      key: `${id}`,
      name,
      source: () => ({ heading: name, titles: titlesForGenre(catalog, id), origin: { kind: 'genre', id } }),
    }));
}

/** All released titles of a genre, also those that stand in another genre's row. */
export function titlesForGenre({ groups }: GenreCatalog, genre: number): TitleGroup[] {
  // filter() makes a new array, so sort() leaves the shared groups alone. The key settles equal
  // popularity.
  return groups
    .filter(({ unreleased, genres }) => !unreleased && genres.includes(genre))
    .sort((a, b) => b.popularity - a.popularity || a.key.localeCompare(b.key));
}

/**
 * Keyed by the array itself: another array gets new options, and an entry can go away with its
 * list.
 */
const collections = new WeakMap<readonly TitleGroup[], readonly PickerOption[]>();

/** The most popular ones, by name. Made once for each list of titles. */
function collectionOptions({ groups }: GenreCatalog): readonly PickerOption[] {
  let options = collections.get(groups);
  if (!options) {
    const order = new Intl.Collator(currentLocale());
    // Cut before sorting by name: of Z, M and A in this order, a maximum of 2 would offer M and Z;
    // sorting first would leave A and M.
    options = prunedCollections(groups, COLLECTION_PICKER_MIN_TITLES)
      .slice(0, COLLECTION_PICKER_MAX)
      .map(({ key, name, titles }) => ({
        key,
        name,
        source: (): GridSource => ({ heading: name, titles, origin: { kind: 'collection', key } }),
      }))
      .sort((a, b) => order.compare(withoutArticle(a.name), withoutArticle(b.name)));
    collections.set(groups, options);
  }
  return options;
}
