/** Asks about many titles, a batch at a time and a few batches at once. */

import { CONFIG } from '../../config/config';
import { runConcurrently } from '../timing/run-concurrently';

const { TMDB } = CONFIG;

/**
 * Hands the ids to `ask` in batches, which answers how many of them the server is still looking for. Ends early when
 * there are too many of those, or once `isOver`. The ids that were left out are asked for another time.
 */
export async function askInBatches(
  ids: readonly string[],
  ask: (batch: string[]) => Promise<number>,
  isOver: () => boolean,
): Promise<number> {
  const asked = ids.slice(0, TMDB.PROXY_LOOKUPS_PER_SESSION);
  const batches = Array.from({ length: Math.ceil(asked.length / TMDB.PROXY_BATCH) }, (_, index) =>
    asked.slice(index * TMDB.PROXY_BATCH, (index + 1) * TMDB.PROXY_BATCH),
  );
  let pending = 0;
  await runConcurrently(batches, TMDB.PROXY_CONCURRENCY, async (batch) => {
    if (!isOver() && pending < TMDB.PROXY_PENDING_STOP) pending += await ask(batch);
  });
  return pending;
}
