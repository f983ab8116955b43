/** Plays MPEG-TS and FLV streams, live or recorded. */

import type Mpegts from 'mpegts.js';
import { createLogger } from '../../../services/log/logger';
import { wait } from '../../../services/timing/waiting';
import { bufferedEnd, LivePoint } from './live-point';
import type { EngineLoad } from './playback-engine';
import type { StreamConnection } from './stream-probe';

export interface MpegtsPlayer {
  readonly live: LivePoint;
  destroy(): void;
}

/** How much is read ahead of the picture. The browser keeps about 150 MB of video and 12 MB of sound. */
const AHEAD_SECONDS = 120;
const AHEAD_BYTES = 64 * 1024 * 1024;
/** After this many bytes the page first does what else there is to do, above all filling the media buffer. */
const TURN_BYTES = 256 * 1024;
const MAX_TURN_MS = 50;

/** The browser's own words when it is given sound that it can't decode. The picture plays without. */
const UNKNOWN_SOUND = /addSourceBuffer.*'audio\//;

const log = createLogger('Player');

/** The engine's library, loaded on first use. */
export async function loadMpegtsLibrary(): Promise<typeof Mpegts> {
  const { default: mpegts } = await import('mpegts.js');
  mpegts.LoggingControl.applyConfig({ enableDebug: false, enableVerbose: false, enableInfo: false });
  return mpegts;
}

/** Starts the engine. Without one that runs here the element plays the address itself. */
export function loadWithMpegts(
  mpegts: typeof Mpegts | null,
  load: EngineLoad,
  isFlv: boolean,
  connection: StreamConnection,
): MpegtsPlayer | null {
  if (!mpegts?.isSupported()) {
    log.warn('No MPEG-TS engine', 'event=playback.path.direct', load.label, 'reason=mpegts-unsupported');
    connection.close();
    load.playDirectly();
    return null;
  }
  let player: Mpegts.Player | null = null;
  const live = new LivePoint(load.element);
  try {
    player = mpegts.createPlayer(
      { type: isFlv ? 'flv' : 'mpegts', isLive: true, url: load.url },
      { customLoader: pacedLoader(mpegts, load.element, connection, () => live.noteHeld()) },
    );
    player.on(mpegts.Events.ERROR, (type: string, detail: string, info: { msg?: string } | undefined) => {
      if (!load.isCurrent()) return;
      const fields = [`type=${type}`, `detail=${detail}`, info?.msg ?? ''];
      if (detail === mpegts.ErrorDetails.MEDIA_MSE_ERROR && UNKNOWN_SOUND.test(info?.msg ?? '')) {
        log.warn(
          'The browser has no decoder for the sound',
          'event=playback.mpegts.silent',
          load.label,
          ...fields,
        );
        player?.on(mpegts.Events.STATISTICS_INFO, () => forgetSound(player));
        load.soundMissing();
        return;
      }
      log.error('MPEG-TS engine error', 'event=playback.mpegts.error', load.label, ...fields);
      load.fail();
    });
    player.attachMediaElement(load.element);
    player.load();
    load.start('mpegts');
    const destroy = () => {
      live.leave();
      player?.destroy();
    };
    return { live, destroy };
  } catch (error) {
    log.warn('MPEG-TS engine failed to start', 'event=playback.mpegts.init.failed', load.label, error);
    live.leave();
    player?.destroy();
    connection.close();
    load.playDirectly();
    return null;
  }
}

/** The engine goes on keeping the sound for a decoder that never comes: hundreds of megabytes in an evening. */
function forgetSound(player: unknown): void {
  const { _player_engine: engine } = player as {
    _player_engine?: { _mse_controller?: { _pendingSegments?: { audio: unknown[] } } };
  };
  engine?._mse_controller?._pendingSegments?.audio.splice(0);
}

/**
 * The loader class for one player of the engine: it goes on with the connection that was looked into, and reads no
 * faster than is watched. The engine itself reads as fast as the server sends; a recording then fills the browser's
 * media buffer within seconds, and the engine stops loading for good.
 */
export function pacedLoader(
  mpegts: typeof Mpegts,
  element: HTMLVideoElement,
  opened: StreamConnection,
  onHeld = () => {},
): Mpegts.CustomLoaderConstructor {
  const { kIdle, kConnecting, kBuffering, kComplete, kError } = mpegts.LoaderStatus;

  return class extends mpegts.BaseLoader {
    private connection: StreamConnection | null = null;

    constructor() {
      super('paced-loader');
      this._needStash = true;
    }

    override open(_source: Mpegts.MediaSegment, range: Mpegts.Range): void {
      this._status = kConnecting;
      void this.load(range.from);
    }

    override abort(): void {
      this.connection?.close();
      this._status = kComplete;
    }

    override destroy(): void {
      this.connection?.close();
      this._status = kIdle;
      super.destroy();
    }

    private async load(from: number): Promise<void> {
      const isOpen = opened.isOpen && from === 0;
      const connection = isOpen ? opened : opened.again();
      this.connection = connection;
      let received = 0;
      try {
        if (!isOpen) {
          const { ok, status, statusText } = await connection.open(from);
          if (!ok) {
            connection.close();
            this.report(mpegts.LoaderErrors.HTTP_STATUS_CODE_INVALID, status, statusText);
            return;
          }
        }
        this._status = kBuffering;
        let turnAt = TURN_BYTES;
        for await (const piece of pieces(connection)) {
          if (connection.isClosed) return;
          this.onDataArrival(piece.buffer, from + received, received + piece.length);
          received += piece.length;
          if (received < turnAt) continue;
          turnAt = received + TURN_BYTES;
          await idle();
          while (isFarAhead(element, received) && !connection.isClosed) {
            onHeld();
            await wait(250);
          }
        }
      } catch (error) {
        if (connection.isClosed) return;
        const { name, message } = error as Error;
        if (received === 0) {
          this.report(mpegts.LoaderErrors.EXCEPTION, -1, message);
          return;
        }
        // What has come still plays; the end of the stream then tells the player that the connection is gone.
        log.warn('Stream connection broke', 'event=playback.mpegts.broken', `bytes=${received}`, name);
      }
      if (connection.isClosed) return;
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
async function* pieces(connection: StreamConnection): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  for await (const chunk of connection.chunks()) {
    for (let at = 0; at < chunk.length; at += TURN_BYTES) yield chunk.slice(at, at + TURN_BYTES);
  }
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
