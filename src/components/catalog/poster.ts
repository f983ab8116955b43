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
  return html`<img class="poster-picture" alt="" decoding="async" data-name="${name}"
    loading="${isNear ? 'eager' : 'lazy'}" fetchpriority="${isNear ? 'high' : 'low'}" src="${address}">`;
}

/** What was drawn as near is far now, or the other way round. */
export function markPostersNear(element: Element, isNear: boolean): void {
  for (const picture of element.querySelectorAll<HTMLImageElement>('.poster-picture')) {
    picture.fetchPriority = isNear ? 'high' : 'low';
    picture.loading = isNear ? 'eager' : 'lazy';
  }
}

function initial(name: string): SafeMarkup {
  return html`<span class="poster-initial">${[...name.trim()][0]}</span>`;
}
