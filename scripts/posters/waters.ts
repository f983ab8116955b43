/** Posters of lakes, seas and coasts. */

import { HEIGHT, type Picture, type Point, WIDTH } from './picture.ts';
import { cloud, curve, drawGlitter, drawStars, ground, hill, person, polygon, ridge } from './shapes.ts';

/** Paper lights rise from a lake. */
export function lanternRegatta(p: Picture): void {
  // Shapes cover what was drawn before them, so the order runs from far to near: sky, stars, two
  // ridges, water, lanterns, boat.
  p.sky('#1b1440', '#4b2a6e', '#a4507f', '#f0916f');
  drawStars(p, 70, 250, '#ffe9d8');
  p.shape(ground(ridge(p.random, 400, 90, 0.5)), p.gradient([0, 320], [0, 460], '#6d3f7c', '#8d4a7c'));
  p.shape(ground(ridge(p.random, 432, 40, 0.5)), '#3e2358');
  p.shape(`M0 455H${WIDTH}V${HEIGHT}H0Z`, p.gradient([0, 455], [0, 720], '#c8647a', '#6a3774', '#1d1440'));
  for (let i = 0; i < 26; i++) {
    // Squaring pulls the values towards 0, so small, distant lanterns outnumber large ones: a draw
    // of 0.5 gives depth 0.25 and size 8.75, within a range of 5 to 20.
    const depth = p.random(0, 1) ** 2;
    // Small lanterns may rise furthest: with depth 0 they float between y 100 and 430, with depth
    // 1 only between 220 and 430, which stays above the water's edge at 455.
    const at: Point = [p.random(10, 470), 430 - p.random(0, 1) * (330 - depth * 120)];
    drawLantern(p, at, 5 + depth * 15);
  }
  for (const [x, y, size] of [
    [92, 250, 30],
    [392, 318, 36],
    [300, 196, 20],
  ] as const)
    drawLantern(p, [x, y], size);
  // This x and the next call's match the fixed lanterns at 392 and 92, so each reflection stands
  // under its light; move them together.
  drawGlitter(p, { x: 392, from: 466, to: 640, width: 90, color: '#ffcf7d' });
  drawGlitter(p, { x: 92, from: 466, to: 600, width: 60, color: '#ffcf7d' });
  // The glow comes before hull and figure, which then stand out dark against it.
  p.glow([232, 560], 90, '#ffb35c', 0.8);
  p.shape('M150 578Q235 604 322 574L304 606Q235 620 170 608Z', '#140d2b');
  p.shape(person([212, 590], 74), '#140d2b');
  drawLantern(p, [262, 556], 15);
  drawGlitter(p, { x: 240, from: 622, to: 712, width: 130, color: '#ffb870' });
  p.text('The Lantern', "italic 700 60px 'Playfair Display'", 86, 330, '#fff0dc');
  p.text('Regatta', "italic 700 60px 'Playfair Display'", 152, 230, '#fff0dc');
}

/**
 * Everything scales with size around the centre. Size 30 at (92, 250) gives a glow of radius 78
 * and a body from x 78.5 to 105.5 at the top, narrowing to 81.8 to 102.2 at y 268.
 */
function drawLantern(p: Picture, [x, y]: Point, size: number): void {
  p.glow([x, y], size * 2.6, '#ffab4a', 0.65);
  const body = `M${x - size * 0.45} ${y - size * 0.6}Q${x} ${y - size} ${x + size * 0.45} ${y - size * 0.6}L${
    x + size * 0.34
  } ${y + size * 0.6}H${x - size * 0.34}Z`;
  p.shape(body, p.gradient([0, y - size], [0, y + size * 0.6], '#f08a3e', '#ffe6a0'));
}

