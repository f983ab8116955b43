/**
 * Draws the desktop window's icons from the vector icon: node scripts/run.mjs scripts/draw-icons.ts
 * Its results are committed, so this runs only after a change of assets/icons/orvu.svg.
 */

import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { findBrowser } from '../desktop/find-browser.ts';
import { ROOT } from './prepare.ts';

const VECTOR_ICON = join(ROOT, 'assets', 'icons', 'orvu.svg');
const PAGE_ICON = join(ROOT, 'assets', 'icons', 'orvu-256.png');
const WINDOWS_ICON = join(ROOT, 'desktop', 'icons', 'orvu.ico');
const MAC_ICON = join(ROOT, 'desktop', 'icons', 'orvu.icns');

const WINDOWS_SIZES = [16, 24, 32, 48, 64, 256];
/** By their names in the file. */
const MAC_SIZES = { ic11: 32, ic12: 64, ic07: 128, ic08: 256, ic09: 512, ic10: 1024 };
/** The part of the width that icons of macOS leave free at each side. */
const MAC_MARGIN = 0.1;

async function drawIcon(browser: Browser, size: number, margin = 0): Promise<Buffer> {
  const page = await browser.newPage({ viewport: { width: size, height: size } });
  const style = `body { margin: ${margin * size}px } svg { display: block }`;
  await page.setContent(`<style>${style}</style>${readFileSync(VECTOR_ICON, 'utf8')}`);
  return page.screenshot({ omitBackground: true });
}

/** A table of the images, then the images. */
async function drawWindowsIcon(browser: Browser): Promise<Buffer> {
  const images = await Promise.all(WINDOWS_SIZES.map((size) => drawIcon(browser, size)));
  const table = Buffer.alloc(6 + 16 * images.length);
  table.writeUInt16LE(1, 2); // an icon
  table.writeUInt16LE(images.length, 4);
  let offset = table.length;
  for (const [index, image] of images.entries()) {
    const entry = 6 + 16 * index;
    const size = WINDOWS_SIZES[index]! % 256; // 0 stands for 256
    table.writeUInt8(size, entry);
    table.writeUInt8(size, entry + 1);
    table.writeUInt16LE(1, entry + 4); // colour planes
    table.writeUInt16LE(32, entry + 6); // bits of a pixel
    table.writeUInt32LE(image.length, entry + 8);
    table.writeUInt32LE(offset, entry + 12);
    offset += image.length;
  }
  return Buffer.concat([table, ...images]);
}

/** Blocks of a name, a length and an image, within a block of the same kind. */
async function drawMacIcon(browser: Browser): Promise<Buffer> {
  const block = (name: string, content: Buffer) => {
    const head = Buffer.alloc(8);
    head.write(name, 'latin1');
    head.writeUInt32BE(head.length + content.length, 4);
    return Buffer.concat([head, content]);
  };
  const images = Object.entries(MAC_SIZES).map(async ([name, size]) =>
    block(name, await drawIcon(browser, size, MAC_MARGIN)),
  );
  return block('icns', Buffer.concat(await Promise.all(images)));
}

const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
try {
  writeFileSync(PAGE_ICON, await drawIcon(browser, 256));
  writeFileSync(WINDOWS_ICON, await drawWindowsIcon(browser));
  writeFileSync(MAC_ICON, await drawMacIcon(browser));
} finally {
  await browser.close();
}
