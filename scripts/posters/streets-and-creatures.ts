/** Posters of made places, of animals and of what hides in the dark. */

import { HEIGHT, type Picture, type Point, WIDTH } from './picture.ts';
import { drawGlitter, drawStars, ground, hill, person, polygon, ridge } from './shapes.ts';

/** Harbour cranes like giants before a red sun. */
export function harbourOfGiants(p: Picture): void {
  // Every call appends to the markup, so what is drawn later covers what came before. The order of
  // calls in each poster is its depth, from the sky to the lettering.
  p.sky('#f3d9b8', '#f0b184', '#de6b4a', '#a92f35');
  p.circle([240, 330], 168, p.gradient([0, 160], [0, 500], '#f25b3c', '#c41f30'));
  for (const y of [250, 266, 300]) p.line(`M-10 ${y}H${y + 30}`, '#f6c79f', 6, 'opacity=".28"');
  p.shape(ground(ridge(p.random, 476, 14, 0.5)), '#8d2534');
  // The cranes go from the farthest to the nearest, growing and darkening, so that each one
  // overlaps the one behind it.
  drawCrane(p, [356, 492], 0.62, '#6d1d30');
  drawCrane(p, [236, 500], 0.84, '#4a1428');
  drawCrane(p, [104, 512], 1.2, '#1f0a1a');
  // The water starts at y 500 and is painted after the cranes, so it hides the feet of the nearest
  // one, which stands at 512.
  p.shape(`M0 500H${WIDTH}V${HEIGHT}H0Z`, p.gradient([0, 500], [0, 720], '#b8323a', '#5e1730', '#1f0a1a'));
  drawGlitter(p, { x: 240, from: 510, to: 640, width: 260, color: '#ffb07a' });
  p.shape('M286 520H470L452 552H306Z', '#1f0a1a');
  // Each box starts 9 higher for every step of `i % 4` and is taller by the same amount, so all
  // end at y 520, the top edge of the hull. For `i` = 3 the top is 483 and the height 37.
  for (let i = 0; i < 11; i++)
    p.shape(
      `M${312 + i * 12} ${510 - (i % 4) * 9}h10v${10 + (i % 4) * 9}h-10z`,
      i % 3 ? '#3c1226' : '#e0603f',
    );
  // The 330 is only written out as `data-width`; the markup itself keeps the font at 90px.
  p.text('HARBOUR', "400 90px 'Bebas Neue'", 138, 330, '#5a1428');
  p.text('OF GIANTS', "400 50px 'Bebas Neue'", 694, 400, '#ffd9b0');
}

/**
 * The crane is drawn around its own origin, midway between the feet, with negative y going up.
 * Scaling also scales the strokes: a leg 7 wide becomes 8.4 at scale 1.2 and about 4.3 at 0.62.
 */
function drawCrane(p: Picture, [x, y]: Point, scale: number, color: string): void {
  p.group(`transform="translate(${x} ${y}) scale(${scale})"`, () => {
    p.line('M-40 0L-26-150M40 0L26-150M-34-64H34M-34-64L26-150M34-64L-26-150', color, 7);
    p.shape('M-38-166H38V-146H-38Z', color);
    p.line('M-96-160H170M0-160L6-250L150-162M6-250L-88-162M6-250V-160', color, 6);
    p.line('M170-160L60-212', color, 2);
    for (let i = 0; i < 12; i++) p.line(`M${-90 + i * 21}-160l10 10l10-10`, color, 2);
    p.line('M112-158V-84M126-158V-84', color, 2);
    p.shape('M98-86H140V-62H98Z', color);
    p.shape('M-96-162h34v26h-34z', color);
  });
}

