/** Posters, backdrops and lettering of the sample titles, and faces of their people, drawn when they are asked for. */

import { HEIGHT, Picture, WIDTH } from '../../../scripts/posters/picture.ts';
import { chance, type Person, type Title } from '../titles.ts';
import { drawFace } from './faces.ts';
import * as inside from './inside.ts';
import { type Lettering, letter } from './lettering.ts';
import type { Palette, Scene } from './outside.ts';
import * as outside from './outside.ts';

/**
 * Draws SVG pictures for titles and people and keeps each one after its first request. A title's
 * first genre, keywords and order select a scene and colours from the tables; chance, fed with its
 * name, settles what is left open. Poster and backdrop share seed, scene and colours, so they show
 * the same place at different widths. Each draws its scene first, because the shading and
 * lettering go on top of it and use the palette that drawScene returns.
 */
const BACKDROP_WIDTH = 1280;
/** Where backdrops have their subject: to the right of what is written on them. */
const BACKDROP_SUBJECT = 900;

/**
 * The tables below name scenes by their export names in these two modules. The key type is plain
 * string, so the compiler accepts a misspelt name and drawScene then finds no function to call. A
 * name exported by both modules resolves to the one from inside.
 */
const SCENES: Readonly<Record<string, Scene>> = { ...outside, ...inside };

/** What a title is about decides its picture; the first that fits. */
const BY_KEYWORD: readonly [words: RegExp, scene: keyof typeof SCENES][] = [
  [/superhero/, 'hero'],
  [/lighthouse/, 'lighthouse'],
  [/robot|automaton/, 'robot'],
  [/pilot/, 'biplane'],
  [/train|railway|telegraph|commuter/, 'railway'],
  [/piano|organ/, 'pianoKeys'],
  [/\b(cat|goose|crow|fox|goat|raven|bees|otter|mole)\b/, 'creature'],
  [/umbrella|rain\b|coat/, 'umbrellas'],
  [/clock|time travel|commuter/, 'clock'],
  [/space|moon|planet|asteroid|colony/, 'space'],
  [/submarine|whale|swimming/, 'underwater'],
  [/haunted|moth/, 'loneHouse'],
  [/letter|postcard|newspaper|bureaucracy/, 'letters'],
  [/kite|cloud|paper/, 'kites'],
  [/neighbours|hotel|landlord/, 'windows'],
  [/cook|restaurant|kitchen|cheese|café/, 'table'],
  [/theatre|singer|band\b|opera|tour|dance/, 'stage'],
  [/desert|caravan/, 'desert'],
  [/king|queen|dragon|emperor/, 'castle'],
  [/heist|prison|archive|memory/, 'stairs'],
  [/forest|wolf|folklore/, 'deepForest'],
  [/mountain|snow|arctic|glacier/, 'peaks'],
  [/\b(sea|ship|island|harbour|ferry|coast|river)\b/, 'sea'],
];

/**
 * Looked up by a title's first genre only; a genre without an entry gets the city scene.
 */
const BY_GENRE: Readonly<Record<string, readonly (keyof typeof SCENES)[]>> = {
  Action: ['city', 'portrait', 'railway', 'stairs'],
  'Action & Adventure': ['peaks', 'castle', 'sea'],
  Adventure: ['peaks', 'sea', 'desert', 'biplane'],
  Animation: ['kites', 'creature', 'castle', 'city'],
  Comedy: ['pair', 'table', 'windows', 'umbrellas', 'portrait'],
  Crime: ['city', 'portrait', 'door', 'stairs'],
  Documentary: ['peaks', 'city', 'leaves', 'portrait'],
  Drama: ['portrait', 'pair', 'loneHouse', 'leaves'],
  Family: ['kites', 'creature', 'castle'],
  Fantasy: ['castle', 'deepForest', 'door'],
  History: ['castle', 'battlefield', 'sea'],
  Horror: ['door', 'deepForest', 'loneHouse', 'stairs'],
  Music: ['stage', 'pianoKeys'],
  Mystery: ['door', 'stairs', 'letters', 'deepForest'],
  Romance: ['leaves', 'pair', 'letters'],
  'Sci-Fi & Fantasy': ['space', 'robot', 'castle', 'door'],
  'Science Fiction': ['space', 'robot', 'city'],
  Thriller: ['stairs', 'door', 'portrait', 'city'],
  War: ['battlefield', 'peaks', 'pair'],
  Western: ['desert', 'portrait', 'loneHouse'],
};

