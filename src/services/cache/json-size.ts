/** How many bytes a value would take as JSON text in UTF-8, told without writing the text. */

const PLAIN_ASCII = /^[ !#-[\]-~]*$/;
const SHORT_ESCAPES = '"\\\b\t\n\f\r';
const NULL_BYTES = 4;

/** Fails for a value that contains itself, and for big integers, which JSON can't hold. */
export function estimateJsonBytes(value: unknown): number {
  return sizeOf(value, new Set()) || NULL_BYTES;
}

/** 0 for what JSON leaves out. */
function sizeOf(value: unknown, ancestors: Set<object>): number {
  switch (typeof value) {
    case 'string':
      return textSize(value);
    case 'number':
      return Number.isFinite(value) ? String(value).length : NULL_BYTES;
    case 'boolean':
      return value ? 4 : 5;
    case 'object':
      return value === null ? NULL_BYTES : objectSize(value, ancestors);
    case 'bigint':
      throw new TypeError('A cache value holds a big integer');
    default:
      return 0;
  }
}

function objectSize(value: object, ancestors: Set<object>): number {
  if (value instanceof Date)
    return Number.isNaN(value.getTime()) ? NULL_BYTES : textSize(value.toISOString());
  if (ancestors.has(value)) throw new TypeError('Circular cache value');
  ancestors.add(value);
  const size = Array.isArray(value) ? listSize(value, ancestors) : recordSize(value, ancestors);
  ancestors.delete(value);
  return size;
}

function listSize(list: readonly unknown[], ancestors: Set<object>): number {
  let size = 2 + Math.max(0, list.length - 1);
  for (const element of list) size += sizeOf(element, ancestors) || NULL_BYTES;
  return size;
}

function recordSize(record: object, ancestors: Set<object>): number {
  let size = 2;
  let fields = 0;
  for (const [name, field] of Object.entries(record)) {
    const fieldSize = sizeOf(field, ancestors);
    if (!fieldSize) continue;
    size += textSize(name) + 1 + fieldSize;
    fields++;
  }
  return size + Math.max(0, fields - 1);
}

function textSize(text: string): number {
  if (PLAIN_ASCII.test(text)) return text.length + 2;
  let size = 2;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    if (unit < 0x80) {
      size += SHORT_ESCAPES.includes(text[i]!) ? 2 : unit < 0x20 ? 6 : 1;
    } else if (unit < 0x800) {
      size += 2;
    } else if (isHighSurrogate(unit) && isLowSurrogate(text.charCodeAt(i + 1))) {
      size += 4;
      i++;
    } else {
      size += 3;
    }
  }
  return size;
}

function isHighSurrogate(unit: number): boolean {
  return unit >= 0xd800 && unit <= 0xdbff;
}

function isLowSurrogate(unit: number): boolean {
  return unit >= 0xdc00 && unit <= 0xdfff;
}
