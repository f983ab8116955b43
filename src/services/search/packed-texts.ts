/** The texts of many items. What items have in common, such as the name of a channel, is kept and compared once. */
import { eachInTurns } from '../timing/page-turns';
import { foldText } from './text-fold';

export interface PackedTexts {
  /** The distinct texts, folded. */
  texts: string[];
  /** The texts of all items, one after the other, as positions in `texts`. */
  values: Uint32Array;
  /** Where the texts of an item begin; one more than there are items. */
  valueStart: Uint32Array;
}

/** @param textsOf an item's texts as they are written; empty ones have no place */
export function* packTexts<T>(
  items: readonly T[],
  textsOf: (item: T) => readonly string[],
): Generator<void, PackedTexts> {
  const known = new Map<string, number>();
  const texts: string[] = [];
  const values: number[] = [];
  const valueStart = new Uint32Array(items.length + 1);
  yield* eachInTurns(items, (item, position) => {
    for (const text of textsOf(item)) {
      if (text === '') continue;
      let id = known.get(text);
      if (id === undefined) {
        id = texts.push(foldText(text)) - 1;
        known.set(text, id);
      }
      values.push(id);
    }
    valueStart[position + 1] = values.length;
  });
  return { texts, values: Uint32Array.from(values), valueStart };
}
