/** The star of the channel on the screen. */

import { translate } from '../../i18n/translate';
import { stationName, toggleFavoriteStation } from '../../services/stations/stations';
import type { ChannelList } from '../live/channel-list';
import type { PlayerController } from '../player/player-controller';
import type { Sidebar } from '../player/sidebar/sidebar';
import { showToast } from '../toolkit/toast';

export interface FavoriteScreens {
  readonly player: Pick<PlayerController, 'getCurrentIndex'>;
  readonly channelList: Pick<ChannelList, 'render'>;
  readonly sidebar: Pick<Sidebar, 'refresh'>;
}

/**
 * With no current channel the index is below 0, and nothing is stored, announced or redrawn.
 * Otherwise the toggle runs first, because its result picks the message.
 */
export function togglePlayingFavorite({ player, channelList, sidebar }: FavoriteScreens): void {
  const index = player.getCurrentIndex();
  if (index < 0) return;
  const message = toggleFavoriteStation(index) ? 'channel.favoriteAdded' : 'channel.favoriteRemoved';
  showToast(translate(message, { name: stationName(index) }));
  // Both lists are drawn after the toggle, so that they read the new state of the star.
  channelList.render();
  sidebar.refresh();
}
