/** Tasks that mustn't all run at once: one after another, or a few at a time. */

/** Runs tasks one after another. A failed task never stops those behind it. */
export class TaskQueue {
  private tail: Promise<unknown> = Promise.resolve();

  /** Gives the task's own outcome. */
  run<T>(task: () => Promise<T>): Promise<T> {
    const outcome = this.tail.then(task);
    this.tail = outcome.catch(() => {});
    return outcome;
  }

  /** Completes when everything queued so far has ended. Never fails. */
  async idle(): Promise<void> {
    await this.tail;
  }
}

/** Does a task for each item, with so many under way at once. When one fails, no other begins, and all of it fails. */
export async function runConcurrently<Item>(
  items: Iterable<Item>,
  count: number,
  task: (item: Item) => Promise<void>,
): Promise<void> {
  const left = eachOf(items);
  const worker = async () => {
    for (const item of left) await task(item); // a failure leaves the loop, and so closes the generator for all
  };
  await Promise.all(Array.from({ length: count }, worker));
}

function* eachOf<Item>(items: Iterable<Item>): Generator<Item, void> {
  yield* items;
}