/**
 * Takes the colours by position, the sky's three first. They must be six-digit hex values, because
 * the shading appends two digits of opacity to the dark one, as in `${dark}d0`.
 */
const palette = (...colors: [string, string, string, string, string, string, string, string]): Palette => {
  const [top, middle, low, far, near, dark, light, accent] = colors;
  return { sky: [top, middle, low], far, near, dark, light, accent };
};
const NIGHT = palette('#0b1030', '#1f2f6b', '#5b6bb5', '#2b3a74', '#1b2754', '#0a0f26', '#ffe2a0', '#e2604f');
const DUSK = palette('#2a1747', '#8c3f6b', '#f09a5f', '#6d3560', '#43234f', '#1d1030', '#ffe0a3', '#ff7a4d');
const DAWN = palette('#27506b', '#79b0b5', '#f8d9a8', '#5d8f98', '#2f6272', '#123240', '#fff3d1', '#e9724c');
const BLOOD = palette('#1a0a10', '#5c1622', '#b8322c', '#4a1420', '#2c0d16', '#0e0508', '#ffc9a0', '#e8402f');
const MOSS = palette('#0d1f1d', '#28524a', '#8fb38a', '#36695b', '#1d4239', '#091513', '#f4efc2', '#d9a441');
const SUNNY = palette('#2fa3c7', '#7fd0d8', '#fde9b0', '#3d9b83', '#27705f', '#15413c', '#fff6d6', '#f2653c');
const CANDY = palette('#f06a6a', '#f9a66c', '#ffe2a8', '#e0527a', '#8b3d7a', '#3b1c4a', '#fff1cf', '#2fb5a5');
const SAND = palette('#c65a2e', '#ea9a4e', '#f8d78e', '#a94f32', '#7a3327', '#2c1313', '#fff0c4', '#2f7f86');
const ICE = palette('#1b3a5c', '#6ca0c0', '#e3f0f2', '#8fb4c8', '#4d7d9b', '#17324a', '#ffffff', '#d8453e');
const PAPER = palette('#d9c7a3', '#e8dabb', '#f4ecd8', '#b79d74', '#7e6a4f', '#2d2620', '#fff8e8', '#b4392f');
const NEON = palette('#120a2e', '#4b1d7a', '#d1408f', '#3a1a6b', '#24104a', '#0b0620', '#8ff3ff', '#ff4fa3');

/**
 * Adventure, Action & Adventure, History and Sci-Fi & Fantasy have scenes but no entry here, so
 * they draw from ANY_PALETTE.
 */
const PALETTES: Readonly<Record<string, readonly Palette[]>> = {
  Action: [DUSK, NEON, BLOOD, NIGHT],
  Animation: [SUNNY, CANDY, DAWN, NIGHT, DUSK],
  Comedy: [CANDY, SUNNY, PAPER, DAWN],
  Crime: [NIGHT, BLOOD, PAPER, MOSS],
  Documentary: [PAPER, ICE, DAWN, MOSS],
  Drama: [DAWN, DUSK, PAPER, MOSS, ICE],
  Family: [SUNNY, CANDY, DAWN],
  Fantasy: [MOSS, DUSK, NIGHT, NEON],
  Horror: [BLOOD, NIGHT, MOSS],
  Music: [DUSK, NEON, CANDY],
  Mystery: [MOSS, NIGHT, DUSK, ICE],
  Romance: [DUSK, CANDY, DAWN],
  'Science Fiction': [NEON, NIGHT, ICE, DUSK],
  Thriller: [BLOOD, ICE, NIGHT, MOSS],
  War: [SAND, MOSS, BLOOD],
  Western: [SAND, DUSK],
};
const ANY_PALETTE = [DAWN, DUSK, NIGHT, SUNNY, SAND, MOSS];

/**
 * A repeated entry weighs more: round fills two of the three places for Animation. Genres without
 * an entry, such as Documentary or War, use ANY_LETTERING.
 */
