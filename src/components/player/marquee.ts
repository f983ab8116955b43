/** Lets the lines of one row that are too long for their box run slowly to their end and back. */

import { queryAll } from '../toolkit/elements';

const PIXELS_PER_SECOND = 45;
/** Time to read the beginning and the end. */
const REST_MS = 1400;
/** The text runs out towards the end of its box. */
const FADE = 'linear-gradient(to left, transparent, black 36px)';

interface RunningLine {
  line: HTMLElement;
  text: string | null;
  animations: readonly Animation[];
}

export class Marquee {
  private running: RunningLine[] = [];

  /** Lines carry `data-line` and hold their text in one element. Called again, a line that runs goes on. */
  follow(row: HTMLElement | null): void {
    const lines = row ? queryAll('[data-line]', row) : [];
    const { running } = this;
    const isSame =
      lines.length === running.length &&
      running.every(({ line, text }, place) => line === lines[place] && text === line.textContent);
    if (isSame) return;
    for (const animation of running.flatMap(({ animations }) => animations)) animation.cancel();
    this.running = lines.map((line) => ({ line, text: line.textContent, animations: run(line) }));
  }
}

function run(line: HTMLElement): Animation[] {
  const shift = line.clientWidth - line.scrollWidth;
  const text = line.firstElementChild;
  if (!text || shift >= 0 || matchMedia('(prefers-reduced-motion: reduce)').matches) return [];
  const travel = (-shift / PIXELS_PER_SECOND) * 1000;
  const duration = travel + 2 * REST_MS;
  const end = `${shift}px`;
  const running = text.animate(
    [
      { translate: '0' },
      { translate: '0', offset: REST_MS / duration },
      { translate: end, offset: 1 - REST_MS / duration },
      { translate: end },
    ],
    { duration, iterations: Number.POSITIVE_INFINITY, direction: 'alternate' },
  );
  return [running, line.animate({ maskImage: [FADE, FADE] }, { fill: 'forwards' })];
}
