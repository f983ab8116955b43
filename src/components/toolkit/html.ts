/** Markup from template strings in which every inserted value is escaped. */

/** A piece of markup that is inserted as it stands. */
export class SafeMarkup {
  constructor(readonly value: string) {}

  toString(): string {
    return this.value;
  }
}

/**
 * Template tag. Texts and numbers are escaped, `SafeMarkup` is not, lists are joined without a separator,
 * null and undefined give nothing.
 */
export function html(pieces: TemplateStringsArray, ...values: unknown[]): SafeMarkup {
  let markup = pieces[0]!;
  for (let i = 0; i < values.length; i++) markup += toMarkup(values[i]) + pieces[i + 1]!;
  return new SafeMarkup(markup);
}

/** Trusted markup, such as a glyph. Never for a text that came from outside. */
export function raw(markup: string): SafeMarkup {
  return new SafeMarkup(markup);
}

/** An address as the `url(...)` of a style: `html` escapes markup, but not what CSS gives a meaning. */
export function cssUrl(address: string): string {
  return `url("${address.replace(/["\\\n\r\f]/g, (char) => `\\${char.charCodeAt(0).toString(16)} `)}")`;
}

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

function toMarkup(value: unknown): string {
  if (value instanceof SafeMarkup) return value.value;
  if (Array.isArray(value)) return value.map(toMarkup).join('');
  if (value === null || value === undefined) return '';
  return String(value).replace(/[&<>"']/g, (char) => ESCAPES[char]!);
}