const LETTERINGS: Readonly<Record<string, readonly Lettering[]>> = {
  Action: ['tall', 'fat'],
  Animation: ['round', 'round', 'fat'],
  Comedy: ['fat', 'round', 'tall'],
  Crime: ['tall', 'fat', 'italic'],
  Drama: ['italic', 'thin', 'roman', 'fat'],
  Family: ['round', 'fat'],
  Fantasy: ['roman', 'italic'],
  History: ['roman', 'italic'],
  Horror: ['fat', 'tall', 'roman'],
  Romance: ['italic', 'thin'],
  'Sci-Fi & Fantasy': ['thin', 'roman', 'tall'],
  'Science Fiction': ['thin', 'tall'],
  Thriller: ['tall', 'fat'],
  Western: ['fat', 'tall'],
};
const ANY_LETTERING: readonly Lettering[] = ['italic', 'tall', 'fat', 'roman'];

/**
 * Finished SVG text by kind and id, such as "poster 12". Nothing is removed, so a picture stays
 * the same for the life of the process.
 */
const drawn = new Map<string, string>();

export function poster(title: Title): string {
  return once(`poster ${title.id}`, () => {
    const picture = new Picture(seedOf(title));
    const colors = drawScene(picture, title, WIDTH / 2);
    drawPosterTitle(picture, title, colors);
    return picture.toSvg();
  });
}

/** The same place, wide and without words. */
export function backdrop(title: Title): string {
  return once(`backdrop ${title.id}`, () => {
    const picture = new Picture(seedOf(title), BACKDROP_WIDTH, HEIGHT);
    const { dark } = drawScene(picture, title, BACKDROP_SUBJECT);
    // Darkens the left side, where the words go, and fades to nothing at x 660, which is 240 short
    // of the subject.
    picture.fill(
      picture.gradient([0, 0], [BACKDROP_SUBJECT - 240, 0], `${dark}d0`, `${dark}90`, `${dark}00`),
    );
    return picture.toSvg();
  });
}

/** The title's lettering alone, to stand on its backdrop. */
export function titleLogo(title: Title): string {
  return once(`logo ${title.id}`, () => {
    const lettering = letteringOf(title);
    const lines = linesOf(title.name, 18).map((line) => letter(written(line, lettering), lettering, 100, 2));
    // Two units of margin on each side of the widest line; the translation by 2 below relies on
    // it.
    const width = Math.ceil(Math.max(...lines.map((line) => line.width))) + 4;
    const picture = new Picture(1, width, 24 + lines.length * 100);
    for (const [index, line] of lines.entries()) {
      // Lines sit 100 apart: two of them make a picture 224 high with origins at 88 and 188, which
      // leaves 36 below the last for descending letters.
      const place = `transform="translate(2 ${(index + 1) * 100 - 12})"`;
      picture.shape(line.path, '#ffffff', place);
    }
    return picture.toSvg();
  });
}

export function face({ id, name }: Person): string {
  return once(`face ${id}`, () => {
    const picture = new Picture(Math.floor(chance('face', name) * 1e9), 300, 450);
    // The wall's hue is a whole degree. Adding 30 to it may pass 360, which CSS wraps: 350 gives
    // 380, the same as 20.
    const hue = Math.floor(chance('wall', name) * 360);
    picture.fill(picture.gradient([0, 0], [300, 450], `hsl(${hue} 32% 62%)`, `hsl(${hue + 30} 38% 30%)`));
    drawFace(picture, [150, 205], 0.98);
    return picture.toSvg();
  });
}

/** Pictures are asked for again and again. */
function once(key: string, draw: () => string): string {
  let picture = drawn.get(key);
  if (picture === undefined) {
    picture = draw();
    // Stored only after drawing has succeeded, so a drawing that throws is tried again at the next
    // request.
    drawn.set(key, picture);
  }
  return picture;
}

/**
 * Depends on the name alone, not on the kind of picture; this is what makes the backdrop repeat
 * the poster's scene.
 */
function seedOf({ name }: Title): number {
  return Math.floor(chance('picture', name) * 1e9);
}

