/** EBML, the element tree that Matroska files are written in. Works on bytes already read, and never beyond them. */

export interface Vint {
  length: number;
  /** Without the bit that marks the length. */
  value: number;
  /** With that bit: the form in which element ids are compared. */
  raw: number;
  /** All value bits are set: a size left open. */
  unknown: boolean;
}

export interface ElementHeader {
  id: number;
  /** Of the content; -1 when it was left open. */
  size: number;
  headerLength: number;
}

export interface Element extends ElementHeader {
  /** Where its header starts. */
  offset: number;
  contentOffset: number;
  /** Where its content ends, or the walked range if that comes first. */
  contentEnd: number;
  /** All of its content lies in the walked range. */
  isWhole: boolean;
}

export function readVint(bytes: Uint8Array, at: number): Vint | null {
  const first = bytes[at];
  if (!first) return null; // outside, or 0
  const length = Math.clz32(first) - 23;
  if (at + length > bytes.length) return null;
  let raw = first;
  let value = first - (1 << (8 - length));
  let unknown = value === (1 << (8 - length)) - 1;
  for (let i = 1; i < length; i++) {
    const byte = bytes[at + i]!;
    raw = raw * 256 + byte; // files are larger than 32 bits can count
    value = value * 256 + byte;
    if (byte !== 0xff) unknown = false;
  }
  return { length, value, raw, unknown };
}

export function readElementHeader(bytes: Uint8Array, at: number): ElementHeader | null {
  const id = readVint(bytes, at);
  const size = id && readVint(bytes, at + id.length);
  if (!size) return null;
  return { id: id.raw, size: size.unknown ? -1 : size.value, headerLength: id.length + size.length };
}

/** The elements of a range, one after another. The last may run beyond it, or have no known end. */
export function* walkElements(bytes: Uint8Array, start: number, end: number): Generator<Element, void> {
  for (let offset = start; offset < end; ) {
    const header = readElementHeader(bytes, offset);
    if (!header) return;
    const contentOffset = offset + header.headerLength;
    const contentEnd = contentOffset + header.size;
    const isWhole = header.size >= 0 && contentEnd <= end;
    yield { ...header, offset, contentOffset, contentEnd: isWhole ? contentEnd : end, isWhole };
    if (!isWhole) return;
    offset = contentEnd;
  }
}

export function childrenOf(bytes: Uint8Array, { contentOffset, contentEnd }: Element) {
  return walkElements(bytes, contentOffset, contentEnd);
}

export function findElement(elements: Iterable<Element>, wanted: number): Element | undefined {
  for (const element of elements) if (element.id === wanted) return element;
  return undefined;
}

/** The content as a big-endian number; 0 for an element cut off. */
export function readUint(bytes: Uint8Array, element: Element): number {
  let value = 0;
  if (!element.isWhole) return value;
  for (let at = element.contentOffset; at < element.contentEnd; at++) value = value * 256 + bytes[at]!;
  return value;
}

/** 0 unless it has 4 or 8 bytes. */
export function readFloat(bytes: Uint8Array, { contentOffset, size, isWhole }: Element): number {
  if (!isWhole || (size !== 4 && size !== 8)) return 0;
  const view = new DataView(bytes.buffer, bytes.byteOffset + contentOffset, size);
  return size === 4 ? view.getFloat32(0) : view.getFloat64(0);
}

export function readString(bytes: Uint8Array, element: Element): string {
  return element.isWhole ? textOf(contentOf(bytes, element)) : '';
}

/** A view, no copy. */
export function contentOf<T extends Uint8Array>(bytes: T, { contentOffset, contentEnd }: Element): T {
  return bytes.subarray(contentOffset, contentEnd) as T;
}

const decoder = new TextDecoder();

/** UTF-8 without the zero bytes that may fill the end. */
export function textOf(bytes: Uint8Array): string {
  let end = bytes.length;
  while (end > 0 && bytes[end - 1] === 0) end--;
  return decoder.decode(bytes.subarray(0, end));
}
