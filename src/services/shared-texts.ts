/** Texts that stay in memory, up to hundreds of thousands of them. */

/**
 * An equal text that stands by itself. One that was cut from a larger text keeps all of that in memory as long as it
 * lives.
 */
export function ownText(text: string): string {
  return ` ${text}`.slice(1);
}

/** Gives the first of all equal texts that it is asked for, so that only one of them stays. */
export function createInterner(): (text: string) => string {
  const known = new Map<string, string>();
  return (text) => {
    const first = known.get(text);
    if (first !== undefined) return first;
    known.set(text, text);
    return text;
  };
}
