/**
 * An equal text that stands by itself. One that was cut from a larger text keeps all of that in memory as long as it
 * lives.
 */
export function ownText(text: string): string {
  return ` ${text}`.slice(1);
}
