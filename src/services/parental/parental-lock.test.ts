/*
 * Checks the lock's states, its stored PIN and the recognition of adult names. Locks share what
 * StorageService holds, so it is emptied before each test. A second ParentalLock on the same
 * storage stands for a restart: the PIN is still there, but not that it was entered.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { StorageService } from '../storage/storage-service';
import { isAdultName, ParentalLock, pinHash } from './parental-lock';

beforeEach(() => StorageService.clearAll());

test('a new installation hides adult names; a PIN locks again at every start', () => {
  const lock = new ParentalLock();
  expect(lock.stateKey()).toBe('adult');
  lock.setAdultShown(true);
  expect(lock.stateKey()).toBe('open');
  lock.setPin('1234');
  expect([lock.stateKey(), lock.active]).toEqual(['open', false]);

  const restarted = new ParentalLock();
  const changed = vi.fn();
  restarted.onChange(changed);
  expect([restarted.stateKey(), restarted.active]).toEqual(['locked', true]);
  expect(restarted.unlock('4321')).toBe(false);
  expect(changed).toHaveBeenCalledTimes(0);
  // The second unlock succeeds as well but changes nothing, so listeners are told once.
  expect([restarted.unlock('1234'), restarted.unlock('1234')]).toEqual([true, true]);
  expect(changed).toHaveBeenCalledTimes(1);
  restarted.clearPin();
  expect(restarted.hasPin).toBe(false);
});

test('only four digits make a PIN, and equal PINs are stored differently', () => {
  const lock = new ParentalLock();
  // The last one has four Arabic-Indic digits, which [0-9] doesn't match.
  for (const pin of ['123', '12345', '12a4', '١٢٣٤']) lock.setPin(pin);
  expect(lock.hasPin).toBe(false);
  const stored = () => {
    // Every setPin draws a new salt, which changes the hash too.
    lock.setPin('1234');
    return StorageService.get<unknown>('parental_lock', null);
  };
  expect(stored()).not.toEqual(stored());
});

test('a stored hash stays valid in every build', () => {
  // Fails if the constants or the order of salt and PIN change, since PINs already stored would no
  // longer match.
  expect(pinHash('1234', 'abc')).toBe('d6f7e33b2e561147');
});

test.each([
  ['XXX Cinema', true],
  ['18+ Movies', true],
  ['18 + Films', true],
  ['For Adults', true],
  ['DE|Erotik_2', true],
  ['FR | ADULTE', true],
  ['Adultos', true],
  ['VIP +18', true],
  ['Для взрослых', true],
  ['Films 2018+', false],
  ['Adult Swim', false],
  ['Adult-Swim', false],
  ['Adulting', false],
  ['Middlesex', false],
])('%s is an adult name: %s', (name, adult) => {
  expect(isAdultName(name)).toBe(adult);
});
