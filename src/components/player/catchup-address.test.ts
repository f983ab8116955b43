import { expect, test } from 'vitest';
import { newChannel } from '../../services/playlist/channel';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { resolveStreamUrl } from './catchup-address';

const programme = { start: 1_700_000_000, end: 1_700_003_601, title: '', description: '', icon: '' };
const account: PlaylistSource = {
  id: 'pl1',
  url: 'http://tv.test',
  source: 'xtream',
  xtream: { username: 'ann', password: 'pw' },
};
const live = 'http://tv.test/live/old/old/7.ts';

test.each([
  // an address that names the same place twice
  [{ catchupSource: '/a?s={utc}&e={utcend}&again={utc}' }, '/a?s=1700000000&e=1700003601&again=1700000000'],
  [{ id: '', catchupSource: '/{channel-id}/{other}' }, '/News%20%26%20More/{other}'],
  [{ catchupSource: '' }, live],
  // 60 minutes and a second; the account's present password, not the one in the stream's address
  [
    { catchup: 'xtream', catchupSource: 'x', catchupAccountId: 'pl1', catchupStreamId: '7' },
    'http://tv.test/timeshift/ann/pw/61/2023-11-14:22-13/7.m3u8',
  ],
  // no account known
  [
    { url: 'http://tv.test/stream', catchup: 'xtream', catchupSource: '/x/{start}/{duration}.m3u8' },
    '/x/2023-11-14:22-13/61.m3u8',
  ],
])('%j is found at %s', (fields, address) => {
  const channel = { ...newChannel('News & More', live), ...fields };
  expect(resolveStreamUrl(channel, programme, [account])).toBe(address);
});
