/**
 * The screen of rows: the title in large, the rows below it, the column of actions beside them, and the focus that moves
 * among all of these.
 */

import type { CatalogRow, GenreCatalog } from '../../../services/catalog/rows/catalog-row';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { clamp } from '../../../services/clamp';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import type { KeyAction } from '../../toolkit/key-action';
import type { CardRow } from './card-row';
import { HeroFollower } from './hero-follower';
import {
  columnBelow,
  HERO,
  isHeroAway,
  type Place,
  placeAfterWheel,
  rowsEnd,
  shownTitles,
  stageOffset,
} from './home-places';
import { KeyHold } from './key-hold';
import { PeekCard } from './peek-card';
import { RowStrip } from './row-strip';
import { type ColumnActions, SideColumn } from './side-column';

export interface RowsViewHandlers {
  /** Nothing lies over the rows, and no other part of the application has the focus. */
  hasFocus(): boolean;
  isShown(): boolean;
  /** A question or menu stands over the home. */
  isBlocked(): boolean;
  isListed(title: TitleGroup): boolean;
  resolutionFor(title: TitleGroup): string;
  columnActions(): ColumnActions;
  onRevealTabBar(): void;
  /** The large picture is another one, or is in sight again; or the column opens over it. */
  onPicture(): void;
  /** The button beneath the large picture. */
  onPlay(title: TitleGroup, resume: ResumePoint | undefined): void;
  /** A card. */
  onChoose(title: TitleGroup, resume: ResumePoint | undefined): void;
  onViewAll(row: CatalogRow): void;
}

export class RowsView {
  readonly element = document.createElement('div');
  readonly side = new SideColumn();
  /** What is in force, over the large picture. */
  readonly chips = document.createElement('div');
  private catalog: GenreCatalog | null = null;
  /** What the screen shows. It stays while the column has the focus. */
  private place: Place = HERO;
  private drawnPlace: Place = HERO;
  private isInColumn = false;
  private height = 0;
  private readonly living = new AbortController();
  private readonly stage = document.createElement('div');
  private readonly notice = document.createElement('p');
  private readonly strip: RowStrip;
  private readonly follower: HeroFollower;
  private readonly peek: PeekCard;
  private readonly hold = new KeyHold((isHeld) => {
    this.element.classList.toggle('gh-holding', isHeld);
    if (isHeld) this.peek.close();
    else this.peek.schedule();
  });

  constructor(private readonly handlers: RowsViewHandlers) {
    this.strip = new RowStrip(handlers.isListed);
    this.follower = new HeroFollower(this.living.signal, {
      onPicture: handlers.onPicture,
      onPlay: handlers.onPlay,
      resolutionFor: handlers.resolutionFor,
      isShown: () => handlers.isShown() && !isHeroAway(this.place),
      hasFocus: () => handlers.hasFocus() && !this.isInColumn && this.place === HERO,
    });
    this.peek = new PeekCard(this.element, () => {
      const { row, catalog } = this;
      if (!row?.title || !catalog || this.isInColumn || this.hold.isHeld) return null;
      if (!handlers.hasFocus() || !handlers.isShown() || handlers.isBlocked()) return null;
      const { title } = row;
      return { kind: catalog.kind, title, resume: row.resumeOf(title), isListed: handlers.isListed(title) };
    });
    this.element.className = 'gh-rows-view';
    this.stage.className = 'gh-stage';
    this.notice.className = 'gh-notice';
    this.chips.className = 'gh-chips';
    const { hero } = this.follower;
    hero.element.append(this.chips);
    this.stage.append(hero.element, this.notice, this.strip.element);
    this.element.append(hero.picture.element, this.stage, this.side.element);
  }

  /** Nothing that was asked for changes it any more. */
  close(): void {
    this.living.abort();
    this.peek.close();
  }

  /** For the tab bar; empty while the picture is out of sight. */
  get picture(): string {
    return isHeroAway(this.place) ? '' : this.follower.hero.picture.address;
  }

  /** To be drawn afterwards. The focus stays on its title, and rows keep their places. */
  setCatalog(catalog: GenreCatalog, notice: string): void {
    const { strip } = this;
    const focused = this.row;
    const title = focused?.title;
    this.catalog = catalog;
    this.notice.textContent = notice;
    this.notice.style.top = `${rowsEnd(catalog.rows.length)}px`;
    strip.setRows(catalog.rows);
    this.follower.setCatalog(catalog, strip.rows);
    this.place = clamp(this.place, HERO, catalog.rows.length - 1);
    if (focused) this.restoreFocus(focused.row.id, title?.key);
  }

  /** @param key of a title; without one the row's last card had the focus */
  private restoreFocus(rowId: number, key: string | undefined): void {
    const { rows } = this.strip;
    const isThere = ({ row }: CardRow) => row.titles.some((title) => title.key === key);
    const sameRow = rows.findIndex(({ row }) => row.id === rowId);
    const place = sameRow >= 0 ? sameRow : rows.findIndex(isThere);
    const row = rows[place];
    if (!row) return;
    this.place = place;
    const titles = sameRow >= 0 ? shownTitles(row.row) : row.row.titles;
    const column = key === undefined ? row.count - 1 : titles.findIndex((title) => title.key === key);
    row.focusColumn(column >= 0 ? column : row.column);
  }

  // Drawing

  draw(): void {
    if (!this.catalog) return;
    this.height ||= this.element.clientHeight;
    this.follower.follow(this.row);
    this.side.draw(this.handlers.columnActions(), this.hasColumnFocus);
    this.drawPlaces(true);
    this.follower.draw(true);
    this.peek.schedule();
  }

