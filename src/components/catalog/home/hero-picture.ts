/** The large picture at the top of the home. Each comes decoded and fades in over the one before. */

import { decodePicture, loadPicture } from '../../toolkit/decode-picture';
import { cssUrl } from '../../toolkit/html';

/** While the focus moves, pictures change at most this often. */
const PACE_MS = 120;
const FADE_MS = 240;
/** A picture that takes longer doesn't leave that of another title standing. */
const PATIENCE_MS = 400;

export class HeroPicture {
  readonly element = document.createElement('div');
  /** Empty for none. */
  address = '';
  private wanted = '';
  private isPoster = false;
  private pacing: ReturnType<typeof setTimeout> | undefined;
  private loading = new AbortController();

  constructor(private readonly onChange: () => void) {
    this.element.className = 'gh-pictures';
  }

  /**
   * @param isPoster only colours are taken from it: it is too small and too narrow for this place
   * @param isAtOnce the focus rests; else the last of several wishes counts
   */
  show(url: string, isPoster: boolean, isAtOnce: boolean): void {
    this.wanted = url;
    this.isPoster = isPoster;
    if (isAtOnce || this.wanted === this.address) {
      clearTimeout(this.pacing);
      this.pacing = undefined;
      this.change();
    }
    if (this.wanted === this.address) return;
    this.pacing ??= setTimeout(() => {
      this.pacing = undefined;
      this.change();
    }, PACE_MS);
  }

  /** It may be wanted next. */
  prepare(url: string): void {
    if (url) loadPicture(url);
  }

  private change(): void {
    if (this.wanted === this.address) return;
    this.address = this.wanted;
    this.onChange();
    void this.load(this.address);
  }

  private async load(address: string): Promise<void> {
    this.loading.abort();
    this.loading = new AbortController();
    const { signal } = this.loading;
    const { isPoster } = this;
    const waiting = setTimeout(() => this.fadeOut(), address ? PATIENCE_MS : 0);
    signal.addEventListener('abort', () => clearTimeout(waiting));
    if (!address) return;
    const isThere = await decodePicture(address);
    if (signal.aborted) return;
    clearTimeout(waiting);
    if (!isThere) {
      this.fadeOut();
      return;
    }
    const earlier = [...this.element.children];
    const layer = document.createElement('div');
    layer.className = `gh-picture${isPoster ? ' is-poster' : ''}`;
    layer.style.backgroundImage = cssUrl(address);
    this.element.append(layer);
    await layer.animate({ opacity: [0, 1] }, FADE_MS).finished;
    for (const one of earlier) one.remove();
  }

  private fadeOut(): void {
    for (const layer of this.element.children) {
      void layer.animate({ opacity: 0 }, FADE_MS).finished.then(() => layer.remove());
    }
  }
}
