/** Scenes under the open sky. Each fills the picture and has its subject around `x`. */

import type { Picture, Point } from '../../../scripts/posters/picture.ts';
import {
  cloud,
  drawGlitter,
  drawStars,
  forest,
  ground,
  person,
  polygon,
  ridge,
} from '../../../scripts/posters/shapes.ts';

/** From the top of the sky to the ground in front, then a light and an accent. */
export interface Palette {
  /**
   * From top to bottom. Scenes append two digits of opacity to some palette colours, so six-digit
   * hex colours are needed.
   */
  sky: readonly [string, string, string];
  far: string;
  near: string;
  dark: string;
  light: string;
  accent: string;
}

/**
 * Paints straight onto the picture, later shapes over earlier ones. Chance comes from `p.random`,
 * so adding or moving a draw shifts the numbers that later shapes get.
 */
export type Scene = (p: Picture, x: number, colors: Palette) => void;

/**
 * Returns the line of the ridge rather than a shape, so that a scene can use the same line twice,
 * as `peaks` does for its trees and the ground under them.
 */
function hills(p: Picture, y: number, height: number, roughness = 0.5): Point[] {
  return ridge(p.random, y, height, roughness, p.width);
}

export const sea: Scene = (p, x, { sky, far, near, dark, light }) => {
  p.sky(...sky, sky[2]);
  // Glow, disc and glitter share this point; the glitter has to lie right below the sun.
  const sun: Point = [x + p.random(-60, 60), p.random(250, 380)];
  p.glow(sun, 260, light, 0.7);
  p.circle(sun, p.random(48, 96), light);
  p.shape(ground(hills(p, 430, 24)), far);
  // Painted after the hills, so the water from y = 440 down covers their feet.
  p.shape(`M0 440H${p.width}V720H0Z`, p.gradient([0, 440], [0, 720], near, dark));
  drawGlitter(p, { x: sun[0], from: 450, to: 640, width: 190, color: light });
  const size = p.random(0.8, 1.3);
  // The boat's y = 0 is the top of its hull, at 520 in the picture, so scaling keeps that line in
  // place.
  p.group(`transform="translate(${x - 20} 520) scale(${size.toFixed(2)})"`, () => {
    p.shape('M-74 0H78L54 30H-50Z', dark);
    p.shape('M-4-150V-10H-62Q-30-70-4-150ZM6-128Q52-70 64-12H6Z', '#fffaf0');
    p.line('M1-156V4', dark, 5);
  });
};

export const peaks: Scene = (p, x, { sky, far, near, dark, light }) => {
  p.sky(...sky);
  drawStars(p, 40, 260, light);
  p.circle([x + 90, 150], 40, light, 'opacity=".9"');
  p.shape(ground(hills(p, 330, 130, 0.54)), p.gradient([0, 200], [0, 480], '#ffffff', far, near));
  p.shape(ground(hills(p, 460, 70)), near);
  // Kept in a variable because a second call would draw new random numbers, and the trees would
  // not stand on their ground.
  const wood = hills(p, 540, 30);
  p.shape(`${forest(p.random, wood, 26, 90)}${ground(wood)}`, dark);
  p.shape(person([x, 566], 74), light);
};

export const city: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.sky(...sky);
  p.circle([x + 40, 230], 120, p.gradient([0, 110], [0, 350], light, accent));
  // The far row comes first, with higher and narrower houses, and the near row then covers its
  // lower part.
  for (const [color, top, width] of [
    [far, 300, 46],
    [near, 380, 64],
  ] as const) {
    let [path, lights] = ['', ''];
    for (let at = -10; at < p.width; at += width) {
      // Roofs lie between 230 and 390 in the far row and between 310 and 470 in the near one.
      const roof = top + p.random(-70, 90);
      path += `M${at} ${roof.toFixed(0)}h${width - 4}V720H${at}Z`;
      for (let y = roof + 14; y < 640; y += 24) {
        // Leaves a margin at the right wall: a house 46 wide gets panes at 8 and 23, one 64 wide
        // also at 38.
        for (let column = 8; column < width - 14; column += 15) {
          // Lights about 38 % of the panes.
          if (p.random(0, 1) > 0.62) lights += `M${at + column} ${y.toFixed(0)}h7v10h-7z`;
        }
      }
    }
    p.shape(path, color);
    p.shape(lights, light, 'opacity=".85"');
  }
  p.shape(`M0 640H${p.width}V720H0Z`, dark);
  p.shape(person([x, 664], 110), dark);
};

