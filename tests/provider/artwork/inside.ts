/** Scenes of rooms, stages, things and creatures. Each fills the picture and has its subject around `x`. */

import type { Point } from '../../../scripts/posters/picture.ts';
import { drawStars, person, polygon } from '../../../scripts/posters/shapes.ts';
import { drawFace } from './faces.ts';
import type { Scene } from './outside.ts';

/**
 * Paints from back to front, so the order of the calls decides what hides what: backdrop, beam,
 * curtains, valance, figure and last the floor.
 */
export const stage: Scene = (p, x, { sky, near, dark, light, accent }) => {
  p.fill(p.gradient([0, 0], [0, 720], sky[0], dark));
  // The two digits added to the colour are its opacity, 0x44 of 0xff or about 27 %. This needs
  // `light` to be a six-digit hex colour.
  p.shape(polygon([x - 24, -10], [x + 24, -10], [x + 170, 610], [x - 170, 610]), `${light}44`);
  // Two half arcs make an ellipse 340 wide around y = 610, exactly as wide as the foot of the beam
  // above.
  p.shape(`M${x - 170} 610a170 26 0 0 0 340 0a170 26 0 0 0-340 0z`, light, 'opacity=".8"');
  let folds = '';
  for (let at = 0; at < p.width; at += 34) {
    // A strip's middle is at + 17. Strips with their middle within 176 of `x` are left out, to
    // keep the shading away from the figure.
    if (Math.abs(at + 17 - x) > 176) folds += `M${at} 0h18q8 320-4 640h-22q10-320 8-640z`;
  }
  p.shape(
    `M0 0H${x - 190}Q${x - 200} 400 ${x - 250} 640H0ZM${p.width} 0H${x + 190}Q${x + 200} 400 ${x + 250} 640H${p.width}Z`,
    accent,
  );
  p.shape(folds, '#00000038');
  // T mirrors the last control point: (0.75 w, 110) about (w / 2, 60) gives (0.25 w, 10). So the
  // hem sags on the right and lifts on the left.
  p.shape(`M0 0H${p.width}V56Q${p.width * 0.75} 110 ${p.width / 2} 60T0 56Z`, near);
  p.shape(person([x, 616], 210), dark);
  p.line(`M${x + 46} 616V446m-14 0l26-8`, dark, 5);
  p.shape(`M0 640H${p.width}V720H0Z`, dark);
};

export const pianoKeys: Scene = (p, x, { sky, near, dark, light, accent }) => {
  p.fill(p.gradient([0, 0], [p.width, 720], sky[0], near));
  p.circle([x, 250], 190, accent);
  // The keys are turned as one group about (x, 500). They start 120 left of the picture and run on
  // past its right edge, or the turn would bring their ends into view.
  p.group(`transform="rotate(-9 ${x} 500)"`, () => {
    let [white, black] = ['', ''];
    for (let at = -120, key = 0; at < p.width + 120; at += 46, key++) {
      // A key is 43 wide at a step of 46. The gap of 3 lets the dark bed show through as the line
      // between two keys.
      white += `M${at} 430h43v330h-43z`;
      // Counted from C as 0, the keys 2 and 6 are E and B, which have no black key after them. The
      // others get one from at + 31 to at + 58, centred on the gap at at + 43 to at + 46.
      if (![2, 6].includes(key % 7)) black += `M${at + 31} 430h27v180h-27z`;
    }
    // The bed, the white and the black keys must be painted in this order; the black ones lie on
    // top of the white ones.
    p.shape(`M-120 410H${p.width + 120}V760H-120Z`, dark);
    p.shape(white, light);
    p.shape(black, dark);
  });
  // Stands outside the turned group, so the figure stays upright.
  p.shape(person([x, 420], 240), dark);
};

/**
 * The pattern covers the whole picture and has no subject, hence the unused second parameter.
 */
