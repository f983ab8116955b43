/** Switches what a webOS television draws itself: closed captions, and subtitles that only it can read. */

import { callLuna, hasLunaBridge } from '../../platform/luna-bridge';
import { createLogger } from '../log/logger';

declare global {
  interface HTMLVideoElement {
    /** Names the element's stream to the television's own services, once it has one. */
    readonly mediaId?: string;
  }
}

const log = createLogger('Player');

export class TelevisionCaptions {
  private isOn = false;
  /** What was asked for last and isn't answered yet. */
  private asked: { readonly isOn: boolean } | null = null;

  /** The television starts each stream without them. */
  reset(): void {
    this.isOn = false;
    this.asked = null;
  }

  set({ mediaId }: HTMLVideoElement, isOn: boolean): void {
    if ((this.asked?.isOn ?? this.isOn) === isOn || !hasLunaBridge()) return;
    if (!mediaId) {
      if (isOn) log.debug('CC: no mediaId yet — will retry on track/metadata events');
      return;
    }
    const request = { isOn };
    this.asked = request;
    const settle = (change: () => void) => {
      if (this.asked !== request) return; // another was made meanwhile
      this.asked = null;
      change();
    };
    callLuna('luna://com.webos.media', {
      method: 'setSubtitleEnable',
      parameters: { mediaId, enable: isOn },
      onSuccess: () =>
        settle(() => {
          this.isOn = isOn;
        }),
      onFailure: ({ errorText }) => settle(() => log.warn('CC: setSubtitleEnable failed', errorText)),
    });
  }
}
