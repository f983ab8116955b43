/**
 * Long lists of flat records in a compact form: each field name once, each text once, and of addresses on the same
 * path only what differs.
 */

import { isString } from '../json-values';

/** The whole text's place in the table, or that of its path and the rest. */
type PackedText = number | [number, string];
/** Absent, a text, a list of texts, or any other value wrapped in a list of one. */
type PackedCell = null | PackedText | PackedText[] | [unknown];
/** All values texts, all lists of texts, or anything. */
type FieldKind = 's' | 'a' | 'j';

export interface PackedRows {
  packed: 1;
  keys: string[];
  types: FieldKind[];
  strings: string[];
  /** Cells in the order of `keys`; trailing absent ones are left out. */
  rows: PackedCell[][];
}

/** A slash before this place belongs to the address' scheme and host. */
const MIN_PATH_END = 8;

export function isPackedRows(value: unknown): value is PackedRows {
  const payload = value as Partial<PackedRows> | null | undefined;
  return payload?.packed === 1 && Array.isArray(payload.rows);
}

export function packRows(records: readonly object[]): PackedRows {
  const kinds = fieldKinds(records);
  const strings: string[] = [];
  const places = new Map<string, number>();
  const place = (text: string): number => {
    let index = places.get(text);
    if (index === undefined) {
      index = strings.push(text) - 1;
      places.set(text, index);
    }
    return index;
  };
  const packText = (text: string): PackedText => {
    const pathEnd = text.lastIndexOf('/');
    if (pathEnd < MIN_PATH_END || pathEnd === text.length - 1) return place(text);
    return [place(text.slice(0, pathEnd + 1)), text.slice(pathEnd + 1)];
  };
  const packCell = (value: unknown, kind: FieldKind): PackedCell => {
    if (value === undefined) return null;
    if (kind === 's') return packText(value as string);
    return kind === 'a' ? (value as string[]).map(packText) : [value];
  };

  const fields = [...kinds];
  const rows = records.map((record) => {
    const row = fields.map(([key, kind]) => packCell((record as Record<string, unknown>)[key], kind));
    while (row.length && row.at(-1) === null) row.pop();
    return row;
  });
  return { packed: 1, keys: [...kinds.keys()], types: [...kinds.values()], strings, rows };
}

export function unpackRows<T extends object>({ keys, types, strings, rows }: PackedRows): T[] {
  const unpackText = (text: PackedText): string =>
    typeof text === 'number' ? strings[text]! : strings[text[0]]! + text[1];
  const unpackCell = (cell: NonNullable<PackedCell>, kind: FieldKind): unknown => {
    if (kind === 's') return unpackText(cell as PackedText);
    return kind === 'a' ? (cell as PackedText[]).map(unpackText) : (cell as [unknown])[0];
  };

  return rows.map((row) => {
    const record: Record<string, unknown> = {};
    row.forEach((cell, i) => {
      if (cell !== null) record[keys[i]!] = unpackCell(cell, types[i]!);
    });
    return record as T;
  });
}

function fieldKinds(records: readonly object[]): Map<string, FieldKind> {
  const kinds = new Map<string, FieldKind>();
  for (const record of records) {
    for (const [key, value] of Object.entries(record)) {
      const known = kinds.get(key);
      if (value === undefined || known === 'j') continue;
      const kind = kindOf(value);
      if (known !== kind) kinds.set(key, known ? 'j' : kind);
    }
  }
  return kinds;
}

function kindOf(value: unknown): FieldKind {
  if (typeof value === 'string') return 's';
  return Array.isArray(value) && value.every(isString) ? 'a' : 'j';
}