export const umbrellas: Scene = (p, _, { sky, far, near, dark, light, accent }) => {
  p.fill(dark);
  const colors = [accent, far, near, light, sky[2]];
  for (let row = 0; row < 7; row++) {
    // With `<=` the pattern reaches the right edge. At a width of 1100 the columns run from 0 to
    // 10 and the last one stands at 1120, before the random shift.
    for (let column = 0; column <= p.width / 110; column++) {
      // Odd rows are shifted by half a column (56), so that the umbrellas interlock like bricks.
      const [cx, cy] = [column * 112 + (row % 2) * 56 + p.random(-9, 9), row * 112 + p.random(-9, 9)];
      // Rounding down gives the indexes 0 to 4, provided that the random number stays below the
      // length of the list.
      const color = colors[Math.floor(p.random(0, colors.length))]!;
      const turn = p.random(0, 45).toFixed(0);
      p.group(`transform="translate(${cx.toFixed(0)} ${cy.toFixed(0)}) rotate(${turn})"`, () => {
        // A regular octagon: the slanted corners at (41, 41) are as far from the middle as the
        // straight ones, since 41 · √2 ≈ 58. The next shape darkens four of its eight panels in
        // turn.
        p.shape('M0-58L41-41L58 0L41 41L0 58L-41 41L-58 0L-41-41Z', color);
        p.shape('M0 0L0-58L41-41ZM0 0L58 0L41 41ZM0 0L0 58L-41 41ZM0 0L-58 0L-41-41Z', '#00000024');
        p.circle([0, 0], 4, '#00000088');
      });
    }
  }
  let rain = '';
  for (let i = 0; i < p.width / 6; i++)
    rain += `M${p.random(0, p.width).toFixed(0)} ${p.random(0, 700).toFixed(0)}l-4 22`;
  p.line(rain, '#ffffff66', 2);
};

export const windows: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.fill(near);
  for (let row = 0; row < 6; row++) {
    for (let column = 0; column < p.width / 112; column++) {
      const [wx, wy] = [column * 112 + 26, row * 122 + 22];
      // About 55 % of the windows are lit by chance, and those near `x` in any case. For x = 400
      // the window in column 3 has its middle at 396 and is lit in each row.
      const isLit = p.random(0, 1) > 0.45 || Math.abs(wx + 34 - x) < 50;
      p.shape(`M${wx - 7} ${wy - 7}h82v102h-82z`, far);
      p.shape(`M${wx} ${wy}h68v88h-68z`, isLit ? light : sky[0]);
      if (isLit && p.random(0, 1) > 0.35) {
        // The clip repeats the outline of the pane. The figure is placed at wy + 124, which is 36
        // below the pane's lower edge, and would otherwise run over the wall. Change both outlines
        // together.
        p.clipped(`M${wx} ${wy}h68v88h-68z`, () =>
          p.shape(person([wx + p.random(16, 52), wy + 124], 110), dark),
        );
      }
      // The bars come after the figure, so that it seems to stand behind the window.
      p.line(`M${wx + 34} ${wy}v88M${wx} ${wy + 36}h68`, far, 4);
      p.shape(`M${wx - 11} ${wy + 93}h90v9h-90z`, isLit ? accent : dark);
    }
  }
};

export const portrait: Scene = (p, x, { sky, far, near, accent }) => {
  p.fill(p.gradient([0, 0], [p.width, 720], sky[1], near));
  // The gradient runs from 330 - 220 to 330 + 220, the top and bottom of the disc.
  p.circle([x, 330], 220, p.gradient([0, 110], [0, 550], accent, far));
  drawFace(p, [x, 330], 1.45);
};

export const pair: Scene = (p, x, { sky, far, near, accent }) => {
  p.fill(p.gradient([0, 0], [0, 720], sky[1], sky[2]));
  // The border between the two colours slants from x at the top to x - 60 at the bottom. At y =
  // 320 it is at about x - 27, between the two faces.
  p.shape(`M${x} 0H${p.width}V720H${x - 60}Z`, near);
  p.circle([x, 250], 150, accent, 'opacity=".85"');
  p.shape(`M0 690H${p.width}V720H0Z`, far);
  drawFace(p, [x - 98, 320], 1.02);
  drawFace(p, [x + 104, 372], 1.02);
};

export const stairs: Scene = (p, x, { sky, near, dark, light, accent }) => {
  p.fill(light);
  const middle: Point = [x, 340];
  for (let i = 0; i < 13; i++) {
    // Half the side of a square: 660 for the first and 660 · 0.8¹² ≈ 45 for the last. Going from
    // large to small matters, as a later square is painted over the earlier ones.
    const size = 660 * 0.8 ** i;
    // Four colours take turns. `light` is not among them, so the disc in the middle stands out
    // from the innermost square.
    const color = [sky[0], near, accent, sky[1]][i % 4]!;
    const turn = i * 9;
    // A further 9° per square about the same middle gives the spiral; the last one is turned by
    // 108°.
    p.group(`transform="rotate(${turn} ${middle[0]} ${middle[1]})"`, () => {
      p.shape(`M${middle[0] - size} ${middle[1] - size}h${size * 2}v${size * 2}h${-size * 2}z`, color);
    });
  }
  p.circle(middle, 46, light);
  // Moves the origin to the middle first, so that the figure turns about that point and hangs
  // nearly upside down.
  p.group(`transform="translate(${middle[0]} ${middle[1]}) rotate(160)"`, () => {
    p.shape(person([0, 44], 88), dark);
  });
};

