/*
 * Times a key press in a list in two ways: one redraw of 60 rows as the focus moves on, by new
 * markup and by `morph`, and an arrow held in a `LongList` of two lengths. The elements and lists
 * are built before `compare` gets its functions, so that their set-up is no part of those
 * functions.
 */
import { test } from 'vitest';
import { compare } from '../../../tests/bench/compare';
import { STAR_ICON } from './glyphs';
import { html, raw, type SafeMarkup } from './html';
import { openLongList } from './long-list.fixture';
import { morph } from './morph';

const REDRAWS = 20;

test('60 rows are drawn again with the focus one row further', async () => {
  const rows = (focused: number) =>
    html`${Array.from(
      { length: 60 },
      (_, row) => html`<div class="${row === focused ? 'focused' : ''}" data-key="${row}" data-focusable>
        <b>${row + 1}</b><span>Channel ${row}</span>${raw(STAR_ICON)}<small>Programme ${row}</small></div>`,
    )}`;
  const redraw = (draw: (list: HTMLElement, markup: SafeMarkup) => void) => {
    const list = document.body.appendChild(document.createElement('div'));
    return () => {
      for (let focused = 0; focused < REDRAWS; focused++) {
        draw(list, rows(focused));
        list.getBoundingClientRect(); // layout is part of the price
      }
    };
  };
  await compare({
    'built anew': redraw((list, { value }) => {
      list.innerHTML = value;
    }),
    'keyed update': redraw(morph),
  });
});

test('Down is held for 60 frames', async () => {
  const hold = (count: number) => {
    const { list } = openLongList(Array.from({ length: count }, (_, i) => `80 px, ${i}`));
    list.focus(0);
    return async () => {
      for (let frame = 0; frame < 60; frame++) {
        // The list keeps its focus between runs: from position 0, 2,000 rows allow 33 runs of 60
        // steps before `move` meets the end and returns false.
        list.move('down');
        await new Promise((resolve) => requestAnimationFrame(resolve));
      }
    };
  };
  // "held" is the longest frame: on an idle machine it stays far below 50 ms, however long the list is.
  await compare({ 'in 2,000 rows': hold(2000), 'in 50,000 rows': hold(50_000) });
});
