/** The one short notice over whatever is on the screen. */

let element: HTMLElement | null = null;
let hiding: ReturnType<typeof setTimeout> | undefined;

const SHORTEST_MS = 3000;
/** To notice it, and to read each character at the pace of subtitles. */
const NOTICE_MS = 1000;
const CHARACTER_MS = 60;

/** Shows a plain text for as long as it takes to read. It replaces the notice that is still showing. */
export function showToast(text: string, duration = readingTime(text)): void {
  element ??= createToast();
  clearTimeout(hiding);
  element.textContent = text;
  element.classList.remove('is-above');
  element.classList.toggle('is-above', coversFocus(element));
  element.classList.add('visible');
  hiding = setTimeout(() => element?.classList.remove('visible'), duration);
}

/** The button that was just pressed, mostly: its viewer looks at it. */
function coversFocus(toast: HTMLElement): boolean {
  const place = toast.getBoundingClientRect();
  return [...document.querySelectorAll('.focused')].some((focused) => {
    const { left, top, right, bottom } = focused.getBoundingClientRect();
    return left < place.right && right > place.left && top < place.bottom && bottom > place.top;
  });
}

function readingTime(text: string): number {
  return Math.max(SHORTEST_MS, NOTICE_MS + text.length * CHARACTER_MS);
}

/** Takes a notice away that is no longer true, unless another has replaced it. */
export function hideToast(text: string): void {
  if (element?.textContent === text) element.classList.remove('visible');
}

function createToast(): HTMLElement {
  const toast = document.createElement('div');
  toast.className = 'toast';
  toast.setAttribute('role', 'status');
  document.body.append(toast);
  return toast;
}
