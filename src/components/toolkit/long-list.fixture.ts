import { html } from './html';
import { ListVirtualizer } from './list-virtualizer';
import { morph } from './morph';
import { ScrollGuard } from './scroll-guard';
import { SpatialNavigator } from './spatial-navigator';

const STRIDE = 88;

/** A list of `count` rows in a window of 900 px, put together as the views of long lists do it. */
export function openLongList(count: number) {
  const scroller = document.body.appendChild(document.createElement('div'));
  scroller.style.cssText = 'height: 900px; overflow-y: auto';
  const spacer = scroller.appendChild(document.createElement('div'));
  const rows = new ListVirtualizer({ itemSize: STRIDE, overscan: 12, fallbackViewportSize: 900 });
  const guard = new ScrollGuard();
  const navigator = new SpatialNavigator(scroller);
  spacer.style.cssText = `position: relative; height: ${rows.getTotalSize(count)}px`;

  const render = () => {
    const { start, end } = rows.getRange(count, scroller.clientHeight);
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
  return { scroller, focus, navigator };
}
