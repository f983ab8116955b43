/** Lends the tab bar the picture of the page beneath it. */

import { cssUrl } from './html';

let shown = { picture: '', onPicture: false };

/** An empty address takes the picture away; `onPicture` says that the page itself shows one under the bar. */
export function setTabBarBackdrop(picture: string, onPicture = false): void {
  const bar = document.querySelector<HTMLElement>('.tab-bar');
  if (!bar) return;
  const isSame = shown.picture === picture && shown.onPicture === onPicture;
  if (isSame && bar.dataset.barBackdrop === '1') return;
  shown = { picture, onPicture };
  bar.dataset.barBackdrop = '1';
  if (picture) bar.style.setProperty('--bar-backdrop', cssUrl(picture));
  else bar.style.removeProperty('--bar-backdrop');
  bar.classList.toggle('tab-bar--on-picture', onPicture);
}