/** A whale passes above a diver's lamp. */
export function ninthBell(p: Picture): void {
  p.sky('#3fb4c0', '#12708f', '#0a3e66', '#061a38');
  p.blurred(9, () => {
    for (const [x, width, lean] of [
      [40, 50, 130],
      [150, 36, 90],
      [240, 70, 20],
      [350, 40, -60],
      [430, 50, -110],
    ] as const) {
      // The last two hex digits are opacity: the beam has faded to nothing at y 520, so the
      // polygon's lower edge there can't be seen.
      const light = p.gradient([0, 0], [0, 520], '#c9fff288', '#9ff0ee2a', '#9ff0ee00');
      // A beam is 2.9 times as wide at the bottom as at the top, and a positive lean moves its
      // foot left. The first goes from 40 to 90 at the top to -140 to 5 below; negative leans
      // spread to the right.
      p.shape(
        polygon([x, -10], [x + width, -10], [x + width * 1.9 - lean, 520], [x - width - lean, 520]),
        light,
      );
    }
  });
  p.group('transform="translate(8 8)"', () => {
    const body =
      'M36 330C60 262 170 226 282 248C350 262 384 300 420 300C438 280 448 262 470 262C462 290 462 306 476 334C452 334 438 326 424 318C380 352 300 372 214 372C120 374 50 366 36 330Z';
    p.shape(body, p.gradient([0, 230], [0, 375], '#16486b', '#0b2a4c'));
    // Belly and throat lines run past the outline in places, so they are clipped to the same path
    // that drew the body.
    p.clipped(body, () => {
      p.shape('M30 338C90 350 170 344 230 334C210 380 100 400 30 390Z', '#7fc3cf', 'opacity=".55"');
      for (let i = 0; i < 8; i++)
        p.line(
          `M${44 + i * 7} ${345 + i * 3}C${100 + i * 8} ${356 + i * 3} ${150 + i * 6} 358 ${216 - i * 4} 346`,
          '#0b2a4c',
          1.6,
          'opacity=".5"',
        );
    });
    p.shape('M176 352C190 400 226 424 262 428C250 400 240 376 230 350Z', '#0d3256');
    p.circle([88, 322], 3.4, '#e2ffff');
  });
  p.shape(ground(ridge(p.random, 640, 50, 0.5)), '#05162e');
  // Coordinates inside count from (330, 640), on the sea floor, so the top at -150 lands at y 490.
  p.group('transform="translate(330 640)"', () => {
    p.shape('M-40 10V-92L-16-150L8-92V10Z', '#041022');
    p.shape('M-27-52a11 13 0 0 1 22 0v30h-22z', '#0d3f63');
    p.shape('M-24-34c0-16 16-16 16 0l3 6h-22z', '#caa24e');
  });
  p.glow([150, 560], 110, '#ffe9a6', 0.75);
  // The cone turns transparent by x 330, which hides its straight far edge.
  p.shape(
    polygon([152, 560], [330, 520], [330, 640]),
    p.gradient([150, 0], [330, 0], '#ffedb4aa', '#ffedb400'),
  );
  p.group('transform="translate(130 566) rotate(-16)"', () => {
    p.shape(
      'M-44 2C-24-10-4-10 12-6C16-16 30-14 30-3C30 8 16 10 10 4C-4 10-24 8-44 8L-62 16L-58 3Z',
      '#03101f',
    );
    p.shape('M-20-8h20v-8h-20z', '#03101f');
  });
  // Bubbles climb in steps of 12 from y 540 to 360. That exceeds two of the largest radii plus the
  // stroke, 10.2, so neighbours don't touch.
  for (let i = 0; i < 16; i++) {
    p.circle(
      [158 + p.random(-12, 16), 540 - i * 12],
      p.random(1.5, 4.5),
      'none',
      'stroke="#d5ffff" stroke-width="1.2" opacity=".7"',
    );
  }
  p.text('BELOW THE', "400 50px 'Poiret One'", 78, 270, '#f2ffff', 'stroke="#f2ffff" stroke-width="1.4"');
  p.text('NINTH BELL', "400 60px 'Poiret One'", 152, 380, '#f2ffff', 'stroke="#f2ffff" stroke-width="1.8"');
}

/** Kites over a headland. */
export function kiteInspector(p: Picture): void {
  p.sky('#2f8fc4', '#7cc7dd', '#fbd9bd', '#f7a78b');
  p.blurred(1.5, () => {
    for (const [x, y, w] of [
      [390, 250, 170],
      [70, 330, 200],
      [300, 420, 240],
    ] as const) {
      p.shape(cloud([x, y], w), '#fff6ec', 'opacity=".85"');
    }
  });
  p.shape(`M0 520H${WIDTH}V${HEIGHT}H0Z`, p.gradient([0, 520], [0, 720], '#3f9fb8', '#1d5f86'));
  drawGlitter(p, { x: 380, from: 526, to: 690, width: 150, color: '#ffe2c9' });
  p.shape(
    hill([-20, 520], [90, 520], [180, 560], [250, 660], [300, 760]),
    p.gradient([0, 510], [120, 720], '#f08a5d', '#7b2f4a'),
  );
  p.shape('M-20 520C30 512 70 512 100 524L92 536C60 526 20 528-20 536Z', '#7fae5a');
  // Every string starts here, and the arm drawn near the end passes through this point; a new
  // position needs a new arm as well.
  const hand: Point = [138, 478];
  const kites = [
    [330, 232, 54, '#e8443a', '#ffd24d', -14],
    [196, 300, 30, '#fff3dc', '#2a5f8f', 10],
    [418, 350, 26, '#6b3fa0', '#ffb1c4', -22],
    [110, 214, 24, '#ffd24d', '#e8443a', 18],
  ] as const;
  for (const [x, y, size, left, right, turn] of kites) {
    // The control point lies 30 right of and 50 below the middle, so the string sags: for the
    // first kite it is (264, 405). It stays outside the group because it uses page coordinates.
    p.line(
      `M${hand[0]} ${hand[1]}Q${(hand[0] + x) / 2 + 30} ${(hand[1] + y) / 2 + 50} ${x} ${y}`,
      '#ffffff',
      1,
      'opacity=".8"',
    );
    // Inside, 0 0 is the string's end, and the kite turns about it together with its tail.
    p.group(`transform="translate(${x} ${y}) rotate(${turn})"`, () => {
      p.line(
        curve([
          [0, size * 1.3],
          [size * 0.4, size * 1.8],
          [-size * 0.2, size * 2.3],
          [size * 0.3, size * 2.9],
        ]),
        left,
        3,
      );
      // Bows sit close to the tail's bends and move with size, but keep their own 18 by 10
      // whatever the kite measures.
      for (const [tx, ty] of [
        [0.36, 1.8],
        [-0.16, 2.3],
        [0.28, 2.85],
      ] as const) {
        p.shape(`M${tx * size - 9} ${ty * size - 5}v10l18-10v10z`, right);
      }
      p.shape(polygon([0, -size], [-size * 0.72, -size * 0.1], [0, size * 1.3]), left);
      p.shape(polygon([0, -size], [size * 0.72, -size * 0.1], [0, size * 1.3]), right);
    });
  }
  p.shape(person([124, 532], 62), '#28203f');
  p.line('M132 484L140 476', '#28203f', 5);
  p.text('THE KITE', "400 60px 'Abril Fatface'", 84, 270, '#ffffff');
  p.text('INSPECTOR', "400 60px 'Abril Fatface'", 146, 366, '#ffffff');
}
