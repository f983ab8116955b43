/** Posters of mountains, deserts and fields. */

import { HEIGHT, type Picture, type Point, WIDTH } from './picture.ts';
import { cloud, drawStars, forest, ground, hill, person, polygon, ridge } from './shapes.ts';

/** A lit hut under northern lights. */
export function sorrelPass(p: Picture): void {
  p.sky('#050b1f', '#0c2346', '#1c5064', '#4f9a93');
  drawStars(p, 130, 360);
  p.blurred(13, () => {
    for (const [x, width, color] of [
      [90, 70, '#3dffb0'],
      [215, 100, '#5effc9'],
      [330, 60, '#7d7bff'],
      [420, 80, '#38e0a8'],
    ] as const) {
      const bend = p.random(-50, 50);
      // One side of a curtain of light, from top to bottom. Its two control points lean by `bend`
      // in opposite directions, which gives an S. The other side is written out below in reverse
      // order, because the path must climb back up to close.
      const edge = (dx: number) => `C${x + bend + dx} 120 ${x - bend + dx} 220 ${x + dx + 30} 350`;
      // The two digits added to the colour are its opacity. Both ends are 00, so the curtain fades
      // out above and below.
      const light = p.gradient([0, 20], [0, 350], `${color}00`, `${color}88`, `${color}cc`, `${color}00`);
      p.shape(
        `M${x - 30} 10${edge(0)}L${x + width} 350C${x - bend + width} 220 ${x + bend + width} 120 ${x + width - 30} 10Z`,
        light,
      );
    }
  });
  const peaks = ridge(p.random, 345, 110, 0.52);
  p.shape(ground(peaks), p.gradient([0, 250], [0, 480], '#d9f1f5', '#7fb2c4', '#2b5a74'));
  p.shape(ground(ridge(p.random, 420, 60, 0.5)), p.gradient([0, 380], [0, 520], '#4b8299', '#1d4259'));
  // The same line carries the trees and the ground beneath them, both in one colour, so they merge
  // into a single dark wood.
  const wood = ridge(p.random, 488, 26, 0.45);
  p.shape(forest(p.random, wood, 11, 74), '#0d2a3d');
  p.shape(ground(wood), '#0d2a3d');
  p.shape(
    hill([-20, 560], [120, 522], [300, 548], [500, 500]),
    p.gradient([0, 500], [0, 720], '#bfe0ea', '#5c8fa8', '#24506b'),
  );
  // The glow comes before the hut, so it shines from behind the walls and does not wash them out.
  p.glow([246, 560], 120, '#ffb648', 0.9);
  p.shape(polygon([205, 560], [205, 520], [288, 520], [288, 560]), '#2a1a17');
  p.shape(polygon([192, 524], [246, 482], [301, 524]), '#e8f6fa');
  p.shape(polygon([262, 492], [262, 470], [273, 470], [273, 500]), '#2a1a17');
  for (const x of [217, 254]) p.shape(`M${x} 530h22v18h-22z`, '#ffd36b');
  // Light falling from the hut on the snow: 70 wide at the wall, 170 wide at its far end, where it
  // has faded to nothing.
  p.shape(
    polygon([212, 562], [282, 562], [340, 640], [170, 640]),
    p.gradient([0, 560], [0, 640], '#ffc86a88', '#ffc86a00'),
  );
  // The line of the front trees drops to 740 in the middle and rises to 640 at the sides, so they
  // frame the hut.
  p.shape(
    forest(
      p.random,
      [
        [-20, 690],
        [70, 640],
        [130, 720],
        [380, 740],
        [430, 640],
        [500, 700],
      ],
      30,
      190,
    ),
    '#06131f',
  );
  p.text('THE LAMP AT', "700 40px 'Cinzel'", 68, 220, '#f4fbff');
  p.text('SORREL PASS', "700 40px 'Cinzel'", 126, 400, '#f4fbff');
}

