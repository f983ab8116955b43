import { expect, test } from 'vitest';
import { runDeferrableReload, shouldDeferSetupReload, type ViewerActivity } from './setup-reload';

test.each<[Partial<ViewerActivity>, boolean]>([
  [{ top: 'channels' }, false],
  [{ top: 'settings' }, false],
  [{ top: 'channels', watching: true }, true],
  [{ top: 'settings', searching: true }, true],
  [{ top: 'movies' }, true],
  [{ top: 'reminders' }, true],
])('a viewer who does %j is busy: %s', (activity, expected) => {
  expect(shouldDeferSetupReload({ top: 'channels', watching: false, searching: false, ...activity })).toBe(
    expected,
  );
});

test.each<[string, boolean[], string[]]>([
  ['nobody is disturbed', [false, false], ['clear', 'reload']],
  ['the viewer is busy', [true], ['defer before_clear']],
  ['the viewer starts something while the cache is cleared', [false, true], ['clear', 'defer after_clear']],
])('a reload when %s', async (_, busy, expected) => {
  const steps: string[] = [];
  await runDeferrableReload({
    shouldDefer: () => busy.shift()!,
    defer: (stage) => steps.push(`defer ${stage}`),
    clear: async () => void steps.push('clear'),
    reload: async () => void steps.push('reload'),
  });
  expect(steps).toEqual(expected);
});