/** A very long dog on a staircase. */
export function biscuitStairs(p: Picture): void {
  p.fill('#f7b538');
  p.circle([318, 300], 150, '#fbd27a');
  // Each step gives the two ends of its tread. The right end of one has the same x as the left end
  // of the next, so the polygon gets its upright risers by itself: (62, 376) is followed by (62,
  // 422).
  const steps = Array.from({ length: 7 }, (_, i): Point[] => [
    [-10 + i * 72, 376 + i * 46],
    [62 + i * 72, 376 + i * 46],
  ]).flat();
  p.shape(polygon([-10, 740], ...steps, [500, 740]), '#d8504d');
  for (let i = 0; i < 7; i++) {
    p.shape(`M${-10 + i * 72} ${376 + i * 46}h72v12h-72z`, '#f47c62');
    // The shadow begins right under the 12 high edge of the tread, and its 34 make up the rest of
    // the 46 drop, so it ends exactly on the next step.
    p.shape(`M${62 + i * 72} ${388 + i * 46}h-9v34h9z`, '#a93445', 'opacity=".6"');
  }
  for (let i = 0; i < 7; i++) p.line(`M${34 + i * 72} ${372 + i * 46}v-112`, '#2d5d7b', 6);
  // The rail falls 332 over 520, the same slope as 46 over 72 for the stairs, and so meets the top
  // of each post: at x 34 it is at about 259.5, where the first post ends at 260. A change to the
  // step size has to be carried over here.
  p.line('M-20 225L500 557', '#1c3d5a', 13);
  p.group('transform="translate(84 400)"', () => {
    const coat = '#5b2a1e';
    // The legs come before the body, whose thick stroke covers their upper ends.
    for (const [x, y] of [
      [4, 12],
      [36, 32],
      [196, 130],
      [232, 152],
    ] as const)
      p.shape(`M${x} ${y}v44h22v-44z`, coat);
    p.line('M14 12L232 150', coat, 56);
    p.line('M-8 0C-40-10-50-36-40-58', coat, 12);
    p.line('M206 134L222 144', '#2f9c95', 62, 'stroke-linecap="butt"');
    p.shape('M208 170l-16 50l28-8z', '#2f9c95');
    p.circle([268, 122], 40, coat);
    p.shape('M262 104C300 92 350 118 352 138C350 158 300 164 268 156Z', coat);
    p.circle([350, 134], 9, '#20110f');
    p.circle([290, 112], 6, '#fff4dc');
    p.circle([292, 113], 3, '#20110f');
    p.shape('M246 94C226 100 218 140 228 172C236 190 258 184 260 162C264 134 262 112 246 94Z', '#3d1a14');
  });
  p.text('BISCUIT', "700 90px 'Fredoka'", 116, 404, '#1c3d5a');
  p.text('takes the stairs', "600 40px 'Fredoka'", 168, 330, '#d8504d');
}

