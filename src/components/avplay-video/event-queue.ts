import { createLogger } from '../../services/log/logger';
import { errorText } from './avplay-player';

const log = createLogger('Player');

/** Runs in later turns what a call has caused: who calls is done by then, and hears everything in its order. */
export class EventQueue {
  private entries: (() => void)[] = [];
  private isDraining = false;

  add(entry: () => void): void {
    this.entries.push(entry);
    if (this.isDraining) return;
    this.isDraining = true;
    queueMicrotask(() => this.drain());
  }

  clear(): void {
    this.entries = [];
  }

  private drain(): void {
    for (let entry = this.entries.shift(); entry; entry = this.entries.shift()) {
      try {
        entry();
      } catch (error) {
        log.error('avplay event handler failed', errorText(error));
      }
    }
    this.isDraining = false;
  }
}
