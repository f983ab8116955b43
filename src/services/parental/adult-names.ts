/** Tells group and category names that announce adult content, by the words that also choose their picture. */
import { hasAdultWord } from '../channels/group-icons';

/** A cartoon block, growing up, years such as "2018+", and a size. */
const HARMLESS = /adult(?:[\s_-]*swim|ing|hood)|[0-9]{3,}|xxxl/gi;
/** As in "18 + Films". */
const SPACED_AGE = /\b(18|21)\s+\+/g;
const MAX_REMEMBERED = 20_000;

const remembered = new Map<string, boolean>();

export function isAdultName(name: string): boolean {
  let adult = remembered.get(name);
  if (adult === undefined) {
    adult = hasAdultWord(name.replace(HARMLESS, ' ').replace(SPACED_AGE, '$1+'));
    if (remembered.size >= MAX_REMEMBERED) remembered.clear();
    remembered.set(name, adult);
  }
  return adult;
}
