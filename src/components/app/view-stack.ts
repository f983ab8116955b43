/** Which view is on the screen, and what else changes with it. */

import { applyAppearance } from '../../services/appearance/theme-service';
import type { ChannelList } from '../live/channel-list';
import type { PlayerController } from '../player/player-controller';
import type { SettingsView } from '../settings/settings-view';
import type { TabBar } from '../tab-bar/tab-bar';
import { sectionForView } from '../tab-bar/tab-sections';
import { setTabBarBackdrop } from '../toolkit/bar-backdrop';
import { hideElement, showElement } from '../toolkit/elements';
import type { AppView, ViewName } from './app-view';

/** The open views, the top one last. The player lies over the view it was opened from; any other view stands alone. */
export function stackWith(stack: readonly ViewName[], view: ViewName): readonly ViewName[] {
  if (view === 'player') return [stack.at(-1)!, view];
  return view === stack.at(-1) ? stack : [view];
}

export interface ViewStackScreens {
  readonly channelList: Pick<
    ChannelList,
    'isEditing' | 'exitEditMode' | 'dismissPrompt' | 'highlightEntryPoint'
  >;
  readonly player: Pick<PlayerController, 'closeSubtitleSearch' | 'closeSubtitleOffset'>;
  readonly epgGrid: Pick<AppView, 'dismissPrompt'>;
  readonly search: Pick<AppView, 'dismissPrompt'>;
  readonly settings: Pick<SettingsView, 'dismissPrompt' | 'startPairing' | 'stopPairing'>;
  readonly tabBar: Pick<TabBar, 'focused' | 'searchOpen' | 'setShown' | 'setActive'>;
}

export class ViewStack {
  private stack: readonly ViewName[] = ['channels'];

  constructor(
    private readonly containers: Readonly<Record<ViewName, HTMLElement>>,
    private readonly screens: ViewStackScreens,
  ) {}

  get top(): ViewName {
    return this.stack.at(-1)!;
  }

  /** What the player was opened from; nothing while another view is on top. */
  get underPlayer(): ViewName | undefined {
    return this.stack.at(-2);
  }

  showView(view: ViewName): void {
    const { channelList, settings } = this.screens;
    if (view !== 'movies' && view !== 'series') setTabBarBackdrop('');
    if (view !== 'channels' && channelList.isEditing) channelList.exitEditMode();
    // A load that ends in the settings finds whatever the viewer has opened meanwhile.
    if (view !== 'channels' && view !== 'player') channelList.dismissPrompt();
    applyAppearance(); // the settings page may have left a preview
    this.closeOverlays();
    if (view === 'settings') settings.startPairing();
    else settings.stopPairing();
    if (view !== 'player') document.documentElement.classList.remove('pointer-idle');

    for (const [name, container] of Object.entries(this.containers)) {
      if (name === view) showElement(container);
      else hideElement(container);
    }
    this.stack = stackWith(this.stack, view);
    this.updateTabBar(view);
  }

  private closeOverlays(): void {
    const { player, epgGrid, search, settings } = this.screens;
    player.closeSubtitleSearch();
    player.closeSubtitleOffset();
    for (const view of [epgGrid, search, settings]) view.dismissPrompt?.();
  }

  private updateTabBar(view: ViewName): void {
    const { tabBar, channelList } = this.screens;
    const section = sectionForView(view);
    tabBar.setShown(section !== null);
    if (view === 'channels' && !tabBar.focused) channelList.highlightEntryPoint();
    if (section && !tabBar.searchOpen) tabBar.setActive(section);
  }
}
