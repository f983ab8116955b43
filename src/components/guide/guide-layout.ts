/** What timeline and list have in common, and what they need of the guide around them. */

import type { SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import type { LongList } from '../toolkit/long-list';
import type { GroupMenu } from './group-menu';
import type { GuideModel } from './guide-model';
import type { ProgrammeActions } from './programme-actions';

/** At the bottom, rows run out under the edge. */
export const ROWS_FADE = 48;
/** Of a station: 68 px and a gap. */
export const ROW_STRIDE = 72;
/** What channel up and down move by. */
export const PAGE_ROWS = 10;

export interface GuideParts {
  readonly container: HTMLElement;
  readonly model: GuideModel;
  readonly menu: GroupMenu;
  readonly actions: ProgrammeActions;
  readonly handlers: LayoutHandlers;
}

export interface LayoutHandlers {
  /** To be drawn anew. */
  onChange(): void;
  /** The viewer goes up, out of the guide. */
  onRevealTabBar(): void;
  onManageReminders(): void;
  onToggleLayout(): void;
  onOpenSearch(): void;
  /** The selected station, live. */
  onPlayStation(): void;
}

export interface GuideLayout {
  /** The one of the stations comes first. */
  readonly lists: readonly LongList[];
  /** All controls stand in one bar; else groups and search stand above the stations, apart from the days. */
  readonly hasOneBar: boolean;
  /** The next drawing shows what is on now. */
  showNow(): void;
  /** Just before `markup`: brings what it shows in line with the data. */
  beforeDrawing(): void;
  markup(): SafeMarkup;
  afterDrawing(): void;
  handleAction(action: KeyAction): void;
  selectDay(position: number): void;
  /** The pointer is on something that only this layout has. */
  hover(target: Element): void;
  /** A click on something that only this layout has. */
  click(target: Element): void;
  /** Down from the controls. */
  enter(): void;
}
