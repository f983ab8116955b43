/** The page that draws the sample pictures, kept open while ffmpeg takes them one after another. */

import { readFileSync } from 'node:fs';
import { chromium, type Page } from 'playwright-core';
import { transformWithOxc } from 'vite';
import { findBrowser } from '../../desktop/find-browser.ts';

const FONT = '../../node_modules/@fontsource-variable/inter/files/inter-latin-wght-normal.woff2';

export class PicturePage {
  private constructor(private readonly page: Page) {}

  static async open(): Promise<PicturePage> {
    const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined });
    const page = await browser.newPage();
    const font = readFileSync(new URL(FONT, import.meta.url)).toString('base64');
    await page.setContent(`<style>@font-face { font-family: Caption; font-weight: 100 900;
      src: url(data:font/woff2;base64,${font}) }</style><canvas></canvas>`);
    const source = readFileSync(new URL('scenes.ts', import.meta.url), 'utf8');
    await page.addScriptTag({ content: (await transformWithOxc(source, 'scenes.ts')).code, type: 'module' });
    await page.evaluate(() => document.fonts.load('700 20px Caption'));
    return new PicturePage(page);
  }

  /** JPEG data of one moment of a brand's scene. `loop` is the time after which its movements repeat. */
  async draw(brand: string, title: string, seconds: number, loop: number, width: number): Promise<Buffer> {
    const url = await this.page.evaluate(
      (args) => (globalThis as unknown as { drawPicture(...args: unknown[]): string }).drawPicture(...args),
      [brand, title, seconds, loop, width],
    );
    return Buffer.from(url.slice(url.indexOf(',') + 1), 'base64');
  }

  async close(): Promise<void> {
    await this.page.context().browser()?.close();
  }
}
