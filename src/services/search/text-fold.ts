/** Turns text into the form in which it is compared, and splits it into words. */

export function foldText(text: string): string {
  return text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]+/g, '')
    .toLowerCase();
}

/** The words of a folded text: its runs of letters and digits. */
export function searchTokens(folded: string): string[] {
  return folded.match(/[\p{L}\p{N}]+/gu) ?? [];
}
