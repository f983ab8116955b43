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
