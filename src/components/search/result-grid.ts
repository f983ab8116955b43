/** All results of one kind, over the whole screen. */

import { colon, quoted } from '../../i18n/punctuation';
import { translate } from '../../i18n/translate';
import { NO_RESULTS, type SearchResults } from '../../services/search/search-results';
import { CARD_GRID } from '../catalog/title-card';
import { html, type SafeMarkup } from '../toolkit/html';
import { type FocusHolder, LongList } from '../toolkit/long-list';
import { type GridKind, RESULTS, type ResultCards, type ResultOf } from './result-cards';

/**
 * Takes over the rest of the card grid's shape and changes the columns and the row height: six
 * columns of 288 are 1728 wide.
 */
const CHANNEL_GRID: typeof CARD_GRID = { ...CARD_GRID, columns: { count: 6, pitch: 288 }, pitch: 268 };
const SHAPES: Record<GridKind, typeof CARD_GRID> = {
  movies: CARD_GRID,
  series: CARD_GRID,
  channels: CHANNEL_GRID,
};

export class ResultGrid {
  /** Null while it is closed. */
  kind: GridKind | null = null;
  private results: SearchResults = NO_RESULTS;
  private readonly lists: Record<GridKind, LongList>;

  constructor(
    private readonly container: HTMLElement,
    private readonly focus: FocusHolder,
  ) {
    // The lists are built once and kept for the life of the grid. They read the results through
    // functions, so new results need no new lists.
    this.lists = {
      movies: this.listOf('movies', RESULTS.movies),
      series: this.listOf('series', RESULTS.series),
      channels: this.listOf('channels', RESULTS.channels),
    };
  }

  /** The open one's. */
  get list(): LongList | null {
    return this.kind && this.lists[this.kind];
  }

  /** The focus is in the last two rows of what was found so far. */
  get isNearEnd(): boolean {
    // With 30 channels in six columns the limit is 30 - 12 = 18, so positions 18 to 29 ask for
    // more. With ten the limit is -2, and any focus counts as near the end.
    const { kind, list } = this;
    if (!kind || !list) return false;
    return list.focused >= this.results[kind].items.length - 2 * SHAPES[kind].columns.count;
  }

  open(kind: GridKind): void {
    this.kind = kind;
    // The list is kept between openings, so it is set back to its beginning here.
    this.lists[kind].restart();
  }

  show(results: SearchResults): void {
    this.results = results;
    // A grid whose kind has nothing left closes by itself, and the view then draws the sections or
    // a notice.
    if (this.kind && results[this.kind].items.length === 0) this.kind = null;
  }

  markup(kind: GridKind, query: string): SafeMarkup {
    return html`<div class="search-grid" data-key="grid:${kind}">
      <header class="card-grid-head">
        <h1 class="card-grid-title">${translate(RESULTS[kind].label)}${colon()}${quoted(query)}</h1>
      </header>
      <div class="card-grid" data-key="grid-cards:${kind}">${this.lists[kind].markup()}</div>
    </div>`;
  }

  private listOf<Kind extends GridKind>(kind: Kind, { keyOf, draw }: ResultCards<ResultOf<Kind>>): LongList {
    // A function and not a stored array: show() replaces the results, and a stored array would
    // keep drawing the old ones.
    const items = () => this.results[kind].items;
    return new LongList({
      ...SHAPES[kind],
      root: () => this.container,
      key: `${kind}-grid`,
      position: `data-${kind}-grid`,
      count: () => items().length,
      items: () => (position, place) => draw(items()[position]!, place),
      // Gives -1 for a key that is no longer among the results.
      positionOfKey: (key) => items().findIndex((item) => keyOf(item) === key),
      focus: this.focus,
    });
  }
}
