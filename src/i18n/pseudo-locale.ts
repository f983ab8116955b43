/** A made-up language for development: accented, longer English that shows texts which aren't translated or don't fit. */

const PLAIN = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz';
const ACCENTED = 'ÅƁÇÐÉƑĜĤÎĴĶĹMÑÖÞQŔŠŢÛVŴXÝŽåƀçðéƒĝĥîĵķĺmñöþqŕšţûvŵxýž';

const PSEUDO_ACCENTS: ReadonlyMap<string, string> = new Map(
  [...PLAIN].map((letter, index) => [letter, ACCENTED.charAt(index)]),
);

/** On for as long as the page lives when its address has the query parameter "pseudo=1". */
export function isPseudoLocale(): boolean {
  return pseudoRequested;
}

const pseudoRequested = asksForPseudoLocale(globalThis.location?.search ?? '');

export function asksForPseudoLocale(query: string): boolean {
  return /(?:^|[?&])pseudo=1(?:&|$)/.test(query);
}

export function pseudoLocalize(template: string): string {
  const text = template.replace(/\{\w+\}|[A-Za-z]+/g, (piece) =>
    piece.startsWith('{') ? piece : stretch(piece),
  );
  return `[!! ${text} !!]`;
}

function stretch(letters: string): string {
  const accented = [...letters].map((letter) => PSEUDO_ACCENTS.get(letter) ?? letter).join('');
  return accented + '~'.repeat(Math.ceil(0.35 * letters.length));
}
