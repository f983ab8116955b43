/** Lets lines that are too long for their box run slowly to their end and back. */

const PIXELS_PER_SECOND = 45;
/** Time to read the beginning and the end. */
const REST_MS = 2500;
/** At the end of its box a line fades out; the text runs on until its last letter is clear of that. */
const FADE_WIDTH = 28;

interface KnownLine {
  text: string | null;
  /** Null when the text fits. */
  running: Animation | null;
}

export class Marquee {
  private known = new Map<HTMLElement, KnownLine>();

  /** Each line holds its text in one element. A line that ran before goes on, unless its text is another. */
  run(lines: readonly HTMLElement[]): void {
    const before = this.known;
    this.known = new Map();
    for (const line of lines) {
      const known = before.get(line);
      if (known?.text !== line.textContent) continue;
      this.known.set(line, known);
      before.delete(line);
    }
    for (const [line, { running }] of before) {
      running?.cancel();
      line.classList.remove('is-running');
    }
    // All are measured before the first one moves, or each would lay out the page anew.
    const fresh = lines.filter((line) => !this.known.has(line));
    const shifts = fresh.map((line) => line.clientWidth - line.scrollWidth);
    for (const [place, line] of fresh.entries()) {
      this.known.set(line, { text: line.textContent, running: start(line, shifts[place]!) });
    }
    for (const [line, { running }] of this.known) {
      if (running) line.classList.add('is-running'); // a drawing has taken the mark away
    }
  }
}

function start(line: HTMLElement, shift: number): Animation | null {
  const text = line.firstElementChild;
  if (!text || shift >= 0 || matchMedia('(prefers-reduced-motion: reduce)').matches) return null;
  const distance = FADE_WIDTH - shift;
  const duration = (distance / PIXELS_PER_SECOND) * 1000 + 2 * REST_MS;
  const end = `${line.matches(':dir(rtl)') ? distance : -distance}px`;
  return text.animate(
    [
      { translate: '0' },
      { translate: '0', offset: REST_MS / duration },
      { translate: end, offset: 1 - REST_MS / duration },
      { translate: end },
    ],
    { duration, iterations: Number.POSITIVE_INFINITY, direction: 'alternate' },
  );
}
