/** The full-screen picture as a view: which of its panels takes a key, and what the pointer opens at its edges. */

import { CONFIG } from '../../config/config';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import { isKeyHeld } from '../toolkit/key-input';
import type { AppView } from './app-view';
import type { Screens } from './screens';

/** In page pixels of the fixed layout. */
const SIDEBAR_EDGE = 80;
const MENU_EDGE = 1840;
/** Left of it the pointer has left the menu. */
const MENU_LEFT = 1540;
const DISPLAY_EDGE = 900;

/** Where the pointer is, and over what. */
export interface PointerPlace {
  x: number;
  y: number;
  overDisplay: boolean;
  overSidebar: boolean;
  overMenu: boolean;
}

export class PlayerView implements AppView {
  private pointerIdleTimer: ReturnType<typeof setTimeout> | undefined;
  /** The right edge opens the menu once for each visit. */
  private menuArmed = true;

  constructor(
    private readonly screens: Pick<Screens, 'player' | 'sidebar' | 'menu' | 'channelList'>,
    private readonly handlers: { onToggleFavorite(): void },
  ) {}

  /** The question about the next episode, or the panel that moves subtitles. */
  get isPromptVisible(): boolean {
    const { player } = this.screens;
    return player.isEpisodePromptVisible || player.subtitleOffsetOpen;
  }

  /** The panels go, too: an episode may end, or a reminder call, while one is open. */
  dismissPrompt(): void {
    const { player, sidebar, menu } = this.screens;
    player.closeSubtitleSearch();
    player.closeSubtitleOffset();
    sidebar.hide();
    menu.hide();
  }

  // Keys

  handleAction(action: KeyAction, detail?: KeyDetail): void {
    const { player, channelList, sidebar, menu } = this.screens;
    const hasPanel = sidebar.visible || menu.visible;
    if (player.isEpisodePromptVisible) player.handleAction(action, detail);
    else if (player.subtitleOffsetOpen) player.handleSubtitleOffsetAction(action);
    else if (action === 'green' && hasPanel) this.handlers.onToggleFavorite();
    else if (action === 'yellow') this.showInfo();
    else if (action === 'back') this.handleBack();
    else if (player.isVod() && menu.visible) this.moveInFilmMenu(action);
    else if (player.isVod()) player.handleAction(action, detail);
    else if (channelList.versionPickerVisible) channelList.handleVersionPickerAction(action);
    else if (!hasPanel && player.osdButtonsFocused()) player.handleAction(action, detail);
    else if (action === 'left' || action === 'right') this.moveSideways(action);
    else if (!this.moveInPanel(action)) player.handleAction(action, detail);
  }

  /** The display hides while a panel has the viewer's attention. */
  private showInfo(): void {
    const { player, sidebar, menu } = this.screens;
    sidebar.hide();
    menu.hide();
    player.handleAction('yellow');
  }

  /** Back closes the innermost panel; without one it is the player's. */
  private handleBack(): void {
    const { player, channelList, sidebar, menu } = this.screens;
    if (channelList.versionPickerVisible) {
      channelList.handleVersionPickerAction('back');
    } else if (sidebar.visible) {
      if (!sidebar.handleBack()) sidebar.hide();
    } else if (menu.visible) {
      if (!menu.handleBack()) menu.hide();
    } else {
      player.handleAction('back');
    }
  }

  /** In a film the menu is opened by the display's buttons alone, so no side closes it. */
  private moveInFilmMenu(action: KeyAction): void {
    if (isOneOf(action, ['up', 'down', 'select', 'left', 'right'])) this.screens.menu.handleAction(action);
  }

  /**
   * The sidebar stands at the left, the menu at the right; a key towards the other side closes what is open. A held key
   * takes one such step only: it would open and close the panels in turn.
   */
  private moveSideways(action: 'left' | 'right'): void {
    const { player, sidebar, menu } = this.screens;
    const hasPanel = sidebar.visible || menu.visible;
    if (menu.visible && menu.adjustingVolume) menu.handleAction(action);
    else if (!hasPanel && player.canSeek()) player.handleAction(action);
    else if (isKeyHeld()) return;
    else if (menu.visible && (action === 'left' || !sidebar.visible)) menu.hide();
    else if (sidebar.visible) sidebar.handleAction(action);
    else if (action === 'left') sidebar.show();
    else menu.show();
  }