/** A caravan before a huge sun. */
export function sevenWells(p: Picture): void {
  p.sky('#7c2b3f', '#c9553f', '#f29a4e', '#ffd28a');
  p.glow([300, 300], 300, '#ffe3a1', 0.8);
  p.circle([300, 300], 128, p.gradient([0, 170], [0, 430], '#fff3cf', '#ffd27a', '#ff9d55'));
  for (const [y, x, w] of [
    [255, 60, 190],
    [275, 250, 240],
    [332, 20, 150],
  ] as const) {
    p.line(`M${x} ${y}h${w}`, '#ffe9c2', 5, 'opacity=".35"');
  }
  // The gradient starts 20 above the second point, so that point should lie on the dune's crest
  // and must exist: with a crest at 392 the light colour starts at 372.
  const dune = (points: Point[], light: string, dark: string) =>
    p.shape(hill(...points), p.gradient([0, points[1]![1] - 20], [120, HEIGHT], light, dark));
  dune(
    [
      [-20, 430],
      [120, 392],
      [300, 420],
      [500, 380],
    ],
    '#e98a55',
    '#b04a3c',
  );
  // The shadow drawn on this dune repeats the points (230, 400), (330, 412) and (500, 478) by
  // hand. When the crest moves, that path has to move with it.
  const crest: Point[] = [
    [-20, 470],
    [90, 452],
    [230, 400],
    [330, 412],
    [500, 478],
  ];
  for (const [x, scale] of [
    [196, 1],
    [246, 1.05],
    [298, 1],
  ] as const)
    drawCamel(p, [x, 414 - (x > 210 ? 10 : 0)], scale);
  dune(crest, '#c75f3d', '#7a2b33');
  p.shape(
    'M230 400C300 430 250 520 330 600S420 700 500 720V478Q400 420 330 412T230 400Z',
    '#5d1f30',
    'opacity=".55"',
  );
  dune(
    [
      [-20, 640],
      [110, 560],
      [260, 610],
      [500, 690],
    ],
    '#a5423a',
    '#4a1629',
  );
  // The shaded side of the front dune. It starts at that dune's second point and runs back through
  // its third and fourth, so the two belong together.
  p.shape('M110 560C200 590 190 650 280 720H500V690Q360 650 260 610T110 560Z', '#33101f', 'opacity=".6"');
  p.text('SEVEN', "400 90px 'Abril Fatface'", 92, 300, '#fff1d6');
  p.text('WELLS EAST', "400 60px 'Abril Fatface'", 150, 300, '#fff1d6');
  p.text('THE WATER REMEMBERS THE ROAD', "400 20px 'Bebas Neue'", 690, 300, '#ffcf9a', 'letter-spacing="4"');
}

function drawCamel(p: Picture, [x, y]: Point, scale: number): void {
  // The camel is drawn around its own origin with its hooves at y 2, so the given point is where
  // it stands. Scaling comes after moving and changes the size but not the place.
  p.group(`transform="translate(${x} ${y}) scale(${scale})"`, () => {
    p.shape(
      'M-20-20C-17-31-9-31-6-22C-3-33 6-34 9-21C14-21 15-26 18-33C20-37 26-37 27-33L22-31C21-25 20-14 12-12L12 2H10L8-11H-9L-11 2H-13L-13-11L-17-9L-18 2H-20L-20-20Z',
      '#3a1220',
    );
    p.shape('M-4-26L-1-44Q3-50 6-43L9-24Z', '#3a1220');
  });
}