/** Stairs that climb into themselves. */
export function thousandLeftTurns(p: Picture): void {
  p.sky('#0d3b3f', '#14575a', '#0b2f38');
  p.glow([240, 370], 300, '#e6c97a', 0.5);
  const size = 27;
  // Projects grid coordinates onto the page. A step in x goes right and down, a step in y left and
  // down, and a step in z straight up. With size 27, (0, 0, 0) lands on (240, 452) and (1, 0, 0)
  // on about (263.5, 465.5).
  const at = (x: number, y: number, z: number): Point => [
    240 + (x - y) * size * 0.87,
    452 + (x + y) * size * 0.5 - z * size * 0.62,
  ];
  // Draws the three visible faces of a block. The corners of the top run from the back `a` over
  // the right `b` and the front `c` to the left `d`; only the sides that meet at `c` face the
  // viewer. `depth` is in picture units, not grid units, as `low` shifts points that are already
  // projected.
  const block = (x: number, y: number, z: number, depth: number, light: string) => {
    const [a, b, c, d] = [at(x, y, z), at(x + 1, y, z), at(x + 1, y + 1, z), at(x, y + 1, z)];
    const low = ([px, py]: Point): Point => [px, py + depth];
    p.shape(polygon(d, c, low(c), low(d)), p.gradient([0, c[1]], [0, c[1] + depth], '#b58a3f', '#123f45'));
    p.shape(polygon(c, b, low(b), low(c)), p.gradient([0, c[1]], [0, c[1] + depth], '#6d5a35', '#0c2c35'));
    p.shape(polygon(a, b, c, d), light);
  };
  const path: [number, number][] = [];
  // Walks once around a square. Each loop stops short of its last corner, which the next loop
  // adds, so no cell comes twice. A ring has four times `to - from` cells.
  const ring = (from: number, to: number) => {
    for (let x = from; x < to; x++) path.push([x, from]);
    for (let y = from; y < to; y++) path.push([to, y]);
    for (let x = to; x > from; x--) path.push([x, to]);
    for (let y = to; y > from; y--) path.push([from, y]);
  };
  ring(-4, 3);
  ring(-2, 1);
  // The outer ring has 4 × 7 = 28 cells, hence the 28 that tells the rings apart; it must change
  // with the ring's size. The outer ring climbs from 1 to 12.34, and the inner one starts again at
  // 3 and climbs to 12.9.
  const blocks = path.map(([x, y], index) => ({
    x,
    y,
    z: index < 28 ? 1 + index * 0.42 : 3 + (index - 28) * 0.9,
  }));
  // Cells with a smaller `x + y` are farther back and must be painted first, or their long sides
  // would cover the blocks in front. The remainder is -1 for negative odd sums, which still counts
  // as true, so the chequered pattern holds on both sides of zero.
  for (const { x, y, z } of blocks.toSorted((a, b) => a.x + a.y - b.x - b.y)) {
    block(x, y, z, 46 + z * 9, (x + y) % 2 ? '#f4dfa3' : '#e3c477');
  }
  // This point is on top of the block at cell (-4, 3), the left corner of the outer ring. That is
  // index 21 with a z of 9.82, so changes to the ring or its climb would leave the walker in the
  // air or sunk in.
  const walker = at(-3.4, 3.4, 9.6);
  p.shape(person([walker[0], walker[1]], 46), '#0a2429');
  // The flat side of the umbrella is 46 above the feet, just at the top of a person 46 high.
  p.shape(`M${walker[0] - 24} ${walker[1] - 46}a24 20 0 0 1 48 0z`, '#e2583e');
  for (let i = 0; i < 12; i++)
    p.line(`M${p.random(20, 460)} ${p.random(180, 690)}v${p.random(20, 70)}`, '#e6c97a', 1, 'opacity=".35"');
  p.text('A THOUSAND', "400 56px 'Poiret One'", 76, 300, '#f7e7b7', 'stroke="#f7e7b7" stroke-width="1.6"');
  p.text('LEFT TURNS', "400 56px 'Poiret One'", 140, 300, '#f7e7b7', 'stroke="#f7e7b7" stroke-width="1.6"');
}

