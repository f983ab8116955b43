/**
 * Draws the sample provider's television pictures on a canvas of 1280x720. Every movement returns to its
 * start after `LOOP` seconds, so that a channel can run for ever. Runs in a page of its own.
 */

type Paint = (ctx: CanvasRenderingContext2D, turn: number) => void;

/**
 * The scenes are laid out in these units whatever size is asked for; `drawPicture` scales them.
 */
const WIDTH = 1280;
const HEIGHT = 720;
const TAU = Math.PI * 2;

/** A number between 0 and 1 that is always the same for the same seed. */
function dice(seed: number): number {
  // The large factor leaves digits after the point that look random. Subtracting the floor, rather
  // than taking a remainder, keeps negative products between 0 and 1 as well. Each frame is
  // painted from nothing, so true random numbers would make houses and stars jump from frame to
  // frame.
  const value = Math.sin(seed * 127.1 + 11.7) * 43758.5453;
  return value - Math.floor(value);
}

function sky(ctx: CanvasRenderingContext2D, ...colours: string[]): void {
  const gradient = ctx.createLinearGradient(0, 0, 0, HEIGHT);
  // Spreads the colours evenly: three of them sit at 0, 0.5 and 1. At least two are needed,
  // because a single one gives 0 / 0, and `addColorStop` throws on NaN.
  colours.forEach((colour, index) => {
    gradient.addColorStop(index / (colours.length - 1), colour);
  });
  ctx.fillStyle = gradient;
  ctx.fillRect(0, 0, WIDTH, HEIGHT);
}

/**
 * Leaves its colour behind in `fillStyle`, so a scene must set its own colour again before it
 * fills the next shape.
 */
function disc(ctx: CanvasRenderingContext2D, x: number, y: number, radius: number, colour: string): void {
  ctx.fillStyle = colour;
  ctx.beginPath();
  ctx.arc(x, y, radius, 0, TAU);
  ctx.fill();
}

/** A band from a wavy upper edge down to the lower edge of the picture. */
function ridge(
  ctx: CanvasRenderingContext2D,
  colour: string,
  height: (x: number) => number,
  from = -20,
  to = WIDTH + 20,
): void {
  ctx.fillStyle = colour;
  ctx.beginPath();
  ctx.moveTo(from, HEIGHT + 10);
  // Samples the edge every 16 units. With the default range the last sample is at 1292, already
  // past the right edge at 1280, so the straight drop to the lower corner stays out of sight.
  for (let x = from; x <= to; x += 16) ctx.lineTo(x, height(x));
  ctx.lineTo(to, HEIGHT + 10);
  ctx.fill();
}

/**
 * The keys are the brands given to `drawPicture`. `turn` runs from 0 to just below 1. Within a
 * sine or a remainder it is multiplied by whole numbers, so that 1 would look the same as 0 and
 * the loop closes without a jump. A factor such as 1.5 would break this.
 */
