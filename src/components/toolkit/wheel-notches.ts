/** Turns wheel and trackpad movement into whole steps. */

import { clamp } from '../../services/clamp';

/** One movement in pixels, whatever unit the device reports. `pageSize` is what a page is to the caller. */
export function wheelDeltaPixels(delta: number, deltaMode: number, pageSize: number): number {
  if (deltaMode === WheelEvent.DOM_DELTA_LINE) return delta * 40;
  if (deltaMode === WheelEvent.DOM_DELTA_PAGE) return delta * pageSize;
  return delta;
}

/**
 * A mouse wheel's notch gives a step at once; a trackpad gives its first after a short way and then one for
 * each notch. A fast flick banks at most half a notch.
 */
export class WheelNotches {
  private sum = 0;
  private lastTime = 0;
  private lastDirection = 0;

  constructor(
    private readonly notch = 100,
    private readonly threshold = 40,
    private readonly gap = 500,
  ) {}

  step(delta: number, now: number): -1 | 0 | 1 {
    if (delta === 0) return 0;
    const direction = delta > 0 ? 1 : -1;
    if (now - this.lastTime > this.gap || direction !== this.lastDirection) this.sum = 0;
    this.lastTime = now;
    this.lastDirection = direction;
    this.sum += delta;
    if (this.sum * direction < this.threshold) return 0;
    const bank = this.notch / 2;
    this.sum = clamp(this.sum - direction * this.notch, -bank, bank);
    return direction;
  }

  reset(): void {
    this.sum = 0;
    this.lastTime = 0;
    this.lastDirection = 0;
  }
}
