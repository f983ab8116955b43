/** The results of all kinds, each in a section of its own; only what is near is drawn. */

import { CONFIG } from '../../config/config';
import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { NO_RESULTS, type SearchResults } from '../../services/search/search-results';
import { HOME_CARD_STRIDE, viewAllCard } from '../catalog/title-card';
import { html, type SafeMarkup } from '../toolkit/html';
import { type FocusHolder, LongList } from '../toolkit/long-list';
import type { NavDirection } from '../toolkit/nav-geometry';
import {
  CHANNEL_ROWS,
  type GridKind,
  RESULTS,
  type ResultCards,
  type ResultKind,
  type ResultOf,
} from './result-cards';

interface Section {
  id: string;
  label: MessageKey;
  list: LongList;
  pitch: number;
  /** Its results stand side by side. */
  isRail: boolean;
  count(): number;
}

interface RailShape {
  pitch: number;
  /** Cards in sight as a whole. */
  inSight: number;
  most: number;
}

const SCREEN_WIDTH = 1920;
/** Where the first card of a rail stands. */
const MARGIN = 96;
const TITLES: RailShape = { pitch: HOME_CARD_STRIDE, inSight: 8, most: CONFIG.XTREAM.RAIL_ITEMS };
const CHANNELS: RailShape = { pitch: 288, inSight: 6, most: 10 };
const CHANNEL_PITCH = 88;
const PROGRAMME_PITCH = 109;
const LEAST_ROWS = 4;
/** At the bottom, rows run out under the edge. */
const ROWS_FADE = 48;

export class ResultSections {
  private results: SearchResults = NO_RESULTS;
  private hasCatalog = false;
  /** Where on the screen the focus left a rail: it enters the next one there. */
  private across = MARGIN;
  private readonly withCatalog: readonly Section[];
  private readonly liveOnly: readonly Section[];

  constructor(
    private readonly container: HTMLElement,
    private readonly focus: FocusHolder,
  ) {
    const programmes = this.rows('programmes', RESULTS.programmes, PROGRAMME_PITCH);
    this.withCatalog = [
      this.rail('movies', RESULTS.movies, TITLES),
      this.rail('series', RESULTS.series, TITLES),
      this.rail('channels', RESULTS.channels, CHANNELS),
      programmes,
    ];
    this.liveOnly = [this.rows('channels', CHANNEL_ROWS, CHANNEL_PITCH), programmes];
  }

  /** @param hasCatalog films and series are searched, too: all but the programmes stand side by side then */
  show(results: SearchResults, hasCatalog: boolean): void {
    this.results = results;
    this.hasCatalog = hasCatalog;
  }

  /** Other results from now on: the first of each are in sight. */
  restart(): void {
    this.across = MARGIN;
    this.container.querySelector('.search-results')?.scrollTo(0, 0);
    for (const { list } of [...this.withCatalog, ...this.liveOnly]) list.restart();
  }

  get lists(): readonly LongList[] {
    return this.shown.map(({ list }) => list);
  }

  markup(): SafeMarkup {
    const digits = String(channelStore.channels.length).length;
    return html`<div class="search-results ${this.hasCatalog ? 'has-rails' : ''}" data-key="results"
      style="--number-digits:${digits};--rows-fade:${ROWS_FADE}px">${this.shown.map(sectionMarkup)}</div>`;
  }

  // The focus

  focusFirst(): boolean {
    return this.shown[0]?.list.focus(0) ?? false;
  }

  /** The card behind the last one of a rail. */
  focusAll(kind: GridKind): void {
    const rail = this.shown.find(({ id }) => id === `${kind}-rail`);
    rail?.list.focus(rail.count() - 1);
  }

  /** False when nothing lies that way. */
  move(direction: NavDirection): boolean {
    const { shown } = this;
    const at = shown.findIndex(({ list }) => list.focused >= 0);
    const section = shown[at];
    if (!section) return this.focusFirst();
    if (section.list.move(direction)) return true;
    if (direction === 'left' || direction === 'right') return false;
    const box = section.isRail && this.focus.focused?.getBoundingClientRect();
    if (box) this.across = box.left + box.width / 2;
    const next = shown[at + (direction === 'down' ? 1 : -1)];
    return next !== undefined && this.enter(next);
  }

  /** The focus is on the last programme that was found so far. */
  get isAtEnd(): boolean {
    const last = this.shown.at(-1);
    return last !== undefined && !last.isRail && last.list.focused === last.count() - 1;
  }

  /** A rail is entered where the focus was on the screen, rows where they begin to show. */
  private enter({ list, isRail, count }: Section): boolean {
    const position = list.positionAt(isRail ? this.across - MARGIN : 0);
    return list.focus(Math.min(position, count() - 1));
  }

  // What they consist of

  private get shown(): readonly Section[] {
    return (this.hasCatalog ? this.withCatalog : this.liveOnly).filter(({ count }) => count() > 0);
  }

  /** Behind the last card another one leads to all results, when there are more. */
  private rail<Kind extends GridKind>(
    kind: Kind,
    { keyOf, draw, label }: ResultCards<ResultOf<Kind>>,
    { pitch, inSight, most }: RailShape,
  ): Section {
    const items = () => this.results[kind].items;
    const hasMore = () => this.results[kind].hasMore;
    const cards = () => Math.min(items().length, most);
    const leadsToAll = () => items().length > most || (items().length > 0 && hasMore());
    const id = `${kind}-rail`;
    const count = () => cards() + (leadsToAll() ? 1 : 0);
    const list = new LongList({
      root: () => this.container,
      key: id,
      position: `data-${id}`,
      sideways: true,
      pitch,
      assumedSize: SCREEN_WIDTH,
      fade: SCREEN_WIDTH - inSight * pitch, // so that whole cards are scrolled
      overscan: 4,
      count,
      items: () => (position, place) =>
        position < cards()
          ? draw(items()[position]!, place)
          : viewAllCard(`${items().length}${hasMore() ? '+' : ''}`, {
              attributes: html`data-key="all:${kind}" data-search-view-all="${kind}" ${place}`,
            }),
      positionOfKey: (key) =>
        key === `all:${kind}` && leadsToAll()
          ? cards()
          : items()
              .slice(0, most)
              .findIndex((item) => keyOf(item) === key),
      focus: this.focus,
    });
    return { id, label, list, pitch, isRail: true, count };
  }

  private rows<Kind extends ResultKind>(
    kind: Kind,
    { keyOf, draw, label }: ResultCards<ResultOf<Kind>>,
    pitch: number,
  ): Section {
    const items = () => this.results[kind].items;
    const id = `${kind}-list`;
    const list = new LongList({
      root: () => this.container,
      key: id,
      position: `data-${id}`,
      pitch,
      assumedSize: LEAST_ROWS * pitch,
      fade: ROWS_FADE,
      overscan: 6,
      count: () => items().length,
      items: () => (position, place) => draw(items()[position]!, place),
      positionOfKey: (key) => items().findIndex((item) => keyOf(item) === key),
      focus: this.focus,
    });
    return { id, label, list, pitch, isRail: false, count: () => items().length };
  }
}

function sectionMarkup({ id, label, list, pitch, isRail, count }: Section): SafeMarkup {
  return html`<section class="search-section" data-key="section:${id}">
    <h2 class="card-row-title">${translate(label)}</h2>
    <div class="${isRail ? 'search-rail' : 'search-rows'}" data-key="scroll:${id}"
      style="--rows-length:${count() * pitch}px;--rows-least:${Math.min(count(), LEAST_ROWS) * pitch}px">${list.markup()}</div>
  </section>`;
}
