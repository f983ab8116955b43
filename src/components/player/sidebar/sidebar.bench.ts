/*
 * Prices one opening and closing of the sidebar, layout included, over a small channel list and
 * then a much larger one. Each list goes into the shared channel store before a sidebar is built
 * over it, and the function handed back holds just the part to be compared.
 */
import '../../../../css/tokens.css';
import '../../../../css/main.css';
import '../../../../css/channels.css';
import '../../../../css/player-panels.css';
import { test } from 'vitest';
import { compare } from '../../../../tests/bench/compare';
import { channelStore } from '../../../services/channels/channel-store';
import { newChannel } from '../../../services/playlist/channel';
import { StorageService } from '../../../services/storage/storage-service';
import { standInPlayer } from '../player.fixture';
import { Sidebar } from './sidebar';

test('the sidebar opens at the playing channel', async () => {
  document.body.innerHTML =
    '<div id="view-player" class="view"><div id="player-sidebar" class="hidden"></div></div>';
  await StorageService.init();
  StorageService.setLiveCategoryView('provider');
  const openOver = async (count: number, groups: number) => {
    const channels = Array.from({ length: count }, (_, i) => ({
      ...newChannel(`Channel ${i}`, `http://tv.example/${i}.ts`),
      group: `Group ${i % groups}`,
    }));
    await channelStore.holdChannels({ channels, epgSources: [] }, () => true);
    const view = document.querySelector<HTMLElement>('#view-player')!;
    // The playing channel sits in the middle, at index 250 of 500, so the list opens far from its
    // start.
    const player = standInPlayer({ getCurrentIndex: () => Math.floor(count / 2) });
    const sidebar = new Sidebar(view, player, { onSelectChannel() {} });
    return () => {
      sidebar.show();
      view.getBoundingClientRect(); // layout is part of the price
      sidebar.hide();
    };
  };
  await compare({ 'in 500 channels': await openOver(500, 20) });
  // Filled after the first comparison has ended: both lists use the one store, and filling it
  // earlier would run the small case over the large list.
  await compare({ 'in 20,000 channels, 400 groups': await openOver(20_000, 400) });
});
