/**
 * Draws the icon of the Electron window from the vector icon: node scripts/run.mjs scripts/draw-icon.ts
 * Its result is committed, so this runs only after a change of assets/icons/orvu.svg.
 */

import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { findBrowser } from '../desktop/find-browser.ts';

const SIZE = 256;
const ICONS = fileURLToPath(new URL('../assets/icons/', import.meta.url));

const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
try {
  const page = await browser.newPage({ viewport: { width: SIZE, height: SIZE } });
  const svg = readFileSync(`${ICONS}orvu.svg`, 'utf8');
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${svg}`);
  await page.screenshot({ path: `${ICONS}orvu-${SIZE}.png`, omitBackground: true });
} finally {
  await browser.close();
}