function drawScene(picture: Picture, title: Title, x: number): Palette {
  const [genre = ''] = title.genres;
  // One string for all keywords, so a single pattern test covers them together.
  const words = title.keywords.join(' ');
  const scenes = BY_GENRE[genre] ?? ['city'];
  // Two films about trains shouldn't look alike wherever they meet: every third goes by its genre.
  const fitting = title.order % 3 !== 1 && BY_KEYWORD.find(([pattern]) => pattern.test(words))?.[1];
  // `fitting` is false for every third title and undefined when no keyword matches. `||` sends
  // both to the genre's scenes, where `??` would let false through.
  const scene = fitting || pick(scenes, 'scene', title);
  const colors = pick(PALETTES[genre] ?? ANY_PALETTE, 'colours', title);
  SCENES[scene]!(picture, x, colors);
  return colors;
}

function drawPosterTitle(picture: Picture, title: Title, { dark, accent }: Palette): void {
  const lettering = letteringOf(title);
  const isOnTop = chance('place', title.name) > 0.72;
  const lines = linesOf(title.name, 13).map((line) => {
    const words = written(line, lettering);
    // Measured at size 100 first, then lettered again at the size that fits. A line twice as wide
    // as WIDTH - 56 gets size 50; short lines stop at 96, or 128 for tall letters.
    const { width } = letter(words, lettering, 100, 1);
    const size = Math.min(lettering === 'tall' ? 128 : 96, (100 * (WIDTH - 56)) / width);
    return { ...letter(words, lettering, size, size / 100), size };
  });
  const height = lines.reduce((sum, { size }) => sum + size * 0.94, 0);
  // The shade reaches beyond the lettering, by 190 in all at the top and 220 at the bottom, so
  // that it fades out in the picture and not behind the words.
  const shade = isOnTop
    ? picture.gradient([0, 0], [0, height + 190], `${dark}e6`, `${dark}00`)
    : picture.gradient([0, HEIGHT - height - 220], [0, HEIGHT], `${dark}00`, `${dark}e0`, dark);
  picture.fill(shade);
  // Marks of the application stand in the corners.
  let y = isOnTop ? 76 : HEIGHT - height - 92;
  for (const [index, { path, width, size }] of lines.entries()) {
    // Moves down by the line's own height before drawing, as sizes differ. At the bottom the last
    // line thus ends at HEIGHT - 92, however many lines there are.
    y += size * 0.94;
    const place = `transform="translate(${((WIDTH - width) / 2).toFixed(1)} ${(y - size * 0.16).toFixed(1)})"`;
    // Only the last of several lines at the bottom can take the accent colour, and only for every
    // fourth title.
    const isCoupled = !isOnTop && lines.length > 1 && index === lines.length - 1 && title.order % 4 === 1;
    picture.shape(path, isCoupled ? accent : '#ffffff', place);
  }
}

/** Words in lines of about equal length. */
function linesOf(name: string, length: number): string[] {
  const count = Math.ceil(name.length / length);
  const wanted = name.length / count;
  const lines = [''];
  for (const word of name.split(' ')) {
    const line = lines.at(-1)!;
    // A word moves to a new line when more than half of it would stick out, until the count is
    // reached; the last line takes the rest. "The Lighthouse Keeper" at length 13 wants 2 lines of
    // 10.5: "Lighthouse" stays (3 + 5), "Keeper" moves (14 + 3).
    const isFull = line !== '' && line.length + word.length / 2 > wanted && lines.length < count;
    if (isFull) lines.push(word);
    else lines[lines.length - 1] = `${line} ${word}`.trim();
  }
  return lines;
}

/**
 * Must run before letter(), since capitals change the measured width.
 */
function written(line: string, lettering: Lettering): string {
  return lettering === 'roman' ? line.toUpperCase() : line;
}

/**
 * Poster and logo both come here, so a title has the same lettering on each.
 */
function letteringOf(title: Title): Lettering {
  return pick(LETTERINGS[title.genres[0] ?? ''] ?? ANY_LETTERING, 'letters', title);
}

/**
 * `what` keeps the draws for scene, colours and lettering apart. A chance of 0.7 among 4 choices
 * takes index 2, among 5 index 3, so lengthening a table also changes pictures of existing titles.
 * The list must not be empty.
 */
function pick<T>(choices: readonly T[], what: string, title: Title): T {
  return choices[Math.floor(chance(what, title.name) * choices.length)]!;
}