/** A wanderer before a burning mountain. */
export function ashwarden(p: Picture): void {
  p.sky('#1a0d14', '#4a1620', '#a7302a', '#f0702f');
  p.blurred(16, () => {
    for (let i = 0; i < 26; i++) {
      const y = p.random(20, 250);
      p.circle(
        [250 + p.random(-1, 1) * (240 - y * 0.6), y],
        p.random(24, 58),
        i % 3 ? '#2a1118' : '#c4452c',
        'opacity=".7"',
      );
    }
  });
  p.glow([252, 262], 190, '#ff8a3c', 0.95);
  // The two points at height 262 are the rims of the crater, with a dip to 270 between them. The
  // streams of lava below start there by fixed coordinates and must follow if the summit moves.
  const slope: Point[] = [
    [-20, 520],
    [60, 470],
    [150, 370],
    [212, 274],
    [236, 262],
    [262, 270],
    [284, 262],
    [330, 340],
    [400, 440],
    [500, 500],
  ];
  p.shape(ground(slope), p.gradient([0, 260], [0, 560], '#3b141b', '#1d0b12'));
  for (const path of [
    'M244 264C250 310 224 330 236 378S200 440 214 500',
    'M266 268C262 320 290 340 286 390S330 450 322 510',
    'M240 300C226 330 206 340 190 400',
  ]) {
    // Each stream is drawn twice, first broad and faint, then narrow and bright, which makes it
    // seem to glow.
    p.line(path, '#ff6a2a', 9, 'opacity=".35"');
    p.line(path, '#ffc15a', 3.4);
  }
  // Comes after the streams, so that it covers their lower ends wherever it rises above them.
  p.shape(ground(ridge(p.random, 500, 60, 0.55)), p.gradient([0, 450], [0, 640], '#4b1a22', '#c4502f'));
  // Light behind the wanderer, without which the nearly black figure would hardly stand out from
  // the dark ground.
  p.glow([236, 540], 200, '#ff9a4d', 0.8);
  p.shape(
    ground([
      [-20, 590],
      [80, 580],
      [170, 596],
      [250, 570],
      [330, 600],
      [420, 640],
      [500, 650],
    ]),
    '#0d0509',
  );
  // The wanderer is drawn around the point between the feet. The staff ends at (-34, -170) and the
  // lamp sits just above it at (-34, -176), so a new staff needs a new lamp position.
  p.group('transform="translate(236 580)"', () => {
    p.shape(
      'M0-148C13-148 17-134 13-124C26-116 28-98 30-80C36-50 46-20 62 0C40-6 20 6-2 2C-16 4-26 4-34 0C-24-34-28-60-26-84C-25-106-20-118-12-124C-17-136-12-148 0-148Z',
      '#0d0509',
    );
    p.line('M-42 6L-34-170', '#0d0509', 5);
    p.glow([-34, -176], 40, '#ffd27a');
    p.circle([-34, -176], 6, '#fff0c2');
  });
  for (let i = 0; i < 70; i++) {
    p.circle(
      [p.random(0, WIDTH), p.random(60, 680)],
      p.random(0.7, 2.6),
      '#ffb45e',
      `opacity="${p.random(0.4, 1).toFixed(2)}"`,
    );
  }
  p.text('ASHWARDEN', "700 60px 'Cinzel'", 686, 412, '#ffe2bd');
}

