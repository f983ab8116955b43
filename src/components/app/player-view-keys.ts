/** Keys over the full-screen picture: they go to the version picker, the sidebar, the menu or the player. */

import type { ChannelList } from '../live/channel-list';
import type { PlayerMenu } from '../player/menu/player-menu';
import type { PlayerController } from '../player/player-controller';
import type { Sidebar } from '../player/sidebar/sidebar';
import { type KeyPress, type KeyRule, takeKey } from './key-press';

export interface PlayerViewScreens {
  readonly player: Pick<PlayerController, 'handleAction' | 'isVod' | 'osdButtonsFocused' | 'canSeek'>;
  readonly channelList: Pick<ChannelList, 'versionPickerVisible' | 'handleVersionPickerAction'>;
  readonly sidebar: Pick<Sidebar, 'visible' | 'show' | 'hide' | 'handleAction' | 'handleBack'>;
  readonly menu: Pick<
    PlayerMenu,
    'visible' | 'show' | 'hide' | 'handleAction' | 'handleBack' | 'adjustingVolume'
  >;
}

type PlayerRule = KeyRule<PlayerViewScreens>;

/** In a film the menu is opened by the display's buttons alone. */
const onDemand: PlayerRule = ({ player, menu }, press) => {
  // Takes every key during a film, so no later rule can open the sidebar or change the volume.
  // With the menu open, keys other than the arrows and select are swallowed: channel_up does
  // nothing.
  if (!player.isVod()) return false;
  if (!menu.visible) player.handleAction(press.action, press.detail);
  else if (isOneOf(press, ['up', 'down', 'select', 'left', 'right'])) menu.handleAction(press.action);
  return true;
};

/**
 * While the picker is open it gets all keys, even with the sidebar open behind it.
 */
const versionPicker: PlayerRule = ({ channelList }, { action }) => {
  if (!channelList.versionPickerVisible) return false;
  channelList.handleVersionPickerAction(action);
  return true;
};

const displayButtons: PlayerRule = ({ player, sidebar, menu }, { action, detail }) => {
  // An open panel comes before the buttons, even if they still have the focus.
  if (sidebar.visible || menu.visible || !player.osdButtonsFocused()) return false;
  player.handleAction(action, detail);
  return true;
};

/**
 * Has to stand before `sides`, which would open a panel with the same keys. With a panel open it
 * declines, and left or right goes to that panel.
 */
const seeking: PlayerRule = ({ player, sidebar, menu }, press) => {
  if (!isOneOf(press, ['left', 'right']) || sidebar.visible || menu.visible || !player.canSeek())
    return false;
  player.handleAction(press.action, press.detail);
  return true;
};

/**
 * Also has to stand before `sides`: there, left or right would close the menu instead of changing
 * the volume.
 */
const volume: PlayerRule = ({ menu }, press) => {
  if (!isOneOf(press, ['left', 'right']) || !menu.visible || !menu.adjustingVolume) return false;
  menu.handleAction(press.action);
  return true;
};

/** The sidebar stands at the left, the menu at the right; a key towards the other side closes what is open. */
const sides: PlayerRule = ({ sidebar, menu }, { action }) => {
  // One press does one thing: left with the menu open closes it, and it takes another left to show
  // the sidebar.
  if (action === 'left') {
    if (menu.visible) menu.hide();
    else if (sidebar.visible) sidebar.handleAction(action);
    else sidebar.show();
  } else if (action === 'right') {
    if (sidebar.visible) sidebar.handleAction(action);
    else if (menu.visible) menu.hide();
    else menu.show();
  } else {
    return false;
  }
  return true;
};

/**
 * Up, down and select go to the open panel, and to the sidebar first if both are open. The channel
 * keys belong to the sidebar alone; with the menu open they fall through to the player.
 */
const openPanel: PlayerRule = ({ sidebar, menu }, press) => {
  if (sidebar.visible && isOneOf(press, ['up', 'down', 'channel_up', 'channel_down', 'select'])) {
    sidebar.handleAction(press.action);
  } else if (menu.visible && isOneOf(press, ['up', 'down', 'select'])) {
    menu.handleAction(press.action);
  } else {
    return false;
  }
  return true;
};

/**
 * Takes whatever is left, so it must stay last; a rule placed after it would never be asked.
 */
const picture: PlayerRule = ({ player }, { action, detail }) => {
  player.handleAction(action, detail);
  return true;
};

/**
 * The order is the priority, as the first rule that returns true ends the search. Left over a
 * seekable picture seeks, but with the sidebar open `seeking` declines and `sides` passes the key
 * to the sidebar.
 */
const RULES = [onDemand, versionPicker, displayButtons, seeking, volume, sides, openPanel, picture];

/**
 * The result of `takeKey` can be dropped because `picture` takes any key that reaches it.
 */
export function handlePlayerViewKey(screens: PlayerViewScreens, press: KeyPress): void {
  takeKey(RULES, screens, press);
}

/** Back closes the innermost panel; without one it is the player's. */
export function handlePlayerViewBack({ channelList, sidebar, menu, player }: PlayerViewScreens): void {
  if (channelList.versionPickerVisible) {
    channelList.handleVersionPickerAction('back');
  } else if (sidebar.visible) {
    // A panel that returns true has used Back for a step of its own and stays open.
    if (!sidebar.handleBack()) sidebar.hide();
  } else if (menu.visible) {
    if (!menu.handleBack()) menu.hide();
  } else {
    player.handleAction('back');
  }
}

function isOneOf({ action }: KeyPress, actions: readonly KeyPress['action'][]): boolean {
  return actions.includes(action);
}
