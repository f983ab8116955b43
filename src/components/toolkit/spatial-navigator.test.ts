/*
 * Lets a navigator walk over boxes at known places in a real page and checks where the focus, the
 * mark and the scroll position end up. Each test draws its boxes with place into a fresh view,
 * then steers by walk, by pointer events or by direct calls. Where elapsed time decides, Date
 * alone is faked, so that layout and scrolling go on as usual.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { NavDirection } from './nav-geometry';
import { SpatialNavigator } from './spatial-navigator';

let view: HTMLElement;
let navigator: SpatialNavigator;

// The navigator listens on its view and remembers what was focused, so a new pair keeps one test's
// state out of the next.
beforeEach(() => {
  view = document.createElement('div');
  document.body.replaceChildren(view);
  navigator = new SpatialNavigator(view);
});

afterEach(() => {
  document.querySelector('style.test')?.remove();
});

/** Boxes of 100 by 40 at the given places; a name with "/" stands in that container. */
function place(boxes: Record<string, [left: number, top: number]>, enter = ''): void {
  const groups = new Map<string, string>();
  for (const [path, [left, top]] of Object.entries(boxes)) {
    const [group, name] = path.includes('/') ? (path.split('/') as [string, string]) : ['', path];
    // The containers aren't positioned, so left and top count from the same origin whichever
    // container a box stands in.
    const box = `<p id="${name}" data-focusable style="position: absolute; margin: 0; width: 100px; height: 40px;
      left: ${left}px; top: ${top}px"></p>`;
    groups.set(group, (groups.get(group) ?? '') + box);
  }
  view.innerHTML = [...groups]
    .map(([group, markup]) =>
      group ? `<div id="${group}" data-nav-container data-nav-enter="${enter}">${markup}</div>` : markup,
    )
    .join('');
}

const at = (id: string) => document.getElementById(id)!;

function walk(from: string, ...directions: NavDirection[]): string | undefined {
  navigator.focus(at(from));
  for (const direction of directions) navigator.move(direction);
  return navigator.focused?.id;
}

test('the nearest neighbour in the direction wins, and a crooked row is still a row', () => {
  place({ a: [0, 0], b: [120, 4], c: [0, 200], d: [300, 120] });
  expect(walk('b', 'up')).toBe('b');
  expect(walk('a', 'right')).toBe('b');
  expect(walk('a', 'down')).toBe('c'); // d is nearer down, but far aside
  expect(walk('c', 'right')).toBe('d');
});

test('a move stays in its container while something lies there', () => {
  place({ 'rail/a': [0, 0], 'rail/b': [0, 900], 'list/x': [0, 50], 'list/y': [200, 900] }, 'last-focused');
  // The rail is searched before the whole view, so b wins at 900 down although x lies only 50
  // down.
  expect(walk('a', 'down')).toBe('b');
  expect(walk('b', 'right')).toBe('y');
  expect(walk('x', 'up')).toBe('b'); // a is nearer, but the rail returns to where it was left
  at('y').remove();
  // The walk from x has made x the last focused of the list again, in place of y.
  expect(navigator.enter(at('list'))).toBe(true);
  expect(navigator.focused).toBe(at('x'));
});

test('what was hidden in this very turn is passed over', () => {
  place({ a: [0, 0], b: [0, 60], c: [0, 120] });
  const style = document.createElement('style');
  style.className = 'test';
  // A hidden box keeps its size of 100 by 40, so the size check lets it through and the visibility
  // check must rule it out.
  style.textContent = '.gone { visibility: hidden }';
  document.head.append(style);
  expect(walk('a', 'down')).toBe('b');
  // No await lies between the walks: the first has already found b visible, and that answer must
  // not be used again.
  at('b').classList.add('gone');
  expect(walk('a', 'down')).toBe('c');
});

test('hovering moves the same focus; leaving takes only the highlight', () => {
  place({ a: [0, 0], b: [0, 60] });
  at('b').dispatchEvent(new CustomEvent('nav:hover', { bubbles: true }));
  at('b').dispatchEvent(new CustomEvent('nav:unhover', { bubbles: true }));
  expect([navigator.focused?.id, at('b').className]).toEqual(['b', '']);
  // Evaluated in order: the first OK only gives the mark back, the second finds it there and is
  // left to the caller.
  expect([navigator.showHighlight('select'), at('b').className, navigator.showHighlight('select')]).toEqual([
    true,
    'focused',
    false,
  ]);
  navigator.clearHighlight();
  // Nothing lies below b, so the focus stays, but the attempt marks b again.
  expect(navigator.move('down')).toBe(false);
  expect(at('b').className).toBe('focused');
  expect(navigator.move('up')).toBe(true);
  expect([at('a').className, at('b').className]).toEqual(['focused', '']);
});

test('the page stays where it is under a pointer, and follows the keys', () => {
  view.style.cssText = 'position: relative; height: 100px; overflow: auto';
  place({ a: [0, 0], b: [0, 80], c: [0, 160] });
  // b ends at 120, 20 below the edge of the view, yet hovering doesn't scroll.
  at('b').dispatchEvent(new CustomEvent('nav:hover', { bubbles: true }));
  expect([navigator.focused?.id, view.scrollTop]).toEqual(['b', 0]);
  // c ends at 200, so a view 100 high has to scroll to 100.
  navigator.move('down');
  expect(view.scrollTop).toBe(100);
});

test('an OK first shows what the wheel has left far behind, but never what the page is still on its way to', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { classList } = document.documentElement;
  classList.add('keys-active');
  // Runs even when an expectation fails, so neither the fake clock nor the class reaches later
  // tests.
  onTestFinished(() => {
    vi.useRealTimers();
    classList.remove('keys-active');
  });
  view.style.cssText = 'position: relative; height: 100px; overflow: auto';
  place({ a: [0, 0], b: [0, 500] });
  navigator.focus(at('b'));
  view.scrollTop = 0;
  // No time has passed since b got the focus, so it counts as still on its way and the OK isn't
  // held back.
  expect([navigator.showHighlight('select'), view.scrollTop]).toEqual([false, 0]);
  vi.advanceTimersByTime(2000);
  // After more than 1500 ms b counts as left behind. It ends at 540, and 540 - 100 = 440 brings it
  // into the view.
  expect([navigator.showHighlight('select'), view.scrollTop]).toEqual([true, 440]);
  expect(navigator.showHighlight('select')).toBe(false);
});

test('a focused element that a new drawing removed is forgotten', () => {
  place({ a: [0, 0], b: [0, 60] });
  navigator.focus(at('b'));
  at('b').remove();
  navigator.clearDetachedFocus();
  expect(navigator.focused).toBeNull();
  // With no focus to start from, a move takes the first candidate, whatever the direction.
  expect(navigator.move('up')).toBe(true);
  expect(navigator.focused?.id).toBe('a');
});

test('a page that was stopped on its way to the focus arrives; where the viewer scrolls it later, it stays', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  view.style.cssText = 'position: relative; height: 300px; overflow: auto';
  view.dataset.smoothScroll = '';
  place({ a: [0, 0], b: [0, 1000] });
  navigator.focus(at('b'));
  // Writing an offset breaks off the smooth scroll; arrive then jumps to 1040 - 300 = 740.
  view.scrollTop = 50;
  navigator.arrive();
  expect(view.scrollTop).toBe(740);
  // Past the 1500 ms that a scroll may take, arrive leaves the page alone.
  vi.advanceTimersByTime(5000);
  view.scrollTop = 50;
  navigator.arrive();
  expect(view.scrollTop).toBe(50);
});
