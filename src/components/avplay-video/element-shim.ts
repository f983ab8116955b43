/** Lets a video element answer and obey as if it played what the television's film player plays in its place. */

import type { AvplaySession } from './avplay-session';
import { avplaySessionOf } from './avplay-video';

export const AVPLAY_MEDIA_PROPERTIES = [
  'duration',
  'paused',
  'ended',
  'seeking',
  'readyState',
  'networkState',
  'error',
  'videoWidth',
  'videoHeight',
  'currentSrc',
  'seekable',
  'buffered',
  'audioTracks',
  'textTracks',
] as const;

export type AvplayMediaProperty = (typeof AVPLAY_MEDIA_PROPERTIES)[number];

const shimmed = new WeakSet<HTMLVideoElement>();

/** For the element's whole life. Without a session it is a plain one again. */
export function installAvplayShim(element: HTMLVideoElement): void {
  if (shimmed.has(element)) return;
  shimmed.add(element);
  const session = () => avplaySessionOf(element);
  for (const name of AVPLAY_MEDIA_PROPERTIES) {
    override(element, name, { get: () => mediaProperty(session(), element, name) });
  }
  override(element, 'currentTime', {
    get: () => session()?.currentTime ?? own(element, 'currentTime'),
    set: (seconds: number) => {
      const current = session();
      if (current) current.seek(seconds);
      else Reflect.set(HTMLVideoElement.prototype, 'currentTime', seconds, element);
    },
  });
  override(element, 'play', { value: () => session()?.play() ?? own(element, 'play').call(element) });
  override(element, 'pause', {
    value: () => {
      const current = session();
      if (current) current.pause();
      else own(element, 'pause').call(element);
    },
  });
}

/** What the element itself says, whoever plays. */
export function own<Name extends keyof HTMLVideoElement>(
  element: HTMLVideoElement,
  name: Name,
): HTMLVideoElement[Name] {
  return Reflect.get(HTMLVideoElement.prototype, name, element);
}

function mediaProperty(session: AvplaySession | null, element: HTMLVideoElement, name: AvplayMediaProperty) {
  return session ? session.property(name) : own(element, name);
}

function override(element: HTMLVideoElement, name: string, descriptor: PropertyDescriptor): void {
  Object.defineProperty(element, name, { configurable: true, ...descriptor });
}
