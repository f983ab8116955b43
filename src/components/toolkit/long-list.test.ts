/*
 * Drives a `LongList` in a laid-out page and compares the focus with what is drawn and how far the
 * element has scrolled. `focus` and `move` draw at once, so their results can be checked
 * immediately, while a change of `scrollTop` reaches the list by a scroll event and needs a wait.
 * `render` stands for the view: it lets the list note its state, morphs the page, and has the list
 * put scrolling and focus right.
 */
import { expect, test, vi } from 'vitest';
import { openLongList } from './long-list.fixture';

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

function isInView(item: HTMLElement, scroller: HTMLElement): boolean {
  const view = scroller.getBoundingClientRect();
  const box = item.getBoundingClientRect();
  // One pixel of tolerance on each side allows for fractional positions.
  return (
    box.top >= view.top - 1 &&
    box.bottom <= view.bottom + 1 &&
    box.left >= view.left - 1 &&
    box.right <= view.right + 1
  );
}

test.each([
  { shape: 'rows', options: {}, keys: ['down'] },
  { shape: 'rows of different heights', options: { pitch: () => 60, gap: 6 }, keys: ['down'] },
  {
    shape: 'a grid',
    options: { columns: { count: 4, pitch: 220 } },
    keys: ['down', 'right', 'down', 'left'],
  },
  {
    shape: 'a grid that glides',
    options: { columns: { count: 4, pitch: 220 }, glides: true },
    keys: ['down', 'right', 'down', 'left'],
  },
  { shape: 'cards side by side', options: { sideways: true, pitch: 110 }, keys: ['right'] },
] as const)(
  'of 50,000 items few are drawn, and the focus stays in view while a key is held: $shape',
  async ({ shape, options, keys }) => {
    // The differing heights run from 30 to 199 while the estimate is 60, so that items have to be
    // measured and moved as they are drawn.
    const heightOf = (i: number) => (shape === 'rows of different heights' ? 30 + ((i * 37) % 170) : 80);
    const texts = Array.from({ length: 50_000 }, (_, i) => `${heightOf(i)} px, ${i}`);
    const { list, scroller, focus } = openLongList(texts, options);
    for (const start of [0, 49_000]) {
      list.focus(start);
      for (let step = 0; step < 60; step++) {
        // In a grid four keys lead two rows down and back to the same column; both starts are in
        // column 0, so neither right nor left meets an edge.
        expect(list.move(keys[step % keys.length]!)).toBe(true);
        // Three of four steps go on without a frame between them, so the item has to be in view
        // before the list's next frame.
        if (step % 4 === 0) await nextFrame();
        expect(isInView(focus.focused!, scroller)).toBe(true);
        // The grids come closest: 11 rows for the window and 12 beyond each edge, by 4 columns,
        // are 140 items.
        expect(scroller.querySelectorAll('b').length).toBeLessThan(150);
      }
    }
    list.focus(49_999);
    expect([list.move('down'), list.move('right'), list.focused]).toEqual([false, false, 49_999]);
  },
);

test('the focus stays with its item, or with its place when the item is gone', () => {
  const texts = Array.from({ length: 100 }, (_, i) => `80 px, ${i}`);
  const { list, focus, render } = openLongList(texts);
  list.focus(40);
  render(['80 px, new', ...texts]);
  expect([list.focused, focus.focused?.dataset.key]).toEqual([41, '80 px, 40']);
  // Both the new row and the focused one are gone. Position 41 is kept, and the text numbered 42
  // has moved up into it.
  render(texts.filter((text) => text !== '80 px, 40'));
  expect([list.focused, focus.focused?.dataset.key]).toEqual([41, '80 px, 42']);
  render(texts.slice(0, 3));
  expect([list.focused, focus.focused?.dataset.key]).toEqual([2, '80 px, 2']);
  // With no items left there is no position to hold, so the list reports that it has no focus.
  expect(render([])).toBe(false);
});

test('a drawing leaves the list where the viewer has scrolled it, also when rows come before that', async () => {
  const texts = Array.from({ length: 1000 }, (_, i) => `80 px, ${i}`);
  const { list, scroller, render } = openLongList(texts);
  list.focus(3);
  await nextFrame();
  await nextFrame();
  await nextFrame(); // until then the list's own scrolling is expected
  scroller.scrollTop = 88 * 500 + 20;
  await vi.waitFor(() => expect(scroller.querySelector('[data-position="500"]')).not.toBeNull());
  render(['80 px, new', ...texts]);
  // The first row in sight moved from 500 to 501 and its 20 hidden pixels are kept. The focused
  // row is out of sight and therefore doesn't pull the list back.
  expect(scroller.scrollTop).toBe(88 * 501 + 20);
  list.focus(900, true);
  list.restart();
  // None of the old keys exists any more. Without `restart` the focus would keep its place at 900;
  // with it, list and focus begin at 0.
  render(texts.map((text) => `${text} of another group`));
  expect([scroller.scrollTop, list.focused]).toEqual([0, 0]);
});

