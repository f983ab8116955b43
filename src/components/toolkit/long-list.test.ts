import { expect, test } from 'vitest';
import { html } from './html';
import { ListVirtualizer } from './list-virtualizer';
import { morph } from './morph';
import { ScrollGuard } from './scroll-guard';
import { SpatialNavigator } from './spatial-navigator';

const COUNT = 50_000;
const STRIDE = 88;

/** The pieces together, as the views of long lists use them. */
function longList(scroller: HTMLElement) {
  const spacer = scroller.appendChild(document.createElement('div'));
  const rows = new ListVirtualizer({ itemSize: STRIDE, overscan: 12, fallbackViewportSize: 900 });
  const guard = new ScrollGuard();
  const navigator = new SpatialNavigator(scroller);
  spacer.style.cssText = `position: relative; height: ${rows.getTotalSize(COUNT)}px`;

  const render = () => {
    const { start, end } = rows.getRange(COUNT, scroller.clientHeight);
    const positions = Array.from({ length: end - start }, (_, i) => start + i);
    morph(
      spacer,
      html`${positions.map(
        (position) => html`<p data-key="${position}" data-focusable style="position: absolute; margin: 0;
          height: ${STRIDE}px; top: ${rows.getItemOffset(position)}px">${position}</p>`,
      )}`,
    );
  };
  scroller.addEventListener('scroll', () => {
    const offset = guard.readUserOffset(scroller, 'vertical');
    if (offset === null) return;
    rows.setScrollOffset(offset);
    render();
  });
  const focus = (position: number) => {
    if (rows.ensureVisible(position, scroller.clientHeight)) {
      render();
      guard.syncOffset(scroller, 'vertical', rows.scrollOffset);
    }
    navigator.focus(spacer.querySelector<HTMLElement>(`[data-key="${position}"]`));
  };
  render();
  return { focus, navigator };
}

test('of 50,000 rows few are drawn, and the focus stays in view while a key is held', async () => {
  const scroller = document.body.appendChild(document.createElement('div'));
  scroller.style.cssText = 'height: 900px; overflow-y: auto';
  const list = longList(scroller);
  const view = scroller.getBoundingClientRect();
  for (const start of [0, COUNT - 40]) {
    for (let position = start; position < start + 40; position++) {
      list.focus(position);
      if (position % 4 === 0) await new Promise((resolve) => requestAnimationFrame(resolve));
      const row = list.navigator.focused!.getBoundingClientRect();
      expect(list.navigator.focused!.textContent).toBe(String(position));
      expect(row.top).toBeGreaterThanOrEqual(view.top - 1);
      expect(row.bottom).toBeLessThanOrEqual(view.bottom + 1);
      expect(scroller.querySelectorAll('p').length).toBeLessThan(100);
    }
  }
});
