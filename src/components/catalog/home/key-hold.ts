/** Tells a direction key that is held from single presses. */

const HELD_WITHIN_MS = 200;
/**
 * Longer than the gap that counts as held, so the timer doesn't end a hold between two quick
 * moves.
 */
const RELEASED_AFTER_MS = 260;

export class KeyHold {
  isHeld = false;
  private movedAt = Number.NEGATIVE_INFINITY;
  private release: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly onChange: (isHeld: boolean) => void) {}

  noteMove(): void {
    const now = performance.now();
    // The first move is infinitely far from the initial time, so it never counts as held.
    if (now - this.movedAt < HELD_WITHIN_MS) this.set(true);
    this.movedAt = now;
    clearTimeout(this.release);
    this.release = setTimeout(() => this.set(false), RELEASED_AFTER_MS);
  }

  private set(isHeld: boolean): void {
    // Further moves during a hold don't call back again.
    if (isHeld === this.isHeld) return;
    this.isHeld = isHeld;
    this.onChange(isHeld);
  }
}
