/** Keys that reach the view on top, or leave it. */

import type { CatalogView } from '../catalog/catalog-view';
import type { EpgGrid } from '../guide/epg-grid';
import type { ChannelList } from '../live/channel-list';
import type { PlayerController } from '../player/player-controller';
import type { SettingsView } from '../settings/settings-view';
import type { TabBar } from '../tab-bar/tab-bar';
import type { AppView, ViewName } from './app-view';
import type { KeyRule } from './key-press';
import type { ChannelPlayback } from './play-channel';
import { handlePlayerViewBack, handlePlayerViewKey, type PlayerViewScreens } from './player-view-keys';
import type { Sections } from './sections';
import type { ViewStack } from './view-stack';

type CatalogKeys = Pick<CatalogView, 'handleAction' | 'ownsColourKeys'>;

export interface ViewKeysContext {
  readonly views: Pick<ViewStack, 'top' | 'showView'>;
  readonly sections: Pick<Sections, 'rememberSettingsOrigin' | 'returnFromSettings'>;
  readonly playback: Pick<ChannelPlayback, 'openEpg'>;
  readonly screens: PlayerViewScreens & {
    readonly player: Pick<PlayerController, 'stop' | 'showOSD'>;
    readonly channelList: Pick<ChannelList, 'handleAction' | 'handleBack' | 'clearFocusRing' | 'render'>;
    readonly epgGrid: Pick<EpgGrid, 'handleAction' | 'isFilterOpen' | 'deactivateFilters'>;
    readonly settings: Pick<SettingsView, 'handleAction' | 'dismissDropdown' | 'render'>;
    readonly reminderManager: Pick<AppView, 'handleAction'>;
    readonly movies: CatalogKeys;
    readonly series: CatalogKeys;
    readonly search: Pick<AppView, 'handleAction'>;
    readonly tabBar: Pick<TabBar, 'shown' | 'focus' | 'setActive'>;
  };
  togglePlayingFavorite(): void;
  backToExit(): void;
}

/**
 * A rule answers true when it has dealt with the key and false when the key is left for others.
 */
type Rule = KeyRule<ViewKeysContext>;

/** Red opens the guide and blue the settings, where the view has no other use for them. */
export const colourKeys: Rule = (context, { action, top }) => {
  const { screens, playback } = context;
  // Matters for red and blue only. Green and yellow depend on the player being on top.
  const isFree = !ownsColourKeys(screens, top);
  // Red in the guide itself falls through to false, so the key remains available to the guide.
  // Blue does the same in the settings.
  if (action === 'red' && top !== 'epg' && isFree) {
    stopPlaying(screens);
    playback.openEpg();
  } else if (action === 'blue' && top !== 'settings' && isFree) {
    openSettings(context, top);
  } else if (action === 'green' && top === 'player' && (screens.sidebar.visible || screens.menu.visible)) {
    // Without the sidebar or the menu over the picture, green changes no favourite and the rule
    // answers false.
    context.togglePlayingFavorite();
  } else if (action === 'yellow' && top === 'player') {
    screens.player.showOSD();
  } else {
    return false;
  }
  return true;
};

/**
 * Uses up Back in whichever view is on top, even if that view had nothing to close. Other keys are
 * turned down at once.
 */
export const backInView: Rule = (context, { action, top }) => {
  if (action !== 'back') return false;
  const { screens, sections } = context;
  switch (top) {
    case 'player':
      handlePlayerViewBack(screens);
      break;
    case 'movies':
    case 'series':
    case 'search':
      screens[top].handleAction(action);
      break;
    case 'reminders':
      screens.reminderManager.handleAction(action);
      break;
    case 'epg':
      leaveGuide(context);
      break;
    case 'settings':
      // An open dropdown takes the first Back; the next one leaves the settings.
      if (!screens.settings.dismissDropdown()) sections.returnFromSettings();
      break;
    case 'channels':
      leaveLiveList(context);
  }
  return true;
};

/**
 * Hands the key to the view on top and answers true whether or not the view had a use for it, so
 * true here doesn't mean that something happened.
 */
export const topView: Rule = ({ screens }, press) => {
  const { action, detail, top } = press;
  switch (top) {
    case 'player':
      handlePlayerViewKey(screens, press);
      break;
    case 'channels':
      // The list gets the key first. Up reaches the tab bar only when the list has no use for it,
      // that is, when handleAction answers false, and when the bar is on the screen. The list's
      // focus ring goes first, so that two places don't look focused.
      if (!screens.channelList.handleAction(action, detail) && action === 'up' && screens.tabBar.shown) {
        screens.channelList.clearFocusRing();
        screens.tabBar.focus();
      }
      break;
    case 'settings':
      if (!screens.settings.handleAction(action) && action === 'up') screens.tabBar.focus();
      break;
    case 'epg':
      screens.epgGrid.handleAction(action, detail);
      break;
    case 'reminders':
      screens.reminderManager.handleAction(action);
      break;
    // Movies, series and search are left here, and their view names are also their names among the
    // screens. A further view name without such a screen fails to compile.
    default:
      screens[top].handleAction(action);
  }
  return true;
};

/**
 * The live list keeps red and blue for itself at any time, movies and series say so themselves at
 * the moment of the key press, and the other views leave them free.
 */
function ownsColourKeys(screens: ViewKeysContext['screens'], top: ViewName): boolean {
  return top === 'channels' || ((top === 'movies' || top === 'series') && screens[top].ownsColourKeys);
}

function stopPlaying({ sidebar, menu, player }: ViewKeysContext['screens']): void {
  sidebar.hide();
  menu.hide();
  player.stop();
}

function openSettings({ screens, sections, views }: ViewKeysContext, top: ViewName): void {
  // Has to run before showView, while the view to return to is still on top.
  sections.rememberSettingsOrigin();
  if (top === 'epg') screens.epgGrid.deactivateFilters();
  stopPlaying(screens);
  screens.settings.render();
  views.showView('settings');
}

function leaveGuide({ screens, views }: ViewKeysContext): void {
  // An open filter takes Back for itself, and the guide stays. Only the next Back goes on to the
  // live list.
  if (screens.epgGrid.isFilterOpen) {
    screens.epgGrid.handleAction('back');
    return;
  }
  screens.epgGrid.deactivateFilters();
  screens.tabBar.setActive('live');
  screens.channelList.render();
  views.showView('channels');
}

function leaveLiveList({ screens, backToExit }: ViewKeysContext): void {
  // Back goes outwards step by step: first whatever the list itself can leave, then the tab bar if
  // it is shown, and only then the way out of the application.
  if (screens.channelList.handleBack()) return;
  if (screens.tabBar.shown) {
    screens.channelList.clearFocusRing();
    screens.tabBar.focus();
  } else {
    backToExit();
  }
}
