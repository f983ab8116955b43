/** The picture of a title, or the first letter of its name where there is none. */

import { html, type SafeMarkup } from '../toolkit/html';

const failed = new Set<string>();

document.addEventListener(
  'error',
  ({ target }) => {
    if (!(target instanceof HTMLImageElement) || !target.matches('.poster-picture')) return;
    failed.add(target.getAttribute('src') ?? '');
    target.outerHTML = initial(target.dataset.name ?? '').value;
  },
  true,
);

/**
 * @param address empty without a picture; one that turned out not to be there isn't asked for again
 * @param isNear it is in sight or one step away, so it loads before the others
 */
export function poster(address: string, name: string, isNear = false): SafeMarkup {
  if (!address || failed.has(address)) return initial(name);
  return html`<img class="poster-picture" src="${address}" data-name="${name}" alt="" loading="lazy" decoding="async"
    fetchpriority="${isNear ? 'high' : 'low'}" draggable="false">`;
}

function initial(name: string): SafeMarkup {
  return html`<span class="poster-initial">${[...name.trim()][0]}</span>`;
}
