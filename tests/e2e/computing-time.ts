/**
 * What a key costs the page, in milliseconds of a quiet machine: whether a key that is held is followed in time.
 *
 *   const costOf = await computingTime(app);                     // in the live list
 *   expect(await costOf(() => app.press('down'))).toBeLessThan(33);   // a held key comes 30 times a second
 *
 * Only the page's own thread is counted. Other programs make that slower, too, so the measure is what steps through
 * the live list cost in the same run.
 */

import type { App } from './app.ts';

/** Steps through the live list. On a quiet machine, one costs a millisecond. */
const STEPS = 60;

export type CostOf = (action: () => Promise<unknown>) => Promise<number>;

export async function computingTime(app: App): Promise<CostOf> {
  const measure = await threadTime(app, 'ScriptDuration');
  const walk = async (key: string) => {
    for (let step = 0; step < STEPS; step++) await app.page.keyboard.down(key);
    await app.page.keyboard.up(key);
  };
  await walk('ArrowDown'); // until it is compiled
  await walk('ArrowUp');
  const steps = await measure(async () => {
    await walk('ArrowDown');
    await walk('ArrowUp');
  });
  const slowness = Math.max(1, steps / (2 * STEPS));
  return async (action) => (await measure(action)) / slowness;
}

/** Milliseconds that the page's thread works on an action. "TaskDuration" counts everything, not only its scripts. */
export async function threadTime({ page }: App, kind: 'ScriptDuration' | 'TaskDuration'): Promise<CostOf> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === kind)?.value ?? Number.NaN);
  };
  return async (action) => {
    const before = await worked();
    await action();
    return (await worked()) - before;
  };
}
