/** A channel list in a view as large as the application's, and channels for it. For tests. */

import '../../../css/tokens.css';
import '../../../css/main.css';
import '../../../css/channels.css';
import '../../../css/channel-list.css';
import { channelStore } from '../../services/channels/channel-store';
import { type Channel, newChannel } from '../../services/playlist/channel';
import { ChannelList, type ChannelListHandlers } from './channel-list';

/** It takes the place of the one before. */
export function openChannelList(handlers: Partial<ChannelListHandlers> = {}): {
  list: ChannelList;
  container: HTMLElement;
} {
  document.querySelector('.view')?.remove();
  document.body.insertAdjacentHTML('afterbegin', '<div class="view" style="top:96px;height:984px"></div>');
  const container = document.querySelector<HTMLElement>('.view')!;
  const list = new ChannelList(container, {
    onChannelSelect() {},
    onStopPreview() {},
    onPreviewLayout() {},
    onReload() {},
    onEpgMappingChanged() {},
    ...handlers,
  });
  return { list, container };
}

/** Puts channels written as "group > name" into the store. */
export async function showChannels(...lines: string[]): Promise<Channel[]> {
  const channels = lines.map((line, i) => {
    const [group = '', name = ''] = line.split(' > ');
    return { ...newChannel(name, `http://tv.example/${i}.ts`), group };
  });
  await channelStore.holdChannels({ channels, epgSources: [] }, () => true);
  return channels;
}

/** The list is drawn once a frame. */
export const drawn = () => new Promise((resolve) => requestAnimationFrame(resolve));
