/** A poster in the making: SVG markup, put together from the back to the front. */

export const WIDTH = 480;
export const HEIGHT = 720;

export type Point = readonly [x: number, y: number];

/** Colours are CSS ones; `#rrggbb00` fades out. */
export class Picture {
  private defs = '';
  private shapes = '';
  private defCount = 0;

  constructor(
    private seed: number,
    readonly width = WIDTH,
    readonly height = HEIGHT,
  ) {}

  /** The same numbers at every run, so that a poster only changes with its drawing. */
  readonly random = (from: number, to: number): number => {
    this.seed = (Math.imul(this.seed, 1664525) + 1013904223) >>> 0;
    return from + (this.seed / 2 ** 32) * (to - from);
  };

  /** A colour that runs through several, evenly spaced, between two points. */
  gradient([x1, y1]: Point, [x2, y2]: Point, ...colors: string[]): string {
    const line = `x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}"`;
    return this.define('linearGradient', `gradientUnits="userSpaceOnUse" ${line}`, stops(colors));
  }

  /** The same from the middle of a circle to its edge. */
  radial([x, y]: Point, radius: number, ...colors: string[]): string {
    const circle = `cx="${x}" cy="${y}" r="${radius}"`;
    return this.define('radialGradient', `gradientUnits="userSpaceOnUse" ${circle}`, stops(colors));
  }

  add(markup: string): void {
    this.shapes += markup;
  }

  /** Fills the picture from top to bottom. */
  sky(...colors: string[]): void {
    this.fill(this.gradient([0, 0], [0, this.height], ...colors));
  }

  fill(paint: string, attributes = ''): void {
    this.add(`<rect width="${this.width}" height="${this.height}" fill="${paint}" ${attributes}/>`);
  }

  shape(path: string, fill: string, attributes = ''): void {
    this.add(`<path d="${path}" fill="${fill}" ${attributes}/>`);
  }

  line(path: string, stroke: string, width: number, attributes = ''): void {
    const ends = 'stroke-linecap="round" stroke-linejoin="round"';
    this.add(
      `<path d="${path}" fill="none" stroke="${stroke}" stroke-width="${width}" ${ends} ${attributes}/>`,
    );
  }

  circle([x, y]: Point, radius: number, fill: string, attributes = ''): void {
    this.add(`<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}" ${attributes}/>`);
  }

  /** Light that fades into what is behind it. */
  glow(at: Point, radius: number, color: string, strength = 1): void {
    const paint = this.radial(at, radius, color, `${color}66`, `${color}1c`, `${color}00`);
    this.circle(at, radius, paint, `opacity="${strength}"`);
  }

  /** What is drawn inside keeps together under common attributes. */
  group(attributes: string, draw: () => void): void {
    this.add(`<g ${attributes}>`);
    draw();
    this.add('</g>');
  }

  blurred(radius: number, draw: () => void): void {
    const filter = this.define(
      'filter',
      'x="-50%" y="-50%" width="200%" height="200%"',
      `<feGaussianBlur stdDeviation="${radius}"/>`,
    );
    this.group(`filter="${filter}"`, draw);
  }

  /** What is drawn inside shows only within a path. */
  clipped(path: string, draw: () => void): void {
    this.group(`clip-path="${this.define('clipPath', '', `<path d="${path}"/>`)}"`, draw);
  }

  /** A line of text as wide as given, standing on `y`. */
  text(text: string, font: string, y: number, width: number, fill: string, attributes = ''): void {
    this.add(
      `<text x="${this.width / 2}" y="${y}" text-anchor="middle" fill="${fill}" style="font:${font}" ` +
        `data-width="${width}" ${attributes}>${text}</text>`,
    );
  }

  toSvg(): string {
    const { width, height } = this;
    return (
      `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" ` +
      `viewBox="0 0 ${width} ${height}"><defs>${this.defs}</defs>${this.shapes}</svg>`
    );
  }

  private define(element: string, attributes: string, content: string): string {
    const id = `d${this.defCount++}`;
    this.defs += `<${element} id="${id}" ${attributes}>${content}</${element}>`;
    return `url(#${id})`;
  }
}

function stops(colors: readonly string[]): string {
  return colors
    .map((color, index) => `<stop offset="${index / (colors.length - 1)}" stop-color="${color}"/>`)
    .join('');
}
