/** Which view is on the screen, and what else changes with it. */

import { applyAppearance } from '../../services/appearance/theme-service';
import type { TabBar, TabSection } from '../tab-bar/tab-bar';
import { setTabBarBackdrop } from '../toolkit/bar-backdrop';
import { hideElement, showElement } from '../toolkit/elements';
import type { ViewEntry } from './app-view';
import type { ViewEntries, ViewName } from './views';

/** The open views, the top one last. The player lies over the view it was opened from; any other view stands alone. */
export function stackWith(stack: readonly ViewName[], view: ViewName): readonly ViewName[] {
  if (view === 'player') return [stack.at(-1)!, view];
  return view === stack.at(-1) ? stack : [view];
}

export class ViewStack {
  private stack: readonly ViewName[] = ['channels'];

  constructor(
    readonly entries: ViewEntries,
    private readonly tabBar: Pick<TabBar, 'searchOpen' | 'setShown' | 'setActive'>,
  ) {}

  /** The name of the view on top. */
  get top(): ViewName {
    return this.stack.at(-1)!;
  }

  /** The view on top. */
  get shown(): ViewEntry {
    return this.entries[this.top];
  }

  /** Where the viewer belongs: the view on top, or what the player was opened from. */
  get home(): ViewName {
    const home = this.stack[0]!;
    return home === 'player' ? 'channels' : home; // the sidebar tuned another channel
  }

  get all(): readonly ViewEntry[] {
    return Object.values(this.entries);
  }

  get tabs(): readonly TabSection[] {
    return this.all.flatMap(({ tab }) => tab ?? []);
  }

  withTab(section: string): ViewEntry {
    return this.all.find(({ tab }) => tab?.id === section)!;
  }

  open(view: ViewName): void {
    this.entries[view].open?.();
  }

  showView(view: ViewName): void {
    const { shown: earlier, tabBar } = this;
    const next = this.entries[view];
    if (!next.hasBackdrop) setTabBarBackdrop('');
    if (next !== earlier) earlier.onHidden?.();
    applyAppearance(); // the settings page may have left a preview
    for (const entry of this.all) {
      if (entry !== next) entry.view.dismissPrompt?.();
    }
    for (const entry of this.all) {
      if (entry === next) showElement(entry.container);
      else hideElement(entry.container);
    }
    this.stack = stackWith(this.stack, view);
    tabBar.setShown(next.tab !== undefined, this.home === 'search');
    next.onShown?.();
    if (next.tab && !tabBar.searchOpen) tabBar.setActive(next.tab.id);
  }
}
