import '../../../css/main.css';
import { html } from './html';
import { LongList, type LongListOptions } from './long-list';
import { morph } from './morph';
import { SpatialNavigator } from './spatial-navigator';

/**
 * A list in a window of 900 by 900 px. Its items are texts that begin with their heights; `render` draws it anew, below
 * something else when it stands in a page.
 */
export function openLongList(texts: readonly string[], options: Partial<LongListOptions> = {}) {
  const root = document.body.appendChild(document.createElement('div'));
  const focus = new SpatialNavigator(root);
  let shown = texts;
  const list = new LongList({
    root: () => root,
    key: 'spacer',
    position: 'data-position',
    pitch: 88,
    assumedSize: 900,
    count: () => shown.length,
    items: () => (position, place) => {
      const text = shown[position]!;
      return html`<b data-key="${text}" data-focusable ${place}>
        <img alt="" width="80" height="${Number.parseInt(text, 10)}"></b>`;
    },
    positionOfKey: (key) => shown.indexOf(key),
    focus,
    ...options,
  });
  const render = (next = shown, above = 0) => {
    shown = next;
    list.beforeDrawing();
    morph(
      root,
      html`<div style="width: 900px; height: 900px; overflow: auto">
        <div data-key="above" style="height: ${above}px"></div>${list.markup()}</div>`,
    );
    return list.afterDrawing();
  };
  root.addEventListener('scroll', ({ target }) => list.onScroll(target), true);
  render();
  const scroller = root.firstElementChild as HTMLElement;
  return { list, scroller, focus, render };
}
