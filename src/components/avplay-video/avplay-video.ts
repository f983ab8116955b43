/**
 * Films on Tizen televisions: the television's own player plays them behind the video element, which answers as if it
 * did. This much every host loads; the rest comes with the first film that is played so.
 */

import { platform } from '../../platform/platform';
import { StorageService } from '../../services/storage/storage-service';
import type { AvplayPlayer } from './avplay-player';
import type { AvplaySession } from './avplay-session';

declare global {
  var webapis: { avplay?: AvplayPlayer } | undefined;
}

/** By the element in whose place they play. */
const sessions = new WeakMap<HTMLVideoElement, AvplaySession>();

/** Unless the viewer wants films played the older way. */
export function avplayAvailable({ avplay }: { readonly avplay: boolean } = platform.media): boolean {
  return avplay && !!globalThis.webapis?.avplay && !StorageService.getTvWebPlayer();
}

export function avplaySessionOf(element: HTMLVideoElement | null): AvplaySession | null {
  return (element && sessions.get(element)) ?? null;
}

export function setAvplaySession(element: HTMLVideoElement, session: AvplaySession | null): void {
  if (session) sessions.set(element, session);
  else sessions.delete(element);
}

/** The application was hidden. */
export function suspendAvplay(element: HTMLVideoElement): void {
  avplaySessionOf(element)?.suspend();
}

/** The application is shown again. */
export function restoreAvplay(element: HTMLVideoElement): void {
  avplaySessionOf(element)?.restore();
}

/** A whole number while the session buffers, else null. */
export function avplayBufferingPercent(element: HTMLVideoElement): number | null {
  return avplaySessionOf(element)?.bufferingPercent ?? null;
}

/** The session doesn't know yet which sound and subtitles the film has. */
export function avplayTracksPending(element: HTMLVideoElement | null): boolean {
  return avplaySessionOf(element)?.tracks.isKnown === false;
}
