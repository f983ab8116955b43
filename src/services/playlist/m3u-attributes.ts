/** The `name="value"` lists of playlist directives. */

export interface AttributeList {
  /** As written. */
  names: string[];
  values: string[];
  /** Behind the comma that ended the list; the text's length without one. */
  end: number;
}

const NAME = /[ \t]*([^ \t=,]*)[ \t]*(=?)[ \t]*/y;
const VALUE = /"([^"]*)"?|'([^']*)'?|([^ \t,]*)/y;

/** Reads pairs up to a comma outside quotes. Words without a value are skipped. */
export function scanAttributes(text: string, start = 0): AttributeList {
  const names: string[] = [];
  const values: string[] = [];
  let at = start;
  for (;;) {
    NAME.lastIndex = at;
    const [, name = '', equals] = NAME.exec(text)!;
    at = NAME.lastIndex;
    if (equals) {
      VALUE.lastIndex = at;
      const value = VALUE.exec(text)!;
      at = VALUE.lastIndex;
      if (!name) continue;
      names.push(name);
      values.push(value[1] ?? value[2] ?? value[3] ?? '');
    } else if (at >= text.length) return { names, values, end: text.length };
    else if (text.charAt(at) === ',') return { names, values, end: at + 1 };
  }
}

/** The pairs by lower-case name; of several with one name the last counts. */
export function parseM3UAttributes(text: string, start = 0): Record<string, string> {
  const { names, values } = scanAttributes(text, start);
  return Object.fromEntries(names.map((name, index) => [name.toLowerCase(), values[index]!]));
}

/** An equal text that doesn't hold on to the larger one it was cut from. */
export function ownText(text: string): string {
  return ` ${text}`.slice(1);
}
