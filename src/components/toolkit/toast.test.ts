/*
 * Loads the real stylesheets because the notice chooses its place by measured rectangles, which
 * show whether it would overlap the focused button.
 */
import { expect, test } from 'vitest';
import '../../../css/tokens.css';
import '../../../css/overlays.css';
import { showToast } from './toast';

test('a notice in the corner leaves what has the focus in sight', () => {
  document.body.className = 'tabbar-docked';
  document.body.innerHTML = `
    <button class="focused" style="position:fixed;right:100px;bottom:60px">Subtitles</button>`;
  const focused = document.querySelector('.focused')!;
  const placeOfNotice = () => {
    showToast('Subtitles of another episode are being read');
    const notice = document.querySelector('.toast')!.getBoundingClientRect();
    return notice.bottom < focused.getBoundingClientRect().top ? 'above' : 'corner';
  };
  expect(placeOfNotice()).toBe('above');
  // Each showing drops is-above and measures again, so with nothing focused the notice returns to
  // the corner.
  focused.classList.remove('focused');
  expect(placeOfNotice()).toBe('corner');
});
