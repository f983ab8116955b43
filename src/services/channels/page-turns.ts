import { nextTurn } from '../timing/next-turn';

/** Short enough that no frame is lost to it. */
const SLICE_MS = 12;

/**
 * For long loops on the page: the returned check gives a promise of the page's next turn whenever a slice of
 * time is used up. Unlike an input yield it never waits for the viewer, who is waiting for the channels.
 */
export function createPageTurns(sliceMs = SLICE_MS): () => Promise<void> | undefined {
  let start = performance.now();
  return () => {
    if (performance.now() - start < sliceMs) return undefined;
    return nextTurn().then(() => {
      start = performance.now();
    });
  };
}

/** Items between two checks. */
export const TURN_ITEMS = 500;
