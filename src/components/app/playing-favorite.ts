/** The star of the channel on the screen. */

import { translate } from '../../i18n/translate';
import type { Channel } from '../../services/playlist/channel';
import { streamKey } from '../../services/sources/stream-keys';
import { StorageService } from '../../services/storage/storage-service';
import type { ChannelList } from '../live/channel-list';
import type { PlayerController } from '../player/player-controller';
import type { Sidebar } from '../player/sidebar/sidebar';
import { showToast } from '../toolkit/toast';

export interface FavoriteScreens {
  readonly player: Pick<PlayerController, 'getCurrentChannel'>;
  readonly channelList: Pick<ChannelList, 'render'>;
  readonly sidebar: Pick<Sidebar, 'refresh'>;
}

export function isFavorite(channel: Channel): boolean {
  return StorageService.getFavorites().includes(streamKey(channel));
}

export function togglePlayingFavorite({ player, channelList, sidebar }: FavoriteScreens): void {
  const channel = player.getCurrentChannel();
  if (!channel) return;
  StorageService.toggleFavorite(streamKey(channel));
  const message = isFavorite(channel) ? 'channel.favoriteAdded' : 'channel.favoriteRemoved';
  showToast(translate(message, { name: channel.name }));
  channelList.render();
  sidebar.refresh();
}
