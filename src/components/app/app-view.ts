/** What a view of the page can do for the application, and how it is registered. */

import type { PlaylistSource } from '../../services/sources/playlist-source';
import type { TabSection } from '../tab-bar/tab-bar';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';

/** A view answers what concerns it, and leaves out the rest: nobody writes an empty operation. */
export interface AppView {
  /** Draws the view from the current data. */
  render?(): void;
  /** False when the view has no use for the key; an unused "up" then leads to the tab bar. */
  handleAction(action: KeyAction, detail?: KeyDetail): unknown;
  /** The colour keys act in the view itself instead of opening guide and settings. */
  readonly ownsColourKeys?: boolean;
  /** A question of the view is open; it takes every key. */
  readonly isPromptVisible?: boolean;
  /** Another view comes on the screen: open questions end without an answer. */
  dismissPrompt?(): void;
  /** Shows the focus again where it was. */
  restoreFocusRing?(): void;
  /** Another part of the page has the focus now. */
  clearFocusRing?(): void;
  /** Its tab was chosen while it shows already. Without this the focus comes back. */
  goToTop?(): void;
  /** Another section opens: ends work in the background and closes questions. */
  deactivate?(): void;
  /** The viewer is back from the settings or the search. */
  resumeSession?(): void;
  /** Back from the reminders, which were opened here. */
  focusReminderEntry?(): void;
  /** Other guides or another time zone: what "today" means may have changed. */
  resetDay?(): void;
  /** The pointer moves over the page while the view is on top. */
  movePointer?(event: PointerEvent): void;
  /** A click on the page's back button. True when it only closed what the pointer itself had opened. */
  pointerBack?(): boolean;
}

/** A view's entry: all that the application knows of it. */
export interface ViewEntry<View extends AppView = AppView> {
  readonly view: View;
  /** Its element in the page. */
  readonly container: HTMLElement;
  /** A view without a tab fills the whole page. */
  readonly tab?: TabSection;
  /** Opens the view from wherever it means nothing else. */
  readonly colourKey?: 'red' | 'blue';
  /** Channel numbers can be typed here. */
  readonly takesNumbers?: true;
  /** Draws a picture behind the tab bar. */
  readonly hasBackdrop?: true;
  /** Closing it leads back to the section it was opened from, which goes on meanwhile. */
  readonly leadsBack?: true;
  /** New sources may be loaded while it shows; elsewhere that waits until the viewer is back in the live list. */
  readonly allowsReload?: true;
  /** Its questions lie over any other view; the log calls them so. */
  readonly promptName?: string;
  /** Shows the view as somebody who chose it wants to find it. */
  open?(): void;
  /** Back, when nothing else took it. Without this the view gets the key. */
  back?(): void;
  /** It is on the screen now. */
  onShown?(): void;
  /** Another view takes its place. */
  onHidden?(): void;
  /** The viewer switched to another account while it shows. */
  onAccountChanged?(account: PlaylistSource): void;
  /** The questions of the first start were answered over it. */
  onSetupFinished?(): void;
}
