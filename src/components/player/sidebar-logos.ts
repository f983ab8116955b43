/** Brings the logos of the rows in sight into the sidebar, once it stands still. */

import { query, queryAll } from '../toolkit/elements';
import { morph } from '../toolkit/morph';
import { LogoLoader } from './logo-loader';
import { logoPicture } from './sidebar-markup';

export class SidebarLogos {
  private readonly loader = new LogoLoader((url) => this.reveal(url));

  /** @param onFailure a picture that was drawn can't be shown after all */
  constructor(
    private readonly find: () => HTMLElement | null,
    private readonly onFailure: () => void,
  ) {}

  isReady(url: string): boolean {
    return this.loader.isReady(url);
  }

  hasFailed(url: string): boolean {
    return this.loader.hasFailed(url);
  }

  loadInView(isInView: (position: number) => boolean): void {
    const waiting = this.waitingFrames().filter((frame) => {
      const row = frame.closest('[data-sidebar-pos]');
      return isInView(Number(row?.getAttribute('data-sidebar-pos')));
    });
    this.loader.load(waiting.map(urlOf));
  }

  cancel(): void {
    this.loader.cancel();
  }

  /** Called with every failed element of the panel. */
  noteError(target: EventTarget | null): void {
    if (!(target instanceof HTMLImageElement) || !target.closest('.sidebar-logo')) return;
    this.loader.noteFailure(target.getAttribute('src') ?? '');
    this.onFailure();
  }

  private reveal(url: string): void {
    for (const frame of this.waitingFrames()) {
      if (urlOf(frame) !== url) continue;
      frame.removeAttribute('data-logo-src');
      morph(frame, logoPicture(url));
    }
  }

  private waitingFrames(): HTMLElement[] {
    const panel = this.find();
    return panel && query('[data-logo-src]', panel) ? queryAll('[data-logo-src]', panel) : [];
  }
}

function urlOf(frame: Element): string {
  return frame.getAttribute('data-logo-src') ?? '';
}
