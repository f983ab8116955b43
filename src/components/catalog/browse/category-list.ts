/** The list of categories, with the viewer's own lists before them, and the button that lets it be edited. */

import { translate } from '../../../i18n/translate';
import { platform } from '../../../platform/platform';
import type { CatalogCategory } from '../../../services/catalog/catalog-index';
import { EDIT_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { LongList } from '../../toolkit/long-list';
import type { CatalogHost } from '../catalog-host';
import { type CategoryControl, categoryEditControls, partBeside, type RowPart } from './category-editing';

export interface BrowseEntry {
  key: string;
  name: string;
  category?: CatalogCategory;
  /** By the viewer: it only shows where that can be undone. */
  isHidden?: boolean;
  /** Only the viewer's own lists have them, drawn already. */
  tiles?: readonly SafeMarkup[];
}

export interface CategoryListHandlers {
  /** Another entry shows, or its controls do: to be drawn, with the focus on its row. */
  onShow(): void;
  /** The viewer goes on to the posters of what shows; false when there are none. */
  onEnter(): boolean;
  /** What shows was chosen, and has no posters. */
  onRetry(): void;
  onChange(category: CatalogCategory, control: CategoryControl): void;
  onLeaveUpwards(): void;
}

const CATEGORY_ROW_HEIGHT = 64;
const CATEGORY_LIST_FALLBACK_HEIGHT = 880;
const CATEGORY_LIST_OVERSCAN = 6;

export class CategoryList {
  readonly list: LongList;
  private entries: readonly BrowseEntry[] = [];
  private shownCategories: readonly CatalogCategory[] = [];
  /** There are categories, though all may be hidden. */
  canEdit = false;
  private shownKey = '';
  private isEditing = false;
  /** The part of an edited row that has the focus; empty for its name. */
  private part: RowPart = '';

  constructor(
    private readonly host: CatalogHost,
    fade: number,
    private readonly handlers: CategoryListHandlers,
  ) {
    const { container, nav } = host;
    this.list = new LongList({
      root: () => container,
      key: 'cb-rows',
      position: 'data-browse-index',
      pitch: CATEGORY_ROW_HEIGHT,
      assumedSize: CATEGORY_LIST_FALLBACK_HEIGHT,
      overscan: CATEGORY_LIST_OVERSCAN,
      fade,
      count: () => this.entries.length,
      items: () => (position, place) => this.row(position, place),
      positionOfKey: (key) => this.entries.findIndex((entry) => rowKey(entry) === key),
      focus: {
        get focused() {
          return nav.focused?.closest<HTMLElement>('.cb-row') ?? null;
        },
        focus: (row) => nav.focus(row && this.partOf(row)),
      },
    });
  }

  restart(): void {
    this.entries = [];
    this.shownKey = '';
    this.list.restart();
  }

  /** The entry whose posters show. */
  get shown(): BrowseEntry | undefined {
    return this.entries[this.shownIndex];
  }

  /** When the one that shows is gone, its neighbour does: the next one, else the one before. */
  setEntries(all: readonly BrowseEntry[]): void {
    const { entries: former, shownIndex } = this;
    const entries = this.isEditing ? all : all.filter(({ isHidden }) => !isHidden);
    this.entries = entries;
    this.shownCategories = all.flatMap(({ category, isHidden }) => (isHidden ? [] : (category ?? [])));
    this.canEdit = all.some(({ category }) => category);
    if (this.shown) return;
    const isHidden = former[shownIndex]?.isHidden;
    const neighbour = [...former.slice(shownIndex + 1), ...former.slice(0, Math.max(0, shownIndex)).reverse()]
      .filter((entry) => entry.isHidden === isHidden)
      .find(({ key }) => entries.some((entry) => entry.key === key));
    this.shownKey = (neighbour ?? (isHidden ? entries.at(-1) : entries[0]))?.key ?? '';
  }

  private get shownIndex(): number {
    return this.entries.findIndex(({ key }) => key === this.shownKey);
  }

  // Drawing

  markup(): SafeMarkup {
    return html`${this.canEdit ? this.editButton() : null}
      <div class="cb-list" data-key="cb-list">${this.list.markup()}</div>`;
  }

  private editButton(): SafeMarkup {
    const { isEditing } = this;
    return html`<button type="button" class="cb-edit ${isEditing ? 'is-on' : ''}" data-key="cb-edit" data-focusable
      data-browse-edit tabindex="-1">${raw(EDIT_ICON)}
      <span>${translate(isEditing ? 'channel.editDone' : 'catalog.editCategories')}</span>
      ${platform.pointer ? null : html`<span class="cb-key" title="${translate('live.greenButton')}"></span>`}
    </button>`;
  }

  private row(position: number, place: SafeMarkup): SafeMarkup | null {
    const entry = this.entries[position];
    if (!entry) return null;
    const { category, name, isHidden } = entry;
    const isShown = entry.key === this.shownKey;
    const controls =
      isShown && this.isEditing && category ? categoryEditControls(category, this.shownCategories) : null;
    return html`<div class="cb-row ${isShown ? 'is-selected' : ''} ${isHidden ? 'is-hidden' : ''}" data-key="${rowKey(entry)}" ${place}>
      <div class="cb-row-name" data-key="cbn:${entry.key}" data-focusable data-category-id="${category?.id}"
        dir="auto">${name}</div>${controls}</div>`;
  }

  // The focus

  /** At the entry that shows. */
  focus(): void {
    if (!this.list.focus(Math.max(0, this.shownIndex))) this.focusEditButton();
  }

  private focusEditButton(): void {
    this.host.nav.focusBySelector('[data-browse-edit]');
  }

  noteFocus(element: HTMLElement): void {
    this.part = controlOf(element) ?? '';
  }

  /** Drawing another row as the shown one takes the controls from the row before, and the focus from its control. */
  keepingPart(draw: () => void): void {
    const { part } = this;
    draw();
    this.part = part;
  }

  private partOf(row: HTMLElement): HTMLElement | null {
    const find = (selector: string) => row.querySelector<HTMLElement>(selector);
    const control = this.part && (find(`[data-category-control="${this.part}"]`) ?? find('.cb-control'));
    return control || find('.cb-row-name');
  }

  private get isAtEditButton(): boolean {
    return this.host.nav.focused?.hasAttribute('data-browse-edit') === true;
  }

  // Keys

  handleAction(action: KeyAction): boolean {
    if (action === 'green') {
      this.toggleEditing();
      return true;
    }
    if (action === 'back') return this.endEditing();
    return this.isAtEditButton ? this.handleAtEditButton(action) : this.handleInList(action);
  }

  /** Every key ends there. */
  private handleAtEditButton(action: KeyAction): boolean {
    if (action === 'up') this.handlers.onLeaveUpwards();
    else if (action === 'down') this.list.focus(0);
    else if (action === 'select') this.toggleEditing();
    return true;
  }

  private handleInList(action: KeyAction): boolean {
    if (action === 'up' || action === 'down') this.moveAlong(action === 'up' ? -1 : 1);
    else if (action === 'left' || action === 'right') this.moveSideways(action);
    else return false;
    return true;
  }

  private moveAlong(step: -1 | 1): void {
    const { focused } = this.list;
    const next = this.entries[focused + step];
    if (focused < 0) this.focus();
    else if (next && this.isEditing) this.show(next);
    else if (next) this.list.focus(focused + step);
    else if (step < 0 && this.canEdit) this.focusEditButton();
    else if (step < 0) this.handlers.onLeaveUpwards();
  }

  private moveSideways(direction: 'left' | 'right'): void {
    const entry = this.entries[this.list.focused];
    if (!entry) {
      this.focus();
    } else if (this.isEditing && entry.category && entry.key === this.shownKey) {
      this.part = partBeside(this.part, direction === 'left' ? -1 : 1, entry.isHidden === true);
      this.list.focus(this.list.focused);
    } else if (direction === 'right') {
      if (entry.key === this.shownKey) this.handlers.onEnter();
      else this.show(entry);
    }
  }

  // Choosing and editing

  /** False when the element isn't part of the list. */
  select(element: HTMLElement): boolean {
    if (this.isAtEditButton) {
      this.toggleEditing();
      return true;
    }
    const entry = this.entries[this.list.focused];
    if (!entry) return false;
    const control = controlOf(element);
    if (control && entry.category) this.handlers.onChange(entry.category, control);
    else if (entry.key !== this.shownKey) this.show(entry);
    else if (!this.handlers.onEnter()) this.handlers.onRetry();
    return true;
  }

  private show({ key }: BrowseEntry): void {
    this.shownKey = key;
    this.handlers.onShow();
  }

  private toggleEditing(): void {
    if (!this.canEdit) return;
    this.isEditing = !this.isEditing;
    this.part = '';
    // The controls stand in the row of what shows.
    const highlighted = this.isEditing && this.entries[this.list.focused];
    if (highlighted) this.shownKey = highlighted.key;
    const { isAtEditButton } = this;
    this.handlers.onShow();
    if (isAtEditButton) this.focusEditButton();
  }

  private endEditing(): boolean {
    if (!this.isEditing) return false;
    this.toggleEditing();
    return true;
  }
}

function rowKey({ key }: BrowseEntry): string {
  return `cb:${key}`;
}

function controlOf({ dataset }: HTMLElement): CategoryControl | undefined {
  return dataset.categoryControl as CategoryControl | undefined;
}
