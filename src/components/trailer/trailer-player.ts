/** Plays a title's trailer over whatever shows. The video service's own page does it, in a frame. */

import { ENDPOINTS } from '../../config/endpoints';
import { translate } from '../../i18n/translate';
import { serviceBaseUrl } from '../../services/companion/service-address';
import { BACK_ICON } from '../toolkit/glyphs';
import { html, raw } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { OverlayElement } from '../toolkit/overlay-element';

const VIDEO_KEY = /^[\w-]{11}$/;

export class TrailerPlayer {
  private readonly overlay = new OverlayElement('trailer-player', (target) => {
    if (target.closest('[data-trailer-close]')) this.hide();
  });
  /** Ends with the trailer. */
  private showing = new AbortController();

  get visible(): boolean {
    return this.overlay.visible;
  }

  /** Nothing happens for what is no key of the video service. */
  show(videoKey: string): void {
    if (!VIDEO_KEY.test(videoKey)) return;
    this.showing.abort();
    this.showing = new AbortController();
    const element = this.overlay.show();
    this.overlay.draw(html`<div class="trailer-box" data-box>
      <button type="button" class="control-button trailer-close focused" data-focusable
        data-trailer-close>${raw(BACK_ICON)}<span>${translate('common.back')}</span></button>
      <div class="trailer-picture">
        <div class="spinner"></div>
        <iframe data-key="${videoKey}" src="${trailerAddress(videoKey)}"
          title="${translate('catalog.trailer')}" referrerpolicy="strict-origin-when-cross-origin"
          allow="autoplay; encrypted-media; picture-in-picture; fullscreen" allowfullscreen></iframe>
      </div>
    </div>`);
    const picture = element.querySelector('.trailer-picture');
    picture?.querySelector('iframe')?.addEventListener('load', () => picture.classList.add('is-loaded'));
    // A click into the frame gives it the keyboard: taken back, or Back would never reach us.
    const takeKeysBack = () =>
      setTimeout(() => {
        const frame = element.querySelector('iframe');
        if (frame && document.activeElement === frame) {
          frame.blur();
          window.focus();
        }
      });
    window.addEventListener('blur', takeKeysBack, { signal: this.showing.signal });
  }

  /** The frame goes, and its sound with it. */
  hide(): void {
    this.showing.abort();
    this.overlay.draw(html``);
    this.overlay.hide();
  }

  /** True while it shows: no other part sees a key. */
  handleAction(action: KeyAction): boolean {
    if (!this.visible) return false;
    if (action === 'back' || action === 'stop' || action === 'select') this.hide();
    return true;
  }
}

/** Some televisions can't play the video service's page in a frame: the service that runs beside us wraps it. */
function trailerAddress(videoKey: string): string {
  const service = serviceBaseUrl();
  return service
    ? `${service}/trailer?video=${encodeURIComponent(videoKey)}`
    : `${ENDPOINTS.trailerUrl}/embed/${videoKey}?autoplay=1`;
}
