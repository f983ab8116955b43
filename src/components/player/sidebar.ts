/** The channel list that slides in from the left over the full-screen picture. */

import type { CatchupInfo } from '../../services/guide/guide-types';
import type { LiveScope } from '../live/live-scope';
import type { KeyAction } from '../toolkit/key-action';

export type SelectChannel = (index: number, catchup: CatchupInfo | undefined, scope: LiveScope) => void;

export class Sidebar {
  /** The viewer types in the search field. */
  keyboardOn = false;

  constructor(
    readonly playerView: HTMLElement,
    readonly getCurrentIndex: () => number,
    readonly onSelectChannel: SelectChannel,
    readonly getCurrentCatchupStart: () => number | null = () => null,
  ) {}

  get visible(): boolean {
    return false;
  }

  /** A pointer further right has left the sidebar. */
  get pointerDismissX(): number {
    return 460;
  }

  show(): void {}
  hide(): void {}

  /** After favourites, health records or the channel list changed. */
  refresh(): void {}
  resetTimer(): void {}
  handleAction(_action: KeyAction): void {}

  /** True when it closed the groups; otherwise the sidebar itself is to be closed. */
  handleBack(): boolean {
    return false;
  }

  /** True when the move was used. */
  handlePointerMove(_x: number, _overPanel: boolean): boolean {
    return false;
  }
}
