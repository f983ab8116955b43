/**
 * A deep copy of plain data, as stored records go in and out: what JSON can't hold (functions, absent fields) is
 * left out. Field names may come from outside, "__proto__" among them.
 */
export function copyValue<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map(copyValue) as T;
  const fields = Object.entries(value)
    .filter(([, field]) => field !== undefined && typeof field !== 'function')
    .map(([name, field]) => [name, copyValue(field)] as const);
  return Object.fromEntries(fields) as T;
}
