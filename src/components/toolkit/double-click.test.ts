/*
 * Clicks real buttons in a browser and compares the names that their handlers record with the
 * clicks that should get through. Each test has its own watcher and an empty list; afterwards the
 * watcher stops and the page is emptied.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { watchDoubleClicks } from './double-click';

let stop: () => void;
let clicks: string[];

beforeEach(() => {
  clicks = [];
  stop = watchDoubleClicks();
});

afterEach(() => {
  stop();
  document.body.replaceChildren();
});

function button(name: string, onClick = () => {}): HTMLButtonElement {
  const element = document.createElement('button');
  element.textContent = name;
  // 'Play' is wider, so that its place differs from the card's; at the same size it would pass for
  // the card drawn anew.
  element.style.width = name === 'Play' ? '200px' : '100px';
  element.onclick = () => {
    clicks.push(name);
    onClick();
  };
  return element;
}

test.each([
  ['counts twice on the same control', (card: HTMLElement) => card, ['Card', 'Card']],
  ['counts on the same control drawn anew', () => button('Card'), ['Card', 'Card']],
  ['does nothing to what has come in its place', () => button('Play'), ['Card']],
])('a double click %s', async (_, next, expected) => {
  const card = button('Card', () => card.replaceWith(next(card)));
  document.body.replaceChildren(card);
  await userEvent.dblClick(card);
  expect(clicks).toEqual(expected);
});

test('what is clicked once is not switched back by a double click', async () => {
  const programme = button('Programme');
  programme.setAttribute('data-click-once', '');
  document.body.replaceChildren(programme);
  await userEvent.dblClick(programme);
  await userEvent.click(programme);
  // One from the double click, one from the single click after it.
  expect(clicks).toEqual(['Programme', 'Programme']);
});