export const door: Scene = (p, x, { sky, dark, light, accent }) => {
  p.fill(p.gradient([0, 0], [0, 720], sky[0], dark));
  // The light on the floor starts with the width of the opening, x - 64 to x + 64 at y = 480, and
  // spreads towards the viewer.
  p.shape(polygon([x - 64, 480], [x + 64, 480], [x + 260, 720], [x - 200, 720]), `${light}88`);
  p.glow([x, 340], 300, accent, 0.5);
  p.shape(`M${x - 76} 190h152v296h-152z`, dark);
  // The opening lies within the dark frame drawn before it and leaves a rim of 12 at the sides and
  // top and 6 at the foot.
  p.shape(`M${x - 64} 202h128v278h-128z`, p.gradient([0, 202], [0, 480], light, accent));
  // The open leaf shares the edge at x - 64 with the opening. Its free edge is 340 high against
  // 278 at the hinge, which makes it seem to swing towards the viewer.
  p.shape(polygon([x - 64, 202], [x - 128, 176], [x - 128, 516], [x - 64, 480]), '#00000099');
  p.circle([x - 116, 352], 6, light);
  p.shape(person([x + 8, 484], 190), '#0a0609');
  p.shape(polygon([x - 4, 484], [x + 22, 484], [x + 90, 720], [x - 10, 720]), '#0a0609aa');
};

export const clock: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.fill(p.gradient([0, 0], [0, 720], sky[0], sky[2]));
  const [cx, cy, r] = [x, 330, 250];
  p.circle([cx, cy], r + 18, dark);
  p.circle([cx, cy], r, p.radial([cx, cy], r, '#fffaf0', light));
  for (let hour = 0; hour < 12; hour++) {
    // The marks for 12, 3, 6 and 9 are longer.
    const length = hour % 3 === 0 ? 44 : 24;
    // A mark is drawn at the top of the dial and then turned into place; hour 4 is turned by 120°.
    p.group(`transform="rotate(${hour * 30} ${cx} ${cy})"`, () => {
      p.shape(`M${cx - 5} ${cy - r + 14}h10v${length}h-10z`, near);
    });
  }
  const turn = Math.round(p.random(0, 360));
  p.group(`transform="rotate(${turn} ${cx} ${cy})"`, () =>
    p.shape(`M${cx - 8} ${cy + 34}L${cx} ${cy - 205}L${cx + 8} ${cy + 34}Z`, dark),
  );
  // This hand is fixed at 90°, because the figure drawn below stands on it at cx + 84. Another
  // angle would leave the figure in the air.
  p.group(`transform="rotate(90 ${cx} ${cy})"`, () =>
    p.shape(`M${cx - 11} ${cy + 30}L${cx} ${cy - 140}L${cx + 11} ${cy + 30}Z`, accent),
  );
  p.circle([cx, cy], 15, dark);
  p.shape(person([cx + 84, cy - 5], 84), dark);
  p.shape(`M0 650H${p.width}V720H0Z`, far);
};

