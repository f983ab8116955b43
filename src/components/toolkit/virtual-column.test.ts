/*
 * Checks a column against a real element whose end stops it short of the offset asked for.
 */
import { expect, test } from 'vitest';
import { VirtualColumn } from './virtual-column';

test('the last rows stand at the end of the column, and the focus moves up among them without scrolling', () => {
  document.body.innerHTML =
    '<div id="column" style="height: 800px; overflow: auto"><div style="height: 10000px"></div></div>';
  const element = document.querySelector<HTMLElement>('#column')!;
  const column = new VirtualColumn({
    element: () => element,
    rowHeight: 100,
    fade: 0,
    assumedHeight: 500,
    draw: () => {},
  });
  column.center(99);
  column.writeOffset();
  // The content is 10000 pixels high and the window 800, so 9200 is as far as the element goes.
  expect([element.scrollTop, column.offset]).toEqual([9200, 9200]);
  expect([column.reveal(92), column.reveal(91), column.offset]).toEqual([false, true, 9100]);
});
