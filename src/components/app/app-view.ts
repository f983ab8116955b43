/** The views of the page, and what the application asks of them. */

import type { PlaylistSource } from '../../services/sources/playlist-source';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';

export type ViewName =
  'channels' | 'player' | 'epg' | 'settings' | 'reminders' | 'movies' | 'series' | 'search';

/** Each view offers the part of this that it needs; there is no common base. */
export interface AppView {
  /** Draws the view from the current data. */
  render(): void;
  /** Views that can decline a key answer whether they used it. */
  handleAction(action: KeyAction, detail?: KeyDetail): unknown;
  /** A question of the view is open; it takes every key. */
  readonly isPromptVisible: boolean;
  dismissPrompt(): void;
  /** Shows the focus again where it was. */
  restoreFocusRing(): void;
  /** Another section opens: ends work in the background and closes questions. */
  deactivate(): void;
  /** Starts the view afresh. */
  open(account?: PlaylistSource | null): unknown;
}