export const underwater: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.fill(p.gradient([0, 0], [0, 720], light, sky[2], near, dark));
  for (let i = 0; i < p.width / 90; i++) {
    // Beams stand 100 apart but are counted by 90, so the row goes on to the right edge. That
    // makes up for their slant to the left: a foot ends 40 to 130 left of `at`.
    const at = i * 100 + p.random(-30, 30);
    // Both ends are white and differ in opacity alone, so a beam fades out without a change of
    // colour.
    const beam = p.gradient([0, 0], [0, 560], '#ffffff55', '#ffffff00');
    p.shape(polygon([at, -10], [at + 34, -10], [at - 40, 560], [at - 130, 560]), beam);
  }
  p.group(`transform="translate(${x} 300) scale(1.15)"`, () => {
    // A whale, with its pale belly.
    p.shape(
      'M-190 10C-150-70 20-92 110-20C140 2 168-6 196-44C206-20 190 16 168 26C190 40 196 70 180 84C150 60 130 40 108 40C40 96-120 92-190 10Z',
      dark,
    );
    p.shape('M-186 16C-120 70 10 72 80 46C20 96-130 92-186 16Z', far);
    p.circle([-128, 0], 6, light);
    p.shape('M-50 52Q-40 120-92 132Q-84 92-80 60Z', dark);
  });
  p.shape(person([x + 10, 596], 62), accent);
  // The line ends at y = 350, which is (350 - 300) / 1.15 ≈ 43 in the whale's own coordinates and
  // so inside its body. Move it along when the whale is moved or scaled.
  p.line(`M${x + 10} 536V350`, '#ffffff77', 2);
  p.shape(`M-20 720V620Q${x - 80} 560 ${x} 594T${p.width + 20} 630V720Z`, dark);
  for (let i = 0; i < 26; i++) {
    const at: Point = [x + p.random(-200, 200), p.random(120, 600)];
    p.circle(at, p.random(2, 7), 'none', 'stroke="#ffffff88" stroke-width="2"');
  }
};

export const robot: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.fill(p.gradient([0, 0], [0, 720], sky[1], sky[2]));
  let rays = '';
  // Steps of two leave a gap of 15° after each ray of 15°; i = 2 covers 30° to 45°.
  for (let i = 0; i < 24; i += 2) {
    const at = (angle: number): Point => [x + Math.cos(angle) * 1300, 330 + Math.sin(angle) * 1300];
    rays += polygon([x, 330], at((i * Math.PI) / 12), at(((i + 1) * Math.PI) / 12));
  }
  p.shape(rays, '#ffffff22');
  p.group(`transform="translate(${x} 330)"`, () => {
    p.line('M0-150V-206', dark, 10);
    p.circle([0, -214], 18, accent);
    p.shape('M-190 400V250Q-180 170-90 160H90Q180 170 190 250V400Z', far);
    p.shape('M-46 110H46V180H-46Z', dark);
    p.shape('M-130-90Q-130-150-70-150H70Q130-150 130-90V70Q130 122 70 122H-70Q-130 122-130 70Z', near);
    // Repeats the right half of the head's outline as a shadow, so the two paths must change
    // together.
    p.shape('M0-150H70Q130-150 130-90V70Q130 122 70 122H0Z', '#00000022');
    p.shape('M-160-40h30v70h-30zM130-40h30v70h-30z', dark);
    for (const side of [-56, 56]) {
      p.circle([side, -34], 38, dark);
      p.circle([side, -34], 25, light);
      // The shift of 6 is the same for both eyes, not mirrored, so they look the same way.
      p.circle([side + 6, -30], 9, dark);
    }
    p.shape('M-66 48h132v30h-132z', dark);
    p.line('M-44 48v30M-22 48v30M0 48v30M22 48v30M44 48v30', light, 4);
    p.circle([0, 250], 26, accent);
  });
};

export const hero: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.sky(...sky);
  p.circle([x + 30, 250], 170, light);
  let [roofs, lights] = ['', ''];
  for (let at = -20; at < p.width; at += 56) {
    const top = p.random(400, 520);
    // With its top between 400 and 520, a house 330 high ends at 730 or lower, past the picture's
    // edge at 720.
    roofs += `M${at} ${top.toFixed(0)}h52v330h-52z`;
    for (let y = top + 14; y < 700; y += 26) {
      if (p.random(0, 1) > 0.4)
        lights += `M${at + 10} ${y.toFixed(0)}h9v12h-9zM${at + 30} ${y.toFixed(0)}h9v12h-9z`;
    }
  }
  p.shape(roofs, far);
  p.shape(lights, light, 'opacity=".7"');
  p.shape(`M${x - 130} 560H${x + 130}V720H${x - 130}ZM${x - 144} 546H${x + 144}V564H${x - 144}Z`, dark);
  // `side` goes into the horizontal scale alone and mirrors the figure. The origin is at its feet,
  // so it grows upwards from the roof.
  const [side, size] = [p.random(0, 1) > 0.5 ? 1 : -1, p.random(0.75, 1.25)];
  p.group(`transform="translate(${x} 548) scale(${(side * size).toFixed(2)} ${size.toFixed(2)})"`, () => {
    p.shape('M-22-226Q-150-190-190-60Q-140-84-110-40Q-70-66-30-20L30-30Q0-150 14-226Z', accent);
    p.shape('M-34-224Q0-244 34-224L44-150L30-96L40 0H12L0-84L-12 0H-40L-30-96L-44-150Z', dark);
    p.shape(
      'M-34-222L-62-140L-36-118L-28-132L-40-144L-24-196ZM34-222L62-140L36-118L28-132L40-144L24-196Z',
      dark,
    );
    p.circle([0, -254], 26, dark);
    p.shape('M-24-262H24V-248Q0-240-24-248Z', accent);
    p.shape('M-12-206L0-186L12-206L0-212Z', near);
  });
};

