/** The button that is Back for a viewer without a remote control. */

import { translate } from '../../i18n/translate';
import type { ChannelList } from '../live/channel-list';
import type { PlayerMenu } from '../player/menu/player-menu';
import type { PlayerController } from '../player/player-controller';
import type { Sidebar } from '../player/sidebar/sidebar';
import { CHEVRON_LEFT_ICON } from '../toolkit/glyphs';
import type { ViewStack } from './view-stack';

export interface PointerBackContext {
  readonly views: Pick<ViewStack, 'top'>;
  readonly screens: {
    readonly player: Pick<PlayerController, 'isEpisodePromptVisible' | 'subtitleOffsetOpen' | 'hideOSD'>;
    readonly channelList: Pick<ChannelList, 'versionPickerVisible'>;
    readonly sidebar: Pick<Sidebar, 'visible' | 'hide'>;
    readonly menu: Pick<PlayerMenu, 'visible' | 'hide'>;
  };
  back(): void;
}

export function mountPointerBack(onClick: () => void): void {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'pointer-back';
  button.tabIndex = -1;
  button.title = `${translate('common.back')} (Esc)`;
  button.setAttribute('aria-label', translate('common.back'));
  button.innerHTML = CHEVRON_LEFT_ICON;
  button.addEventListener('click', onClick);
  document.body.append(button);
}

/** The pointer itself has brought up the player's panels and display; they must not cost a click each. */
export function pointerBack({ views, screens, back }: PointerBackContext): void {
  const { player, channelList, sidebar, menu } = screens;
  const isAsking =
    channelList.versionPickerVisible || player.isEpisodePromptVisible || player.subtitleOffsetOpen;
  if (views.top === 'player' && !isAsking) {
    if (sidebar.visible || menu.visible) {
      sidebar.hide();
      menu.hide();
      return;
    }
    player.hideOSD();
  }
  back();
}