/** A late café in the rain. */
export function lastCup(p: Picture): void {
  p.sky('#10172f', '#1c2547', '#2a2a55');
  for (const [x, w, top] of [
    [0, 96, 190],
    [380, 110, 150],
    [96, 290, 230],
  ] as const) {
    p.shape(`M${x} ${top}h${w}v400h-${w}z`, p.gradient([0, top], [0, 560], '#232c52', '#171c3a'));
    for (let y = top + 22; y < 330; y += 42) {
      // The limit keeps the 16 wide window at least 4 away from the right wall. A house 96 wide at
      // x 0 gets columns at 16 and 52.
      for (let wx = x + 16; wx < x + w - 20; wx += 36) {
        // The second number is only drawn if there is a window at all. Changing the share of
        // windows therefore shifts the sequence for everything random after it, down to the rain.
        if (p.random(0, 1) > 0.35)
          p.shape(`M${wx} ${y}h16v24h-16z`, p.random(0, 1) > 0.72 ? '#f5c26b' : '#2f3a68');
      }
    }
  }
  p.glow([240, 450], 260, '#ff9d5c', 0.85);
  p.shape('M84 376H396V570H84Z', '#15122b');
  p.shape('M100 392H290V540H100Z', p.gradient([0, 392], [0, 540], '#ffdf9b', '#ff9f5a'));
  p.shape('M308 392H380V566H308Z', '#7c2f4c');
  p.shape('M318 402H370V500H318Z', '#ffc77d');
  for (const x of [150, 240]) {
    p.line(`M${x} 392v26`, '#5a2335', 2);
    p.shape(`M${x - 14} 428a14 12 0 0 1 28 0z`, '#5a2335');
    p.glow([x, 432], 34, '#fff7d6');
  }
  // The two guests mirror each other around x 194, with the sweep of the head's arc turned over as
  // well. Moving one means moving the other.
  p.shape('M118 540C116 500 122 486 136 482A14 15 0 1 1 152 482C166 488 170 506 172 540Z', '#3b1830');
  p.shape('M270 540C272 500 266 486 252 482A14 15 0 1 0 236 482C222 488 218 506 216 540Z', '#3b1830');
  p.shape('M172 516H218V521H198V540H192V521H172Z', '#3b1830');
  for (let i = 0; i < 9; i++)
    p.shape(`M${78 + i * 36} 352h36l4 34a20 12 0 0 1-40 0z`, i % 2 ? '#fbe9cf' : '#e2476b');
  // The sign is drawn twice, as a wide blurred stroke and then a thin pale one on top, which makes
  // it shine like a tube. Both hold the same cup outline and must be changed together; the steam
  // is only in the sharp one.
  p.blurred(5, () => p.line('M330 268h44v28a22 18 0 0 1-44 0zM374 276c18-2 18 22-2 20', '#ff5f8f', 7));
  p.line(
    'M330 268h44v28a22 18 0 0 1-44 0zM374 276c18-2 18 22-2 20M342 256c-6-8 6-12 0-20M360 256c-6-8 6-12 0-20',
    '#ffd3df',
    3.4,
  );
  p.shape(`M0 570H${WIDTH}V${HEIGHT}H0Z`, p.gradient([0, 570], [0, 720], '#2a2448', '#0c1024'));
  // The last two digits of these colours are opacity: the reflections fade towards the viewer from
  // `cc` and `aa` to `00`.
  p.blurred(5, () => {
    p.shape('M104 574H288L306 712H86Z', p.gradient([0, 574], [0, 712], '#ffb469cc', '#ff8a4a00'));
    p.shape('M330 574H372L390 700H316Z', p.gradient([0, 574], [0, 712], '#ff6f93aa', '#ff6f9300'));
  });
  for (let y = 584; y < 716; y += 9)
    p.line(`M${p.random(40, 200)} ${y}h${p.random(30, 180)}`, '#0c1024', 2.4, 'opacity=".5"');
  for (let i = 0; i < 130; i++) {
    const [x, y] = [p.random(-20, 480), p.random(0, 700)];
    p.line(`M${x} ${y}l-5 ${p.random(14, 34)}`, '#cfdcff', 1, `opacity="${p.random(0.12, 0.45).toFixed(2)}"`);
  }
  p.text('Last Cup on', "italic 700 56px 'Playfair Display'", 80, 310, '#fff0dc');
  p.text('Lantern Street', "italic 700 56px 'Playfair Display'", 138, 392, '#ffb9a0');
}

