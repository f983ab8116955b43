/** The sample provider on a bad evening: in turns it is well, and something of it isn't. */

import type { Answer, Provider } from '../provider/provider.ts';
import { type Dice, dice, oneOf } from './random-presses.ts';

const TROUBLE: Record<string, Answer> = {
  'refuses with 403': { status: 403 },
  'fails with 500': { status: 500 },
  'is too busy (429)': { status: 429 },
  'does not answer': { stall: 'headers' },
  'stalls in the middle': { silentAfterBytes: 3000 },
  'cuts the connection': { dropAfterBytes: 2000 },
  'cuts after two seconds': { dropAfterMs: 2000 },
  'is slow': { delayMs: 4000, bytesPerSecond: 30_000 },
  'sends nonsense': { body: '<html>Bad gateway</html>' },
};

const PLACES: Record<string, string[]> = {
  everything: ['*'],
  streams: ['/live/*', '/hls/*', '/timeshift/*', '/movie/*', '/series/*'],
  'the account': ['/player_api.php'],
  'films and series': ['/player_api.php?*vod*', '/player_api.php?*series*'],
  'the guide': ['/xmltv.php'],
  'the film database': ['/tmdb/*', '/t/p/*'],
};

/**
 * Turns between two states: no patterns while all is well, or the patterns of one place that all
 * providers answer with the same trouble. Dice are rolled only in `change`, so the seed settles
 * the order of troubles, and the clock when they come.
 */
export class ProviderMoods {
  name = 'is well';
  private readonly roll: Dice;
  private until = Date.now() + 60_000;
  private patterns: string[] = [];
  /**
   * Zero lies far enough back that the first minute doesn't count as just after a trouble.
   */
  private recoveredAt = 0;

  constructor(
    private readonly providers: readonly Provider[],
    seed: number,
  ) {
    this.roll = dice(seed + 1);
  }

  get isWell(): boolean {
    return this.patterns.length === 0;
  }

  /** Now, or so lately that requests may still fail for it. */
  get wasInTrouble(): boolean {
    return !this.isWell || Date.now() - this.recoveredAt < 60_000;
  }

  /** Changes when it is time to. */
  next(): void {
    if (Date.now() >= this.until) this.change();
  }

  /**
   * Also called directly to turn the mood before its time is up; whichever state holds, the other
   * follows.
   */
  change(): void {
    if (!this.isWell) {
      // Must come before the patterns are emptied, as `answer` goes through them to know what to
      // take back.
      this.answer(null);
      for (const provider of this.providers) provider.log.clear();
      this.patterns = [];
      this.recoveredAt = Date.now();
      this.name = 'is well';
      // A roll of 0.5 gives 50 seconds of health; below, it gives 37.5 seconds of trouble.
      this.until = Date.now() + 20_000 + this.roll() * 60_000;
      return;
    }
    // Place first, then trouble, then duration: another order would give a known seed another
    // evening.
    const [place, patterns] = oneOf(Object.entries(PLACES), this.roll);
    const [what, answer] = oneOf(Object.entries(TROUBLE), this.roll);
    this.patterns = patterns;
    this.answer(answer);
    this.name = `${what} (${place})`;
    this.until = Date.now() + 15_000 + this.roll() * 45_000;
  }

  private answer(answer: Answer | null): void {
    for (const provider of this.providers) {
      for (const pattern of this.patterns) provider.answer(pattern, answer);
    }
  }
}