export const lighthouse: Scene = (p, x, { sky, near, dark, light, accent }) => {
  p.sky(...sky);
  drawStars(p, 60, 380, light);
  // The beam fades to full transparency at x + 420, before its shape ends at x + 460, so no hard
  // edge shows.
  const beam = p.gradient([x, 0], [x + 420, 0], `${light}dd`, `${light}00`);
  p.shape(polygon([x, 226], [x + 460, 90], [x + 460, 330], [x, 240]), beam);
  p.shape(
    polygon([x, 226], [x - 460, 120], [x - 460, 320], [x, 240]),
    p.gradient([x, 0], [x - 420, 0], `${light}99`, `${light}00`),
  );
  p.shape(polygon([x - 26, 260], [x + 26, 260], [x + 44, 560], [x - 44, 560]), '#f4eee2');
  for (const y of [300, 380, 460]) {
    // The stripes follow the tower, whose half width grows from 26 at y = 260 to 44 at y = 560, or
    // 0.06 per unit. The stripe at 300 goes from 28.4 at its top to 30.8 at its base.
    const [top, base] = [26 + (y - 260) * 0.06, 26 + (y - 220) * 0.06];
    p.shape(polygon([x - top, y], [x + top, y], [x + base, y + 40], [x - base, y + 40]), accent);
  }
  p.shape(`M${x - 34} 252h68v10h-68zM${x - 20} 206h40v46h-40z`, dark);
  p.shape(polygon([x - 28, 208], [x, 180], [x + 28, 208]), accent);
  p.circle([x, 232], 13, light);
  p.shape(ground(hills(p, 590, 30)), near);
  // The rock rises to y = 548 at `x` and is painted after the tower, so it hides the tower's foot
  // at 560.
  p.shape(`M${x - 190} 720Q${x - 90} 540 ${x} 548T${x + 220} 720Z`, dark);
};

export const railway: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.sky(...sky);
  p.shape(ground(hills(p, 400, 60)), far);
  p.shape(`M0 410H${p.width}V720H0Z`, p.gradient([0, 410], [0, 720], near, dark));
  p.shape(polygon([x - 8, 410], [x + 8, 410], [x + 190, 720], [x - 190, 720]), '#00000055');
  for (let step = 0; step < 11; step++) {
    // Squaring the step widens the gaps towards the viewer: the first sleeper lies at 420, the
    // second at 422.9 and the last at 710.
    const y = 420 + step ** 2 * 2.9;
    // Half a sleeper's length, 17.6 at the first and 180 at the last. The line gets thicker as
    // well, from 2 to 12.
    const reach = 12 + (y - 410) * 0.56;
    p.line(`M${x - reach} ${y}h${reach * 2}`, dark, 2 + step);
  }
  p.line(`M${x - 5} 412L${x - 120} 720M${x + 5} 412L${x + 120} 720`, light, 4);
  // Comes before the engine, so that the light shines from behind it.
  p.glow([x, 372], 190, light, 0.9);
  p.shape(
    `M${x - 46} 430V330Q${x - 46} 290 ${x} 286Q${x + 46} 290 ${x + 46} 330V430L${x + 30} 446H${x - 30}Z`,
    dark,
  );
  p.shape(`M${x - 30} 318h60v34h-60z`, accent);
  for (const side of [-26, 26]) p.circle([x + side, 396], 10, light);
  // Distance from the track and height of a pair of poles. Those further out are taller, thicker
  // and lower in the picture, which makes them seem nearer.
  for (const [at, height] of [
    [70, 130],
    [130, 210],
    [220, 330],
  ] as const) {
    const foot = 420 + at * 0.9;
    for (const side of [-1, 1]) {
      // The crossbar starts height / 7 left of the pole and is twice as long, so it is centred.
      p.line(
        `M${x + side * at * 1.5} ${foot}v${-height}m${-height / 7} 14h${height / 3.5}`,
        dark,
        2 + at / 50,
      );
    }
  }
};

