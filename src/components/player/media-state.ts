/** What a media element tells about itself, partly as log lines show it, and how it lets go of its stream. */

import { avplaySessionOf } from '../avplay-video/avplay-video';

export function mediaState(video: HTMLVideoElement): string {
  const { currentTime, duration, readyState, networkState, paused, seeking } = video;
  return (
    `t=${currentTime.toFixed(3)} duration=${duration} ready=${readyState} network=${networkState}` +
    ` paused=${paused} seeking=${seeking}`
  );
}

export function mediaErrorText({ error }: HTMLVideoElement): string {
  if (!error) return 'code=none';
  return `code=${error.code}${error.message ? ` message=${error.message}` : ''}`;
}

export function elementFields(video: HTMLVideoElement | null): string[] {
  return video ? [mediaState(video), mediaErrorText(video)] : ['no video element'];
}

/** True while something is loaded or about to be. */
export function hasMediaSource(video: HTMLVideoElement): boolean {
  return video.currentSrc !== '' || isGivenSource(video);
}

/** Takes the element's source away. It holds on to the stream until it is loaded anew. */
export function dropSource(video: HTMLVideoElement): void {
  video.pause();
  video.removeAttribute('src');
  video.replaceChildren();
}

/** Makes a stopped element let go of its stream, unless it was given another one since. */
export function releaseStream(video: HTMLVideoElement): void {
  if (!isGivenSource(video)) video.load();
}

/** How long this element has shown moving pictures. */
export function playedSeconds({ played }: HTMLVideoElement): number {
  let sum = 0;
  for (let i = 0; i < played.length; i++) sum += played.end(i) - played.start(i);
  return sum;
}

export function isGivenSource(video: HTMLVideoElement): boolean {
  const isGiven = video.hasAttribute('src') || video.srcObject !== null || video.querySelector('source');
  return !!isGiven || avplaySessionOf(video) !== null;
}
