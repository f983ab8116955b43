/** Outlines of things that many posters show. All are SVG path data. */

import { HEIGHT, type Picture, type Point, WIDTH } from './picture.ts';

type Random = Picture['random'];

/** A horizon from edge to edge; `roughness` from 0.3 (hills) to 0.6 (rocks). */
export function ridge(random: Random, y: number, height: number, roughness = 0.5, width = WIDTH): Point[] {
  let line: Point[] = [
    [-20, y + random(-height, height) / 2],
    [width + 20, y + random(-height, height) / 2],
  ];
  for (let spread = height; line.length < 129; spread *= roughness) {
    line = line.flatMap((point, index): Point[] => {
      const next = line[index + 1];
      if (!next) return [point];
      return [point, [(point[0] + next[0]) / 2, (point[1] + next[1]) / 2 + random(-spread, spread)]];
    });
  }
  return line;
}

/** Everything below a line. */
export function ground(line: readonly Point[]): string {
  const [end = WIDTH] = line.at(-1) ?? [];
  return `M-20 ${HEIGHT + 20}L${line.map(pair).join('L')}L${end} ${HEIGHT + 20}Z`;
}

/** A soft curve through the points. */
export function curve(points: readonly Point[]): string {
  const at = (index: number) => points[Math.min(Math.max(index, 0), points.length - 1)]!;
  return points.slice(1).reduce(
    (path, [x, y], index) => {
      const [before, from, after] = [at(index - 1), at(index), at(index + 2)];
      const control1: Point = [from[0] + (x - before[0]) / 6, from[1] + (y - before[1]) / 6];
      const control2: Point = [x - (after[0] - from[0]) / 6, y - (after[1] - from[1]) / 6];
      return `${path}C${pair(control1)} ${pair(control2)} ${pair([x, y])}`;
    },
    `M${pair(at(0))}`,
  );
}

/** Everything below a soft curve. */
export function hill(...points: Point[]): string {
  return `${curve(points)}L${WIDTH + 20} ${HEIGHT + 20}L-20 ${HEIGHT + 20}Z`;
}

export function polygon(...points: Point[]): string {
  return `M${points.map(pair).join('L')}Z`;
}

function heightAt(line: readonly Point[], x: number): number {
  return line.find(([px]) => px >= x)?.[1] ?? HEIGHT;
}

/** A conifer standing at a point. */
function pine(random: Random, [x, y]: Point, height: number): string {
  const tiers = 9;
  const side = (direction: 1 | -1) =>
    Array.from({ length: tiers }, (_, tier): Point[] => {
      const reach = ((tier + 1) / tiers) ** 0.9 * height * 0.2 * random(0.8, 1.15);
      const top = y - height + ((tier + 0.75) / tiers) * height * 0.93;
      return [
        [x + direction * reach, top + height * 0.035],
        [x + direction * reach * 0.45, top],
      ];
    }).flat();
  return polygon(
    [x, y - height],
    ...side(1),
    [x + height * 0.02, y],
    [x - height * 0.02, y],
    ...side(-1).reverse(),
  );
}

/** A row of conifers along a line, tall ones among small ones. */
export function forest(random: Random, line: readonly Point[], gap: number, height: number): string {
  let path = '';
  const [end = WIDTH] = line.at(-1) ?? [];
  for (let x = -10; x < end - 10; x += random(gap * 0.5, gap * 1.5)) {
    path += pine(random, [x, heightAt(line, x) + 6], height * random(0.45, 1));
  }
  return path;
}

/** Stars above a height; few of them are bright. */
export function drawStars(picture: Picture, count: number, below: number, color = '#ffffff'): void {
  const { random } = picture;
  for (let i = 0; i < count; i++) {
    const size = random(0, 1) ** 6 * 1.7 + 0.5;
    const at: Point = [random(0, picture.width), random(0, 1) ** 1.3 * below];
    picture.circle(at, size, color, `opacity="${random(0.35, 1).toFixed(2)}"`);
  }
}

/** A heap of cloud on a flat base. */
export function cloud([x, y]: Point, width: number): string {
  const r = width / 5;
  const bumps = `a${r} ${r} 0 0 1 ${r * 1.2} ${-r}a${r * 1.3} ${r * 1.3} 0 0 1 ${r * 2.4} 0a${r} ${r} 0 0 1 ${r * 1.4} ${r}`;
  return `M${x - width / 2} ${y}${bumps}z`;
}

/** Light on water below a lamp or a sun: short strokes that spread on the way to the viewer. */
export function drawGlitter(
  picture: Picture,
  { x, from, to, width, color }: { x: number; from: number; to: number; width: number; color: string },
): void {
  const { random } = picture;
  for (let y = from; y < to; y += 3 + ((y - from) / (to - from)) * 7) {
    const depth = (y - from) / (to - from);
    const reach = width * (0.35 + depth * 0.65) * random(0.35, 1);
    const middle = x + random(-1, 1) * width * 0.18;
    const look = `opacity="${(0.9 - depth * 0.65).toFixed(2)}"`;
    picture.line(`M${middle - reach / 2} ${y}h${reach}`, color, 1.5 + depth * 2.5, look);
  }
}

/** A person seen from behind, standing at a point, in a coat that may blow. */
export function person([x, y]: Point, height: number): string {
  const u = height / 100;
  const at = (dx: number, dy: number) => `${x + dx * u} ${y + dy * u}`;
  return (
    `M${at(0, -100)}a${9 * u} ${9.5 * u} 0 0 1 0 ${19 * u}a${9 * u} ${9.5 * u} 0 0 1 0 ${-19 * u}z` +
    `M${at(-5, -82)}Q${at(-17, -79)} ${at(-17, -66)}L${at(-20, -36)}L${at(-15, -34)}L${at(-17, -18)}L${at(-11, -18)}` +
    `L${at(-10, 0)}H${x - 2 * u}L${at(0, -18)}L${at(2, 0)}H${x + 10 * u}L${at(11, -18)}L${at(17, -18)}` +
    `L${at(15, -34)}L${at(20, -36)}L${at(17, -66)}Q${at(17, -79)} ${at(5, -82)}z`
  );
}

function pair([x, y]: Point): string {
  return `${x.toFixed(1)} ${y.toFixed(1)}`;
}
