/** The pointer in the live list, which takes its own clicks. */

export interface PointerHandlers {
  /** A click on something that can have the focus. */
  onClick(element: HTMLElement): void;
  onLeave(): void;
  onLeaveActions(): void;
}

export function listenToPointer(container: HTMLElement, handlers: PointerHandlers): void {
  container.setAttribute('data-self-activate', '');
  container.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element) || target.closest('input')) return;
    const element = target.closest<HTMLElement>('[data-focusable]');
    if (element) handlers.onClick(element);
  });
  container.addEventListener(
    'pointerleave',
    ({ target }) => {
      // A pointer at rest also "leaves" when keys change what lies under it.
      if (document.documentElement.classList.contains('keys-active')) return;
      if (target === container) handlers.onLeave();
      else if (target instanceof Element && target.matches('.live-side')) handlers.onLeaveActions();
    },
    true,
  );
}
