/** Presses as a viewer's hand makes them, though without a plan. The same seed gives the same ones. */

import type { App } from '../e2e/app.ts';
import { WAYS } from './places.ts';

/** A number from 0 to 1 at each call. */
export type Dice = () => number;

export function dice(seed: number): Dice {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

export function oneOf<T>(items: readonly T[], roll: Dice): T {
  return items[Math.floor(roll() * items.length)] as T;
}

/** How often each comes. */
const WEIGHTS = {
  ...{ down: 22, up: 10, right: 16, left: 9, ok: 20, back: 8 },
  ...{ 'held down': 3, 'held up': 1, 'held right': 3, 'held left': 1 },
  ...{ red: 1, green: 1, yellow: 1, blue: 1, digits: 1, channelUp: 1, channelDown: 1, play: 2 },
};
const KEYS = Object.entries(WEIGHTS).flatMap(([key, weight]) => Array<string>(weight).fill(key));
const TAKING_OFF = ['ok', 'red', 'green', 'yellow', 'blue'];
const WORDS = ['lantern', 'news', 'the', 'a', 'sport', 'long tide', 'zzz', '24', 'é'];

/** Runs in the page: whether a key there would take away by intent what the run looks after, or change its language. */
const isGuarded = (key: string) => {
  const removal = '[data-favorite-action="red"]'; // of all that were chosen
  if (key === 'red') return document.querySelector(removal)?.checkVisibility() ?? false;
  const clearing = '.is-danger, [data-reminder-action="clear"]';
  const guarded = `${clearing}, ${removal}, #settings-general *, #settings-sources *, #settings-parental *`;
  const focused = [...document.querySelectorAll('.focused'), document.activeElement];
  return focused.some((element) => element?.checkVisibility() && element.matches(guarded));
};

export class Presses {
  count = 0;
  /** How many the last round had. */
  lately = 0;
  private readonly roll: Dice;
  private readonly history: string[] = [];
  private way = 0;

  constructor(
    private readonly app: App,
    seed: number,
  ) {
    this.roll = dice(seed);
  }

  last(count: number): string[] {
    return this.history.slice(-count);
  }

  /** Answers how many of them could take off what is stored. */
  async some(): Promise<number> {
    const keys = Array.from({ length: 3 + Math.floor(this.roll() * 6) }, () => oneOf(KEYS, this.roll));
    const pauses = keys.map(() => (this.roll() < 0.2 ? 1500 : 60) * this.roll());
    this.lately = keys.length;
    for (const [index, key] of keys.entries()) {
      await this.press(key);
      await this.app.page.waitForTimeout(pauses[index] ?? 0);
    }
    return keys.filter((key) => TAKING_OFF.includes(key)).length;
  }

  /** Where the presses have not led by themselves. */
  visitNextPlace(): Promise<void> {
    return this.visit(WAYS[this.way++ % WAYS.length] as readonly string[]);
  }

  /** Back until the tabs are there, then a click on the first, and on along the way as far as it leads today. */
  async visit([section, ...steps]: readonly string[]): Promise<void> {
    const { page } = this.app;
    const click = (selector: string, timeout: number) =>
      page
        .locator(selector)
        .filter({ visible: true })
        .first()
        .click({ timeout })
        .then(
          () => true,
          () => false,
        );
    for (let tries = 0; !(await click(`.tab-bar [data-section="${section}"]`, 1500)); tries++) {
      if (tries === 6) return;
      await this.press('back');
      await page.waitForTimeout(300);
      if (page.isClosed()) return;
    }
    this.note(`[${section}]`);
    if (section === 'search') await this.typeWord();
    for (const step of steps) {
      await page.waitForTimeout(300);
      if (!/^[.[#]/.test(step)) await this.press(step);
      else if (await click(step, 5000)) this.note(step);
      else return;
    }
  }

  private async press(key: string): Promise<void> {
    const { page } = this.app;
    const [how, direction = ''] = key.split(' ');
    if (key === 'digits') {
      const digits = String(Math.floor(this.roll() * 40));
      this.note(digits);
      await this.app.press(...digits);
    } else if (how === 'held') {
      const name = `Arrow${direction.charAt(0).toUpperCase()}${direction.slice(1)}`;
      this.note(`(${direction}…)`);
      const seconds = this.roll() < 0.2 ? 4 * this.roll() : 0;
      for (const end = Date.now() + seconds * 1000; Date.now() < end; await page.waitForTimeout(30)) {
        await page.keyboard.down(name);
      }
      for (let step = 0; step < 25; step++) await page.keyboard.down(name); // as if the machine caught up
      await page.keyboard.up(name);
    } else if (['ok', 'red'].includes(key) && (await page.evaluate(isGuarded, key))) {
      await this.press('back');
    } else {
      this.note(key);
      await this.app.press(key);
    }
  }

  private async typeWord(): Promise<void> {
    const word = oneOf(WORDS, this.roll);
    this.note(`"${word}"`);
    await this.app.type(word);
  }

  private note(press: string): void {
    this.count += 1;
    this.history.push(press);
    if (this.history.length > 200) this.history.splice(0, 100);
  }
}
