/** What can be done on the home besides choosing a title: a column of buttons that slides in over the left edge. */

import { translate } from '../../../i18n/translate';
import { platform } from '../../../platform/platform';
import { clamp } from '../../../services/clamp';
import {
  ARROW_UP_ICON,
  BOOKMARK_ICON,
  BOOKMARK_PLUS_ICON,
  CHECK_ICON,
  COPY_ICON,
  GLOBE_OUTLINE_ICON,
  GRID_ICON,
  LIST_ICON,
  UHD_ICON,
} from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import { COLOUR_KEY_NAMES, type ColourKey, type KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';

export type ColumnActionId =
  'watchlist' | 'watchlist-mode' | 'fourk' | 'top' | 'languages' | 'genre' | 'collections' | 'browse';

export interface ColumnAction {
  label: string;
  /** A check shows that it is on. */
  isOn?: boolean;
  run(): void;
}

/** Those that there are now. */
export type ColumnActions = Readonly<Partial<Record<ColumnActionId, ColumnAction>>>;

/** From top to bottom. */
const BUTTONS: readonly (readonly [id: ColumnActionId, icon: string, key?: ColourKey])[] = [
  ['watchlist', BOOKMARK_ICON, 'red'],
  ['watchlist-mode', BOOKMARK_PLUS_ICON, 'green'],
  ['fourk', UHD_ICON, 'yellow'],
  ['top', ARROW_UP_ICON, 'blue'],
  ['languages', GLOBE_OUTLINE_ICON],
  ['genre', GRID_ICON],
  ['collections', COPY_ICON],
  ['browse', LIST_ICON],
];

export class SideColumn {
  readonly element = document.createElement('nav');
  private actions: ColumnActions = {};
  /**
   * The buttons now drawn, in the order of BUTTONS; index counts within this list and not within
   * BUTTONS.
   */
  private ids: readonly ColumnActionId[] = [];
  private index = 0;

  constructor() {
    this.element.className = 'gh-side';
  }

  get isEmpty(): boolean {
    return this.ids.length === 0;
  }

  /**
   * Replaces the actions and redraws. The focus follows its button by id, since the same index may
   * mean another button once some have come or gone.
   */
  draw(actions: ColumnActions, isOpen: boolean): void {
    this.actions = actions;
    // Read before ids is replaced: the old index only fits the old list.
    const focused = this.ids[this.index];
    this.ids = BUTTONS.map(([id]) => id).filter((id) => actions[id]);
    const place = focused ? this.ids.indexOf(focused) : -1; // others may have come before it
    // If the focused button is gone, the index stays but is kept within the list: with focus on
    // the last of four (3) and two left, it becomes 1.
    this.index = place >= 0 ? place : clamp(this.index, 0, this.ids.length - 1);
    const buttons = BUTTONS.map(([id, icon, key]) => {
      const action = actions[id];
      return action && button(id, icon, action, key);
    });
    morph(this.element, html`<div class="gh-side-panel">${buttons}</div>`);
    // Comes after morph, because the markup carries no focus class and new buttons would stay
    // unmarked.
    this.markFocus(isOpen);
  }

  get isOpen(): boolean {
    return this.element.classList.contains('is-open');
  }

  /**
   * Since move and focus change only the index, this has to be called after them for the change to
   * be seen. A closed column marks no button, but keeps its index for the next opening.
   */
  markFocus(isOpen: boolean): void {
    this.element.classList.toggle('is-open', isOpen);
    for (const one of this.element.querySelectorAll<HTMLElement>('[data-hero-action]')) {
      one.classList.toggle('focused', isOpen && one.dataset.heroAction === this.ids[this.index]);
    }
  }

  /** False at either end. */
  move(step: -1 | 1): boolean {
    // Past either end, or in an empty column, the lookup gives undefined and the index stays as it
    // was.
    if (!this.ids[this.index + step]) return false;
    this.index += step;
    return true;
  }

  /** False when it is no button of this column. */
  focus(id: string): boolean {
    // The cast checks nothing: an unknown id, or one without an action now, gives -1 and leaves
    // the focus alone.
    const index = this.ids.indexOf(id as ColumnActionId);
    if (index >= 0) this.index = index;
    return index >= 0;
  }

  run(): void {
    const id = this.ids[this.index];
    if (id) this.actions[id]?.run();
  }

  /** What the colour key stands for, if that is there. */
  runKey(key: KeyAction): void {
    // Searches BUTTONS and ignores the focus, so a colour key works while the column is closed:
    // yellow runs fourk wherever the index is.
    const id = BUTTONS.find(([, , bound]) => bound === key)?.[0];
    if (id) this.actions[id]?.run();
  }
}

function button(
  id: ColumnActionId,
  icon: string,
  { label, isOn }: ColumnAction,
  key: ColourKey | undefined,
): SafeMarkup {
  // The id in data-hero-action is what markFocus compares with the focused one.
  return html`<button type="button" class="gh-side-button" data-hero-action="${id}" data-key="gh-side:${id}" data-focusable
    tabindex="-1">
    <span class="gh-side-icon">${raw(icon)}</span><span class="gh-side-label">${label}</span>
    ${isOn ? html`<span class="gh-side-check">${raw(CHECK_ICON)}</span>` : null}
    ${key && !platform.pointer ? html`<span class="gh-side-key" data-colour="${key}">${translate(COLOUR_KEY_NAMES[key])}</span>` : null}
  </button>`;
}
