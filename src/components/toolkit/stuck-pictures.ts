/**
 * Pictures that a server keeps back. The browser waits for them without end, and has six connections to a server: six
 * such pictures would keep back the provider's streams, too, even long after it has recovered.
 */

const LOOK_MS = 15_000;
/** The browser lets go of an address a moment after nobody wants it any more. */
const PAUSE_MS = 500;

let pending = new Set<HTMLImageElement>();

/** Lazy pictures that were let go and haven't been in sight since: the browser hasn't asked for them again. */
const unasked = new WeakSet<Element>();
const sight = new IntersectionObserver((entries) => {
  for (const { isIntersecting, target } of entries) {
    if (!isIntersecting) continue;
    unasked.delete(target);
    sight.unobserve(target);
  }
});

/** From now on, whatever is on the page. */
export function renewStuckPictures(): void {
  setInterval(renewPictures, LOOK_MS);
}

/** Lets go of what hasn't come since the look before, and asks again behind all others. */
export function renewPictures(): void {
  const earlier = pending;
  pending = new Set([...document.images].filter(isWaiting));
  for (const image of pending) {
    if (!earlier.has(image)) continue;
    const address = image.getAttribute('src')!;
    image.removeAttribute('src');
    setTimeout(() => {
      if (!image.hasAttribute('src')) image.setAttribute('src', address); // else drawn anew meanwhile
      unasked.add(image);
      sight.observe(image);
    }, PAUSE_MS);
  }
}

function isWaiting(image: HTMLImageElement): boolean {
  if (!image.hasAttribute('src') || image.complete) return false;
  return image.loading !== 'lazy' || !unasked.has(image);
}
