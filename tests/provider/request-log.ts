/** What the sample provider was asked for, and which streams are being watched right now. */

import type { IncomingHttpHeaders } from 'node:http';

export interface LoggedRequest {
  method: string;
  path: string;
  /** With its question mark, or empty. */
  search: string;
  headers: IncomingHttpHeaders;
  /** Milliseconds since 1970. */
  startedAt: number;
  /** Absent until the headers are sent. */
  status?: number;
  /** Bytes of the body handed to the connection so far. */
  bytes: number;
  /** The connection still serves this request. */
  open: boolean;
  /** The channel, film or episode that the request plays: its number as text. Absent for everything else. */
  stream?: string;
}

export class RequestLog {
  readonly entries: LoggedRequest[] = [];

  add(entry: LoggedRequest): LoggedRequest {
    this.entries.push(entry);
    return entry;
  }

  clear(): void {
    this.entries.splice(0, this.entries.length, ...this.entries.filter((entry) => entry.open));
  }

  /** Numbers of the streams with an open connection, one for each connection. */
  openStreams(): string[] {
    return this.entries.flatMap(({ open, stream }) => (open && stream !== undefined ? [stream] : []));
  }

  /** The requests for one path, as in an answer's pattern but without `*`. */
  to(path: string): LoggedRequest[] {
    return this.entries.filter((entry) => entry.path === path);
  }
}
