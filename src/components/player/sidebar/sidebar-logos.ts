/** Brings the logos of the rows in sight into the sidebar, once it stands still. */

import { queryAll } from '../../toolkit/elements';
import { morph } from '../../toolkit/morph';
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

  /** Asks for the logos of these rows, and for no others any more. */
  load(rows: readonly Element[]): void {
    this.loader.load(rows.flatMap((row) => queryAll('[data-logo-src]', row)).map(urlOf));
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
    const panel = this.find();
    if (!panel) return;
    for (const frame of queryAll('[data-logo-src]', panel)) {
      if (urlOf(frame) !== url) continue;
      frame.removeAttribute('data-logo-src');
      morph(frame, logoPicture(url));
    }
  }
}

function urlOf(frame: Element): string {
  return frame.getAttribute('data-logo-src') ?? '';
}