/** A stag in the first light. */
export function stagOfVell(p: Picture): void {
  p.sky('#e9f0c4', '#c3dca0', '#7fb58a', '#2f6a5c');
  p.glow([250, 300], 250, '#fffbe0', 1);
  // Splits the width into `count` equal slots with one trunk somewhere in each, so that the trunks
  // look irregular but never bunch up. They taper upwards, from 1.4 times `w` at the foot to 0.7
  // times at the top, and `lean` moves only the top.
  const trunks = (count: number, width: number, color: string, opacity: number) => {
    for (let i = 0; i < count; i++) {
      const x = (i + p.random(0.1, 0.9)) * (WIDTH / count);
      // Keeps the middle clear for the stag. Only the foreground call, with a width of 36, is wide
      // enough for this to apply; the thin trunks behind may stand anywhere.
      if (width > 16 && x > 130 && x < 350) continue;
      const w = width * p.random(0.6, 1.2);
      const lean = p.random(-8, 8);
      p.shape(
        polygon(
          [x - w * 0.35 + lean, -10],
          [x + w * 0.35 + lean, -10],
          [x + w * 0.7, 650],
          [x - w * 0.7, 650],
        ),
        color,
        `opacity="${opacity}"`,
      );
    }
  };
  trunks(17, 7, '#8fbb8c', 0.8);
  trunks(11, 13, '#5c957a', 0.85);
  p.blurred(6, () => {
    for (const x of [120, 210, 300, 400])
      p.shape(polygon([x, -10], [x + 34, -10], [x - 80, 640], [x - 170, 640]), '#fffde0', 'opacity=".34"');
  });
  // Covers the feet of the trunks so far, which reach down to 650. The hill further down does the
  // same for the foreground trunks.
  p.shape(ground(ridge(p.random, 560, 18, 0.5)), '#4d8a68');
  p.group('transform="translate(244 590)"', () => {
    const coat = '#17352f';
    // Antlers, ears and legs are drawn for one half and mirrored around x 0 by the negative scale.
    // The body follows, so that it covers the places where they join.
    for (const side of [1, -1]) {
      p.group(`transform="scale(${side} 1)"`, () => {
        p.line(
          'M7-206C30-226 52-244 50-296M40-240C58-244 74-258 78-284M51-268C62-276 66-290 64-312M22-220C20-240 24-254 22-268',
          coat,
          6.4,
        );
        p.shape('M11-196C26-206 40-206 46-198C38-186 24-182 12-186Z', coat);
        p.shape('M12-90L34-100L32-40L27 8H17L18-40Z', coat);
      });
    }
    p.shape(
      'M-13-206C-6-214 6-214 13-206C16-190 12-176 8-164C18-150 32-134 36-112C38-84 26-66 0-62C-26-66-38-84-36-112C-32-134-18-150-8-164C-12-176-16-190-13-206Z',
      coat,
    );
    p.shape('M-12-128C-6-112 6-112 12-128L6-92H-6Z', '#2d5a4b');
  });
  trunks(5, 36, '#1f4a42', 1);
  p.shape(
    hill([-20, 610], [120, 600], [250, 634], [380, 596], [500, 616]),
    p.gradient([0, 600], [0, 720], '#2a5c48', '#0e2b2a'),
  );
  for (let i = 0; i < 90; i++) {
    const [x, y] = [p.random(0, WIDTH), p.random(610, 716)];
    p.circle([x, y], p.random(1.4, 4), i % 3 ? '#f8b7c4' : '#fff2cf', 'opacity=".9"');
  }
  p.text('THE STAG', "700 60px 'Cinzel'", 84, 300, '#1d463d');
  p.text('OF VELL', "700 60px 'Cinzel'", 140, 230, '#1d463d');
}

/** A street of lights that runs into the moon. */
export function nightShift(p: Picture): void {
  p.sky('#0c0626', '#2b0f56', '#8a1f7a', '#ff5f8a');
  const end: Point = [240, 420];
  p.circle([240, 366], 104, p.gradient([0, 260], [0, 470], '#fff0b8', '#ff9a6b', '#ff3f86'));
  for (let y = 372; y < 470; y += 15) p.line(`M130 ${y}H350`, '#8a1f7a', 2 + (y - 372) * 0.06);
  for (const side of [-1, 1]) {
    // Houses go from the far end to the front, so nearer ones cover farther ones. Each is 0.76
    // times as near as the one before, and its `far` is the next one's `near`, so there are no
    // gaps. On the right, house 1 runs from x 490.8 to 430.6.
    for (let i = 7; i >= 0; i--) {
      const near = 0.76 ** i;
      const far = 0.76 ** (i + 1);
      const [x1, x2] = [end[0] + side * 330 * near, end[0] + side * 330 * far];
      const tall = p.random(0.75, 1.15);
      // Roof and foot are both proportional to the nearness `t` and meet in `end` at 0, which
      // gives the perspective. `tall` belongs to the house, so its roof line stays straight.
      const top = (t: number) => end[1] - 420 * tall * t;
      const base = (t: number) => end[1] + 190 * t;
      const shade = p.gradient([x1, 0], [x2, 0], '#150a35', '#3c1768');
      p.shape(polygon([x1, top(near)], [x2, top(far)], [x2, base(far)], [x1, base(near)]), shade);
      p.line(`M${x2} ${top(far)}V${base(far)}`, '#ff6fb5', 1.6 * near + 0.4, 'opacity=".8"');
      // The height is divided by 17 but has only 16 rows, which leaves the strip at street level
      // without windows.
      for (let row = 0; row < 16; row++) {
        for (let column = 0; column < 4; column++) {
          if (p.random(0, 1) < 0.45) continue;
          const t = near + ((far - near) * (column + 0.25)) / 4;
          const u = near + ((far - near) * (column + 0.75)) / 4;
          // Measures between roof and foot at the given nearness, so the two sides of a window get
          // different heights and it slants with its wall.
          const y = (s: number, part: number) => top(s) + ((base(s) - top(s)) * (row + part)) / 17;
          const xs = (s: number) => end[0] + side * 330 * s;
          // The random number stays below its upper bound, so the index is 0, 1 or 2 and a colour
          // is always found.
          const color = ['#56e0ff', '#ffd36b', '#ff7fc2'][Math.floor(p.random(0, 3))]!;
          p.shape(
            polygon([xs(t), y(t, 0.5)], [xs(u), y(u, 0.5)], [xs(u), y(u, 0.95)], [xs(t), y(t, 0.95)]),
            color,
            `opacity="${p.random(0.35, 0.95).toFixed(2)}"`,
          );
        }
      }
    }
  }
  p.shape(polygon([240, 420], [640, 740], [-160, 740]), p.gradient([0, 420], [0, 720], '#5d1a72', '#0d0626'));
  // `as const` keeps each row a tuple of its own types. Without it the entries would be strings or
  // numbers alike, and the sums with `x` and `width` would not compile.
  for (const [x, color, width] of [
    [-60, '#ff4f6d', 9],
    [20, '#ff4f6d', 9],
    [150, '#ff7d8f', 6],
    [330, '#fff3cf', 7],
    [420, '#fff3cf', 10],
    [520, '#7be8ff', 8],
  ] as const) {
    p.shape(polygon([240, 424], [x, 730], [x + width * 2, 730]), color, 'opacity=".85"');
  }
  p.shape(person([240, 640], 150), '#08031a');
  p.blurred(7, () => p.text('NIGHT SHIFT', "400 90px 'Bebas Neue'", 96, 396, '#ff3fa4'));
  p.text('NIGHT SHIFT', "400 90px 'Bebas Neue'", 96, 396, '#fff0fa');
  p.text('MERIDIAN', "400 50px 'Bebas Neue'", 706, 250, '#8fefff');
}

