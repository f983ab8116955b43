/** Shows the ASS and SSA files beside a film, one at a time, over the picture as their authors laid them out. */

import { createLogger } from '../log/logger';
import type { AssRenderer } from './ass-renderer';
import { type SubtitleSidecar, sidecarText } from './sidecar';

const log = createLogger('AssSubs');

export class AssSubs {
  private sidecars: SubtitleSidecar[] = [];
  private overlay: HTMLElement | null = null;
  private renderer: AssRenderer | null = null;
  private delay = 0;
  private shown = -1;
  /** Ends when something else is to be shown. */
  private showing = new AbortController();

  constructor(private readonly loadRenderer = () => import('./ass-renderer')) {}

  /** The file that shows or is being loaded; -1 for none. */
  get activeIndex(): number {
    return this.shown;
  }

  attach(sidecars: readonly SubtitleSidecar[]): void {
    this.destroy();
    this.sidecars = sidecars.map((sidecar) => ({ ...sidecar }));
    if (sidecars.length > 0) log.info('recorded', sidecars.length, 'ASS sidecar(s)');
  }

  /** The new file's index. */
  add(sidecar: SubtitleSidecar): number {
    return this.sidecars.push({ ...sidecar }) - 1;
  }

  /** False when the file can't be had or drawn. */
  async show(index: number, video: HTMLVideoElement): Promise<boolean> {
    const sidecar = this.sidecars[index];
    if (sidecar && index === this.shown) return true;
    this.hide();
    if (!sidecar) return false;
    const { signal } = this.showing;
    this.shown = index;
    try {
      const [{ createAssRenderer }, text] = await Promise.all([
        this.loadRenderer(),
        sidecarText(sidecar, signal),
      ]);
      if (signal.aborted) return true;
      if (!/^Dialogue:/m.test(text)) throw new Error('no subtitle lines');
      sidecar.text = text; // shown again, it isn't loaded again
      const renderer = await createAssRenderer(text, video, this.openOverlay(video));
      if (signal.aborted) {
        drop(renderer);
        return true;
      }
      this.renderer = renderer;
      if (this.delay) renderer.setDelay(this.delay);
      log.info('showing ASS sidecar', sidecar.name || sidecar.lang || sidecar.url);
      return true;
    } catch (error) {
      if (signal.aborted) return true;
      this.hide();
      log.warn('ASS load failed:', error);
      return false;
    }
  }

  /** Seconds by which every line comes later. */
  setOffset(seconds: number): void {
    this.delay = seconds;
    this.renderer?.setDelay(seconds);
  }

  hide(): void {
    this.showing.abort();
    this.showing = new AbortController();
    this.shown = -1;
    if (this.renderer) drop(this.renderer);
    this.renderer = null;
  }

  /** Also forgets the files. */
  destroy(): void {
    this.hide();
    this.overlay?.remove();
    this.overlay = null;
    this.sidecars = [];
  }

  private openOverlay(video: HTMLVideoElement): HTMLElement {
    this.overlay ??= Object.assign(document.createElement('div'), { id: 'ass-overlay' });
    if (!this.overlay.isConnected) (video.parentElement ?? document.body).append(this.overlay);
    return this.overlay;
  }
}

function drop(renderer: AssRenderer): void {
  try {
    renderer.destroy();
  } catch (error) {
    log.warn('ASS destroy failed:', error);
  }
}
