const SLICE_MS = 12;
/** A busy page gives a slice at the latest after this. */
const IDLE_TIMEOUT_MS = 100;

/** Runs some work, for at most the given time, when the page has nothing else to do. */
export function requestIdleSlice(run: (sliceMs: number) => void): void {
  if (typeof requestIdleCallback !== 'function') {
    setTimeout(() => run(SLICE_MS));
    return;
  }
  requestIdleCallback(
    (idle) => run(idle.didTimeout ? SLICE_MS : Math.max(1, Math.min(SLICE_MS, idle.timeRemaining()))),
    { timeout: IDLE_TIMEOUT_MS },
  );
}
