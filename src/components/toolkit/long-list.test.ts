import { expect, test } from 'vitest';
import { openLongList } from './long-list.fixture';

const COUNT = 50_000;

test('of 50,000 rows few are drawn, and the focus stays in view while a key is held', async () => {
  const list = openLongList(COUNT);
  const view = list.scroller.getBoundingClientRect();
  for (const start of [0, COUNT - 40]) {
    for (let position = start; position < start + 40; position++) {
      list.focus(position);
      if (position % 4 === 0) await new Promise((resolve) => requestAnimationFrame(resolve));
      const row = list.navigator.focused!.getBoundingClientRect();
      expect(list.navigator.focused!.textContent).toBe(String(position));
      expect(row.top).toBeGreaterThanOrEqual(view.top - 1);
      expect(row.bottom).toBeLessThanOrEqual(view.bottom + 1);
      expect(list.scroller.querySelectorAll('p').length).toBeLessThan(100);
    }
  }
});
