/** Puts the television's film player in the place of a video element. */

import '../../../css/avplay.css';
import type { AvplayPlayer } from './avplay-player';
import { AvplaySession } from './avplay-session';
import { setAvplaySession } from './avplay-video';
import { installAvplayShim, own } from './element-shim';

/** There is one player, so there is one session in the whole page. */
let current: AvplaySession | null = null;

/** Ends the session before, whatever its element. */
export function attachAvplay(element: HTMLVideoElement, url: string, player: AvplayPlayer): AvplaySession {
  installAvplayShim(element);
  current?.release();
  if (element.hasAttribute('src') || element.querySelector('source')) dropOwnStream(element);
  const session = new AvplaySession(element, url, player, {
    onReleased: () => {
      setAvplaySession(element, null);
      current = null;
    },
  });
  current = session;
  setAvplaySession(element, session);
  session.open();
  return session;
}

function dropOwnStream(element: HTMLVideoElement): void {
  const tellsLater = own(element, 'networkState') !== HTMLMediaElement.NETWORK_EMPTY;
  own(element, 'pause').call(element);
  element.removeAttribute('src');
  element.replaceChildren();
  element.load();
  if (!tellsLater) return;
  // By then the film is being opened, and who hears it would take the film for gone.
  const silence = (event: Event) => event.stopImmediatePropagation();
  element.addEventListener('emptied', silence, { capture: true, once: true });
}
