/** What the element can't tell of a live stream that comes as one endless file: where its live point is. In seconds. */

/** What a server sends at once has come by then. */
const START_SECS = 5;

export class LivePoint {
  /** How far the server sends ahead of the picture. What it is behind beyond that is the viewer's doing. */
  delay = 0;
  /** When the reading of a paused stream first stood still, and the position that was live then. */
  private held: { at: number; position: number } | null = null;
  private readonly start = new AbortController();

  constructor(private readonly element: HTMLVideoElement) {
    const { signal } = this.start;
    element.addEventListener('pause', () => this.start.abort(), { signal });
    element.addEventListener(
      'timeupdate',
      () => {
        this.delay = Math.max(this.delay, bufferedEnd(element) - element.currentTime);
        if (element.currentTime > START_SECS) this.start.abort();
      },
      { signal },
    );
  }

  /** The element has another stream from now on. */
  leave(): void {
    this.start.abort();
  }

  /** Nothing is read for now; what is on moves on. */
  noteHeld(): void {
    this.held ??= { at: Date.now(), position: bufferedEnd(this.element) };
  }

  /** By how much the newest data is older than what is on. */
  lag(): number {
    if (!this.held) return 0;
    const livePoint = this.held.position + (Date.now() - this.held.at) / 1000;
    return Math.max(0, livePoint - bufferedEnd(this.element));
  }
}

export function bufferedEnd({ buffered }: HTMLVideoElement): number {
  return buffered.length > 0 ? buffered.end(buffered.length - 1) : 0;
}
