/**
 * Draws ASS subtitles over the picture. libass does it on a canvas, as the files' authors expect; page elements do
 * where it doesn't run, and for letters that its font lacks but the machine may have.
 */

import fontUrl from 'jassub/dist/default.woff2?url';
import { createLogger } from '../log/logger';
import { answerWithin } from '../timing/waiting';

export interface AssRenderer {
  /** Seconds by which every line comes later. */
  setDelay(seconds: number): void;
  /** Removes everything it drew. */
  destroy(): void;
}

const START_LIMIT_MS = 10_000;
/** The font that comes with the application has no others. */
const KNOWN_SCRIPTS = ['Latin', 'Greek', 'Cyrillic', 'Hebrew', 'Common', 'Inherited'];
const FOREIGN_LETTER = new RegExp(
  `[^${KNOWN_SCRIPTS.map((script) => `\\p{Script=${script}}`).join('')}]`,
  'u',
);

const log = createLogger('AssSubs');

export async function createAssRenderer(
  text: string,
  video: HTMLVideoElement,
  overlay: HTMLElement,
): Promise<AssRenderer> {
  if (!hasForeignLetters(text)) {
    try {
      return await drawOnCanvas(text, video, overlay);
    } catch (error) {
      log.warn('Drawing ASS subtitles with page elements', error);
    }
  }
  return drawWithElements(text, video, overlay);
}

/** Letters that only the machine's own fonts may have, such as Chinese or Arabic ones. */
export function hasForeignLetters(text: string): boolean {
  return text.split('\n').some((line) => line.startsWith('Dialogue:') && FOREIGN_LETTER.test(line));
}

/**
 * Font names end up in style texts of the page. Without quotes and control characters a stranger's file can't add to
 * those, such as a picture to load.
 */
export function withCleanFontNames(text: string): string {
  return text
    .replace(/\r\n?/g, '\n')
    .replace(/[^\P{Cc}\t\n]/gu, '')
    .replace(/\{[^}\n]*/g, (tags) => tags.replaceAll('"', ''))
    .replace(/^[^\S\n]*Style\s*:.*$/gim, (style) => style.replace(/["\\]/g, ''));
}

async function drawOnCanvas(
  text: string,
  video: HTMLVideoElement,
  overlay: HTMLElement,
): Promise<AssRenderer> {
  const { default: Jassub } = await import('jassub');
  const canvas = document.createElement('canvas');
  canvas.style.position = 'absolute';
  overlay.append(canvas);
  const font = { fonts: [fontUrl], defaultFont: 'Liberation Sans', queryFonts: false as const };
  const drawing = new Jassub({ video, canvas, subContent: text, ...font });
  const destroy = () => {
    canvas.remove();
    drawing.destroy().catch((error) => log.warn('ASS destroy failed:', error));
  };
  const hasStarted = async () => {
    await drawing.ready;
    await drawing.renderer.getStyles(); // a worker without its module is "ready", too
    return true;
  };
  try {
    const isReady = await answerWithin(START_LIMIT_MS, hasStarted(), false);
    if (!isReady) throw new Error(`not ready after ${START_LIMIT_MS} ms`);
  } catch (error) {
    destroy();
    throw error;
  }
  /** Drawing goes with the film's frames, and there are none while it is paused. */
  const drawNow = () => {
    const { currentTime: mediaTime, videoWidth: width, videoHeight: height } = video;
    void drawing.manualRender({ mediaTime, width, height, expectedDisplayTime: 0 }, true);
  };
  drawNow();
  return {
    setDelay(seconds) {
      drawing.timeOffset = -seconds;
      drawNow();
    },
    destroy,
  };
}

async function drawWithElements(
  text: string,
  video: HTMLVideoElement,
  overlay: HTMLElement,
): Promise<AssRenderer> {
  const { default: Ass } = await import('assjs');
  const drawing = new Ass(withCleanFontNames(text), video, { container: overlay });
  return {
    setDelay(seconds) {
      drawing.delay = seconds;
    },
    destroy: () => void drawing.destroy(),
  };
}
