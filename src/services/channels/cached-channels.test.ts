/*
 * Checks that reuseChannels puts the objects at hand into the copied list, first by equal address
 * and then, for those left over, by stream key.
 */
import { expect, test } from 'vitest';
import { newChannel } from '../playlist/channel';
import { runGeneratorSync } from '../timing/page-turns';
import { reuseChannels } from './cached-channels';

const channels = (...paths: string[]) => paths.map((path) => newChannel(path, `http://tv.example/${path}`));

test('channels at hand stand in for their copies, with the tokens they have now', () => {
  const copies = channels('1?token=old', '2', '3', 'play?key=a', 'play?key=b');
  const atHand = channels('1?token=new', '3', 'play?key=a');
  const [renewed, third, keyed] = atHand;
  const reused = runGeneratorSync(reuseChannels(copies, atHand));
  expect(reused).toEqual([renewed, copies[1], third, keyed, copies[4]]);
  // toEqual would also accept equal copies, so identity is checked apart.
  expect([reused[0] === renewed, reused[2] === third, reused[3] === keyed]).toEqual([true, true, true]);
});
