/**
 * A mouse at rest trembles with its table, and a sleeve brushes a touchpad. Neither must take the focus from the remote
 * control, nor keep what lies over a film on the screen: the page learns of movements that go somewhere.
 */

/** Pixels of the page. */
const TREMBLING = 5;
/** After a movement the pointer may still be brought to its place, pixel by pixel. */
const SETTLING_MS = 500;

/** Starts to keep trembling from the page; the answer ends it. */
export function ignoreTrembling(): () => void {
  const listening = new AbortController();
  let reached: { x: number; y: number } | null = null;
  let reachedAt = 0;
  const onMove = (event: MouseEvent) => {
    const { clientX: x, clientY: y, buttons } = event;
    const now = performance.now();
    if (!reached || Math.hypot(x - reached.x, y - reached.y) >= TREMBLING) {
      reached = { x, y };
      reachedAt = now;
    } else if (!buttons && now - reachedAt > SETTLING_MS) event.stopImmediatePropagation();
  };
  for (const name of ['pointermove', 'mousemove'] as const) {
    window.addEventListener(name, onMove, { capture: true, signal: listening.signal });
  }
  return () => listening.abort();
}