  /** After every move: what has the focus, and what that brings into sight. */
  drawFocus(): void {
    if (!this.catalog) return;
    const { place, row, follower, side } = this;
    const isSameRow = place === this.drawnPlace;
    const wasOpen = side.isOpen;
    follower.follow(row);
    side.markFocus(this.hasColumnFocus);
    this.drawPlaces(false);
    if (isHeroAway(place)) follower.hide();
    else if (row && isSameRow) follower.drawSoon(row);
    else follower.draw(false);
    if (side.isOpen !== wasOpen) this.handlers.onPicture();
    this.peek.schedule();
  }

  private drawPlaces(isWhole: boolean): void {
    const { place, handlers, isInColumn, element } = this;
    const focused = handlers.hasFocus() && !isInColumn ? place : HERO;
    // Other rows above the focus move nothing that the viewer looks at.
    const isShifted = isWhole && place !== this.drawnPlace;
    element.classList.toggle('gh-shifted', isShifted);
    this.row?.reveal();
    this.strip.draw(place, focused, this.height, isWhole);
    for (const moved of [this.stage, this.follower.hero.picture.element]) {
      moved.style.transform = `translateY(${-stageOffset(place)}px)`;
    }
    if (isShifted) {
      element.getBoundingClientRect(); // all is in its place from here on
      element.classList.remove('gh-shifted');
    }
    const isAnother = isHeroAway(place) !== isHeroAway(this.drawnPlace);
    this.drawnPlace = place;
    if (isAnother) handlers.onPicture();
  }

  private get hasColumnFocus(): boolean {
    return this.isInColumn && this.handlers.hasFocus();
  }

  // Moving the focus

  /** Arrows and OK. */
  handleAction(action: KeyAction): boolean {
    switch (action) {
      case 'up':
        this.moveVertically(-1);
        return true;
      case 'down':
        this.moveVertically(1);
        return true;
      case 'left':
        this.moveSideways(-1);
        return true;
      case 'right':
        this.moveSideways(1);
        return true;
      case 'select':
        this.activate();
        return true;
      default:
        return false;
    }
  }

  private moveVertically(step: -1 | 1): void {
    this.hold.noteMove();
    const staysInside = this.isInColumn
      ? this.side.move(step) || step > 0
      : this.place === HERO
        ? this.follower.move(step) || (step > 0 && this.moveToRow(0))
        : this.moveToRow(this.place + step);
    if (staysInside) this.drawFocus();
    else this.handlers.onRevealTabBar();
  }

  /** The focus stays at its place on the screen, whatever card stands there. */
  private moveToRow(next: Place): boolean {
    const { row } = this;
    const nextRow = this.strip.rows[next];
    if (row && nextRow) {
      nextRow.focusColumn(columnBelow(row.column, row.offset, nextRow.offset, nextRow.count));
    }
    if (nextRow || next === HERO) this.place = next;
    return true;
  }

  private moveSideways(step: -1 | 1): void {
    const { row } = this;
    if (this.isInColumn) this.isInColumn = step < 0;
    else if (row && row.column + step >= 0) row.focusColumn(row.column + step);
    else if (step < 0) this.isInColumn = !this.side.isEmpty;
    this.drawFocus();
  }

  activate(): void {
    const { row, handlers } = this;
    if (this.isInColumn) {
      this.side.run();
    } else if (row) {
      if (row.title) handlers.onChoose(row.title, row.resumeOf(row.title));
      else handlers.onViewAll(row.row);
    } else {
      this.follower.activate();
    }
  }

  get isInRows(): boolean {
    return this.row !== undefined && !this.isInColumn;
  }

  /** One step of the wheel: a screenful further, at the column that the row had last. */
  turnWheel(step: -1 | 1): void {
    const next = placeAfterWheel(this.place, step, this.strip.rows.length);
    if (next === null) return;
    this.place = next;
    this.isInColumn = false;
    this.drawFocus();
  }

  pageRow(index: number, steps: number): void {
    if (this.strip.rows[index]?.page(steps)) this.drawFocus();
  }

  focusCard(row: number, column: number): void {
    this.place = row;
    this.isInColumn = false;
    this.row?.focusColumn(column);
    this.drawFocus();
  }

  /** A button of the column, or a part of the large title. */
  focusControl(id: string): void {
    this.isInColumn = this.side.focus(id);
    if (!this.isInColumn) {
      this.place = HERO;
      this.follower.focus(id === 'overview' ? 'overview' : 'play');
    }
    this.drawFocus();
  }

  /** The pointer has left the column. */
  leaveColumn(): void {
    if (!this.isInColumn) return;
    this.isInColumn = false;
    this.drawFocus();
  }

  /** To a card, from the column and from the large title. */
  focusTitles(): void {
    this.isInColumn = false;
    if (this.place === HERO) this.moveToRow(0);
    this.drawFocus();
  }

  /** Up to the large title, which is the first row's again. */
  toTop(): void {
    this.place = HERO;
    this.follower.reset();
    this.drawFocus();
  }

  /** As when it was opened. */
  restart(): void {
    this.isInColumn = false;
    this.strip.rows[0]?.restart();
    this.toTop();
  }

  // What has the focus

  /** The row that the focus is in, or to which it returns from the column. */
  private get row(): CardRow | undefined {
    return this.strip.rows[this.place];
  }
}