export const castle: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.sky(...sky);
  drawStars(p, 60, 360, light);
  p.circle([x - 70, 200], 84, light);
  p.shape(
    `M-20 720V560L${x - 260} 520L${x - 120} 470L${x + 130} 470L${x + 250} 540L${p.width + 20} 500V720Z`,
    far,
  );
  p.group(`transform="translate(${x} 480)"`, () => {
    let path = 'M-90 0V-90H90V0Z';
    for (const [tx, width, height] of [
      [-96, 34, 170],
      [-44, 28, 230],
      [20, 42, 300],
      [84, 32, 190],
    ] as const) {
      // A tower with a pointed roof that juts out by 7 on both sides. For [20, 42, 300] the eaves
      // run from 13 to 69 and the tip is at (41, -379.8).
      path += `M${tx} 0V${-height}h${width}V0ZM${tx - 7} ${-height}L${tx + width / 2} ${-height - width * 1.9}L${tx + width + 7} ${-height}Z`;
    }
    p.shape(path, dark);
    // The windows stand at fixed places that fit the towers listed above; a tower that moves has
    // to take its window with it.
    p.shape(
      'M34-262h12v20h-12zM-36-196h10v18h-10zM94-150h10v18h-10zM-84-130h10v18h-10zM-12-50q12-18 24 0V0h-24z',
      light,
    );
  });
  // A dragon before the moon.
  p.shape(
    `M${x - 150} 190q30-50 74-30q6-26 36-30q-12 14-4 30q40-8 70 30q-44-12-66 8q-16 16-42 10q-20-18-68-18z`,
    accent,
  );
  p.shape(`M-20 720V640Q${x} 560 ${p.width + 20} 630V720Z`, near);
};

export const creature: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.fill(p.gradient([0, 0], [0, 720], sky[2], sky[1]));
  p.circle([x, 320], 215, light);
  // 0 is the cat, 1 the goose and 2 the owl. The ground at the end depends on it too.
  const kind = Math.floor(p.random(0, 3));
  p.group(`transform="translate(${x} 520) scale(1.5)"`, () => {
    if (kind === 0) {
      // A cat from behind.
      p.shape('M-58 0C-70-70-46-112-34-128L-38-178L-14-158H14L38-178L34-128C46-112 70-70 58 0Z', dark);
      p.line('M54-8Q112-10 96-70Q90-92 106-98', dark, 13);
    } else if (kind === 1) {
      // A goose with a scarf.
      p.shape(
        'M-92-40Q-40-84 26-60Q18-130 22-160Q30-196 58-184Q66-176 92-168Q70-160 56-160Q50-120 58-60Q56 0-10 0Q-64 0-92-40Z',
        '#fffdf6',
      );
      p.shape('M58-180L96-168L56-160Z', '#e98a2e');
      p.circle([46, -174], 4, dark);
      p.shape('M16-116Q40-104 58-116V-98Q40-86 16-98ZM18-100L4-60L20-58L30-96Z', accent);
      p.line('M-14 0V24h14M14 0V24h14', '#e98a2e', 6);
    } else {
      // An owl on a branch.
      p.shape('M-60-20C-74-120-52-160-50-176L-22-158H22L50-176C52-160 74-120 60-20Q0 20-60-20Z', near);
      for (const side of [-26, 26]) {
        p.circle([side, -118], 25, '#fff8e6');
        p.circle([side, -118], 11, dark);
      }
      p.shape('M-8-106H8L0-88Z', accent);
      p.shape('M-36-60q12 14 24 0q12 14 24 0q12 14 24 0v24q-36 20-72 0z', far);
      p.line('M-150 4H150', dark, 12);
    }
  });
  // Local y = 0 is 520 in the picture. The goose's legs reach 24 further, to 520 + 24 · 1.5 = 556,
  // so its ground lies lower. The owl sits on a branch and gets no ground.
  p.shape(`M0 ${kind === 1 ? 552 : 520}H${p.width}V720H0Z`, kind === 2 ? 'none' : far);
};

