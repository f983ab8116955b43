/*
 * Shows views one after another, starting from the live list, and checks which stay open, the top
 * one last: the guide and then the player leave "epg player".
 */
import { expect, test } from 'vitest';
import { stackWith } from './view-stack';
import type { ViewName } from './views';

test.each<[ViewName[], string]>([
  [['epg'], 'epg'], // any other view stands alone
  [['epg', 'player'], 'epg player'],
  [['player', 'player'], 'player player'], // the sidebar tuned another channel
  [['player', 'settings'], 'settings'],
  [['player', 'channels', 'player'], 'channels player'],
])('showing %j leaves %s', (shown, expected) => {
  const stack = shown.reduce(stackWith, ['channels'] as readonly ViewName[]);
  expect(stack.join(' ')).toBe(expected);
});
