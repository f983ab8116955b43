/**
 * What the video element shows and tells of a film that it doesn't play itself: the values of a media element, and
 * the events that go with their changes.
 */

import { EventQueue } from './event-queue';

const { HAVE_METADATA, HAVE_CURRENT_DATA, HAVE_ENOUGH_DATA, NETWORK_IDLE, NETWORK_LOADING } =
  HTMLMediaElement;

export interface PictureSize {
  /** Pixels, 0 while unknown. */
  videoWidth: number;
  videoHeight: number;
}

export class ShownFilm implements PictureSize {
  /** Seconds, NaN while unknown. */
  duration = Number.NaN;
  ended = false;
  readyState = 0;
  networkState = 0;
  error: { code: number; message: string } | null = null;
  videoWidth = 0;
  videoHeight = 0;
  private hasFirstFrame = false;
  private readonly events = new EventQueue();

  constructor(private readonly element: HTMLVideoElement) {}

  /** Heard once whoever caused it is done. */
  fire(name: string): void {
    this.after(() => this.element.dispatchEvent(new Event(name)));
  }

  /** Runs a step when the events before it have been heard. */
  after(step: () => void): void {
    this.events.add(step);
  }

  /** The element plays by itself again: what is still to be heard of the film isn't. */
  end(): void {
    this.events.clear();
    this.element.dispatchEvent(new Event('emptied'));
  }

  setLoading(isLoading: boolean): void {
    this.networkState = isLoading ? NETWORK_LOADING : NETWORK_IDLE;
  }

  setFacts(seconds: number, { videoWidth, videoHeight }: PictureSize): void {
    Object.assign(this, { duration: seconds, videoWidth, videoHeight, readyState: HAVE_METADATA });
    this.fire('durationchange');
    if (videoWidth && videoHeight) this.fire('resize');
  }

  showFirstFrame(): void {
    if (this.hasFirstFrame) return;
    this.hasFirstFrame = true;
    this.readyState = Math.max(this.readyState, HAVE_CURRENT_DATA);
    this.fire('loadeddata');
    this.fire('canplay');
  }

  leavePlace(): void {
    this.readyState = Math.min(this.readyState, HAVE_METADATA);
  }

  reachPlace(isBuffering: boolean): void {
    this.readyState = isBuffering ? HAVE_CURRENT_DATA : HAVE_ENOUGH_DATA;
    this.fire('timeupdate');
    this.fire('seeked');
  }

  waitForData(): void {
    this.readyState = Math.min(this.readyState, HAVE_CURRENT_DATA);
    this.fire('waiting');
  }

  haveData(): void {
    if (this.hasFirstFrame) this.readyState = HAVE_ENOUGH_DATA;
  }

  fail(code: number, message: string): void {
    this.error = { code, message };
    this.fire('error');
  }
}
