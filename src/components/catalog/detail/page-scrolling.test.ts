/*
 * Checks arrow keys and row scrolling on a small imitation of a title's page with fixed pixel
 * sizes. The first test focuses one button, sends an arrow through the two movers and reads where
 * the focus went. The second waits for a smooth scroll to end and measures where the row came to
 * rest. Both need an environment with real layout and scrolling.
 */
import { expect, test } from 'vitest';
import { SpatialNavigator } from '../../toolkit/spatial-navigator';
import { moveAlongDetailRow, moveBelowActions, showWholeRow } from './page-scrolling';

const button = (key: string, width: number) =>
  `<button data-focusable data-key="${key}" style="flex:none;width:${width}px;height:40px">${key}</button>`;

test.each([
  ['Play', 'left', 'Play'], // Like, Season and the person all lie further left
  ['Play', 'right', 'List'],
  ['List', 'right', 'Like'], // on the second line
  ['Like', 'left', 'List'],
  ['Like', 'right', 'Like'],
  ['Copy', 'left', 'Copy'],
  ['Copy', 'right', 'Hide'], // above the last column
  ['Season', 'left', 'Season'],
  ['Season', 'right', 'Season'],
  ['Play', 'down', 'Like'],
  ['List', 'down', 'Like'],
  ['Like', 'down', 'Language'], // the copy is nearer
] as const)('on a title’s page, from %s the %s arrow leads to %s', (from, arrow, to) => {
  // Of 400 pixels, Play (200) and List (190) take 390, so Like (60) wraps to the second line.
  document.body.innerHTML = `<div style="width:400px">
    <div class="detail-actions" style="display:flex;flex-wrap:wrap">${button('Play', 200)}${button('List', 190)}${button('Like', 60)}</div>
    <div class="detail-subtitles" style="padding-left:300px">${button('Language', 100)}</div>
    <div class="detail-versions">
      <div style="margin-left:300px">${button('Hide', 100)}</div>${button('Copy', 180)}
    </div>
    <div>${button('Season', 120)}</div>
    <div class="detail-people">${button('Person', 50)}</div>
  </div>`;
  const nav = new SpatialNavigator(document.body);
  nav.focusBySelector(`[data-key="${from}"]`);
  // The first mover declines "down", which gives the second its turn. True also comes back when
  // the focus stays put, so the key has to be checked as well.
  expect(moveAlongDetailRow(nav, arrow) || moveBelowActions(nav, arrow)).toBe(true);
  expect(nav.focused?.dataset.key).toBe(to);
});

test('the row that the focus has come to is seen as a whole, where moving along it leaves it', async () => {
  document.body.innerHTML = `<div data-smooth-scroll style="height:300px;overflow:auto;scroll-padding-bottom:50px">
    <div class="detail-people" style="margin:600px 0;padding:16px">${button('Person', 50)}</div>
  </div>`;
  const page = document.body.firstElementChild!;
  // Listened for before the focus moves, so that the end of the scroll isn't missed.
  const arrival = new Promise((resolve) => page.addEventListener('scrollend', resolve, { once: true }));
  new SpatialNavigator(document.body, showWholeRow).focusBySelector('[data-key="Person"]');
  await arrival;
  const { bottom } = page.firstElementChild!.getBoundingClientRect();
  // The 50 pixels are the scroll padding, which keeps the row clear of the bottom edge.
  expect(page.getBoundingClientRect().bottom - bottom).toBeCloseTo(50, 0);
});
