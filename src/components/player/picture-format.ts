/** The format that the viewer chose for live channels; films always show as they are. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import type { PlayerState } from './player-state';

type AspectMode = 'auto' | '16:9' | '4:3' | 'crop';

/** In the order in which they are stepped through; the mark says how the style sheet draws them. */
const MODES: readonly { mode: AspectMode; mark: string; label: MessageKey }[] = [
  { mode: 'auto', mark: '', label: 'player.aspectAuto' },
  { mode: '16:9', mark: 'aspect-16x9', label: 'player.aspect16x9' },
  { mode: '4:3', mark: 'aspect-4x3', label: 'player.aspect4x3' },
  { mode: 'crop', mark: 'aspect-crop', label: 'player.aspectCrop' },
];

export class PictureFormat {
  private position = 0;

  constructor(private readonly state: PlayerState) {}

  aspectModeLabel(): string {
    return translate(MODES[this.position]!.label);
  }

  cycleAspectMode(): void {
    this.position = (this.position + 1) % MODES.length;
    this.applyAspectMode();
  }

  applyAspectMode(): void {
    const { videoEl, vod } = this.state;
    if (!videoEl) return;
    for (const [position, { mark }] of MODES.entries()) {
      if (mark) videoEl.classList.toggle(mark, !vod && position === this.position);
    }
  }
}
