/** Words as outlines: a picture can't load the page's fonts, and every machine has others of its own. */

import { readFileSync } from 'node:fs';
import { inflateSync } from 'node:zlib';

/**
 * Paths below the fonts' package folder, without the ending that the constructor adds. The keys
 * are also the type `Lettering`, so a new entry here is enough to offer a font that is installed.
 */
const FILES = {
  fat: 'abril-fatface/files/abril-fatface-latin-400-normal',
  tall: 'bebas-neue/files/bebas-neue-latin-400-normal',
  roman: 'cinzel/files/cinzel-latin-700-normal',
  round: 'fredoka/files/fredoka-latin-600-normal',
  italic: 'playfair-display/files/playfair-display-latin-700-italic',
  thin: 'poiret-one/files/poiret-one-latin-400-normal',
};

export type Lettering = keyof typeof FILES;

interface Glyph {
  /** Contours of points on and off the curve, in units of the font. */
  contours: readonly (readonly CurvePoint[])[];
  /**
   * How far the next sign starts to the right, in units of the font.
   */
  advance: number;
}

interface CurvePoint {
  x: number;
  y: number;
  /**
   * False for the control point of a quadratic curve.
   */
  isOnCurve: boolean;
}

export interface Words {
  /** SVG path data; the line stands on y = 0 and begins at x = 0. */
  path: string;
  width: number;
}

/**
 * Keeps each font after its first use, so that its file is read and unpacked once.
 */
const fonts = new Map<Lettering, Font>();

/** One line whose letters are as high as `size` says. */
export function letter(text: string, lettering: Lettering, size: number, spacing = 0): Words {
  let font = fonts.get(lettering);
  if (!font) {
    font = new Font(FILES[lettering]);
    fonts.set(lettering, font);
  }
  // With 1000 units to the em and a size of 50, a unit is 0.05 and an advance of 600 becomes 30.
  const scale = size / font.unitsPerEm;
  let [path, width] = ['', 0];
  // Goes by code points, so a sign made of two UTF-16 units stays whole.
  for (const sign of text) {
    const { contours, advance } = font.glyph(sign.codePointAt(0)!);
    path += contours.map((contour) => outline(contour, width, scale)).join('');
    width += advance * scale + spacing;
  }
  // Takes off the spacing added after the last sign.
  return { path, width: width - spacing };
}

/** A contour's quadratic curves; between two points off the curve lies one on it. */
function outline(points: readonly CurvePoint[], left: number, scale: number): string {
  const start = Math.max(
    0,
    points.findIndex(({ isOnCurve }) => isOnCurve),
  );
  // Turns the ring so that it begins with a point on the curve, where the path can start.
  const ring = [...points.slice(start), ...points.slice(0, start)];
  // The font's y axis points up and SVG's points down, hence the minus.
  const place = (x: number, y: number) => `${(left + x * scale).toFixed(1)} ${(-y * scale).toFixed(1)}`;
  let path = `M${place(ring[0]!.x, ring[0]!.y)}`;
  // Runs one step past the end, back to the first point.
  for (let index = 1; index <= ring.length; index++) {
    const point = ring[index % ring.length]!;
    if (point.isOnCurve) {
      // Back at the start no line is needed, since Z closes the contour.
      if (index < ring.length) path += `L${place(point.x, point.y)}`;
      continue;
    }
    const next = ring[(index + 1) % ring.length]!;
    // Between the control points (100, 0) and (200, 100) the curve passes through (150, 50).
    const end = next.isOnCurve ? next : { x: (point.x + next.x) / 2, y: (point.y + next.y) / 2 };
    path += `Q${place(point.x, point.y)} ${place(end.x, end.y)}`;
    // The next point has been used as the end of this curve. A control point is not skipped, as
    // the next curve needs it.
    if (next.isOnCurve) index++;
  }
  return `${path}Z`;
}

/** Reads the outlines of a TrueType font in its packed form (WOFF). */
class Font {
  readonly unitsPerEm: number;
  private readonly tables = new Map<string, Buffer>();
  private readonly glyphs = new Map<number, Glyph>();

  constructor(file: string) {
    // Found from this module's place, not the working directory. A missing package makes the read
    // throw.
    const data = readFileSync(new URL(`../../../node_modules/@fontsource/${file}.woff`, import.meta.url));
    // The WOFF header takes 44 bytes, with the number of tables at byte 12. An entry of 20 bytes
    // holds the tag, offset, packed length, full length and checksum.
    for (let entry = 44; entry < 44 + data.readUInt16BE(12) * 20; entry += 20) {
      const [offset, packed, size] = [4, 8, 12].map((at) => data.readUInt32BE(entry + at)) as [
        number,
        number,
        number,
      ];
      const table = data.subarray(offset, offset + packed);
      // A table that packing would not shrink is stored as it is, and inflating it would fail.
      this.tables.set(data.toString('latin1', entry, entry + 4), packed < size ? inflateSync(table) : table);
    }
    // Has to follow the loop, which fills the tables.
    this.unitsPerEm = this.table('head').readUInt16BE(18);
  }

