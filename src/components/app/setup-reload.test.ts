import { expect, test } from 'vitest';
import { runDeferrableReload } from './setup-reload';

test.each<[string, boolean[], string[]]>([
  ['nobody is disturbed', [false, false], ['clear', 'reload']],
  ['the viewer is busy', [true], ['defer before_clear']],
  ['the viewer starts something while the cache is cleared', [false, true], ['clear', 'defer after_clear']],
])('a reload when %s', async (_, busy, expected) => {
  const steps: string[] = [];
  await runDeferrableReload({
    // Takes one answer per question, so a row holds as many answers as questions are expected.
    shouldDefer: () => busy.shift()!,
    defer: (stage) => steps.push(`defer ${stage}`),
    clear: async () => void steps.push('clear'),
    reload: async () => void steps.push('reload'),
  });
  expect(steps).toEqual(expected);
});
