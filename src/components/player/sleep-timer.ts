/** Stops playback after a chosen time or at the end of the title; a minute before, the viewer is warned. */

import { MINUTE } from '../../config/durations';
import { translate } from '../../i18n/translate';
import { createLogger } from '../../services/log/logger';
import { onMinute } from '../../services/timing/minutes';
import { hideToast, showToast } from '../toolkit/toast';

const log = createLogger('SleepTimer');

const SLEEP_CHOICES = [30, 60, 90, 120];

/** Minutes, 0 for off, or the end of the film or episode. */
export type SleepChoice = number | 'end';

export class SleepTimer {
  private chosen: SleepChoice = 0;
  private endsAt = 0;
  private warnTimer: ReturnType<typeof setTimeout> | undefined;
  private fireTimer: ReturnType<typeof setTimeout> | undefined;
  /** The last minute runs. */
  private warning = false;
  private onFire = () => {};

  constructor(private readonly now: () => number = Date.now) {
    onMinute(() => this.catchUp());
  }

  /** Sets what stops the playback. */
  setHandler(stop: () => void): void {
    this.onFire = stop;
  }

  get choice(): SleepChoice {
    return this.chosen;
  }

  get atEnd(): boolean {
    return this.chosen === 'end';
  }

  /** Never 0 while the time runs. */
  minutesLeft(): number {
    return this.endsAt ? Math.max(1, Math.ceil((this.endsAt - this.now()) / MINUTE)) : 0;
  }

  /** Goes on to the next choice, which is returned. Only films and episodes have an end to stop at. */
  cycle(includeEnd: boolean): SleepChoice {
    const ring: SleepChoice[] = [0, ...SLEEP_CHOICES];
    if (includeEnd) ring.push('end');
    const place = ring.indexOf(this.chosen);
    this.set(place < 0 ? 0 : ring[(place + 1) % ring.length]!);
    return this.chosen;
  }

  set(choice: SleepChoice): void {
    clearTimeout(this.warnTimer);
    clearTimeout(this.fireTimer);
    if (this.warning) hideToast(translate('player.sleepWarning'));
    this.warning = false;
    this.endsAt = 0;
    this.chosen = choice;
    log.info('Sleep timer set', 'event=sleep.set', `choice=${choice}`);
    if (choice === 'end' || choice <= 0) return;
    const duration = choice * MINUTE;
    this.endsAt = this.now() + duration;
    this.warnTimer = setTimeout(() => this.warn(), duration - MINUTE);
    this.fireTimer = setTimeout(() => this.fire(), duration);
  }

  /** Told of every key; true when the key was used up by switching the timer off. */
  noteInput(): boolean {
    if (!this.warning) return false;
    this.set(0);
    showToast(translate('player.sleepOff'));
    return true;
  }

  titleEnded(): void {
    if (this.atEnd) this.set(0);
  }

  /** The time has run out while the computer slept, and its timers with it. */
  private catchUp(): void {
    if (!this.endsAt || this.warning || this.endsAt - this.now() > MINUTE) return;
    clearTimeout(this.warnTimer);
    clearTimeout(this.fireTimer);
    this.warn();
    this.fireTimer = setTimeout(() => this.fire(), MINUTE);
  }

  private warn(): void {
    this.warning = true;
    showToast(translate('player.sleepWarning'), MINUTE);
  }

  private fire(): void {
    this.set(0);
    log.info('Sleep timer stopped playback', 'event=sleep.fired');
    this.onFire();
  }
}

export const sleepTimer = new SleepTimer();
