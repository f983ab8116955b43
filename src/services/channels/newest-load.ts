/** Lets loads overlap: only the newest counts, and whoever waits for an older one gets its result. */
export class NewestLoad<Result> {
  private started = 0;
  private newest: Promise<Result> | null = null;

  /** @param work asks after each wait whether it is still the newest, and installs nothing when it isn't */
  run(work: (isNewest: () => boolean) => Promise<Result>): Promise<Result> {
    this.started++;
    const number = this.started;
    const load = this.outcome(work, () => number === this.started);
    this.newest = load;
    return load;
  }

  private async outcome(
    work: (isNewest: () => boolean) => Promise<Result>,
    isNewest: () => boolean,
  ): Promise<Result> {
    try {
      const result = await work(isNewest);
      if (isNewest()) return result;
    } catch (error) {
      if (isNewest()) throw error;
    }
    return this.newest!;
  }
}
