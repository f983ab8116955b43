/** The pointer over the picture: near an edge it opens what the keys open, and at rest it hides. */

import { CONFIG } from '../../config/config';
import type { PlayerMenu } from '../player/menu/player-menu';
import type { PlayerController } from '../player/player-controller';
import type { Sidebar } from '../player/sidebar/sidebar';
import type { ViewStack } from './view-stack';

/** In page pixels of the fixed layout. */
const SIDEBAR_EDGE = 80;
/**
 * Also the line that arms the menu again: at 1700 an open menu stays open, yet the edge is already
 * armed for the next visit.
 */
const MENU_EDGE = 1840;
/** Left of it the pointer has left the menu. */
const MENU_LEFT = 1540;
const DISPLAY_EDGE = 900;

export interface PointerEdgesContext {
  readonly views: Pick<ViewStack, 'top'>;
  readonly screens: {
    readonly player: Pick<PlayerController, 'isVod' | 'showOSD'>;
    readonly sidebar: Pick<
      Sidebar,
      'visible' | 'show' | 'hide' | 'handlePointerMove' | 'pointerDismissX' | 'keyboardOn'
    >;
    readonly menu: Pick<PlayerMenu, 'visible' | 'show' | 'hide' | 'resetTimer'>;
  };
}

/** Where the pointer is, and over what. */
export interface PointerPlace {
  x: number;
  y: number;
  overDisplay: boolean;
  overSidebar: boolean;
  overMenu: boolean;
}

export class PointerEdges {
  private pointerIdleTimer: ReturnType<typeof setTimeout> | undefined;
  /** The right edge opens the menu once for each visit. */
  private menuArmed = true;

  constructor(private readonly context: PointerEdgesContext) {}

  /**
   * Call it once: each call adds another listener to the document, and nothing here removes one.
   */
  initSidebarTrigger(): void {
    document.addEventListener('pointermove', ({ target, clientX, clientY }) => {
      const inPlayer = this.context.views.top === 'player';
      // Comes before the return, so that a move in another view also brings the pointer back and
      // stops the timer.
      this.notePointerActivity(inPlayer);
      const over = target as Element;
      if (!inPlayer || over.closest('.pointer-back')) return;
      this.movedTo({
        x: clientX,
        y: clientY,
        overDisplay: isOverDisplay(clientY),
        overSidebar: over.closest('#player-sidebar') !== null,
        overMenu: over.closest('#player-menu') !== null,
      });
    });
  }

  /**
   * The sidebar goes first, and each panel opens only while the other is closed. The display is
   * considered last, when both have settled. Over the display, or in a film, neither edge opens
   * anything, but an open sidebar can still close.
   */
  movedTo(place: PointerPlace): void {
    const { player, sidebar, menu } = this.context.screens;
    const canOpen = !place.overDisplay && !player.isVod();
    this.moveSidebar(place, canOpen);
    this.moveMenu(place, canOpen);
    if (place.y > DISPLAY_EDGE && !sidebar.visible && !menu.visible) player.showOSD();
  }

  private moveSidebar({ x, overSidebar }: PointerPlace, canOpen: boolean): void {
    const { sidebar, menu } = this.context.screens;
    // Holds for every move left of 80, even with the sidebar open, so show() may be called again
    // on a visible sidebar.
    if (canOpen && x < SIDEBAR_EDGE && !menu.visible) {
      sidebar.show();
      sidebar.handlePointerMove(x, false);
    } else if (sidebar.visible) {
      // Asked before hiding, since a move the sidebar has used keeps it open, as does keyboardOn.
      const wasUsed = sidebar.handlePointerMove(x, overSidebar);
      if (!wasUsed && !overSidebar && x > sidebar.pointerDismissX && !sidebar.keyboardOn) sidebar.hide();
    }
  }

  private moveMenu({ x, overMenu }: PointerPlace, canOpen: boolean): void {
    const { sidebar, menu, player } = this.context.screens;
    if (x <= MENU_EDGE) this.menuArmed = true;
    // Opening disarms the edge: a menu opened at 1850 and then closed by a key stays closed at
    // 1860, until the pointer has been at 1840 or less.
    if (canOpen && x > MENU_EDGE && !sidebar.visible && this.menuArmed) {
      menu.show();
      this.menuArmed = false;
    } else if (menu.visible) {
      if (overMenu) menu.resetTimer();
      else if (!player.isVod() && x < MENU_LEFT) menu.hide();
    }
  }

  private notePointerActivity(inPlayer: boolean): void {
    const { classList } = document.documentElement;
    const { views, screens } = this.context;
    classList.remove('pointer-idle');
    clearTimeout(this.pointerIdleTimer);
    if (!inPlayer) return;
    // Each move replaces the timer, so it runs out only after a full pause. View and panels are
    // read at that moment, as keys may have changed them meanwhile.
    this.pointerIdleTimer = setTimeout(() => {
      if (views.top === 'player' && !screens.sidebar.visible && !screens.menu.visible) {
        classList.add('pointer-idle');
      }
    }, CONFIG.PLAYER.POINTER_IDLE_MS);
  }
}

/**
 * Only the height counts, with the top edge included. A missing or hidden display is never under
 * the pointer, which leaves the side edges free to open.
 */
function isOverDisplay(y: number): boolean {
  const display = document.getElementById('player-osd');
  return (
    display !== null && !display.classList.contains('hidden') && y >= display.getBoundingClientRect().top
  );
}