/** Lightning over a line of pylons. */
export function voltsOfSummer(p: Picture): void {
  p.sky('#141c2b', '#2b3d52', '#6f7f80', '#f2c75c');
  p.blurred(12, () => {
    for (let i = 0; i < 34; i++) {
      const at: Point = [p.random(-20, 500), p.random(90, 300)];
      p.circle(at, p.random(30, 70), i % 4 ? '#1a2435' : '#51647a', 'opacity=".6"');
    }
  });
  const bolt = 'M318 236L276 318L304 326L250 408L286 414L236 516';
  // A blurred, broad copy below the sharp line gives the lightning its glare. The side branch
  // starts at (304, 326), which is a corner of the main bolt, so it has to follow when that corner
  // moves.
  p.blurred(8, () => p.line(bolt, '#fff2b0', 16, 'opacity=".8"'));
  p.line(bolt, '#fffbe6', 5);
  p.line('M304 326L350 372L338 392L370 420', '#fffbe6', 2.4);
  p.shape(ground(ridge(p.random, 516, 12, 0.5)), '#3c3a2c');
  // Heights and feet belong together by position and run from far to near. Near pylons are drawn
  // last and cover the far ones.
  const sizes = [40, 62, 104, 190, 380];
  const feet: Point[] = [
    [262, 520],
    [238, 528],
    [200, 546],
    [140, 590],
    [46, 690],
  ];
  for (const [index, height] of sizes.entries())
    drawPylon(p, feet[index]!, height, feet[index + 1], sizes[index + 1]);
  // The field covers whatever lies below 524. Of the nearest pylon, 380 high with its feet at 690,
  // the part from 310 to 524 remains in view.
  p.shape(`M0 524H${WIDTH}V${HEIGHT}H0Z`, p.gradient([0, 524], [0, 720], '#e6b042', '#8f5a1c', '#2c1a0f'));
  for (let i = 0; i < 420; i++) {
    // The power below 1 moves values upwards, 0.5 to about 0.62, so more stalks grow near the
    // viewer. Depth 0 gives a stalk 4 high and 0.8 thick at y 530; depth 1 would give one 30 high
    // and 2.4 thick at y 730.
    const depth = p.random(0, 1) ** 0.7;
    const [x, y] = [p.random(0, WIDTH), 530 + depth * 200];
    const tall = 4 + depth * 26;
    p.line(
      `M${x} ${y}q${p.random(-3, 5)} ${-tall / 2} ${p.random(0, 8)} ${-tall}`,
      depth > 0.5 ? '#f7cf6a' : '#c98c30',
      0.8 + depth * 1.6,
      'opacity=".7"',
    );
  }
  p.text('TEN THOUSAND', "400 70px 'Bebas Neue'", 78, 300, '#fff4cf');
  p.text('VOLTS OF SUMMER', "400 70px 'Bebas Neue'", 152, 400, '#ffd75e');
}

function drawPylon(p: Picture, [x, y]: Point, height: number, next?: Point, nextHeight = 0): void {
  // One hundredth of the height. The measures of the frame are multiples of it, so pylons of
  // different sizes keep the same shape.
  const u = height / 100;
  const arms = [-88, -72, -56];
  let frame = `M${x - 15 * u} ${y}L${x - 3 * u} ${y - 62 * u}V${y - 96 * u}L${x} ${y - 100 * u}L${x + 3 * u} ${y - 96 * u}V${y - 62 * u}L${x + 15 * u} ${y}`;
  for (const [index, arm] of arms.entries()) {
    // The middle arm reaches farther than the other two. The wires below repeat these numbers and
    // would miss the tips if only one place changed.
    const reach = (index === 1 ? 24 : 18) * u;
    frame += `M${x - reach} ${y + arm * u}H${x + reach}L${x} ${y + (arm - 6) * u}Z`;
  }
  for (let step = 0; step < 5; step++) {
    // How much of the tapering part is still above the lower and the upper end of this field. The
    // legs stand 3 + 12 times that from the middle: in the first field 15 at the foot and 12.6 at
    // height 12.4. The two lines that follow cross between them.
    const [low, high] = [1 - step / 5, 1 - (step + 1) / 5];
    frame += `M${x - (3 + 12 * low) * u} ${y - (1 - low) * 62 * u}L${x + (3 + 12 * high) * u} ${y - (1 - high) * 62 * u}`;
    frame += `M${x + (3 + 12 * low) * u} ${y - (1 - low) * 62 * u}L${x - (3 + 12 * high) * u} ${y - (1 - high) * 62 * u}`;
  }
  // Far pylons would get lines too thin to see: at height 40 the sum gives 0.6, so 0.9 is used.
  p.line(frame, '#10141c', Math.max(0.9, 1.5 * u));
  if (!next) return;
  const v = nextHeight / 100;
  for (const [index, arm] of arms.entries()) {
    for (const side of [-1, 1]) {
      const reach = side * (index === 1 ? 24 : 18);
      // The far end is measured in the scale of the next pylon, so each wire meets the matching
      // arm there.
      const [x1, y1, x2, y2] = [x + reach * u, y + arm * u, next[0] + reach * v, next[1] + arm * v];
      // The control point lies 8 units of this pylon's scale below the lower end, which makes the
      // wire sag. Between ends of equal height the curve drops by half of that.
      p.line(`M${x1} ${y1}Q${(x1 + x2) / 2} ${Math.max(y1, y2) + 8 * u} ${x2} ${y2}`, '#10141c', 0.9);
    }
  }
}

