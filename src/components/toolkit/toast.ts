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

function createToast(): HTMLElement {
  const toast = document.createElement('div');
  toast.className = 'toast';
  toast.setAttribute('role', 'status');
  document.body.append(toast);
  return toast;
}
