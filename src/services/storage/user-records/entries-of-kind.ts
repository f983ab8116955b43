/** The titles of one account and kind with their keys, newest first. The lists are bounded by kind. */
export function entriesOfKind<T extends { accountId: string; kind: string }>(
  entries: ReadonlyMap<string, T>,
  accountId: string,
  kind: string,
  timeOf: (entry: T) => number,
): [string, T][] {
  return [...entries]
    .filter(([, entry]) => entry.accountId === accountId && entry.kind === kind)
    .sort(([, a], [, b]) => timeOf(b) - timeOf(a));
}
