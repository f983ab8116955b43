/*
 * Turns numbers in any order into text, with consecutive ones merged into ranges.
 */
import { listed } from '../../i18n/punctuation';

/** Seasons 1, 2, 3 and 5 read "1–3, 5". */
export function numberRanges(numbers: readonly number[]): string {
  const ranges: [first: number, last: number][] = [];
  // The comparison below needs ascending, distinct numbers; a second 3 would open another range.
  for (const number of [...new Set(numbers)].sort((a, b) => a - b)) {
    const range = ranges.at(-1);
    if (range?.[1] === number - 1) range[1] = number;
    else ranges.push([number, number]);
  }
  return listed(ranges.map(([first, last]) => (first === last ? String(first) : `${first}–${last}`)));
}