  glyph(code: number): Glyph {
    let glyph = this.glyphs.get(code);
    if (!glyph) {
      const index = this.indexOf(code);
      const widths = this.table('hhea').readUInt16BE(34);
      // Glyphs beyond the last full record share its advance: with 200 records, glyph 250 reads
      // record 199.
      const advance = this.table('hmtx').readUInt16BE(Math.min(index, widths - 1) * 4);
      glyph = { contours: this.contours(index), advance };
      this.glyphs.set(code, glyph);
    }
    return glyph;
  }

  private table(name: string): Buffer {
    return this.tables.get(name)!;
  }

  /** The character map's segments (format 4); 0 for a sign that the font lacks. */
  private indexOf(code: number): number {
    const map = this.table('cmap');
    const tables = Array.from({ length: map.readUInt16BE(2) }, (_, index) => map.readUInt32BE(8 + index * 8));
    const start = tables.find((at) => map.readUInt16BE(at) === 4);
    if (start === undefined) return 0;
    // The length in bytes of one of the four parallel arrays: last codes, first codes, deltas and
    // offsets. Two bytes of padding follow the first array, hence the + 2 below.
    const size = map.readUInt16BE(start + 6);
    for (let at = start + 14; at < start + 14 + size; at += 2) {
      // Segments are sorted by their last code, so the first one that reaches `code` is the sole
      // candidate.
      if (map.readUInt16BE(at) < code) continue;
      const first = map.readUInt16BE(at + size + 2);
      if (first > code) return 0;
      const offsetAt = at + size * 3 + 2;
      const offset = map.readUInt16BE(offsetAt);
      const delta = map.readUInt16BE(at + size * 2 + 2);
      // The offset counts from its own place in the file; 0 means that the code itself is used.
      const index = offset ? map.readUInt16BE(offsetAt + offset + (code - first) * 2) : code;
      // The sum wraps at 65536: code 65 with delta 65507 gives glyph 36. A 0 stays 0, the missing
      // sign.
      return index === 0 ? 0 : (index + delta) & 0xffff;
    }
    return 0;
  }

  private contours(index: number): CurvePoint[][] {
    const places = this.table('loca');
    const isLong = this.table('head').readInt16BE(50) === 1;
    // The short form stores half the offset.
    const place = (at: number) => (isLong ? places.readUInt32BE(at * 4) : places.readUInt16BE(at * 2) * 2);
    // Equal offsets mean a glyph without an outline, such as a space; there is no header to read.
    if (place(index) === place(index + 1)) return [];
    const data = this.table('glyf').subarray(place(index), place(index + 1));
    const count = data.readInt16BE(0);
    // A negative count marks a glyph made of parts.
    return count < 0 ? this.parts(data) : simpleContours(data, count);
  }

  /** Letters with accents are put together from others. */
  private parts(data: Buffer): CurvePoint[][] {
    const contours: CurvePoint[][] = [];
    // Parts begin after the header of 10 bytes. The bit 0x20 says that another part follows and is
    // set here to enter the loop.
    let [at, flags] = [10, 0x20];
    while (flags & 0x20) {
      flags = data.readUInt16BE(at);
      const index = data.readUInt16BE(at + 2);
      const isWide = (flags & 1) !== 0;
      const [dx, dy] = isWide
        ? [data.readInt16BE(at + 4), data.readInt16BE(at + 6)]
        : [data.readInt8(at + 4), data.readInt8(at + 5)];
      at += isWide ? 8 : 6;
      // A part may carry 2, 4 or 8 bytes of scale, which are stepped over to reach the next part.
      if (flags & 0x08) at += 2;
      else if (flags & 0x40) at += 4;
      else if (flags & 0x80) at += 8;
      // A part may itself be made of parts, so this goes back through `contours`.
      const moved = this.contours(index).map((contour) =>
        contour.map((point) => ({ ...point, x: point.x + dx, y: point.y + dy })),
      );
      contours.push(...moved);
    }
    return contours;
  }
}

function simpleContours(data: Buffer, count: number): CurvePoint[][] {
  // The index of the last point of each contour.
  const ends = Array.from({ length: count }, (_, index) => data.readUInt16BE(10 + index * 2));
  const total = (ends.at(-1) ?? -1) + 1;
  // Steps over the hinting instructions, whose length stands right after the ends.
  let at = 12 + count * 2 + data.readUInt16BE(10 + count * 2);
  const flags: number[] = [];
  while (flags.length < total) {
    const flag = data[at++]!;
    // Bit 8 says that the next byte tells how many more times this flag applies.
    const repeats = flag & 8 ? data[at++]! : 0;
    for (let i = 0; i <= repeats; i++) flags.push(flag);
  }
  const coordinates = (short: number, same: number) => {
    let value = 0;
    return flags.map((flag) => {
      // Values are differences from the previous point. A short one is a single byte with its sign
      // in the `same` bit; otherwise that bit means no change and takes no bytes.
      if (flag & short) value += flag & same ? data[at++]! : -data[at++]!;
      else if (!(flag & same)) {
        value += data.readInt16BE(at);
        at += 2;
      }
      return value;
    });
  };
  // All x values precede the y values, and both calls move `at`, so the order must stay.
  const [xs, ys] = [coordinates(2, 16), coordinates(4, 32)];
  return ends.map((end, index) => {
    const first = index === 0 ? 0 : ends[index - 1]! + 1;
    return flags
      .slice(first, end + 1)
      .map((flag, i) => ({ x: xs[first + i]!, y: ys[first + i]!, isOnCurve: (flag & 1) !== 0 }));
  });
}
