/*
 * Focuses a button that lies 1400px down the page, with the application's stylesheets loaded, and
 * checks that neither the view, the body nor the root element scrolls towards it.
 */
import { expect, test } from 'vitest';
import '../../../css/tokens.css';
import '../../../css/main.css';
import { SpatialNavigator } from '../toolkit/spatial-navigator';

test.each(['#view-channels', 'body'])('a focus beyond the lower edge of %s shifts nothing', (selector) => {
  document.body.innerHTML = '<div class="view" id="view-channels"></div>';
  const parent = document.querySelector<HTMLElement>(selector)!;
  const low = document.createElement('button');
  low.style.cssText = 'position: absolute; top: 1400px; height: 60px';
  parent.append(low);
  new SpatialNavigator(parent).focus(low);
  const [view, root] = [document.getElementById('view-channels')!, document.documentElement];
  // Browsers scroll a focused element into view through whichever ancestor can scroll, so all
  // three positions are checked.
  expect([view.scrollTop, document.body.scrollTop, root.scrollTop]).toEqual([0, 0, 0]);
});
