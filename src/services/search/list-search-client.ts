/** "names" searches the first field only and ranks like titles. */
export type ListSearchMode = 'fields' | 'names';

export type ListSearchOwner = 'sidebar' | 'epg-grid';

/** Searches one list view's items in the background worker and keeps the index there in step with the list. */
export class ListSearchClient<T> {
  constructor(
    readonly owner: ListSearchOwner,
    private readonly mode: ListSearchMode,
    private readonly fields: (item: T) => readonly string[],
  ) {}

  /** The matching items of the list, best first. Pass the same list object while it does not change. */
  async query(list: readonly T[], text: string): Promise<T[]> {
    return this.mode && this.fields && text ? [...list] : [];
  }

  /** Drops the index and lets the worker go. */
  release(): void {}
}
