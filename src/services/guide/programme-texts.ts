/** The texts of programmes: equal ones are kept once, long ones are cut. */

import type { Programme } from './guide-types';

const PLACES = 8192;

/** Guides say the same again and again. Of equal texts that come soon after each other, programmes share one. */
export class ProgrammeTexts {
  private readonly recent: string[] = new Array(PLACES).fill('');

  /** @param keep makes of a new text what shall stay in memory */
  constructor(private readonly keep: (text: string) => string = (text) => text) {}

  share(programme: Programme): Programme {
    programme.title = this.shared(programme.title);
    programme.description = this.shared(programme.description);
    programme.category = this.shared(programme.category);
    programme.icon = this.shared(programme.icon);
    return programme;
  }

  private shared(text: string): string {
    const { length } = text;
    if (length === 0) return '';
    const signs =
      text.charCodeAt(length >> 1) * 131 + text.charCodeAt(length >> 2) * 7 + text.charCodeAt(length - 1);
    const place = (length * 31 + signs) % PLACES;
    if (this.recent[place] !== text) this.recent[place] = this.keep(text);
    return this.recent[place]!;
  }
}

/** The first `length` characters, with "…" behind them when there were more. */
export function truncateText(text: string, length: number): string {
  const characters = [...text];
  return characters.length > length ? `${characters.slice(0, length).join('')}…` : text;
}
