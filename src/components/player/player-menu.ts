/** The menu that slides in from the right over the picture: what to do, picture format, sound, subtitles, volume. */

import type { Channel } from '../../services/playlist/channel';
import type { SubtitleSize, SubtitleStyle } from '../../services/storage/settings/player-settings';
import type { TrackMenuEntry } from '../../services/subtitles/track-controller';
import type { ColourKey, KeyAction } from '../toolkit/key-action';

export class PlayerMenu {
  constructor(
    readonly playerView: HTMLElement,
    readonly getCurrentChannel: () => Channel | null,
    readonly onAction: (colour: ColourKey) => void,
    readonly getAudioTracks: () => readonly TrackMenuEntry[],
    readonly selectAudioTrack: (index: number) => void,
    readonly getSubtitleTracks: () => readonly TrackMenuEntry[],
    readonly selectSubtitleTrack: (index: number) => boolean,
    readonly getSubtitleOffsetState: () => { available: boolean; label: string },
    readonly openSubtitleOffset: () => void,
    readonly getSubtitleAppearance: () => { size: SubtitleSize; style: SubtitleStyle },
    readonly cycleSubtitleSize: () => void,
    readonly cycleSubtitleStyle: () => void,
    readonly volume?: { get(): number; set(level: number): void },
    readonly aspect?: { getLabel(): string; cycle(): void },
    readonly loadOnlineSubtitles: () => Promise<boolean> = () => Promise.resolve(false),
  ) {}

  get visible(): boolean {
    return false;
  }

  /** Left and right change the volume now. */
  get adjustingVolume(): boolean {
    return false;
  }

  show(): void {}
  showAudio(): void {}
  showSubtitles(): void {}
  hide(): void {}
  resetTimer(): void {}
  handleAction(_action: KeyAction): void {}

  /** True when it went from a picker back to the main list; otherwise the menu itself is to be closed. */
  handleBack(): boolean {
    return false;
  }
}
