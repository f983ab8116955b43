/** The film player of Tizen televisions, as far as it is used, and calls to it that never throw. */

import { asRecord } from '../../services/json-values';
import { createLogger } from '../../services/log/logger';

type Done = () => void;
type Failed = (error: unknown) => void;

export interface AvplayPlayer {
  open(url: string): void;
  setListener(listener: AvplayListener): void;
  setDisplayMethod(method: string): void;
  /** On a screen that is 1920 wide. */
  setDisplayRect(x: number, y: number, width: number, height: number): void;
  prepareAsync(onDone: Done, onFailed: Failed): void;
  play(): void;
  pause(): void;
  stop(): void;
  close(): void;
  suspend(): void;
  /** Older televisions have only the second, some neither. */
  restoreAsync?(url: null, resumeAt: number, prepare: boolean, onDone: Done, onFailed: Failed): void;
  restore?(url: null, resumeAt: number, prepare: boolean): void;
  seekTo(ms: number, onDone: Done, onFailed: Failed): void;
  /** In ms, like the position. */
  getDuration(): number;
  getCurrentTime(): number;
  getState(): string;
  getCurrentStreamInfo?(): AvplayStream[];
  getTotalTrackInfo(): AvplayStream[];
  setSelectTrack(type: 'AUDIO' | 'TEXT', index: number): void;
  /** Whether the player keeps its own subtitles to itself. */
  setSilentSubtitle(isSilent: boolean): void;
}

export interface AvplayStream {
  index: number;
  type: string;
  /** A JSON text. */
  extra_info: string;
}

export interface AvplayListener {
  onbufferingstart(): void;
  onbufferingprogress(percent: number): void;
  onbufferingcomplete(): void;
  oncurrentplaytime(ms: number): void;
  onstreamcompleted(): void;
  onevent(type: string, data: string): void;
  onerror(error: unknown): void;
  onerrormsg(error: unknown, message: string): void;
  onsubtitlechange(duration: number, text: string): void;
  ondrmevent(event: unknown): void;
  onresourceconflicted(): void;
}

const log = createLogger('Player');

export class GuardedPlayer {
  private isOpen = true;

  constructor(
    readonly api: AvplayPlayer,
    /** The session's state, for the log. */
    readonly describe: () => string,
  ) {}

  /** False when the player refused. */
  call(name: string, run: (api: AvplayPlayer) => void): boolean {
    try {
      run(this.api);
      log.info(`avplay ${name}`);
      return true;
    } catch (error) {
      log.warn(`avplay ${name} failed`, errorText(error), this.describe());
      return false;
    }
  }

  /** The value that stands in when the player has none. */
  read<T>(name: string, fallback: T, get: (api: AvplayPlayer) => T): T {
    try {
      return get(this.api);
    } catch (error) {
      log.warn(`avplay ${name} failed`, errorText(error));
      return fallback;
    }
  }

  /** For what the player is to call: of a film that was left it may say what it likes. */
  whileOpen<Args extends unknown[]>(handle: (...args: Args) => void): (...args: Args) => void {
    return (...args) => {
      if (this.isOpen) handle(...args);
    };
  }

  /** For good. */
  close(): void {
    this.isOpen = false;
    this.call('stop', (api) => api.stop());
    this.call('close', (api) => api.close());
  }
}

/** What the player adds to a stream or track; anything but a JSON object counts as nothing. */
export function extraInfo({ extra_info }: AvplayStream): Record<string, unknown> {
  try {
    return asRecord(JSON.parse(extra_info));
  } catch {
    return {};
  }
}

/** What the player throws and reports are texts, errors, or objects that look like errors. */
export function errorText(error: unknown): string {
  if (typeof error !== 'object' || error === null) return String(error);
  const { name, message } = error as Partial<Error>;
  return [name, message].filter(Boolean).join(': ') || 'unknown';
}

/** As a media element tells a lost connection, a stream that it can't play, and a damaged one apart. */
export function errorCode(reason: string): number {
  if (/CONNECTION|NETWORK|SEEK|TIMEOUT|HTTP/i.test(reason)) return MediaError.MEDIA_ERR_NETWORK;
  if (/NOT_SUPPORTED|INVALID_URI|NO_SUCH_FILE|UNSUPPORTED/i.test(reason)) {
    return MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED;
  }
  return MediaError.MEDIA_ERR_DECODE;
}
