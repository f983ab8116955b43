/**
 * Turns the wheel over the home into steps: down and up by a screenful, sideways by a card of the row under it. Where
 * there is no pointer, a remote's wheel moves the focus as the arrows do.
 */

import { CONFIG } from '../../../config/config';
import { platform } from '../../../platform/platform';
import type { WheelTurn } from '../../toolkit/key-input';
import { WheelNotches, wheelDeltaPixels } from '../../toolkit/wheel-notches';

interface WheelHandlers {
  /** The picker scrolls by itself. */
  takesWheel(): boolean;
  isBlocked(): boolean;
  onStep(step: -1 | 1): void;
  onSideStep(row: number, step: -1 | 1): void;
  /** The remote's wheel. */
  onRemoteStep(step: -1 | 1): void;
}

const { WHEEL_STEP_MS, WHEEL_THRESHOLD_PX } = CONFIG.TMDB;
const PAGE_PX = 1760;

export class HomeWheel {
  private readonly vertical = new WheelNotches();
  private readonly sideways = new WheelNotches();
  /** A remote's wheel has no notches: its movement adds up until there was a pause or a turn back. */
  private remote = { sum: 0, turnedAt: 0 };
  private steppedAt = Number.NEGATIVE_INFINITY;
  private waiting: -1 | 0 | 1 = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    element: HTMLElement,
    private readonly handlers: WheelHandlers,
  ) {
    element.addEventListener('nav:wheel', (event) => {
      if (handlers.takesWheel() && this.turn(event.target, event.detail)) event.preventDefault();
    });
  }

  /** True when the home has a use for it, even while a question over it keeps it from acting. */
  private turn(target: EventTarget | null, { deltaX, deltaY, deltaMode }: WheelTurn): boolean {
    const now = performance.now();
    const isBlocked = this.handlers.isBlocked();
    if (Math.abs(deltaX) > Math.abs(deltaY)) {
      const row = platform.pointer && target instanceof Element && target.closest('[data-genre-row]');
      if (!row) return false;
      const step = isBlocked ? 0 : this.sideways.step(wheelDeltaPixels(deltaX, deltaMode, PAGE_PX), now);
      if (step) this.handlers.onSideStep(Number(row.getAttribute('data-genre-row')), step);
      return true;
    }
    if (deltaY === 0) return false;
    if (isBlocked) return true;
    const delta = wheelDeltaPixels(deltaY, deltaMode, PAGE_PX);
    if (!platform.pointer) {
      this.turnRemote(delta, now);
      return true;
    }
    const step = this.vertical.step(delta, now);
    if (step) this.queue(step, now);
    return true;
  }

  private turnRemote(delta: number, now: number): void {
    const { sum, turnedAt } = this.remote;
    const goesOn = now - turnedAt <= WHEEL_STEP_MS && sum * delta >= 0;
    this.remote = { sum: goesOn ? sum + delta : delta, turnedAt: now };
    if (Math.abs(this.remote.sum) < WHEEL_THRESHOLD_PX || now - this.steppedAt < WHEEL_STEP_MS) return;
    this.remote.sum = 0;
    this.steppedAt = now;
    this.handlers.onRemoteStep(delta > 0 ? 1 : -1);
  }

  /** One step at a time; while one waits, a newer one takes its place. */
  private queue(step: -1 | 1, now: number): void {
    this.waiting = step;
    const wait = this.steppedAt + WHEEL_STEP_MS - now;
    if (wait <= 0) this.run();
    else this.timer ??= setTimeout(() => this.run(), wait);
  }

  private run(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const { waiting } = this;
    this.waiting = 0;
    if (waiting === 0 || this.handlers.isBlocked()) return;
    this.steppedAt = performance.now();
    this.handlers.onStep(waiting);
  }
}
