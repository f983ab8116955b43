/**
 * Pictures that a server keeps back. The browser waits for them without end, also for those that have left the page, and
 * asks for a few at a time only: these would keep back all others, and the provider's streams, even long after it has
 * recovered.
 */

const LOOK_MS = 15_000;
/** The browser lets go of an address a moment after nobody wants it any more. */
const PAUSE_MS = 500;
/** What is only moved is back on the page by then. */
const LEFT_MS = 1000;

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

/** From now on, whatever is on the page or leaves it. */
export function renewStuckPictures(): void {
  setInterval(renewPictures, LOOK_MS);
  new MutationObserver(followMoves).observe(document, { childList: true, subtree: true });
}

/**
 * Lets go of what hasn't come since the look before, and asks again behind all others. Pictures of one address share one
 * request, which ends only when none of them wants it any more.
 */
export function renewPictures(): void {
  const earlier = pending;
  const pictures = [...document.images];
  pending = new Set(pictures.filter(isWaiting));
  const stuck = new Set([...pending].filter((image) => earlier.has(image)).map(({ src }) => src));
  for (const image of pictures) {
    if (image.complete || !stuck.has(image.src)) continue;
    letGo(image);
    setTimeout(() => {
      if (image.isConnected) askAgain(image);
      unasked.add(image);
      sight.observe(image);
    }, PAUSE_MS);
  }
}

function isWaiting(image: HTMLImageElement): boolean {
  if (!image.hasAttribute('src') || image.complete) return false;
  return image.loading !== 'lazy' || !unasked.has(image);
}

// What leaves the page

let leaving: Node[] = [];

function followMoves(changes: readonly MutationRecord[]): void {
  for (const { addedNodes, removedNodes } of changes) {
    if (hasLetGo) for (const node of addedNodes) picturesIn(node).forEach(askAgain);
    if (removedNodes.length === 0) continue;
    if (leaving.length === 0) setTimeout(letLeftOnesGo, LEFT_MS);
    leaving.push(...removedNodes);
  }
}

function letLeftOnesGo(): void {
  const left = leaving.filter((node) => !node.isConnected).flatMap(picturesIn);
  leaving = [];
  for (const image of left) if (!image.complete) letGo(image);
}

function picturesIn(node: Node): HTMLImageElement[] {
  if (node instanceof HTMLImageElement) return [node];
  return node instanceof Element ? [...node.querySelectorAll('img')] : [];
}

// Letting go, and asking again

/** Outside the page, a picture without any address would never be forgotten by the browser, nor what is around it. */
const NOTHING = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
const addresses = new WeakMap<HTMLImageElement, string>();
let hasLetGo = false;

function letGo(image: HTMLImageElement): void {
  if (hasNothing(image)) return;
  addresses.set(image, image.getAttribute('src')!);
  if (image.isConnected) image.removeAttribute('src');
  else image.src = NOTHING;
  hasLetGo = true;
}

function askAgain(image: HTMLImageElement): void {
  const address = addresses.get(image);
  addresses.delete(image);
  if (address && hasNothing(image)) image.setAttribute('src', address); // else drawn anew meanwhile
}

function hasNothing(image: HTMLImageElement): boolean {
  return !image.hasAttribute('src') || image.src === NOTHING;
}
