import { Changes } from '../changes';
import { hasAdultWord } from '../channels/group-icons';
import { createLogger } from '../log/logger';
import { StorageService } from '../storage/storage-service';

/** "adult": no PIN, adult names hidden. "open": nothing hidden. "locked": locked groups hidden. */
export type ParentalState = 'locked' | 'open' | 'adult';

interface PinRecord {
  salt: string;
  hash: string;
}

const PIN_KEY = 'parental_lock';
const ADULT_SHOWN_KEY = 'parental_adult_shown';

const logger = createLogger('ParentalLock');

function isPinRecord(value: unknown): value is PinRecord {
  const record = value as PinRecord | null;
  return typeof record?.salt === 'string' && typeof record.hash === 'string';
}

/** Keeps the viewer's PIN and whether it was entered since the start. What it hides is up to those who ask. */
export class ParentalLock {
  private unlocked = false;
  private readonly changes = new Changes();
  /** Calls back after every change; the answer ends that. */
  readonly onChange = this.changes.onChange;

  get hasPin(): boolean {
    return this.pinRecord() !== null;
  }

  /** Locked groups and categories are out of sight. */
  get active(): boolean {
    return this.hasPin && !this.unlocked;
  }

  get adultShown(): boolean {
    return StorageService.get<unknown>(ADULT_SHOWN_KEY, false) === true;
  }

  /** Groups and categories with adult names are out of sight. */
  get hidesAdult(): boolean {
    return !this.hasPin && !this.adultShown;
  }

  /** For the keys of caches, so that what was filtered in one state is never shown in another. */
  stateKey(): ParentalState {
    if (this.hasPin) return this.unlocked ? 'open' : 'locked';
    return this.adultShown ? 'open' : 'adult';
  }

  setAdultShown(shown: boolean): void {
    if (shown === this.adultShown) return;
    StorageService.set(ADULT_SHOWN_KEY, shown);
    const state = shown ? 'shown' : 'hidden';
    logger.info(`Adult categories ${state}`, `event=parental.adult_${state}`);
    this.changes.tell();
  }

  /** Ignores anything but four digits. Leaves the lock open: the one who sets a PIN is at the screen. */
  setPin(pin: string): void {
    if (!/^[0-9]{4}$/.test(pin)) return;
    const salt = Math.random().toString(36).slice(2, 10);
    StorageService.set(PIN_KEY, { salt, hash: pinHash(pin, salt) });
    this.unlocked = true;
    logger.info('PIN set', 'event=parental.pin_set');
    this.changes.tell();
  }

  clearPin(): void {
    StorageService.set(PIN_KEY, null);
    this.unlocked = false;
    logger.info('PIN removed', 'event=parental.pin_removed');
    this.changes.tell();
  }

  matches(pin: string): boolean {
    const record = this.pinRecord();
    return record !== null && pinHash(pin, record.salt) === record.hash;
  }

  unlock(pin: string): boolean {
    if (!this.matches(pin)) {
      logger.info('Wrong PIN', 'event=parental.wrong_pin');
      return false;
    }
    if (!this.unlocked) {
      this.unlocked = true;
      this.changes.tell();
    }
    return true;
  }

  lock(): void {
    if (!this.unlocked) return;
    this.unlocked = false;
    this.changes.tell();
  }

  private pinRecord(): PinRecord | null {
    const value = StorageService.get<unknown>(PIN_KEY, null);
    return isPinRecord(value) ? value : null;
  }
}

export const parentalLock = new ParentalLock();

const FNV_OFFSET = 2166136261;
const FNV_PRIME = 16777619;
/** Part of every stored hash: a change would lock all viewers out. */
const SECOND_LANE_SEED = 0x6b1f4e97;

const hex = (lane: number) => (lane >>> 0).toString(16).padStart(8, '0');

/** What is stored of a PIN: two 32-bit lanes over salt and PIN as 16 hex digits. */
export function pinHash(pin: string, salt: string): string {
  const text = `${salt}:${pin}`;
  let first = FNV_OFFSET;
  let second = SECOND_LANE_SEED;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    first = Math.imul(first ^ unit, FNV_PRIME);
    second = Math.imul(second ^ unit ^ (first & 0xff), FNV_PRIME);
  }
  return hex(first) + hex(second);
}

/** A cartoon block, growing up, years such as "2018+", and a size. */
const HARMLESS = /adult(?:[\s_-]*swim|ing|hood)|[0-9]{3,}|xxxl/gi;
/** As in "18 + Films". */
const SPACED_AGE = /\b(18|21)\s+\+/g;
const MAX_REMEMBERED = 20_000;

const remembered = new Map<string, boolean>();

/** Whether a group's or category's name announces adult content, by the words that also choose its picture. */
export function isAdultName(name: string): boolean {
  let adult = remembered.get(name);
  if (adult === undefined) {
    adult = hasAdultWord(name.replace(HARMLESS, ' ').replace(SPACED_AGE, '$1+'));
    if (remembered.size >= MAX_REMEMBERED) remembered.clear();
    remembered.set(name, adult);
  }
  return adult;
}
