/** What the loads of playlists and guides tell of themselves: how far they came, and how they failed. */

import { FetchTextError } from '../services/net/bounded-request';

export interface LoadFailureDetails {
  /** How far the load came. */
  stage: 'fetch' | 'read' | 'decode_parse' | 'finish';
  reason: 'timeout' | 'http' | 'exception';
  inputBytes: number;
  /** Pieces of the body. */
  chunks: number;
  elapsedMs: number;
}

export type LoadTransport = 'stream' | 'array_buffer';

/** A failed load. Its details come through to the page, where `loadFailureOf` reads them. */
export class LoadError<Details extends LoadFailureDetails> extends Error {
  constructor(
    cause: unknown,
    readonly details: Details,
  ) {
    super(cause instanceof Error ? cause.message : String(cause));
  }
}

/** Null when the error says nothing about a load: the worker itself may have failed. */
export function loadFailureOf<Details extends LoadFailureDetails>(
  error: unknown,
  name: string,
): Details | null {
  const isExplained = error instanceof Error && error.name === name && 'details' in error;
  return isExplained ? (error.details as Details) : null;
}

/** One reading of a body while it arrives. */
export class LoadCourse {
  stage: LoadFailureDetails['stage'] = 'fetch';
  transport: LoadTransport = 'stream';
  inputBytes = 0;
  chunks = 0;
  private readonly startedAt = performance.now();
  private nextProgressAt: number;

  /** @param stepBytes how much has to come until the page should hear of it again */
  constructor(private readonly stepBytes: number) {
    this.nextProgressAt = stepBytes;
  }

  get elapsedMs(): number {
    return Math.round(performance.now() - this.startedAt);
  }

  /** True when so much has come that the page should hear of it. */
  count(piece: Uint8Array): boolean {
    this.inputBytes += piece.length;
    this.chunks++;
    if (this.inputBytes < this.nextProgressAt) return false;
    this.nextProgressAt = (Math.floor(this.inputBytes / this.stepBytes) + 1) * this.stepBytes;
    return true;
  }

  failure(error: unknown): LoadFailureDetails {
    const { stage, inputBytes, chunks, elapsedMs } = this;
    const code = error instanceof FetchTextError ? error.code : null;
    const reason = code === 'timeout' || code === 'http' ? code : 'exception';
    return { stage, reason, inputBytes, chunks, elapsedMs };
  }
}
