/** The pictures of channels: which can't be had, and how they come into a panel without making it stutter. */

import { Changes } from '../../services/changes';
import type { Channel } from '../../services/playlist/channel';
import { decodePicture } from '../toolkit/decode-picture';
import { queryAll } from '../toolkit/elements';
import { FrameDrawing } from '../toolkit/frame-drawing';
import { html, type SafeMarkup } from '../toolkit/html';
import { morph } from '../toolkit/morph';

const FADE_IN_MS = 240;

const failed = new Set<string>();
const failures = new Changes();

/** A logo turned out not to be there. It isn't asked for again until the next start. */
export const { onChange: onLogoFailure } = failures;

function noteFailure(url: string): void {
  if (failed.has(url)) return;
  failed.add(url);
  failures.tell();
}

document.addEventListener(
  'error',
  ({ target }) => {
    if (target instanceof HTMLImageElement && target.matches('.channel-logo')) {
      noteFailure(target.getAttribute('src') ?? '');
    }
  },
  true,
);

/**
 * The logo of a channel on its plate, or the first letter of its name.
 * @param late for a panel that moves: what isn't ready comes by itself, later
 * @param hasLetter also for a logo that can't be had; else its plate stays empty
 */
export function channelPlate(
  { logo }: Channel,
  name: string,
  late?: LateLogos,
  hasLetter = false,
): SafeMarkup {
  if (!logo || (hasLetter && failed.has(logo))) {
    return html`<div class="channel-plate"><span class="channel-initial">${[...name][0]}</span></div>`;
  }
  if (failed.has(logo)) return html`<div class="channel-plate"></div>`;
  return late?.isReady(logo) === false
    ? html`<div class="channel-plate" data-logo-src="${logo}"></div>`
    : html`<div class="channel-plate">${picture(logo)}</div>`;
}

function picture(url: string): SafeMarkup {
  return html`<img class="channel-logo" src="${url}" alt="" loading="lazy" decoding="async">`;
}

/**
 * Decodes pictures beside the page and shows them one for each frame: a screenful of them at once would make a moving
 * panel stutter.
 */
export class LateLogos {
  private readonly decoded = new Set<string>();
  private readonly decoding = new Map<string, Promise<boolean>>();
  private readonly queue: string[] = [];
  private readonly revealing = new FrameDrawing(() => this.revealNext());
  private wanted = new AbortController();
  private isHeld = false;

  constructor(private readonly panel: () => Element | null) {}

  /** It can be drawn at once. */
  isReady(url: string): boolean {
    return !this.isHeld && this.decoded.has(url);
  }

  /** The panel moves, or is gone: no logo is drawn until the next ones are asked for. */
  hold(): void {
    this.isHeld = true;
    this.forgetWanted();
  }

  /** Asks for the logos of these rows, and for no others any more. */
  load(rows: Iterable<Element>): void {
    this.isHeld = false;
    this.forgetWanted();
    const { signal } = this.wanted;
    const urls = [...rows].flatMap((row) => queryAll('[data-logo-src]', row)).map(urlOf);
    for (const url of new Set(urls)) {
      void this.decode(url).then((isReady) => {
        if (!isReady || signal.aborted) return;
        this.queue.push(url);
        this.revealing.request();
      });
    }
  }

  private forgetWanted(): void {
    this.wanted.abort();
    this.wanted = new AbortController();
    this.queue.length = 0;
    this.revealing.cancel();
  }

  private revealNext(): void {
    const url = this.queue.shift();
    const panel = this.panel();
    if (url === undefined || !panel) return;
    this.decoded.add(url);
    for (const plate of queryAll('[data-logo-src]', panel)) {
      if (urlOf(plate) !== url) continue;
      plate.removeAttribute('data-logo-src');
      morph(plate, picture(url));
      plate.firstElementChild?.animate({ opacity: [0, 1] }, FADE_IN_MS);
    }
    if (this.queue.length > 0) this.revealing.request();
  }

  /** One attempt for each picture, however many rows and drawings ask for it. */
  private decode(url: string): Promise<boolean> {
    const attempt = this.decoding.get(url) ?? decodeLogo(url);
    this.decoding.set(url, attempt);
    return attempt;
  }
}

function urlOf(plate: Element): string {
  return plate.getAttribute('data-logo-src') ?? '';
}

async function decodeLogo(url: string): Promise<boolean> {
  const isThere = await decodePicture(url);
  if (!isThere) noteFailure(url);
  return isThere;
}
