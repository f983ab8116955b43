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
  if (element.hasAttribute('src') || element.querySelector('source')) {
    own(element, 'pause').call(element);
    element.removeAttribute('src');
    element.replaceChildren();
    element.load();
  }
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
