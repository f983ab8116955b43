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
const PAUSE_MS = 250;
/** After so many bytes the page gets its turn: data that is there already never waits by itself. */
const TURN_BYTES = 512 * 1024;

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
        const reader = response.body.getReader();
        let turnAt = TURN_BYTES;
        for (;;) {
          while (isFarAhead(element, received)) await pause(PAUSE_MS, signal);
          const { value, done } = await reader.read();
          signal.throwIfAborted();
          if (done) break;
          this._status = kBuffering;
          const chunk = value.buffer as ArrayBuffer;
          this.onDataArrival(chunk, from + received, received + chunk.byteLength);
          received += chunk.byteLength;
          if (received >= turnAt) {
            turnAt = received + TURN_BYTES;
            await pause(0, signal);
          }
        }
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

function isFarAhead(element: HTMLVideoElement, received: number): boolean {
  const { buffered, currentTime } = element;
  if (buffered.length === 0) return false;
  const end = buffered.end(buffered.length - 1);
  const ahead = end - currentTime;
  // The stream began at 0, so its average rate tells how many bytes the lead is worth.
  return ahead >= AHEAD_SECONDS || received * (ahead / end) >= AHEAD_BYTES;
}

function pause(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const stop = () => {
      clearTimeout(timer);
      reject(signal.reason);
    };
    const timer = setTimeout(() => {
      signal.removeEventListener('abort', stop);
      resolve();
    }, ms);
    signal.addEventListener('abort', stop, { once: true });
  });
}
