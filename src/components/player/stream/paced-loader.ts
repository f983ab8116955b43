/**
 * Reads a stream for the MPEG-TS engine, no faster than it is watched. The engine itself reads as fast as
 * the server sends; a recording then fills the browser's media buffer within seconds, and the engine stops
 * loading for good.
 */

import type Mpegts from 'mpegts.js';
import { createLogger } from '../../../services/log/logger';
import { fetchAddress } from '../../../services/net/credentials';

type MpegtsLibrary = typeof Mpegts;

/** How much is read ahead of the picture. The browser keeps about 150 MB of video and 12 MB of sound. */
const AHEAD_SECONDS = 120;
const AHEAD_BYTES = 64 * 1024 * 1024;
/** After so many bytes the page first does what else there is to do, above all filling the media buffer. */
const TURN_BYTES = 256 * 1024;
const MAX_TURN_MS = 50;

const log = createLogger('Player');

/** The loader class for one player of the engine. */
export function pacedLoader(
  mpegts: MpegtsLibrary,
  element: HTMLVideoElement,
): Mpegts.CustomLoaderConstructor {
  const { kIdle, kConnecting, kBuffering, kComplete, kError } = mpegts.LoaderStatus;

  return class extends mpegts.BaseLoader {
    private readonly request = new AbortController();

    constructor() {
      super('paced-loader');
      this._needStash = true;
    }

    override open(source: Mpegts.MediaSegment, range: Mpegts.Range): void {
      this._status = kConnecting;
      void this.load(source.url, range.from);
    }

    override abort(): void {
      this.request.abort();
      this._status = kComplete;
    }

    override destroy(): void {
      this.request.abort();
      this._status = kIdle;
      super.destroy();
    }

    private async load(url: string, from: number): Promise<void> {
      const { signal } = this.request;
      let received = 0;
      try {
        const headers: HeadersInit = from > 0 ? { Range: `bytes=${from}-` } : {};
        const response = await fetchAddress(url, { headers, signal });
        if (!response.ok || !response.body) {
          this.report(mpegts.LoaderErrors.HTTP_STATUS_CODE_INVALID, response.status, response.statusText);
          return;
        }
        this._status = kBuffering;
        let turnAt = TURN_BYTES;
        for await (const piece of pieces(response.body)) {
          signal.throwIfAborted();
          this.onDataArrival(piece.buffer, from + received, received + piece.length);
          received += piece.length;
          if (received < turnAt) continue;
          turnAt = received + TURN_BYTES;
          await idle();
          while (isFarAhead(element, received) && !signal.aborted) await pause(250);
        }
        signal.throwIfAborted();
      } catch (error) {
        if (signal.aborted) return;
        const { name, message } = error as Error;
        if (received === 0) {
          this.report(mpegts.LoaderErrors.EXCEPTION, -1, message);
          return;
        }
        // What has come still plays; the end of the stream then tells the player that the connection is gone.
        log.warn('Stream connection broke', 'event=playback.mpegts.broken', `bytes=${received}`, name);
      }
      this._status = kComplete;
      this.onComplete(from, from + received - 1);
    }

    private report(type: string, code: number, msg: string): void {
      this._status = kError;
      // The library's types take the table of errors for one of its entries.
      this.onError(type as unknown as Mpegts.LoaderErrors, { code, msg });
    }
  };
}

/** What arrives at once may be megabytes, which the engine would convert in one go while the page stands still. */
async function* pieces(body: ReadableStream<Uint8Array>): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  for await (const chunk of body) {
    for (let at = 0; at < chunk.length; at += TURN_BYTES) yield chunk.slice(at, at + TURN_BYTES);
  }
}

function bufferedEnd({ buffered }: HTMLVideoElement): number {
  return buffered.length > 0 ? buffered.end(buffered.length - 1) : 0;
}

function isFarAhead(element: HTMLVideoElement, received: number): boolean {
  const end = bufferedEnd(element);
  const ahead = end - element.currentTime;
  // The stream began at 0, so its average rate tells how many bytes the lead is worth.
  return ahead >= AHEAD_SECONDS || (end > 0 && received * (ahead / end) >= AHEAD_BYTES);
}

function idle(): Promise<unknown> {
  return new Promise((resolve) => requestIdleCallback(resolve, { timeout: MAX_TURN_MS }));
}

function pause(ms: number): Promise<unknown> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
