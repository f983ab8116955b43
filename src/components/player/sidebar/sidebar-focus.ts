/** Where the keys are in the sidebar: in which pane, and at which row of each. */

import { query, queryAll } from '../../toolkit/elements';
import type { SidebarPane } from './sidebar-events';

/** Position of the search field above the channels. */
export const SEARCH_FIELD = -1;

export class SidebarFocus {
  pane: SidebarPane = 'channels';
  /** The pointer has left, and took the mark with it. */
  private isCleared = false;
  private readonly positions: Record<SidebarPane, number> = { channels: 0, groups: 0 };

  constructor(private readonly find: () => HTMLElement | null) {}

  get position(): number {
    return this.positions[this.pane];
  }

  get isInSearchField(): boolean {
    return this.pane === 'channels' && this.position === SEARCH_FIELD;
  }

  enter(pane: SidebarPane): void {
    this.pane = pane;
    this.isCleared = false;
  }

  /** Chooses a row for when the keys are in its pane. */
  place(pane: SidebarPane, position: number): void {
    this.positions[pane] = position;
  }

  clear(): void {
    this.isCleared = true;
  }

  /** The row to draw as focused; null in a pane without the keys. */
  shownIn(pane: SidebarPane): number | null {
    return pane === this.pane && !this.isCleared ? this.position : null;
  }

  /** Moves the mark without a new drawing. */
  mark(): void {
    const panel = this.find();
    if (!panel) return;
    for (const marked of queryAll('.focused', panel)) marked.classList.remove('focused');
    this.row()?.classList.add('focused');
  }

  private row(): HTMLElement | null {
    const panel = this.find();
    if (!panel || this.isCleared) return null;
    const attribute = this.pane === 'groups' ? 'data-group-pos' : 'data-sidebar-pos';
    return query(`[${attribute}="${this.position}"]`, panel);
  }
}
