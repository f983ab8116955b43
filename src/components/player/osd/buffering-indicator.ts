/** The ring over a picture that has been waiting for data for a while. */

import { percentage } from '../../../i18n/punctuation';
import { clamp } from '../../../services/clamp';
import { html } from '../../toolkit/html';
import { morph } from '../../toolkit/morph';

const SIDES = ['top', 'left', 'width', 'height'] as const;

export class BufferingIndicator {
  private readonly element = createRing();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private shown = false;
  private percent: number | null = null;

  constructor(private readonly delayMs: number) {}

  /** Puts the ring over the picture. A media element that replaces this one takes its place, so the ring stays. */
  attachAfter(video: HTMLVideoElement): void {
    if (video.nextElementSibling !== this.element) video.after(this.element);
  }

  get visible(): boolean {
    return this.shown;
  }

  /** Shown, or about to be. */
  get armed(): boolean {
    return this.shown || this.timer !== undefined;
  }

  arm(): void {
    if (this.armed) return;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.show(true);
    }, this.delayMs);
  }

  clear(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.setPercent(null);
    this.show(false);
  }

  onMediaEvent(name: string, video: HTMLVideoElement): void {
    const hasData = video.readyState >= HTMLMediaElement.HAVE_FUTURE_DATA;
    switch (name) {
      case 'loadstart':
      case 'waiting':
      case 'seeking':
        this.arm();
        break;
      case 'stalled':
        if (!video.paused && !hasData) this.arm();
        break;
      case 'seeked':
        if (video.paused || hasData) this.clear();
        break;
      case 'canplay':
        if (!video.seeking) this.clear();
        break;
      case 'playing':
      case 'pause':
      case 'ended':
      case 'error':
      case 'emptied':
        this.clear();
        break;
    }
  }

  /** How much of what the player waits for is there; null while it doesn't say. */
  setPercent(value: number | null): void {
    const percent = value === null || !Number.isFinite(value) ? null : clamp(Math.round(value), 0, 99);
    if (percent === this.percent) return;
    this.percent = percent;
    this.element.querySelector('.buffering-percent')!.textContent =
      percent === null ? '' : percentage(percent);
  }

  /** Follows the picture into the preview and back. */
  placeOver(video: HTMLVideoElement): void {
    for (const side of SIDES) this.element.style[side] = video.style[side];
  }

  private show(shown: boolean): void {
    this.shown = shown;
    this.element.classList.toggle('visible', shown);
  }
}

function createRing(): HTMLElement {
  const element = document.createElement('div');
  element.className = 'buffering';
  element.setAttribute('aria-hidden', 'true');
  morph(element, html`<div class="buffering-ring"></div><span class="buffering-percent"></span>`);
  return element;
}
