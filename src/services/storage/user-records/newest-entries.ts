/**
 * @param key of an entry that is about to be stored
 * @returns the keys of those that have to go for it when only so many are kept: the oldest
 */
export function surplusKeys<T>(
  entries: ReadonlyMap<string, T>,
  key: string,
  max: number,
  timeOf: (entry: T) => number,
): string[] {
  if (entries.size < max) return [];
  return [...entries]
    .filter(([other]) => other !== key)
    .sort(([, a], [, b]) => timeOf(b) - timeOf(a))
    .slice(max - 1)
    .map(([other]) => other);
}