export const loneHouse: Scene = (p, x, { sky, far, near, dark, light }) => {
  p.sky(...sky);
  p.circle([x - 60, 210], 92, light, 'opacity=".92"');
  p.shape(cloud([x + 60, 250], 230), sky[1], 'opacity=".8"');
  p.shape(ground(hills(p, 500, 40, 0.4)), far);
  // The hill passes through (x, 486), where the house stands. T mirrors the bend there, so the
  // slope goes on rising to the right of the house at first.
  p.shape(`M-20 720V640Q${x - 160} 600 ${x} 486T${p.width + 20} 620V720Z`, near);
  p.group(`transform="translate(${x} 500)"`, () => {
    p.shape('M-70 0V-96L-80-92L0-172L80-92L70-96V0ZM34-150V-182H52V-126Z', dark);
    p.shape('M-42-74h26v34h-26zM16-74h26v34h-26zM-10-124h20v22h-20z', light);
    p.shape('M-9-34h18V2h-18z', '#00000088');
    p.line('M-9 0Q-30 80 30 220', light, 9, 'opacity=".35"');
  });
  p.line(`M${x + 170} 600q-14-80 0-150m-2 60q30-20 42-60m-44 30q-34-14-40-50m42 10q16-30 8-58`, dark, 9);
  for (let i = 0; i < 5; i++) {
    const [bx, by] = [x + p.random(-170, 170), p.random(120, 330)];
    p.line(`M${bx} ${by}q8-9 16 0q8-9 16 0`, dark, 3);
  }
};

export const deepForest: Scene = (p, x, { sky, far, near, dark, light }) => {
  p.fill(p.radial([x, 400], 520, light, sky[2], sky[1], sky[0]));
  // Colour, number and width of the trunks in three layers from back to front; nearer ones are
  // fewer and thicker.
  for (const [color, count, width] of [
    [far, p.width / 44, 12],
    [near, p.width / 74, 24],
    [dark, p.width / 150, 50],
  ] as const) {
    let path = '';
    for (let i = 0; i < count; i++) {
      // One trunk to a slot, placed by chance within it. At a width of 880 the far layer has slots
      // of 44, and trunk 3 stands between 136 and 172.
      const at = ((i + p.random(0.1, 0.9)) * p.width) / count;
      // Keeps a clearing around `x` for the figure, from about 17 in the far layer to 70 in the
      // front one.
      if (Math.abs(at - x) < width * 1.4) continue;
      // The trunk spreads from its width at the top to 1.8 times that at the foot.
      path += `M${at.toFixed(0)} 0h${width}l${width * 0.4} 720h${-width * 1.8}z`;
      const branch = p.random(80, 380);
      path += `M${at.toFixed(0)} ${branch.toFixed(0)}l${-width * 3}-60l${width * 3} 44z`;
    }
    p.shape(path, color, 'opacity=".92"');
  }
  p.shape(ground(hills(p, 640, 18)), dark);
  p.shape(person([x, 648], 120), dark);
  // The lamp comes after the figure, so its glow falls over it.
  p.glow([x + 26, 596], 90, light, 0.95);
  p.circle([x + 26, 596], 7, '#fff');
};