/** Two dancers of very different size. */
export function perihelionWaltz(p: Picture): void {
  p.sky('#0a0a2a', '#1a1748', '#3a1f5c');
  drawStars(p, 220, 720);
  p.blurred(30, () => {
    p.circle([110, 560], 120, '#b0447f', 'opacity=".45"');
    p.circle([420, 240], 100, '#2f6bb8', 'opacity=".45"');
  });
  const middle: Point = [250, 400];
  // Draws one half of the rings, as arcs from left to right: sweep 1 goes over the top, sweep 0
  // along the bottom. The back half is painted before the globe and the front half after it, so
  // the globe seems to sit inside.
  const ring = (half: 'back' | 'front') => {
    const sweep = half === 'back' ? 1 : 0;
    p.group(`transform="rotate(-22 ${middle[0]} ${middle[1]})"`, () => {
      for (const [radius, width, color] of [
        [232, 16, '#f4c58a'],
        [210, 10, '#d98f7a'],
        [196, 5, '#ffe6bd'],
        [182, 11, '#a8648a'],
      ] as const) {
        p.shape(
          `M${middle[0] - radius} ${middle[1]}A${radius} ${radius * 0.23} 0 0 ${sweep} ${middle[0] + radius} ${middle[1]}`,
          'none',
          `stroke="${color}" stroke-width="${width}" opacity=".92"`,
        );
      }
    });
  };
  p.glow(middle, 230, '#ff9a5c', 0.6);
  ring('back');
  const globe = `M${middle[0] - 128} ${middle[1]}a128 128 0 1 0 256 0a128 128 0 1 0-256 0z`;
  p.shape(globe, '#f08a4b');
  // The clip is outside the rotated group, so the bands tilt with the rings while the shading
  // below stays upright.
  p.clipped(globe, () => {
    p.group(`transform="rotate(-22 ${middle[0]} ${middle[1]})"`, () => {
      const bands = ['#ffd9a0', '#f7a868', '#fbc98b', '#e2703f', '#f39a5d', '#c9503c', '#e98450', '#a63b3f'];
      for (const [index, color] of bands.entries()) {
        // Bands are 34 apart but 40 high. The wave bends an upper edge by at most 4.5, so each
        // band still reaches under the next without a gap.
        const y = middle[1] - 130 + index * 34;
        p.shape(`M100 ${y}q75 ${p.random(-9, 9)} 150 0t150 0v40H100z`, color);
      }
      p.shape('M292 440a30 13 0 1 0 60 0a30 13 0 1 0-60 0z', '#ffe2b5', 'opacity=".85"');
    });
    // Fills the whole page, but the clip leaves only the globe. Clear near the light at the upper
    // left, it grows opaque towards the far edge.
    p.fill(p.radial([190, 335], 230, '#ffffff22', '#0a0a2a00', '#0a0a2acc', '#0a0a2a'));
  });
  ring('front');
  p.circle([112, 226], 26, p.radial([102, 216], 40, '#f5f2ff', '#9aa0cf', '#2b2c5e'));
  p.group('transform="translate(372 596) rotate(24)"', () => {
    p.line('M0 20C-60 60-110 30-160 90', '#cfd8ff', 1.6, 'opacity=".8"');
    p.shape('M-16-4h32a8 8 0 0 1 8 8v26h-12l-2 30h-9l-1-24l-1 24h-9l-2-30h-12V4a8 8 0 0 1 8-8z', '#e9ecff');
    p.circle([0, -16], 16, '#f7f8ff');
    p.shape('M-9-22h18a5 5 0 0 1 5 5v6a5 5 0 0 1-5 5H-9a5 5 0 0 1-5-5v-6a5 5 0 0 1 5-5z', '#ff9d55');
  });
  p.text('PERIHELION', "400 56px 'Poiret One'", 92, 400, '#ffeeda', 'stroke="#ffeeda" stroke-width="1.6"');
  p.text('WALTZ', "400 56px 'Poiret One'", 156, 190, '#ffb98a', 'stroke="#ffb98a" stroke-width="1.6"');
}

