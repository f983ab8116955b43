/** What JSON from outside may hold instead of what was promised: texts stored years ago, answers of servers. */

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function asRecord(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

/** The entries of a stored record whose values pass the check. */
export function entriesOf<T>(value: unknown, accepts: (entry: unknown) => entry is T): Record<string, T> {
  return Object.fromEntries(
    Object.entries(asRecord(value)).filter((entry): entry is [string, T] => accepts(entry[1])),
  );
}

export function isString(value: unknown): value is string {
  return typeof value === 'string';
}

/** A text that says something. */
export function isText(value: unknown): value is string {
  return isString(value) && value !== '';
}

export function asText(value: unknown): string {
  return isString(value) ? value : '';
}

/** Numbers and flags as texts, for servers that mix them; empty for anything else. */
export function plainText(value: unknown): string {
  switch (typeof value) {
    case 'string':
      return value;
    case 'number':
    case 'boolean':
      return String(value);
    default:
      return '';
  }
}

export function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

/** The records of a list; empty for anything else. */
export function recordsOf(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

/** The texts of a stored list, without empty ones; empty for anything else. */
export function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter(isText) : [];
}
