/** Turns clicks, hovering, scrolling and the wheel in the sidebar into what the viewer means by them. */

import { platform } from '../../../platform/platform';

export type SidebarPane = 'channels' | 'groups';

export interface SidebarGestures {
  toggleGroups(): void;
  selectGroup(position: number): void;
  selectSource(playlistId: string): void;
  startChannel(position: number): void;
  /** The pointer rests on a row. */
  hover(pane: SidebarPane, position: number): void;
  leave(): void;
  scroll(pane: SidebarPane): void;
  /** One step of the wheel, on hosts whose lists don't scroll by it. */
  step(pane: SidebarPane, direction: 1 | -1): void;
}

export function listenToSidebar(panel: HTMLElement, gestures: SidebarGestures): void {
  panel.addEventListener('click', ({ target }) => click(target as Element, gestures));
  panel.addEventListener('mousedown', (event) => {
    // What is clicked decides where the keys go next, not the search field's losing them.
    if (!(event.target as Element).closest('.sidebar-search')) event.preventDefault();
  });
  panel.addEventListener('nav:hover', ({ target }) => {
    const row = rowAt(target as Element);
    if (row) gestures.hover(row.pane, row.position);
  });
  panel.addEventListener('pointerleave', () => gestures.leave());
  panel.addEventListener(
    'scroll',
    ({ target }) => {
      const list = target as Element;
      if (list.hasAttribute('data-rows')) gestures.scroll(paneOf(list));
    },
    true,
  );
  panel.addEventListener('wheel', (event) => {
    event.stopPropagation(); // elsewhere the wheel changes the channel
    if (platform.pointer || event.deltaY === 0) return;
    event.preventDefault();
    gestures.step(paneOf(event.target as Element), event.deltaY > 0 ? 1 : -1);
  });
}

function click(target: Element, gestures: SidebarGestures): void {
  const source = target.closest('[data-sidebar-playlist]')?.getAttribute('data-sidebar-playlist');
  const row = rowAt(target);
  if (target.closest('[data-open-groups]')) gestures.toggleGroups();
  else if (typeof source === 'string') gestures.selectSource(source);
  else if (row?.pane === 'groups') gestures.selectGroup(row.position);
  else if (row && row.position >= 0) gestures.startChannel(row.position); // the search field has -1
}

function rowAt(target: Element): { pane: SidebarPane; position: number } | null {
  const row = target.closest('[data-group-pos], [data-sidebar-pos]');
  if (!row) return null;
  const group = row.getAttribute('data-group-pos');
  return group !== null
    ? { pane: 'groups', position: Number(group) }
    : { pane: 'channels', position: Number(row.getAttribute('data-sidebar-pos')) };
}

function paneOf(element: Element): SidebarPane {
  return element.closest('[data-pane="groups"]') ? 'groups' : 'channels';
}