const SCENES: Record<string, Paint> = {
  news(ctx, turn) {
    sky(ctx, '#071a36', '#0f3a73', '#0a2448');
    const [x, y, radius] = [820, 320, 230];
    disc(ctx, x, y, radius + 26, 'rgba(90, 160, 240, 0.16)');
    disc(ctx, x, y, radius, '#155a9f');
    // The clip keeps the land inside the globe. It has to be undone by `restore`, or the orbits
    // further down would be cut off at the globe's edge too.
    ctx.save();
    ctx.beginPath();
    ctx.arc(x, y, radius, 0, TAU);
    ctx.clip();
    // Land drifts by twice in one loop; two copies let it come round.
    for (let copy = -1; copy <= 1; copy++) {
      for (let land = 0; land < 9; land++) {
        // In one loop a piece of land moves 920 units to the right, which is also the distance
        // between copies. The middle copy runs from 360 to 1280 and then starts again. The globe
        // reaches from 590 to 1050 and land is at most 110 to either side, so the jump is not
        // seen.
        const left = x - 460 + copy * 920 + ((land * 97 + turn * 920) % 920);
        const top = y - 170 + dice(land) * 320;
        ctx.fillStyle = land % 3 ? '#57b28c' : '#7cc7a0';
        ctx.beginPath();
        ctx.ellipse(left, top, 50 + dice(land + 20) * 60, 24 + dice(land + 40) * 34, dice(land) * 2, 0, TAU);
        ctx.fill();
      }
    }
    ctx.restore();
    ctx.strokeStyle = 'rgba(220, 238, 255, 0.28)';
    ctx.lineWidth = 3;
    // Ellipses of full height but smaller width look like meridians on a ball.
    for (const squash of [0.25, 0.6, 0.88]) {
      ctx.beginPath();
      ctx.ellipse(x, y, radius * squash, radius, 0, 0, TAU);
      ctx.stroke();
    }
    for (let orbit = 0; orbit < 3; orbit++) {
      // The satellites go round once, twice and three times in a loop, and start a third of a
      // circle apart.
      const angle = TAU * (turn * (orbit + 1) + orbit / 3);
      const far = radius + 70 + orbit * 38;
      ctx.strokeStyle = 'rgba(140, 190, 245, 0.25)';
      ctx.beginPath();
      ctx.ellipse(x, y, far, far * 0.34, -0.35, 0, TAU);
      ctx.stroke();
      const [dx, dy] = [Math.cos(angle) * far, Math.sin(angle) * far * 0.34];
      // Turns the satellite's place by the same -0.35 as the ellipse of its orbit; both must
      // change together. At `turn` 0 the first one has `dx` 300 and `dy` 0, which puts it at about
      // (1102, 217).
      const [cos, sin] = [Math.cos(-0.35), Math.sin(-0.35)];
      disc(ctx, x + dx * cos - dy * sin, y + dx * sin + dy * cos, 9, '#ffd479');
    }
  },

  sport(ctx, turn) {
    sky(ctx, '#0b3d2a', '#14714a');
    // Stripes are 95 wide at the far end and 190 at the near one, which makes the field look as if
    // it lay flat.
    for (let stripe = 0; stripe < 8; stripe++) {
      ctx.fillStyle = stripe % 2 ? '#1d8a57' : '#1a7d4f';
      ctx.beginPath();
      ctx.moveTo(260 + stripe * 95, 150);
      ctx.lineTo(260 + (stripe + 1) * 95, 150);
      ctx.lineTo(-120 + (stripe + 1) * 190, HEIGHT);
      ctx.lineTo(-120 + stripe * 190, HEIGHT);
      ctx.fill();
    }
    ctx.fillStyle = '#0a2d22';
    ctx.fillRect(0, 0, WIDTH, 150);
    for (let seat = 0; seat < 260; seat++) {
      // Neighbours are a fortieth of a circle apart, so the cheering runs along the rows as a
      // wave. There are 65 seats to a row: seat 130 opens the third row.
      const cheer = Math.sin(TAU * (turn * 6 + seat / 40)) * 3;
      const colour = ['#e8c34a', '#d9694f', '#e9eef0', '#4f8fd9'][Math.floor(dice(seat) * 4)] ?? '';
      disc(ctx, 12 + (seat % 65) * 19.6, 30 + Math.floor(seat / 65) * 30 + cheer, 7, colour);
    }
    ctx.strokeStyle = 'rgba(240, 250, 244, 0.8)';
    ctx.lineWidth = 5;
    ctx.beginPath();
    ctx.moveTo(0, 330);
    ctx.lineTo(WIDTH, 330);
    ctx.stroke();
    ctx.beginPath();
    ctx.ellipse(640, 330, 210, 84, 0, 0, TAU);
    ctx.stroke();
    for (let player = 0; player < 12; player++) {
      // Even players wear red and circle twice in a loop, odd ones wear white and circle once.
      const angle = TAU * (turn * (player % 2 ? 1 : 2) + player / 12);
      const x = 170 + (player % 6) * 188 + Math.cos(angle) * 60;
      const y = 235 + Math.floor(player / 6) * 170 + Math.sin(angle) * 36;
      // Players lower in the picture are nearer and so larger: 0.98 at y 235, 1.25 at y 405. The
      // far row is drawn first, so the near one can cover it.
      const size = 0.6 + y / 620;
      ctx.fillStyle = 'rgba(4, 30, 18, 0.35)';
      ctx.beginPath();
      ctx.ellipse(x, y + 34 * size, 20 * size, 7 * size, 0, 0, TAU);
      ctx.fill();
      ctx.fillStyle = player % 2 ? '#f0f3f5' : '#d8463c';
      ctx.beginPath();
      ctx.roundRect(x - 12 * size, y - 16 * size, 24 * size, 46 * size, 10 * size);
      ctx.fill();
      disc(ctx, x, y - 26 * size, 11 * size, '#c98d63');
    }
    const flight = TAU * turn;
    // The absolute value turns six waves into twelve hops. The shadow stays at the ball's place on
    // the ground and only the ball is raised, which makes the height visible.
    const bounce = Math.abs(Math.sin(flight * 6)) * 70;
    const [ballX, ballY] = [640 + Math.cos(flight) * 430, 400 + Math.sin(flight * 2) * 90];
    disc(ctx, ballX, ballY + 14, 10, 'rgba(4, 30, 18, 0.4)');
    disc(ctx, ballX, ballY - bounce, 14, '#fbfbf4');
  },

  cinema(ctx, turn) {
    sky(ctx, '#170d33', '#472257', '#c0604c', '#f0a35c');
    disc(ctx, 930, 400, 110, '#ffd9a0');
    const rows = [
      { colour: '#5a2c5c', lift: 70, width: 90 },
      { colour: '#371c47', lift: 20, width: 118 },
      { colour: '#1c1030', lift: -50, width: 150 },
    ];
    // Rows go from far to near, and nearer houses cover the ones behind. `lift` sets the far row
    // higher. The walls are as tall as the picture and simply run out below it.
    rows.forEach(({ colour, lift, width }, row) => {
      for (let house = 0; house * width < WIDTH; house++) {
        const top = HEIGHT - 120 - lift - dice(row * 50 + house) * 190;
        ctx.fillStyle = colour;
        ctx.fillRect(house * width, top, width - 8, HEIGHT);
        for (let window = 0; row > 0 && window < 12; window++) {
          // Does not depend on `turn`, so the same windows stay lit through the loop. The number
          // then serves a second time, as the point at which the window's glow starts.
          const lit = dice(house * 31 + window * 7 + row * 3);
          if (lit < 0.45) continue;
          const glow = 0.55 + 0.4 * Math.sin(TAU * (turn * 2 + lit * 9));
          ctx.fillStyle = `rgba(255, 208, 120, ${glow.toFixed(2)})`;
          ctx.fillRect(
            house * width + 16 + (window % 3) * 32,
            top + 22 + Math.floor(window / 3) * 36,
            14,
            18,
          );
        }
      }
    });
    for (let lantern = 0; lantern < 9; lantern++) {
      // A lantern starts at y 780 and leaves at -80. Its halo has a radius of 44, so the jump back
      // from top to bottom happens outside the picture.
      const rise = (turn + dice(lantern)) % 1;
      const x = 80 + lantern * 138 + Math.sin(TAU * (turn * 2 + lantern / 5)) * 22;
      const y = HEIGHT + 60 - rise * (HEIGHT + 140);
      disc(ctx, x, y, 44, 'rgba(255, 190, 100, 0.18)');
      ctx.fillStyle = '#ffc36b';
      ctx.beginPath();
      ctx.roundRect(x - 15, y - 20, 30, 40, 9);
      ctx.fill();
    }
  },

  nature(ctx, turn) {
    sky(ctx, '#17495f', '#e58f5b', '#f9cf87');
    disc(ctx, 860, 330, 92, '#fff0c4');
    // The island peaks at x 250, where it rises 150 above the base line, and slopes down to
    // nothing about 333 units to either side.
    ridge(ctx, '#2d6675', (x) => 390 - Math.max(0, 150 - Math.abs(x - 250) * 0.45) - Math.sin(x / 60) * 8);
    const sea = ['#2f8391', '#226f80', '#185a6c', '#0f4658', '#0a3546'];
    sea.forEach((colour, wave) => {
      // The farthest wave passes once in a loop and the nearest five times. Nearer waves are also
      // higher and longer, and cover the lower part of those behind.
      const speed = TAU * turn * (wave + 1);
      ridge(ctx, colour, (x) => 400 + wave * 62 + Math.sin(x / (70 + wave * 26) + speed) * (7 + wave * 4));
    });
    for (let glint = 0; glint < 18; glint++) {
      // Falls to -0.05 at its lowest. CSS treats an opacity below 0 as 0, so a glint goes out for
      // a moment.
      const glow = 0.2 + 0.25 * Math.sin(TAU * (turn * 4 + glint / 7));
      ctx.fillStyle = `rgba(255, 236, 190, ${glow.toFixed(2)})`;
      ctx.fillRect(860 - 70 + dice(glint) * 140, 410 + glint * 14, 46, 4);
    }
    ctx.strokeStyle = '#12303c';
    ctx.lineWidth = 5;
    ctx.lineCap = 'round';
    for (let bird = 0; bird < 6; bird++) {
      // Birds fly from -150 to 1430, and with wings of 26 they turn back to the start unseen.
      const x = ((turn + bird / 17) % 1) * (WIDTH + 300) - 150;
      const y = 130 + bird * 26 + Math.sin(TAU * (turn * 3 + bird / 6)) * 18;
      const flap = Math.sin(TAU * (turn * 18 + bird / 4)) * 13;
      ctx.beginPath();
      ctx.moveTo(x - 26, y - flap);
      ctx.quadraticCurveTo(x - 10, y - 9, x, y);
      ctx.quadraticCurveTo(x + 10, y - 9, x + 26, y - flap);
      ctx.stroke();
    }
  },

  science(ctx, turn) {
    sky(ctx, '#0a0d25', '#1b1d4d', '#2f2568');
    for (let star = 0; star < 110; star++) {
      const glow = 0.45 + 0.4 * Math.sin(TAU * (turn * (1 + (star % 4)) + dice(star)));
      disc(
        ctx,
        dice(star) * WIDTH,
        dice(star + 300) * HEIGHT,
        1.5 + dice(star + 600) * 2,
        `rgba(226, 226, 255, ${glow.toFixed(2)})`,
      );
    }
    // The planet has to lie between the halves of its rings: the back is drawn before it, the
    // front after it. On a canvas y grows downwards, so angles from 0 to half a circle give the
    // lower half, which is the front.
    const ring = (half: 'back' | 'front') => {
      ctx.lineWidth = 22;
      for (const [far, colour] of [
        [330, 'rgba(240, 205, 160, 0.75)'],
        [372, 'rgba(200, 160, 220, 0.5)'],
      ] as const) {
        ctx.strokeStyle = colour;
        ctx.beginPath();
        ctx.ellipse(
          800,
          330,
          far,
          far * 0.24,
          -0.3,
          half === 'back' ? Math.PI : 0,
          half === 'back' ? TAU : Math.PI,
        );
        ctx.stroke();
      }
    };
    ring('back');
    disc(ctx, 800, 330, 190, '#d98e63');
    ctx.save();
    ctx.beginPath();
    ctx.arc(800, 330, 190, 0, TAU);
    ctx.clip();
    ['#e9b07c', '#c87552', '#f0c391', '#b9644b'].forEach((colour, band) => {
      ctx.fillStyle = colour;
      ctx.beginPath();
      const top = 190 + band * 80;
      ctx.moveTo(590, top);
      // The path runs right along the upper edge and back left along the lower one, so that it
      // encloses a band. The two edges move in opposite directions. The range from 590 to 1010 is
      // wider than the planet, and the clip cuts off the rest.
      for (let x = 590; x <= 1010; x += 14)
        ctx.lineTo(x, top + Math.sin(x / 60 + TAU * turn * (band + 1)) * 8);
      for (let x = 1010; x >= 590; x -= 14) ctx.lineTo(x, top + 34 + Math.sin(x / 50 - TAU * turn * 2) * 6);
      ctx.fill();
    });
    disc(ctx, 700, 250, 320, 'rgba(255, 255, 255, 0.05)');
    ctx.restore();
    ring('front');
    const moon = TAU * turn;
    disc(ctx, 800 + Math.cos(moon) * 500, 330 + Math.sin(moon) * 150, 30, '#cfd2ea');
  },

  kitchen(ctx, turn) {
    sky(ctx, '#7d3a1b', '#b8622b');
    for (let tile = 0; tile < 70; tile++) {
      ctx.fillStyle = dice(tile) > 0.5 ? 'rgba(255, 214, 150, 0.10)' : 'rgba(70, 20, 4, 0.10)';
      ctx.fillRect((tile % 14) * 92, Math.floor(tile / 14) * 92, 88, 88);
    }
    ctx.fillStyle = '#4a210f';
    ctx.fillRect(0, 500, WIDTH, 220);
    ctx.fillStyle = '#6d3417';
    ctx.fillRect(0, 490, WIDTH, 22);
    for (let puff = 0; puff < 14; puff++) {
      // Each puff rises three times in a loop. It grows and fades on its way and is fully clear at
      // the top, so its disappearance is not seen. The pot is drawn afterwards and covers part of
      // where it starts.
      const rise = (turn * 3 + puff / 14) % 1;
      const x = 800 + Math.sin(TAU * (rise + puff / 5)) * (26 + rise * 70);
      disc(
        ctx,
        x,
        300 - rise * 290,
        26 + rise * 60,
        `rgba(255, 244, 226, ${(0.26 * (1 - rise)).toFixed(2)})`,
      );
    }
    ctx.fillStyle = '#d9482f';
    ctx.beginPath();
    ctx.roundRect(610, 320, 380, 180, [16, 16, 70, 70]);
    ctx.fill();
    ctx.fillStyle = '#f06a4a';
    ctx.beginPath();
    ctx.roundRect(640, 340, 40, 130, 20);
    ctx.fill();
    ctx.fillStyle = '#a8321f';
    ctx.fillRect(560, 348, 60, 26);
    ctx.fillRect(980, 348, 60, 26);
    // The absolute value lets the lid hop up but not sink into the pot. The knob below uses the
    // same offset and moves with it.
    const lid = Math.abs(Math.sin(TAU * turn * 12)) * 7;
    ctx.fillStyle = '#f3c25c';
    ctx.beginPath();
    ctx.roundRect(595, 292 - lid, 410, 34, 17);
    ctx.fill();
    disc(ctx, 800, 282 - lid, 19, '#7d3a1b');
    // Rows hold text and numbers together, so TypeScript knows their members only as either; hence
    // `String` and `Number` below.
    [
      ['#e8553a', 260],
      ['#f3b04a', 350],
      ['#7fae4b', 430],
      ['#e8553a', 1120],
    ].forEach(([colour, x], fruit) => {
      const roll = Math.sin(TAU * (turn + fruit / 4)) * 16;
      disc(ctx, Number(x) + roll, 458, 42, String(colour));
      disc(ctx, Number(x) + roll - 12, 444, 10, 'rgba(255, 255, 255, 0.35)');
    });
  },

  kids(ctx, turn) {
    sky(ctx, '#3a97dc', '#8fd0f2', '#d8f0f2');
    disc(ctx, 1080, 130, 74, '#ffdd63');
    for (let cloud = 0; cloud < 4; cloud++) {
      // Clouds travel from -200 to 1480. They reach at most 92 from their centre, so they start
      // over outside the picture.
      const x = ((turn + cloud / 4) % 1) * (WIDTH + 400) - 200;
      const y = 110 + cloud * 58;
      for (const [dx, dy, radius] of [
        [-54, 8, 34],
        [0, -12, 50],
        [54, 8, 38],
      ] as const) {
        disc(ctx, x + dx, y + dy, radius, 'rgba(250, 253, 255, 0.92)');
      }
    }
    ridge(ctx, '#7cc46a', (x) => 470 + Math.sin(x / 210) * 46);
    ridge(ctx, '#58ab55', (x) => 560 + Math.sin(x / 170 + 2) * 40);
    ridge(ctx, '#3f9150', (x) => 650 + Math.sin(x / 240 + 4) * 26);
    [
      ['#f0564a', '#ffd54f', 420, 260],
      ['#8b5bd6', '#7fe0c3', 720, 190],
      ['#ff9838', '#4fb3ff', 950, 330],
    ].forEach(([one, two, left, top], kite) => {
      const sway = TAU * (turn * 2 + kite / 3);
      const x = Number(left) + Math.sin(sway) * 60;
      // Moves twice as fast as the sway to the side, so the kite flies a lying figure of eight.
      const y = Number(top) + Math.cos(sway * 2) * 26;
      ctx.strokeStyle = 'rgba(50, 70, 90, 0.6)';
      ctx.lineWidth = 3;
      ctx.beginPath();
      ctx.moveTo(x, y + 80);
      // The string's lower end does not depend on the sway and stays fixed. It is drawn before the
      // canvas is moved to the kite, in the coordinates of the picture.
      ctx.quadraticCurveTo(x - 40, y + 240, Number(left) - 130, 600);
      ctx.stroke();
      ctx.save();
      ctx.translate(x, y);
      ctx.rotate(Math.sin(sway) * 0.3);
      // Corners as pairs of x and y, with the first repeated to close the round. `slice(side * 2)`
      // starts at one corner, and the first four numbers are that corner and the next: side 1 goes
      // from (58, 0) to (0, 88).
      const corners = [0, -74, 58, 0, 0, 88, -58, 0, 0, -74];
      for (let side = 0; side < 4; side++) {
        const [fromX = 0, fromY = 0, toX = 0, toY = 0] = corners.slice(side * 2);
        ctx.fillStyle = String(side % 2 ? two : one);
        ctx.beginPath();
        ctx.moveTo(0, 0);
        ctx.lineTo(fromX, fromY);
        ctx.lineTo(toX, toY);
        ctx.fill();
      }
      ctx.restore();
    });
  },

  music(ctx, turn) {
    sky(ctx, '#2a0c33', '#6b1c57', '#b23c6f');
    for (let beam = 0; beam < 5; beam++) {
      const swing = Math.sin(TAU * (turn * 2 + beam / 5)) * 220;
      ctx.fillStyle = beam % 2 ? 'rgba(255, 170, 210, 0.12)' : 'rgba(150, 190, 255, 0.12)';
      ctx.beginPath();
      ctx.moveTo(140 + beam * 250, -10);
      ctx.lineTo(60 + beam * 250 + swing, HEIGHT);
      ctx.lineTo(320 + beam * 250 + swing, HEIGHT);
      ctx.fill();
    }
    const [x, y] = [840, 300];
    disc(ctx, x, y, 220, '#160a1c');
    ctx.lineWidth = 3;
    for (let groove = 0; groove < 6; groove++) {
      ctx.strokeStyle = 'rgba(255, 255, 255, 0.09)';
      ctx.beginPath();
      ctx.arc(x, y, 96 + groove * 20, 0, TAU);
      ctx.stroke();
    }
    // The grooves are plain circles and look the same at any angle. These two gleams, half a
    // circle apart, show that the record turns.
    for (const side of [0, 0.5]) {
      const angle = TAU * (turn * 8 + side);
      ctx.fillStyle = 'rgba(255, 255, 255, 0.10)';
      ctx.beginPath();
      ctx.moveTo(x, y);
      ctx.arc(x, y, 216, angle, angle + 0.5);
      ctx.fill();
    }
    disc(ctx, x, y, 76, '#f06aa6');
    disc(ctx, x, y, 12, '#2a0c33');
    for (let bar = 0; bar < 32; bar++) {
      // Bars beat three to seven times in a loop and start at different points, so they do not
      // move in step.
      const beat = 0.5 + 0.5 * Math.sin(TAU * (turn * (3 + (bar % 5)) + dice(bar)));
      const tall = 26 + beat * (60 + dice(bar + 9) * 110);
      ctx.fillStyle = bar % 2 ? '#ffb45e' : '#ff7fa8';
      ctx.beginPath();
      // The extra 20 units push the lower round corners out of the picture, so the bars stand flat
      // on its edge.
      ctx.roundRect(18 + bar * 39, HEIGHT - tall, 27, tall + 20, 9);
      ctx.fill();
    }
  },
};