/** Bare trees, and somebody watching. */
export function hushThicket(p: Picture): void {
  p.sky('#10261f', '#27543f', '#7d9a5a', '#c6b765');
  p.glow([250, 300], 240, '#f6f3b4', 0.9);
  p.circle([250, 300], 104, p.radial([220, 270], 150, '#fffce0', '#ecdf98', '#c2b765'));
  for (const [x, y, r] of [
    [214, 268, 16],
    [290, 330, 22],
    [274, 262, 9],
    [222, 342, 11],
  ] as const)
    p.circle([x, y], r, '#c9bd72', 'opacity=".55"');
  p.shape(hill([-20, 560], [130, 520], [260, 486], [390, 526], [500, 560]), '#1d3d2d');
  p.group('transform="translate(262 492)"', () => {
    p.shape('M-30 12V-50L-38-50L-4-96L30-50H24V12ZM8-86V-112H18V-70Z', '#0c1d17');
    p.shape('M-16-34h12v16h-12zM6-34h10v16H6z', '#ffcf4d');
    p.shape('M-4 12v-20h10v20z', '#ffcf4d', 'opacity=".7"');
  });
  // Draws a branch and then two smaller ones from its tip. Negative angles point up, and -1.57 is
  // upright. Each length is at most 0.8 times the last, which is what ends the recursion: a trunk
  // of 200 has at most 12 levels, or 4095 strokes. A factor nearer to 1 makes the markup grow very
  // fast.
  const branch = (x: number, y: number, angle: number, length: number, width: number): void => {
    if (length < 14) return;
    const [x2, y2] = [x + Math.cos(angle) * length, y + Math.sin(angle) * length];
    const bend = p.random(-0.25, 0.25) * length;
    p.line(`M${x} ${y}Q${(x + x2) / 2 + bend} ${(y + y2) / 2} ${x2} ${y2}`, '#07130f', width);
    for (let i = 0; i < 2; i++)
      branch(x2, y2, angle + p.random(-0.8, 0.8), length * p.random(0.6, 0.8), width * 0.62);
  };
  for (const [x, angle, length, width] of [
    [30, -1.4, 190, 34],
    [452, -1.74, 200, 38],
    [112, -1.5, 90, 13],
    [384, -1.66, 100, 14],
  ] as const) {
    branch(x, 690, angle, length, width);
  }
  // Comes after the trees to cover the feet of their trunks, which start at 690.
  p.shape(ground(ridge(p.random, 640, 40, 0.55)), '#07130f');
  for (const [x, y, size] of [
    [90, 664, 7],
    [196, 682, 5],
    [322, 670, 9],
    [402, 690, 6],
    [438, 654, 4],
    [258, 700, 4],
  ] as const) {
    // Each eye is twice `size` wide and centred 1.5 times `size` from the middle, which leaves one
    // `size` between the two. Glow, eye and pupil have to be painted in this order.
    for (const side of [-1, 1]) {
      p.glow([x + side * size * 1.5, y], size * 2.6, '#ffe66b', 0.6);
      p.shape(
        `M${x + side * size * 1.5 - size} ${y}q${size}-${size * 1.5} ${size * 2} 0q-${size} ${size * 1.5}-${size * 2} 0z`,
        '#fff2a0',
      );
      p.shape(`M${x + side * size * 1.5 - 1} ${y - size * 0.6}h2v${size * 1.2}h-2z`, '#07130f');
    }
  }
  p.text('HUSH, LITTLE', "400 56px 'Abril Fatface'", 80, 330, '#fdf6bf');
  p.text('THICKET', "400 56px 'Abril Fatface'", 146, 320, '#fdf6bf');
}