  /** False when no open panel has a use for the key. */
  private moveInPanel(action: KeyAction): boolean {
    const { sidebar, menu } = this.screens;
    const isChannelKey = isOneOf(action, ['channel_up', 'channel_down']);
    if (!isChannelKey && !isOneOf(action, ['up', 'down', 'select'])) return false;
    if (sidebar.visible) sidebar.handleAction(action);
    else if (menu.visible && !isChannelKey) menu.handleAction(action);
    else return false;
    return true;
  }

  // The pointer

  movePointer({ target, clientX, clientY }: PointerEvent): void {
    this.hidePointerAtRest();
    const over = target as Element;
    if (over.closest('.pointer-back')) return;
    this.pointerAt({
      x: clientX,
      y: clientY,
      overDisplay: isOverDisplay(clientY),
      overSidebar: over.closest('#player-sidebar') !== null,
      overMenu: over.closest('#player-menu') !== null,
    });
  }

  pointerAt(place: PointerPlace): void {
    const { player, sidebar, menu } = this.screens;
    const canOpen = !place.overDisplay && !player.isVod();
    this.openSidebar(place, canOpen);
    this.openMenu(place, canOpen);
    if (place.y > DISPLAY_EDGE && !sidebar.visible && !menu.visible) player.showOSD();
  }

  /** Another view comes on the screen. */
  forgetPointer(): void {
    clearTimeout(this.pointerIdleTimer);
    document.documentElement.classList.remove('pointer-idle');
  }

  /** The pointer itself has brought up the panels and the display; they must not cost a click each. */
  pointerBack(): boolean {
    const { player, channelList, sidebar, menu } = this.screens;
    if (channelList.versionPickerVisible || this.isPromptVisible) return false;
    if (!sidebar.visible && !menu.visible) {
      player.hideOSD();
      return false;
    }
    sidebar.hide();
    menu.hide();
    return true;
  }

  private openSidebar({ x, overSidebar }: PointerPlace, canOpen: boolean): void {
    const { sidebar, menu } = this.screens;
    if (canOpen && x < SIDEBAR_EDGE && !menu.visible) {
      sidebar.show();
      sidebar.handlePointerMove(x, false);
    } else if (sidebar.visible) {
      const wasUsed = sidebar.handlePointerMove(x, overSidebar);
      if (!wasUsed && !overSidebar && x > sidebar.pointerDismissX && !sidebar.keyboardOn) sidebar.hide();
    }
  }

  private openMenu({ x, overMenu }: PointerPlace, canOpen: boolean): void {
    const { sidebar, menu, player } = this.screens;
    if (x <= MENU_EDGE) this.menuArmed = true;
    if (canOpen && x > MENU_EDGE && !sidebar.visible && this.menuArmed) {
      menu.show();
      this.menuArmed = false;
    } else if (menu.visible) {
      if (overMenu) menu.resetTimer();
      else if (!player.isVod() && x < MENU_LEFT) menu.hide();
    }
  }

  /** From now on, as the pointer may already rest when the picture comes. */
  hidePointerAtRest(): void {
    const { sidebar, menu } = this.screens;
    this.forgetPointer();
    this.pointerIdleTimer = setTimeout(() => {
      if (sidebar.visible || menu.visible) this.hidePointerAtRest();
      else document.documentElement.classList.add('pointer-idle');
    }, CONFIG.PLAYER.POINTER_IDLE_MS);
  }
}

function isOneOf(action: KeyAction, actions: readonly KeyAction[]): boolean {
  return actions.includes(action);
}

function isOverDisplay(y: number): boolean {
  const display = document.getElementById('player-osd');
  return (
    display !== null && !display.classList.contains('hidden') && y >= display.getBoundingClientRect().top
  );
}
