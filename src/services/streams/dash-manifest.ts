/** Tells a DASH manifest from other documents by how it opens. */

import type { OpeningVerdict } from '../net/fetch-text';

const MPD_ELEMENT = /^<(?:[\w.-]+:)?MPD[\s/>]/;
const ANY_ELEMENT = /^<([\w.:-]+)[\s/>]/;
const MPD_NAME = /^(?:[\w.-]+:)?MPD$/;

/** Declarations and comments that may stand before the first element, with their ends. */
const PREAMBLE = [
  ['<?', '?>'],
  ['<!--', '-->'],
  ['<!', '>'],
] as const;

export function isDashManifest(text: string): boolean {
  const { rest, open } = skipPreamble(text);
  return !open && MPD_ELEMENT.test(rest);
}

/** The opening test of a bounded download: called with all bytes so far, at the end with the final flag. */
export function sniffDashManifest(bytes: Uint8Array, final: boolean): OpeningVerdict {
  const { rest, open } = skipPreamble(new TextDecoder().decode(bytes));
  const unfinished = final ? 'mismatch' : 'undecided';
  if (open || rest === '') return unfinished;
  const element = ANY_ELEMENT.exec(rest);
  if (element?.[1]) return MPD_NAME.test(element[1]) ? 'match' : 'mismatch';
  return rest.startsWith('<') ? unfinished : 'mismatch';
}

/** The text from its first element on; `open` when a declaration or comment before it has no end. */
function skipPreamble(text: string): { rest: string; open: boolean } {
  let rest = text.replace(/^\uFEFF/, '').trimStart();
  for (;;) {
    const construct = PREAMBLE.find(([start]) => rest.startsWith(start));
    if (!construct) return { rest, open: false };
    const [start, end] = construct;
    const at = rest.indexOf(end, start.length);
    if (at < 0) return { rest, open: true };
    rest = rest.slice(at + end.length).trimStart();
  }
}
