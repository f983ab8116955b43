/** Stand-in until the overlays' own file is there: the list of a series' episodes. */

import type { VodPlayback } from '../../services/catalog/vod-playback';
import type { KeyAction } from '../toolkit/key-action';

export interface EpisodePanelCallbacks {
  onPlay(episode: VodPlayback): void;
  onClose(): void;
}

export class EpisodePanel {
  readonly visible: boolean = false;

  constructor(
    readonly container: HTMLElement,
    readonly callbacks: EpisodePanelCallbacks,
  ) {}

  show(_episodes: readonly VodPlayback[], _playingItemId: string): void {}
  hide(): void {}
  handleAction(_action: KeyAction): void {}
}