export const desert: Scene = (p, x, { sky, far, near, dark, light }) => {
  p.sky(...sky);
  p.circle([x, 330], 150, light);
  // The first outline ends with a stretch as long as the picture is wide and so carries the plain
  // past the right edge. The second adds a mesa near that edge.
  p.shape(
    `M-20 400h90l14-120h150l20 120h60l16-70h90l12 70h${p.width}V720H-20ZM${p.width - 260} 400l20-150h120l22 150Z`,
    far,
  );
  p.shape(ground(hills(p, 470, 26, 0.4)), near);
  p.shape(`M-20 600Q${x - 60} 520 ${x + 80} 580T${p.width + 20} 540V720H-20Z`, dark);
  p.group(`transform="translate(${x} 562) scale(1.25)"`, () => {
    // A rider: horse, then hat and coat.
    p.shape(
      'M-58-46Q-30-60 20-52L46-86L62-80L70-66L56-60L44-34L38 4H30L28-26H-30L-36 4H-44L-46-20L-66-2L-70-8Z',
      dark,
    );
    p.shape('M-22-52Q-20-104 4-106Q22-104 18-52ZM-16-112H26L22-118H16L12-132H-2L-6-118H-12Z', dark);
  });
  for (const [at, size] of [
    [-170, 1],
    [190, 1.5],
  ] as const) {
    // All lengths and the stroke grow with the size. For size 1 the pen goes up 110, back down 60
    // to draw the left arm, then jumps to the trunk again, 34 above the foot, for the right arm.
    p.line(
      `M${x + at} 600v${-110 * size}m0 ${60 * size}h${-26 * size}v${-34 * size}m${26 * size} ${50 * size}h${24 * size}v${-40 * size}`,
      dark,
      13 * size,
    );
  }
};

export const space: Scene = (p, x, { sky, far, near, light, accent }) => {
  p.fill(p.radial([x, 360], 640, sky[1], sky[0], '#05060f'));
  drawStars(p, 130, 720);
  const middle: Point = [x + p.random(-50, 50), p.random(230, 330)];
  const [tilt, size, hasRing] = [p.random(-40, 40), p.random(0.6, 1.2), p.random(0, 1) > 0.35];
  const [mx, my] = middle;
  // Works from right to left: the planet's middle goes to the origin, is turned and scaled, and
  // goes back. So the shapes inside can keep the picture's coordinates.
  const look = `translate(${mx} ${my}) scale(${size.toFixed(2)}) rotate(${tilt.toFixed(0)}) translate(${-mx} ${-my})`;
  p.group(`transform="${look}"`, () => {
    // Half an ellipse from its left to its right end: with sweep 1 over the top, with 0 along the
    // bottom.
    const ring = (sweep: number) =>
      `M${middle[0] - 230} ${middle[1]}A230 46 0 0 ${sweep} ${middle[0] + 230} ${middle[1]}`;
    // The upper half goes before the planet and the lower half after it, so the ring seems to run
    // around it.
    if (hasRing) p.line(ring(1), accent, 16, 'opacity=".75"');
    p.circle(middle, 140, p.gradient([x - 100, 180], [x + 140, 420], light, far, near, '#0a0c1c'));
    // The bands have to fit in the disc of radius 140. At 50 from the middle it is 2 · √(140² -
    // 50²) ≈ 262 wide, as the lowest band is.
    for (const [dy, width] of [
      [-50, 236],
      [-14, 274],
      [38, 262],
    ] as const) {
      p.shape(`M${middle[0] - width / 2} ${middle[1] + dy}h${width}v12h${-width}z`, '#ffffff1c');
    }
    if (hasRing) p.line(ring(0), accent, 16);
    else p.circle([mx + 190, my - 60], 26, accent);
  });
  p.shape(`M-20 720V640Q${x} 570 ${p.width + 20} 650V720Z`, '#0b0d1a');
  p.shape(person([x - 70, 616], 70), '#e9edf7');
  p.line(`M${x - 20} 618v-90h34`, '#e9edf7', 4);
  p.shape(`M${x - 18} 530h40v24h-40z`, accent);
};

