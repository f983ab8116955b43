/** Reads a JSON array while it arrives, element by element, so that no listing has to fit into memory whole. */

import { FetchTextError, readBody, requestBody, withinTime } from './bounded-request';

export interface JsonArrayStreamOptions {
  /** Longest wait for the next bytes. */
  readonly idleTimeoutMs: number;
  /** Longest time for the whole array. */
  readonly maxMs: number;
  readonly signal?: AbortSignal;
}

/** The listing broke off: it may be whole the next time, unlike one that is no array at all. */
export class ArrayCutOffError extends FetchTextError {
  constructor() {
    super('invalid_content', 'The JSON array was cut off');
  }
}

/** Returns the number of bytes received. */
export function fetchJsonArrayStream(
  url: string,
  onElement: (element: unknown) => void,
  { idleTimeoutMs, maxMs, signal }: JsonArrayStreamOptions,
): Promise<number> {
  return withinTime(maxMs, signal, async (limits) => {
    limits.limit('idle', idleTimeoutMs);
    const response = await requestBody(url, limits);
    const splitter = new JsonArrayStreamSplitter(onElement);
    const decoder = new TextDecoder();
    let received = 0;
    for await (const piece of readBody(response, 'Response cannot be read as it arrives')) {
      limits.limit('idle', idleTimeoutMs);
      received += piece.byteLength;
      splitter.push(decoder.decode(piece, { stream: true }));
    }
    splitter.push(decoder.decode());
    splitter.end();
    return received;
  });
}

const QUOTE = 0x22;
const COMMA = 0x2c;
const BACKSLASH = 0x5c;
const OPEN_BRACKET = 0x5b;
const CLOSE_BRACKET = 0x5d;
const OPEN_BRACE = 0x7b;
const CLOSE_BRACE = 0x7d;

/** Cuts a text that comes in pieces into the elements of its top-level array. */
export class JsonArrayStreamSplitter {
  private started = false;
  private ended = false;
  private inElement = false;
  private inString = false;
  private escaped = false;
  /** Brackets open inside the element. */
  private depth = 0;
  /** The element's text from earlier pieces. */
  private carried = '';

  constructor(private readonly onElement: (element: unknown) => void) {}

  push(text: string): void {
    let start = 0; // of the element's text in this piece
    for (let index = 0; index < text.length; index++) {
      const unit = text.charCodeAt(index);
      if (this.inString) {
        if (this.escaped) this.escaped = false;
        else if (unit === BACKSLASH) this.escaped = true;
        else if (unit === QUOTE) {
          this.inString = false;
          if (this.depth === 0) this.finish(text.slice(start, index + 1));
        }
        continue;
      }
      if (!this.inElement) {
        if (!this.startsElement(unit)) continue;
        this.inElement = true;
        start = index;
      }
      if (unit === QUOTE) this.inString = true;
      else if (unit === OPEN_BRACE || unit === OPEN_BRACKET) this.depth += 1;
      else if (unit === CLOSE_BRACE || unit === CLOSE_BRACKET) {
        if (this.depth === 0) {
          this.finish(text.slice(start, index));
          this.ended = true;
        } else {
          this.depth -= 1;
          if (this.depth === 0) this.finish(text.slice(start, index + 1));
        }
      } else if (this.depth === 0 && (unit === COMMA || isBlank(unit))) this.finish(text.slice(start, index));
    }
    if (this.inElement) this.carried += text.slice(start);
  }

  end(): void {
    if (!this.ended) throw new ArrayCutOffError();
  }

  /** Outside an element: takes what stands around elements, and says whether one begins here. */
  private startsElement(unit: number): boolean {
    if (isBlank(unit)) return false;
    if (!this.started) {
      if (unit !== OPEN_BRACKET) throw invalidContent('Response is not a JSON array');
      this.started = true;
      return false;
    }
    if (this.ended) throw invalidContent('Text after the JSON array');
    if (unit === CLOSE_BRACKET) this.ended = true;
    return unit !== CLOSE_BRACKET && unit !== COMMA;
  }

  private finish(rest: string): void {
    const text = this.carried + rest;
    this.carried = '';
    this.inElement = false;
    this.onElement(JSON.parse(text));
  }
}

/** Space, line feed, carriage return, tab, or a byte-order mark. */
function isBlank(unit: number): boolean {
  return unit === 0x20 || unit === 0x0a || unit === 0x0d || unit === 0x09 || unit === 0xfeff;
}

function invalidContent(message: string): FetchTextError {
  return new FetchTextError('invalid_content', message);
}
