/**
 * Draws the film posters behind the Welcome screen anew: node scripts/run.mjs scripts/draw-posters.ts [name...]
 * The pictures are committed in assets/welcome, so this runs only when they shall look different. The films are
 * invented.
 */

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { findBrowser } from '../desktop/find-browser.ts';
import type { WELCOME_POSTERS } from '../src/components/welcome/poster-wall.ts';
import * as country from './posters/open-country.ts';
import { HEIGHT, Picture, WIDTH } from './posters/picture.ts';
import * as streets from './posters/streets-and-creatures.ts';
import * as waters from './posters/waters.ts';
import { ROOT } from './prepare.ts';

/**
 * The type asks for an entry for each name in the wall's list. The key becomes the name of the
 * JPEG file, and the place in this table becomes the number handed to `Picture`, so moving an
 * entry changes that number for its neighbours too.
 */
const POSTERS: Record<(typeof WELCOME_POSTERS)[number], (picture: Picture) => void> = {
  'caminandes-llamigos-night': country.sorrelPass,
  'tos-still-09': streets.harbourOfGiants,
  'caminandes-gran-dillama': country.gentleHills,
  'the-daily-dweebs-movie-poster': streets.biscuitStairs,
  elephantsdreamposter: streets.thousandLeftTurns,
  'sintel-still-3': country.ashwarden,
  'coffee-run-movie-poster': streets.lastCup,
  spring2019alphaposterblender: streets.stagOfVell,
  'sintel-poster': country.sevenWells,
  'tos-still-03': streets.nightShift,
  'caminandes-llamigos': waters.kiteInspector,
  'elephants-dream-still-s5': waters.ninthBell,
  'tos-poster': streets.perihelionWaltz,
  'sprite-fright-movie-poster': streets.hushThicket,
  'big-buck-bunny-poster-big': streets.foxThursday,
  'charge-movie-poster': country.voltsOfSummer,
  'sintel-still-1': waters.lanternRegatta,
  cosmoslaundromatposter: country.countingComets,
};

/** Family, style and weight, and the file in node_modules/@fontsource. */
const FONTS = [
  ['Abril Fatface', 'normal 400', 'abril-fatface/files/abril-fatface-latin-400-normal'],
  ['Bebas Neue', 'normal 400', 'bebas-neue/files/bebas-neue-latin-400-normal'],
  ['Cinzel', 'normal 700', 'cinzel/files/cinzel-latin-700-normal'],
  ['Fredoka', 'normal 600', 'fredoka/files/fredoka-latin-600-normal'],
  ['Playfair Display', 'italic 700', 'playfair-display/files/playfair-display-latin-700-italic'],
  ['Poiret One', 'normal 400', 'poiret-one/files/poiret-one-latin-400-normal'],
] as const;

const QUALITY = 78;

function fontFaces(): string {
  return FONTS.map(([family, look, file]) => {
    const [style, weight] = look.split(' ');
    // The font travels inside the style sheet as base64, so the page needs neither a server nor
    // access to files.
    const data = readFileSync(join(ROOT, 'node_modules/@fontsource', `${file}.woff2`)).toString('base64');
    return `@font-face { font: ${style} ${weight} 1px x; font-family: "${family}"; font-style: ${style};
      font-weight: ${weight}; src: url(data:font/woff2;base64,${data}) }`;
  }).join('\n');
}

/** Runs in the page: gives every line of text the size at which it is as wide as it should be. */
async function fitTexts(): Promise<void> {
  const texts = [...document.querySelectorAll<SVGTextElement>('text[data-width]')];
  // Browsers fetch a font only when it is needed. Measuring before it has arrived would give the
  // width of a substitute, and the size would come out wrong.
  await Promise.all(texts.map((text) => document.fonts.load(text.style.font, text.textContent ?? '')));
  for (const text of texts) {
    const size = Number.parseFloat(text.style.fontSize);
    // Width grows in step with size: a text of 40px that measures 200 and should measure 300 gets
    // 60px. An empty text has no length to divide by.
    text.style.fontSize = `${(size * Number(text.dataset.width)) / text.getComputedTextLength()}px`;
  }
}

const wanted = process.argv.slice(2);
const folder = join(ROOT, 'assets/welcome');
mkdirSync(folder, { recursive: true });
/**
 * Null becomes undefined, which leaves the choice of browser to Playwright.
 */
const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
try {
  // The window is exactly as large as a poster, so the screenshot needs no cropping.
  const page = await browser.newPage({ viewport: { width: WIDTH, height: HEIGHT } });
  await page.setContent(
    `<style>${fontFaces()} body { margin: 0 } svg { display: block }</style><main></main>`,
  );
  for (const [index, [name, draw]] of Object.entries(POSTERS).entries()) {
    // Skipped posters still count in `index`, so a poster drawn alone gets the same number as in a
    // full run.
    if (wanted.length > 0 && !wanted.includes(name)) continue;
    const picture = new Picture(index + 1);
    draw(picture);
    await page.evaluate((svg) => {
      document.querySelector('main')!.innerHTML = svg;
    }, picture.toSvg());
    // Needs the new SVG in the page and must end before the screenshot. Playwright sends the
    // function as source text, so it can use nothing from this module.
    await page.evaluate(fitTexts);
    writeFileSync(join(folder, `${name}.jpg`), await page.screenshot({ type: 'jpeg', quality: QUALITY }));
  }
} finally {
  await browser.close();
}
