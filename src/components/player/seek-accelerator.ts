import { CONFIG } from '../../config/config';

const { SEEK_HOLD_GAP_MS: MAX_GAP, SEEK_HOLD_TIERS: TIERS } = CONFIG.PLAYER;

/** Makes a held seek key jump further the longer it is held. */
export class SeekAccelerator {
  private direction = 0;
  private heldSince = 0;
  private lastAt = 0;

  /** The seconds to move by, negative for backwards. Times in ms. */
  step(direction: 1 | -1, baseSeconds: number, now = Date.now()): number {
    if (direction !== this.direction || now - this.lastAt > MAX_GAP) this.heldSince = now;
    this.direction = direction;
    this.lastAt = now;
    const reached = TIERS.filter((tier) => now - this.heldSince >= tier.afterMs);
    return direction * Math.max(baseSeconds, ...reached.map((tier) => tier.seconds));
  }
}
