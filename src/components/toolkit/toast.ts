/** The one short notice over whatever is on the screen. */

let element: HTMLElement | null = null;
let hiding: ReturnType<typeof setTimeout> | undefined;

/** Shows a plain text; a notice that is still showing is replaced and its time starts anew. */
export function showToast(text: string, duration = 3000): void {
  element ??= createToast();
  clearTimeout(hiding);
  element.textContent = text;
  element.classList.add('visible');
  hiding = setTimeout(() => element?.classList.remove('visible'), duration);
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