export const letters: Scene = (p, x, { sky, near, dark, light, accent }) => {
  p.fill(p.gradient([0, 0], [p.width, 720], sky[1], near));
  for (let i = 0; i < p.width / 34; i++) {
    // The power 0.7 moves the letters downwards: 0.5 becomes about 0.62, so y is 443 rather than
    // 360.
    const [lx, ly] = [p.random(0, p.width), p.random(0, 1) ** 0.7 * 720];
    // Lower letters are larger and so seem nearer; at y = 443 the scale is about 1.13.
    const size = 0.5 + ly / 700;
    p.group(
      `transform="translate(${lx.toFixed(0)} ${ly.toFixed(0)}) rotate(${p.random(-40, 40).toFixed(0)}) scale(${size.toFixed(2)})"`,
      () => {
        p.shape('M-44-28H44V28H-44Z', i % 4 ? '#fff8ea' : light);
        p.line('M-44-28L0 8L44-28', '#00000033', 2.5);
        p.circle([0, 8], 7, accent);
      },
    );
  }
  p.shape(person([x, 700], 330), dark);
};

export const leaves: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.fill(p.gradient([0, 0], [0, 720], sky[2], light));
  p.circle([x, 300], 130, accent);
  p.shape(person([x - 26, 430], 170) + person([x + 28, 430], 158), dark);
  p.shape(`M${x - 120} 428h240v8h-240z`, dark);
  for (let i = 0; i < p.width / 20; i++) {
    const at = p.random(0, p.width);
    const isLow = i % 3 !== 0;
    const reach = Math.abs(at - x) / p.width;
    // Leaves creep further into the picture the further they are from `x`, which keeps the middle
    // open. At a width of 1000 and a distance of 500, a low leaf starts at 640 rather than 720, a
    // high one at 25 rather than -20.
    const y = isLow ? 720 - reach * 160 : -20 + reach * 90;
    // A leaf is drawn pointing up from its stem, so those at the top are turned by about 180° to
    // hang down.
    const turn = isLow ? p.random(-50, 50) : p.random(130, 230);
    const size = p.random(0.8, 1.8).toFixed(2);
    p.group(
      `transform="translate(${at.toFixed(0)} ${y.toFixed(0)}) rotate(${turn.toFixed(0)}) scale(${size})"`,
      () => {
        // The same remainder decides the place, so the leaves at the top are the ones in `far`.
        p.shape('M0 0Q-44-70 0-160Q44-70 0 0Z', [far, near, dark][i % 3]!);
        p.line('M0 0V-130', '#ffffff33', 2);
      },
    );
  }
};

export const table: Scene = (p, x, { sky, far, near, dark, light, accent }) => {
  p.fill(sky[2]);
  let checks = '';
  for (let row = 0; row < 12; row++)
    for (let column = row % 2; column < p.width / 60; column += 2)
      checks += `M${column * 60} ${row * 60}h60v60h-60z`;
  p.shape(checks, '#ffffff2e');
  // The shadow is 10 lower and 4 larger than the plate, so it shows as a crescent of 14 under the
  // plate.
  p.circle([x, 330], 226, '#00000022');
  p.circle([x, 320], 222, '#fffaf0');
  p.circle([x, 320], 168, 'none', 'stroke="#0000001a" stroke-width="6"');
  p.circle([x, 320], 118, accent);
  for (let i = 0; i < 9; i++) {
    const angle = i * 0.7 + p.random(0, 0.4);
    // Both distances are at most 84, so a piece with the largest radius of 24 reaches 108 from the
    // middle and stays within the disc of 118.
    const at: Point = [x + Math.cos(angle) * p.random(20, 84), 320 + Math.sin(angle) * p.random(20, 84)];
    p.circle(at, p.random(11, 24), [near, light, far][i % 3]!);
  }
  p.line(`M${x - 262} 130V520m-22-390v90q22 30 44 0v-90`, dark, 10);
  p.shape(`M${x + 250} 120q40 120 10 220h-14v180h-14V120z`, dark);
};
