/*
 * Draws channel rows into a real page with the real style sheet, so that sizes and picture loading
 * are the browser's own. The first test takes a panel through hold, draw, load and hold again; the
 * others check the height of a row with a field and the reason given for an empty list.
 */
import '../../../css/channels.css';
import { expect, test, vi } from 'vitest';
import { channelStore } from '../../services/channels/channel-store';
import { newChannel } from '../../services/playlist/channel';
import { StorageService } from '../../services/storage/storage-service';
import { html } from '../toolkit/html';
import { morph } from '../toolkit/morph';
import { LateLogos, onLogoFailure } from './channel-logos';
import { channelRow, emptyListMessage } from './channel-row';

const PICTURE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')}`;

test('logos come into a moving panel when it stands still, and a broken one is asked for once', async () => {
  const panel = document.body.appendChild(document.createElement('div'));
  const late = new LateLogos(() => panel);
  const draw = () => {
    const rows = [PICTURE, '/no-such-logo.png'].map((logo, index) => {
      const channel = { ...newChannel(`Channel ${index}`, 'http://tv.example'), logo };
      return channelRow({ channel, index, name: channel.name }, html`data-key="${index}"`, late);
    });
    morph(panel, html`${rows}`);
  };
  // The redraw on failure matters: revealing a picture only clears the marks of plates that wait
  // for that same picture, so the broken logo's plate loses its mark by being drawn anew as an
  // empty one.
  const failed = vi.fn(draw);
  onLogoFailure(failed);
  const pictures = () => [...panel.querySelectorAll('img')].map(({ src }) => src);

  late.hold();
  draw();
  expect(pictures()).toEqual([]);
  late.load(panel.children);
  await vi.waitFor(() => expect(pictures()).toEqual([PICTURE]));
  await vi.waitFor(() => expect(failed).toHaveBeenCalledOnce());
  expect(panel.querySelectorAll('[data-logo-src]')).toHaveLength(0);
  // Holding again hides even the decoded picture, as `isReady` is false while the panel is held.
  late.hold();
  draw();
  expect(pictures()).toEqual([]);
});

test('a field in place of the name shows whole, whatever is on', () => {
  const channel = newChannel('Meridian', 'http://tv.example');
  const field = html`<input style="height: 60px">`;
  // `detail` is given on purpose: with a field, the row must leave that line out.
  const row = { channel, index: 0, name: channel.name, detail: 'Newsroom Live', field };
  const list = document.body.appendChild(document.createElement('div'));
  morph(list, channelRow(row, html``));
  expect(list.querySelector('.channel-heading')!.clientHeight).toBeGreaterThanOrEqual(60);
});

test('an empty list blames its source only when that has no channels at all', async () => {
  StorageService.setPlaylists([{ id: 'a', url: 'http://a.tv' }]);
  StorageService.setPlaylistFailStreaks({ a: 1 });
  expect(emptyListMessage('')).toBe('channel.sourceFailed');
  const channel = { ...newChannel('One', 'http://s/1'), playlistIds: ['a'] };
  // The fail streak stays set, yet one channel in the source is enough for the milder message,
  // because the count is looked at before the reasons.
  await channelStore.holdChannels({ channels: [channel], epgSources: [] }, () => true);
  expect(emptyListMessage('a')).toBe('channel.empty');
});
