/** Faces of people who don't exist: as portraits of the cast, and large on posters. */

import type { Picture, Point } from '../../../scripts/posters/picture.ts';

const SKINS = ['#f3c9a5', '#e0a77c', '#c68656', '#8d5a3a', '#5f3b28', '#f7d9c0'];
const HAIRS = ['#1d1a1f', '#4a2c1a', '#8a5a2b', '#c9a35e', '#b5462a', '#d9d6d2', '#33414f'];
const CLOTHES = ['#20303c', '#7a2f3b', '#2f6f62', '#c48a2c', '#43396e', '#b9b2a3', '#1f1d24'];

/** A head of 200 units height with its shoulders, around a point between the eyes. */
export function drawFace(p: Picture, [x, y]: Point, scale: number): void {
  // Needs `p.random` to stay below its upper limit, since an index equal to the length would find
  // no colour.
  const pick = (colors: readonly string[]) => colors[Math.floor(p.random(0, colors.length))]!;
  const [skin, hair, cloth] = [pick(SKINS), pick(HAIRS), pick(CLOTHES)];
  const isLong = p.random(0, 1) > 0.5;
  const wide = p.random(0.94, 1.08);
  // Everything inside is drawn in units of the head, with the eyes near the origin. Only the width
  // varies: a scale of 0.5 with `wide` at 1.08 gives 0.540 across and 0.5 down.
  p.group(`transform="translate(${x} ${y}) scale(${(scale * wide).toFixed(3)} ${scale})"`, () => {
    // Long hair comes first because later shapes cover earlier ones: it has to hang behind the
    // shoulders, neck and face.
    if (isLong) {
      const fall = p.random(90, 170);
      p.shape(
        `M-78-30C-92-120 92-120 78-30C96 40 92 ${fall} 70 ${fall + 12}H-70C-92 ${fall}-96 40-78-30Z`,
        hair,
      );
    }
    p.shape('M-170 330C-165 190-110 165-46 150L0 176L46 150C110 165 165 190 170 330Z', cloth);
    p.shape('M-34 70H34V146C34 166 0 186 0 186S-34 166-34 146Z', skin);
    p.shape('M-34 88C-14 118 14 118 34 88V112C14 134-14 134-34 112Z', '#00000030');
    p.shape('M-72-34C-74-110 74-110 72-34C74 44 46 108 0 110C-46 108-74 44-72-34Z', skin);
    // A translucent layer over the right half of the face, which gives it a shaded side. It must
    // follow the skin and precede the features.
    p.shape('M0-92C74-92 73-40 71-10C70 50 44 106 0 110Z', '#00000016');
    drawFeatures(p, hair);
    drawHair(p, hair, isLong);
  });
}

function drawFeatures(p: Picture, hair: string): void {
  // The sign mirrors each part. For -1 the eye runs from -42 to -18, around its pupil at -30.
  for (const side of [-1, 1]) {
    p.shape(`M${side * 30 - 12} 4q12-9 24 0q-12 8-24 0Z`, '#ffffff');
    p.circle([side * 30, 3], 5.4, '#2a1c16');
    p.line(`M${side * 16}-14Q${side * 32}-${p.random(22, 28).toFixed(0)} ${side * 47}-12`, hair, 5);
  }
  p.line('M2 8L-5 38Q2 44 9 40', '#00000044', 4);
  // The y axis points down, so a larger value pulls the middle of the mouth lower and widens the
  // smile. `toFixed` returns text, hence the `Number` before adding: 64 + '5' would be '645'.
  const smile = p.random(-2, 12).toFixed(0);
  p.line(`M-21 64Q0 ${64 + Number(smile)} 21 62`, '#8e3b36', 5.5);
  if (p.random(0, 1) > 0.74) {
    const frame = '#15151a';
    for (const side of [-1, 1]) p.circle([side * 30, 4], 21, 'none', `stroke="${frame}" stroke-width="4.5"`);
    p.line('M-9 2Q0-4 9 2', frame, 4.5);
  }
}

function drawHair(p: Picture, hair: string, isLong: boolean): void {
  const style = Math.floor(p.random(0, 4));
  // Long hair needs only a front part here, as the rest is already behind the head. It returns
  // early, so these faces get no beard.
  if (isLong) {
    const parting = p.random(-36, 36).toFixed(0);
    p.shape(`M-80 0C-96-136 96-136 80 0C74-44 40-70 ${parting}-76C-30-70-74-44-80 0Z`, hair);
    return;
  }
  p.shape(
    [
      'M-76-14C-92-128 92-128 76-14C70-56 40-62 0-62S-70-56-76-14Z',
      'M-76-10C-98-140 100-146 76-18C60-70 10-50-40-64C-62-58-72-40-76-10Z',
      'M-74-20C-70-116 70-116 74-20C66-70 34-84 0-84S-66-70-74-20Z',
      'M-78-10C-104-76-70-126-30-118C0-146 60-130 74-100C100-76 88-36 76-10C72-44 50-66 0-62S-72-44-78-10Z',
    ][style]!,
    hair,
  );
  // The beard is painted after the mouth and would hide it. With `evenodd` the second outline,
  // from -22 to 22 around the lips, becomes a hole.
  if (p.random(0, 1) > 0.6) {
    p.shape(
      'M-72 6C-70 70-44 118 0 120C44 118 70 70 72 6C62 50 40 48 0 46S-62 50-72 6Z' +
        'M-22 62Q0 54 22 62Q0 78-22 62Z',
      hair,
      'fill-rule="evenodd" opacity=".94"',
    );
  }
}