/** An observatory under turning stars. */
export function countingComets(p: Picture): void {
  p.sky('#070b24', '#141c4a', '#32377a', '#a86a78');
  // The point around which the stars turn. The radius and the rotation of the trails both refer to
  // it.
  const pole: Point = [300, 250];
  for (let i = 0; i < 150; i++) {
    const radius = 12 + i * 3.1 + p.random(-2, 2);
    // Grows with the radius, as stars far from the pole travel farther in the same time. Each
    // trail covers roughly 0.45 to 1 radian.
    const length = p.random(0.5, 1.1) * radius * 0.9;
    const turn = p.random(0, 360);
    const color = ['#fff6dc', '#cfd8ff', '#ffd9a3', '#9fb4ff'][i % 4]!;
    const look = `stroke="${color}" stroke-width="${p.random(0.6, 1.9).toFixed(1)}" opacity="${p.random(0.35, 0.95).toFixed(2)}"`;
    // Shows one arc of the whole circle: a single dash, then a gap longer than the largest circle,
    // which is about 3000 round. The rotation then puts the arc at a random place.
    const dash = `stroke-dasharray="${length} 9999" transform="rotate(${turn} ${pole[0]} ${pole[1]})"`;
    p.circle(pole, radius, 'none', `${look} ${dash}`);
  }
  // The comet's tail goes from clear to white along its own direction, so that it is brightest at
  // the head, where the glow follows.
  p.line('M58 300L176 214', p.gradient([58, 300], [176, 214], '#ffffff00', '#ffffff'), 5);
  p.glow([178, 212], 26, '#ffffff');
  const far = ridge(p.random, 540, 50, 0.48);
  p.shape(ground(far), '#2b2550');
  p.shape(hill([-20, 640], [100, 600], [240, 556], [360, 580], [500, 640]), '#0b0d26');
  // The points at 800 push the trees down in the middle, so that they stand at the two sides and
  // leave the observatory free.
  p.shape(
    forest(
      p.random,
      [
        [-20, 644],
        [100, 606],
        [150, 800],
        [360, 800],
        [400, 600],
        [500, 640],
      ],
      13,
      54,
    ),
    '#0b0d26',
  );
  p.group('transform="translate(246 560)"', () => {
    p.glow([14, -90], 120, '#ffcb6b', 0.65);
    p.shape('M-66 10V-44H66V10Z', '#191c44');
    // A half circle of radius 72 that rests on the top of the walls at -44. The dark strip drawn
    // after it covers the seam, and the telescope lies over the lit opening.
    p.shape('M-72-44a72 72 0 0 1 144 0z', p.gradient([-72, 0], [72, 0], '#8d90c4', '#383b76', '#1b1e49'));
    p.shape('M6-44C8-74 12-100 20-114L40-104C34-86 32-64 32-44Z', '#ffd883');
    p.line('M20-60L46-124', '#0b0d26', 9);
    p.shape('M-76-46H76V-38H-76Z', '#0b0d26');
    p.shape('M-44-22h16v14h-16zM-8-22h16v32h-16zM28-22h16v14h-16z', '#ffd883');
  });
  p.text('COUNTING', "400 60px 'Abril Fatface'", 78, 330, '#fff3d8');
  p.text('COMETS', "400 60px 'Abril Fatface'", 156, 330, '#fff3d8');
  p.shape(person([384, 606], 40), '#05071a');
}