export const biplane: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.sky(...sky);
  p.circle([x - 40, 260], 130, light);
  for (let i = 0; i < p.width / 70; i++) {
    const [cx, cy] = [p.random(0, p.width), p.random(180, 640)];
    // Lower clouds are denser: the opacity is 0.41 at y = 180 and 0.83 at y = 640.
    p.shape(cloud([cx, cy], p.random(120, 280)), '#ffffff', `opacity="${(0.25 + cy / 1100).toFixed(2)}"`);
  }
  p.group(`transform="translate(${x} 330) rotate(-12) scale(1.5)"`, () => {
    p.shape('M-104 2Q-20-22 66-14Q88-8 88 4Q80 20 40 20Q-40 18-104 8Z', accent);
    p.shape('M-108-30L-84 2L-110 6Z', dark);
    p.shape('M-30-46H60V-36H-30ZM-34 16H58V27H-34Z', dark);
    p.line('M-16-38L-10 20M44-38L40 20M94-38V44', dark, 4);
    p.circle([8, -22], 10, dark);
    p.line('M0-24Q-40-34-62-20', light, 7);
    p.circle([28, 44], 10, dark);
  });
  p.shape(ground(hills(p, 690, 30)), p.gradient([0, 640], [0, 720], far, near));
};

export const battlefield: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.sky(...sky);
  p.glow([x, 420], 340, light, 0.9);
  p.shape(ground(hills(p, 430, 36)), far);
  p.shape(ground(hills(p, 500, 24)), near);
  // Seven figures, 52 apart from x - 156 to x + 156, each moved by up to 8. They come before the
  // front ridge, which hides whatever of them it overlaps.
  for (let i = -3; i < 4; i++) p.shape(person([x + i * 52 + p.random(-8, 8), 520], 92), dark);
  p.shape(ground(hills(p, 560, 26)), dark);
  p.line(`M-10 566Q${x} 520 ${p.width + 10} 574M-10 598Q${x} 560 ${p.width + 10} 600`, '#00000088', 4);
  for (let at = 20; at < p.width; at += 46) {
    // Stem and petals share this point, so a flower stays in one piece.
    const [px, py] = [at + p.random(-16, 16), p.random(600, 700)];
    p.line(`M${px} ${py}q4 30-2 60`, '#20301c', 3);
    p.circle([px - 5, py], 9, accent);
    p.circle([px + 6, py - 2], 9, accent);
    p.circle([px, py + 1], 4, '#1a0d10');
  }
};

export const kites: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.sky(...sky);
  p.shape(cloud([x - 120, 200], 200), '#ffffff', 'opacity=".75"');
  p.shape(cloud([x + 160, 330], 260), '#ffffff', 'opacity=".6"');
  const colors = [accent, light, near, '#ffffff'];
  for (let i = 0; i < 6; i++) {
    // The six kites spread evenly from x - 210 to x + 210 before the random shift.
    const [kx, ky] = [x + (i - 2.5) * 84 + p.random(-20, 20), p.random(90, 400)];
    const size = p.random(24, 46);
    // The strings meet at (x - 30, 560), by the larger figure. A kite is painted over the upper
    // end of its own string, which starts just inside its lower tip.
    p.line(`M${kx} ${ky + size}Q${kx - 40} ${(ky + 560) / 2} ${x - 30} 560`, '#ffffff88', 1.5);
    p.shape(
      polygon([kx, ky - size], [kx + size * 0.7, ky], [kx, ky + size * 1.2], [kx - size * 0.7, ky]),
      colors[i % 4]!,
    );
    // Darkens the right half, as if the kite were folded along its middle.
    p.shape(polygon([kx, ky - size], [kx + size * 0.7, ky], [kx, ky + size * 1.2]), '#00000026');
  }
  p.shape(`M-20 720V600Q${x - 100} 540 ${x} 566T${p.width + 20} 590V720Z`, far);
  p.shape(person([x - 40, 600], 88) + person([x + 6, 604], 60), dark);
};
