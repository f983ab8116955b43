/** Collects typed digits into a channel number, which is committed after a short wait. */

import { CONFIG } from '../../config/config';
import { createLogger } from '../../services/log/logger';
import type { KeyHandler } from './key-action';

const log = createLogger('Key');

export class DigitEntry {
  private typed = '';
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    /** Asked at every report, as the consumer may change. */
    private readonly handler: () => KeyHandler | null,
    private readonly channelCount: () => number,
  ) {}

  /** Adds a digit, unless there are already as many as the highest channel number has. */
  add(digit: string): void {
    if (this.typed.length >= this.maxDigits()) {
      log.debug('Number entry at cap', 'event=key.number.capped', `digits=${this.typed.length}`);
      return;
    }
    this.typed += digit;
    clearTimeout(this.timer);
    this.handler()?.('number_input', { number: Number(this.typed), digits: this.typed });
    this.timer = setTimeout(() => this.commit(), CONFIG.PLAYER.CHANNEL_NUMBER_TIMEOUT);
  }

  /** Drops what was typed. */
  cancel(): void {
    if (this.typed === '') return;
    clearTimeout(this.timer);
    log.debug('Number entry cancelled', 'event=key.number.cancelled', `digits=${this.typed.length}`);
    this.typed = '';
    this.handler()?.('number_cancel');
  }

  private commit(): void {
    const number = Number(this.typed);
    this.typed = '';
    const handler = this.handler();
    log.debug('Number entry', 'event=key.number', `number=${number}`, `handler=${handler ? 'set' : 'none'}`);
    handler?.('number', { number });
  }

  private maxDigits(): number {
    const count = this.channelCount();
    return count > 0 ? String(count).length : CONFIG.PLAYER.CHANNEL_NUMBER_MAX_DIGITS;
  }
}