/** Far green country, with sheep. */
export function gentleHills(p: Picture): void {
  p.sky('#57b8d9', '#a5dfe0', '#fdf0c0', '#fdf0c0');
  p.circle([360, 212], 54, '#ffd95c');
  p.circle([360, 212], 78, '#ffe58a', 'opacity=".45"');
  // From far to near, each drawn over the one before. Every layer has its points, then the colour
  // at the top and the one further down.
  const layers: [Point[], string, string][] = [
    [
      [
        [-20, 360],
        [90, 300],
        [220, 360],
        [360, 306],
        [500, 350],
      ],
      '#9bd3a0',
      '#7cc291',
    ],
    [
      [
        [-20, 410],
        [120, 420],
        [250, 350],
        [390, 400],
        [500, 380],
      ],
      '#74c07c',
      '#4fa56a',
    ],
    [
      [
        [-20, 470],
        [90, 420],
        [230, 470],
        [370, 430],
        [500, 480],
      ],
      '#4da85f',
      '#2f8a55',
    ],
    [
      [
        [-20, 560],
        [140, 560],
        [300, 500],
        [500, 560],
      ],
      '#3b9a52',
      '#1f6f48',
    ],
  ];
  for (const [points, light, dark] of layers)
    p.shape(hill(...points), p.gradient([0, points[1]![1] - 60], [80, 720], light, dark));
  // The road is 136 wide at the bottom and 6 wide at its far end, which gives the picture depth.
  // It crosses several hills and so has to come after them.
  p.shape(
    'M216 720C180 660 330 620 300 570S180 520 216 478S276 452 262 436L268 436C292 456 238 470 238 484C236 512 372 520 366 580S300 660 352 720Z',
    '#f8e3ae',
  );
  p.group('transform="translate(120 418)"', () => {
    p.shape('M-22 8V-22H22V8Z', '#fff6e2');
    p.shape('M-30-20L0-48L30-20Z', '#e2583e');
    p.shape('M-6 8v-18h12v18z', '#7a4a35');
    p.shape('M12-40v-14h8v22z', '#b8402d');
  });
  // Sheep lower in the picture are nearer and larger: 0.6 at y 464, 2 at y 668.
  for (const [x, y, size] of [
    [90, 600, 1.5],
    [156, 634, 1.8],
    [64, 668, 2],
    [410, 566, 1.3],
    [430, 640, 1.7],
    [330, 470, 0.7],
    [356, 476, 0.7],
    [380, 464, 0.6],
  ] as const)
    drawSheep(p, [x, y], size);
  p.shape(cloud([90, 190], 120), '#ffffff', 'opacity=".92"');
  p.shape(cloud([250, 262], 80), '#ffffff', 'opacity=".8"');
  p.text(
    'The Gentle',
    "600 60px 'Fredoka'",
    74,
    300,
    '#ffffff',
    'stroke="#1d6a78" stroke-width="10" paint-order="stroke"',
  );
  p.text(
    'Hills of Oom',
    "600 60px 'Fredoka'",
    138,
    380,
    '#ffffff',
    'stroke="#1d6a78" stroke-width="10" paint-order="stroke"',
  );
}

function drawSheep(p: Picture, [x, y]: Point, size: number): void {
  p.group(`transform="translate(${x} ${y}) scale(${size})"`, () => {
    // The legs come first, so that the wool covers their upper ends; the head comes last and lies
    // over the wool. The hooves reach 13 times `size` below the given point.
    p.shape('M-8 6v7M8 6v7', 'none', 'stroke="#2f2a3a" stroke-width="2.4"');
    for (const [cx, cy, r] of [
      [-8, 0, 7],
      [0, -4, 8],
      [8, 0, 7],
      [0, 3, 8],
    ] as const)
      p.circle([cx, cy], r, '#fffdf4');
    p.shape('M12-7c7-1 9 4 8 9c-5 2-9-2-10-5z', '#2f2a3a');
  });
}