test('the last items stand at the end of the window, and the focus moves up among them without scrolling', () => {
  const { list, scroller } = openLongList(Array.from({ length: 100 }, (_, i) => `80 px, ${i}`));
  // Centring the last row asks for more than the element can scroll, so the list has to take over
  // the offset that was really reached.
  list.focus(99, true);
  const end = scroller.scrollHeight - scroller.clientHeight;
  expect(scroller.scrollTop).toBe(end);
  // The window starts at 8800 - 900 = 7900. Row 90 starts at 7920 and is whole, but row 89 starts
  // at 7832, so only the tenth step scrolls.
  for (let step = 0; step < 9; step++) list.move('up');
  expect([list.focused, scroller.scrollTop]).toEqual([90, end]);
  list.move('up');
  expect(scroller.scrollTop).toBeLessThan(end);
});

test('where whole rows glide, the wheel takes the focus along in its column, as far as there are rows', () => {
  const texts = Array.from({ length: 50 }, (_, i) => `80 px, ${i}`); // 13 rows, of which 10 are in sight
  const { list } = openLongList(texts, { columns: { count: 4, pitch: 220 }, glides: true });
  list.focus(3);
  const turn = (step: -1 | 1) => [list.glide(step), list.focused, list.offset / 88];
  // The window holds 10 whole rows, so the first turn brings in row 10, and column 3 gives 43. The
  // last row has just 48 and 49, which cuts 51 to 49; from there the column is 1, and turning back
  // to row 2 gives 9.
  expect([turn(1), turn(1), turn(1), turn(1)]).toEqual([
    [true, 43, 1],
    [true, 47, 2],
    [true, 49, 3],
    [false, 49, 3],
  ]);
  expect(turn(-1)).toEqual([true, 9, 2]);
});

test('within a page, what grows above the list moves nothing in sight, and the page keeps its own scrolling', async () => {
  const texts = Array.from({ length: 5000 }, (_, i) => `${40 + ((i * 37) % 90)} px, ${i}`);
  const { list, scroller, focus, render } = openLongList(texts, { inPage: true, pitch: () => 90, gap: 4 });
  render(texts, 1200);
  expect([scroller.scrollTop, scroller.querySelectorAll('b').length < 60]).toEqual([0, true]);
  scroller.scrollTop = 300; // the list is still out of sight
  await nextFrame();
  render(texts, 1300);
  expect(scroller.scrollTop).toBe(300);

  // The copy has no children and starts unscrolled, so an offset remembered from the old page must
  // not be written to it.
  scroller.replaceWith(scroller.cloneNode()); // another page, where the list comes later
  render(texts, 1300);
  const page = focus.container.firstElementChild as HTMLElement;
  expect(page.scrollTop).toBe(0);

  list.focus(4000);
  const placeOnScreen = () => focus.focused!.getBoundingClientRect().top;
  const place = placeOnScreen();
  expect(isInView(focus.focused!, page)).toBe(true);
  // The block above loses 400 px. As the focus is in the list, the offset has to follow by the
  // same amount to keep the item in place on screen.
  render(texts, 900);
  expect(placeOnScreen()).toBeCloseTo(place, 0);
  for (let step = 0; step < 40; step++) expect(list.move('up')).toBe(true);
  expect([list.focused, isInView(focus.focused!, page)]).toEqual([3960, true]);

  list.focus(0);
  page.scrollTop = 10; // with the next key the focus is elsewhere
  await nextFrame();
  await nextFrame();
  // In a page the offset is written just once; repeating it in later frames would undo this
  // scrolling.
  expect(page.scrollTop).toBe(10);
});

test('a page on its way past items that prove higher than estimated goes on', async () => {
  const texts = Array.from({ length: 60 }, (_, i) => `${120 + (i % 7)} px, ${i}`);
  const { scroller, render } = openLongList(texts, { inPage: true, pitch: () => 90, gap: 4, overscan: 2 });
  render(texts, 1200);
  scroller.scrollTop = 2000; // more items come near
  await new Promise((resolve) => scroller.addEventListener('scroll', resolve, { once: true }));
  // The list's last known offset is now behind the element's. `measure` reads it again before
  // correcting the heights, since writing the older one back would stop the page.
  scroller.scrollTop = 2200; // before they are drawn
  await nextFrame();
  await nextFrame();
  expect(scroller.scrollTop).toBe(2200);
});
