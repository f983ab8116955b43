/** The views of the page, and what the application asks of them. */

import type { PlaylistSource } from '../../services/sources/playlist-source';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';

export type ViewName =
  'channels' | 'player' | 'epg' | 'settings' | 'reminders' | 'movies' | 'series' | 'search';

/** A view answers what concerns it, and leaves out the rest: nobody writes an empty operation. */
export interface AppView {
  /** Draws the view from the current data. */
  render?(): void;
  /** False when the view has no use for the key; an unused "up" then leads to the tab bar. */
  handleAction(action: KeyAction, detail?: KeyDetail): unknown;
  /** A question of the view is open; it takes every key. */
  readonly isPromptVisible?: boolean;
  dismissPrompt?(): void;
  /** Shows the focus again where it was. */
  restoreFocusRing?(): void;
  /** Another part of the page has the focus now. */
  clearFocusRing?(): void;
  /** Another section opens: ends work in the background and closes questions. */
  deactivate?(): void;
  /** Starts the view afresh. */
  open?(account?: PlaylistSource | null): unknown;
}