/** Name and running clock, large enough to tell channels apart in a small preview. */
function drawCaption(ctx: CanvasRenderingContext2D, title: string, seconds: number, loop: number): void {
  // Darkens the lower part after the scene is painted, so that the light title can be read on
  // bright scenes too.
  const shade = ctx.createLinearGradient(0, HEIGHT - 260, 0, HEIGHT);
  shade.addColorStop(0, 'rgba(6, 8, 18, 0)');
  shade.addColorStop(1, 'rgba(6, 8, 18, 0.62)');
  ctx.fillStyle = shade;
  ctx.fillRect(0, HEIGHT - 260, WIDTH, 260);
  ctx.fillStyle = '#fbf9f4';
  ctx.textBaseline = 'alphabetic';
  ctx.textAlign = 'left';
  // A canvas does not wait for fonts. `PicturePage.open` loads Caption beforehand; without that
  // the first pictures could show a substitute.
  ctx.font = '760 92px Caption';
  ctx.fillText(title, 56, HEIGHT - 64);

  const [x, y] = [92, 92];
  disc(ctx, x, y, 50, 'rgba(6, 8, 18, 0.55)');
  ctx.strokeStyle = '#fbf9f4';
  ctx.lineWidth = 7;
  ctx.lineCap = 'round';
  ctx.beginPath();
  // The ring starts at the top and fills once in each loop: at second 4 of 16 it is a quarter
  // full. The 0.01 keeps the arc from being empty at the start.
  ctx.arc(x, y, 41, -Math.PI / 2, -Math.PI / 2 + (TAU * (seconds % loop)) / loop + 0.01);
  ctx.stroke();
  ctx.fillStyle = '#fbf9f4';
  ctx.textAlign = 'center';
  ctx.font = '700 38px Caption';
  // Counts on past the loop, unlike the ring: with a loop of 60, second 75 shows 75 beside a
  // quarter ring.
  ctx.fillText(String(Math.floor(seconds)), x, y + 14);
}

/** The picture of one moment as JPEG data, in a size of its own. */
function drawPicture(brand: string, title: string, seconds: number, loop: number, width: number): string {
  const canvas = document.querySelector('canvas') as HTMLCanvasElement;
  // Setting the size also clears the canvas and resets its scale. Without this the scale below
  // would multiply with each picture. A width of 640 gives a height of 360 and a scale of 0.5.
  canvas.width = width;
  canvas.height = (width / WIDTH) * HEIGHT;
  const ctx = canvas.getContext('2d') as CanvasRenderingContext2D;
  ctx.scale(width / WIDTH, width / WIDTH);
  // A brand without a scene is passed over and still gets its caption.
  SCENES[brand]?.(ctx, (seconds % loop) / loop);
  drawCaption(ctx, title, seconds, loop);
  return canvas.toDataURL('image/jpeg', 0.94);
}

// The script is loaded as a module, whose functions are not global. `PicturePage.draw` looks for
// this one on `globalThis`.
Object.assign(globalThis, { drawPicture });