/** A fox folded from paper. */
export function foxThursday(p: Picture): void {
  p.fill('#f6ead2');
  p.circle([240, 350], 196, '#2f6f73');
  // 18 leaves at 20 degrees close the circle, and as 18 is a multiple of 3, the colours also
  // alternate where the ends meet.
  for (let i = 0; i < 18; i++) {
    const turn = i * 20;
    const color = ['#e7a13d', '#9db46a', '#d3553a'][i % 3]!;
    p.group(`transform="translate(240 350) rotate(${turn})"`, () => {
      p.shape('M0-176C26-200 26-236 0-262C-26-236-26-200 0-176Z', color);
      p.line('M0-182V-250', '#f6ead2', 2);
    });
  }
  // Covers the inner tips of the leaves, which begin 176 from the centre.
  p.circle([240, 350], 180, '#1f5258');
  // Only the left half of the face, up to the middle at x 240. The loop below mirrors each facet,
  // so (96, 196) returns as (384, 196). The inner ear must follow the outer one, as it lies on top
  // of it.
  const facets: [string, ...Point[]][] = [
    ['#7c2a1d', [96, 196], [176, 282], [118, 330]],
    ['#f0a065', [112, 222], [164, 282], [126, 312]],
    ['#e8652f', [176, 282], [240, 262], [240, 350]],
    ['#d4542a', [118, 330], [176, 282], [186, 372]],
    ['#f27d3a', [176, 282], [240, 350], [186, 372]],
    ['#fff6e6', [118, 330], [186, 372], [150, 410]],
    ['#f1dcc2', [150, 410], [186, 372], [214, 452]],
    ['#c9472a', [186, 372], [240, 350], [226, 430]],
    ['#fffaf0', [186, 372], [226, 430], [214, 452]],
    ['#e3c9aa', [214, 452], [226, 430], [240, 478]],
    ['#f59a52', [226, 430], [240, 350], [240, 440]],
  ];
  for (const [color, ...points] of facets) {
    // The thin outline in the facet's own colour closes the fine seams that would show between
    // neighbours.
    p.shape(polygon(...points), color, `stroke="${color}" stroke-width=".8"`);
    const mirrored = points.map(([x, y]): Point => [WIDTH - x, y]);
    p.shape(polygon(...mirrored), color, `stroke="${color}" stroke-width=".8"`);
  }
  // Darkens the right half, as if light fell from the left. Its corners repeat mirrored facet
  // points, such as 362 for 118, and have to move with them.
  p.shape(polygon([240, 262], [384, 196], [362, 330], [330, 410], [240, 478]), '#3b0f14', 'opacity=".14"');
  p.shape(polygon([224, 446], [256, 446], [240, 480]), '#1b1216');
  for (const side of [1, -1])
    p.shape(polygon([240 - side * 30, 374], [240 - side * 58, 356], [240 - side * 48, 378]), '#1b1216');
  p.text('A FOX CALLED', "400 50px 'Bebas Neue'", 66, 190, '#2f6f73');
  p.text('THURSDAY', "400 50px 'Abril Fatface'", 676, 390, '#c9472a');
}
