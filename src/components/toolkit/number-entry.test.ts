/*
 * Checks on a fake clock which nodes a further digit keeps and when the number disappears.
 */
import { expect, test, vi } from 'vitest';
import { hideNumberEntry, showNumberEntry } from './number-entry';

test('digits stay in place while the countdown starts anew', () => {
  vi.useFakeTimers();
  showNumberEntry('1');
  const entry = document.querySelector('.number-entry')!;
  // For "1" the keyed elements are d0 and c1; for "12" they are d0, d1 and c2, so c1 finds no
  // match and is removed.
  const [first, countdown] = entry.querySelectorAll('[data-key]');
  showNumberEntry('12');
  expect(entry.textContent).toBe('12');
  expect(entry.contains(first!)).toBe(true);
  expect(entry.contains(countdown!)).toBe(false);

  const isShown = () => entry.classList.contains('visible');
  vi.advanceTimersByTime(1699);
  expect(isShown()).toBe(true);
  vi.advanceTimersByTime(1);
  expect(isShown()).toBe(false);
  showNumberEntry('3');
  expect(entry.contains(first!)).toBe(false); // another number, not a changed digit
  hideNumberEntry();
  expect(isShown()).toBe(false);
  vi.useRealTimers();
});
