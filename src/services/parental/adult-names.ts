/** Tells group and category names that announce adult content. */

const ADULT_WORD = /(?<![a-z])(?:xxx|adults?|18\s*\+|porno?|erotica?|erotik)(?![a-z])/i;
/** The name of a cartoon block. */
const ADULT_SWIM = /adult[\s_-]*swim/i;
const MAX_REMEMBERED = 20_000;

const remembered = new Map<string, boolean>();

export function isAdultName(name: string): boolean {
  let adult = remembered.get(name);
  if (adult === undefined) {
    adult = ADULT_WORD.test(name) && !ADULT_SWIM.test(name);
    if (remembered.size >= MAX_REMEMBERED) remembered.clear();
    remembered.set(name, adult);
  }
  return adult;
}
