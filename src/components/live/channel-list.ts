/** The live television view: groups, stations and a preview. The first thing a viewer sees. */

import type { CatchupInfo } from '../../services/guide/guide-types';
import { ALL_CHANNELS } from '../../services/playlist/channel';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import type { LiveScope } from './live-scope';

export type { LiveScope } from './live-scope';

export type PlaybackMode = 'mini' | 'full';

/** Plays a channel, or a programme of its archive; full screen unless asked otherwise. */
export type SelectChannel = (
  index: number,
  catchup?: CatchupInfo,
  scope?: LiveScope | null,
  mode?: PlaybackMode,
) => void;

const nothing = () => {};

export class ChannelList {
  constructor(
    readonly container: HTMLElement,
    readonly onChannelSelect: SelectChannel,
    readonly onChannelsChanged: () => void = nothing,
    readonly onEpgMappingChanged: () => void = nothing,
    readonly onEpgOffsetChanged: () => void = nothing,
    readonly onStopPreview: () => void = nothing,
    readonly onPreviewLayout: () => void = nothing,
    readonly onReload: () => void = nothing,
  ) {}

  /** True while channels are edited or favourites managed. */
  get isEditing(): boolean {
    return false;
  }

  get versionPickerVisible(): boolean {
    return false;
  }

  /** Draws the view. `full` after changes of state; false after scrolling and focus moves. */
  render(_full = true): void {}

  /** False when the action is left to the application: an unused "up" leads to the tab bar. */
  handleAction(_action: KeyAction, _detail?: KeyDetail): boolean {
    return false;
  }

  /** Closes the innermost open layer; false when nothing was open. */
  handleBack(): boolean {
    return false;
  }

  highlightEntryPoint(): void {}

  clearFocusRing(): void {}

  restoreFocusRing(): void {}

  currentScope(): LiveScope {
    return { group: ALL_CHANNELS };
  }

  enterEditMode(_group?: string): void {}

  exitEditMode(): void {}

  setPlaying(_index: number, _catchupStart: number | null = null): void {}

  setPreviewIndex(_index: number): void {}

  getPreviewIndex(): number {
    return -1;
  }

  clearPreview(): void {}

  /** The viewer leaves the full screen; the channel goes on in the preview. */
  prepareReturnFromPlayer(_index: number): void {}

  liveDisplayName(_index: number): string {
    return '';
  }

  liveVersionCount(_index: number): number {
    return 0;
  }

  liveVersionIndexes(_index: number): number[] {
    return [];
  }

  /** Opens the versions of a station over the player; false when it has only one. */
  openPlayerVersionPicker(_index: number): boolean {
    return false;
  }

  handleVersionPickerAction(_action: KeyAction): boolean {
    return false;
  }
}
