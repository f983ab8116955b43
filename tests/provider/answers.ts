/** How the sample provider misbehaves: answers that a test or a curious person sets for single paths. */

/** Replaces or disturbs what a path normally answers. Everything left out stays as it would be. */
export interface Answer {
  /** Another status; without a `body` of its own it comes with a short text. */
  status?: number;
  headers?: Record<string, string>;
  body?: string | Uint8Array;
  /** Sends the client on to another address. */
  redirect?: string;
  /** Milliseconds before the headers go out. */
  delayMs?: number;
  /** 'headers': the request is never answered. 'body': the headers come, then nothing. */
  stall?: 'headers' | 'body';
  /** The body is sent over and over without end. */
  endless?: boolean;
  /** The body goes out in pieces of this many bytes, one a turn. */
  chunkBytes?: number;
  /** Slows the body down. */
  bytesPerSecond?: number;
  /** The connection ends in the middle of the body, after so many bytes. */
  dropAfterBytes?: number;
  /** The connection is reset after so many milliseconds. */
  dropAfterMs?: number;
  /** After so many bytes nothing more comes, though the connection stays open. */
  silentAfterBytes?: number;
  /** The response ends properly, though early, after so many milliseconds. */
  endAfterMs?: number;
  /** Only the next so many requests get this answer. */
  times?: number;
}

interface Rule {
  pattern: string;
  test: RegExp;
  answer: Answer;
  left: number;
}

/**
 * The answers in force. A pattern is a path, with `*` for any text; one with a `?` or `=` is compared with
 * path and query, any other with the path alone. The newest fitting one counts.
 */
export class AnswerTable {
  private rules: Rule[] = [];

  set(pattern: string, answer: Answer | null): void {
    this.rules = this.rules.filter((rule) => rule.pattern !== pattern);
    if (answer === null) return;
    const parts = pattern.split('*').map((part) => part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'));
    this.rules.unshift({
      pattern,
      test: new RegExp(`^${parts.join('.*')}$`),
      answer,
      left: answer.times ?? Number.POSITIVE_INFINITY,
    });
  }

  clear(): void {
    this.rules = [];
  }

  /** The answer for one request, which counts against its `times`. */
  take(path: string, search: string): Answer | null {
    const rule = this.rules.find(
      ({ pattern, test, left }) => left > 0 && test.test(/[?=]/.test(pattern) ? path + search : path),
    );
    if (!rule) return null;
    rule.left -= 1;
    return rule.answer;
  }
}
