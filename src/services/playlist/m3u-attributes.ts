/** The `name="value"` lists of playlist directives. */

export interface AttributeList {
  /** As written. */
  names: string[];
  values: string[];
  /** Of the comma that ended the list, behind which a title may stand; -1 without one. */
  titleIndex: number;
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
    } else if (at >= text.length) return { names, values, titleIndex: -1 };
    else if (text.charAt(at) === ',') return { names, values, titleIndex: at };
  }
}

/** The values by lower-case name; of several with one name the last counts. */
export function parseM3UAttributes(
  text: string,
  start = 0,
): { values: Record<string, string>; titleIndex: number } {
  const { names, values, titleIndex } = scanAttributes(text, start);
  const pairs = names.map((name, index) => [name.toLowerCase(), values[index]!]);
  return { values: Object.fromEntries(pairs), titleIndex };
}

/** An equal text that doesn't hold on to the larger one it was cut from. */
export function ownText(text: string): string {
  return ` ${text}`.slice(1);
}
