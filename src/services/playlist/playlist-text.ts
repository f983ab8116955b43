/** From the bytes of a playlist to its text, and from the text to its lines. */

export interface TextEncoding {
  encoding: 'utf-8' | 'utf-16le' | 'utf-16be';
  /** Length of the byte-order mark. */
  skip: number;
}

const BYTE_ORDER_MARKS: readonly (readonly [encoding: TextEncoding['encoding'], mark: readonly number[]])[] =
  [
    ['utf-16le', [0xff, 0xfe]],
    ['utf-16be', [0xfe, 0xff]],
    ['utf-8', [0xef, 0xbb, 0xbf]],
  ];

/** The encoding that the first bytes tell; null while more are needed. `final`: no more will come. */
export function sniffTextEncoding(bytes: Uint8Array, final: boolean): TextEncoding | null {
  let undecided = false;
  for (const [encoding, mark] of BYTE_ORDER_MARKS) {
    if (!mark.every((byte, index) => index >= bytes.length || bytes[index] === byte)) continue;
    if (bytes.length >= mark.length) return { encoding, skip: mark.length };
    undecided = true;
  }
  return undecided && !final ? null : { encoding: 'utf-8', skip: 0 };
}

function newDecoder(encoding: string): TextDecoder {
  return new TextDecoder(encoding, { ignoreBOM: true });
}

/** The text of a whole playlist. Malformed input becomes U+FFFD. */
export function decodePlaylistBytes(bytes: Uint8Array): string {
  const { encoding, skip } = sniffTextEncoding(bytes, true)!;
  const end = encoding === 'utf-8' ? bytes.length : bytes.length - (bytes.length % 2);
  return newDecoder(encoding).decode(bytes.subarray(skip, end));
}

/** Decodes bytes as they arrive; waits for the byte-order mark, which may come in pieces, too. */
export class BomTextDecoder {
  private decoder: TextDecoder | null = null;
  private prefix = new Uint8Array(0);

  constructor(private readonly consume: (text: string) => void) {}

  write(bytes: Uint8Array): void {
    if (this.decoder) this.emit(this.decoder.decode(bytes, { stream: true }));
    else this.start(bytes, false);
  }

  finish(): void {
    if (!this.decoder) this.start(new Uint8Array(0), true);
    this.emit(this.decoder?.decode() ?? '');
  }

  private start(bytes: Uint8Array, final: boolean): void {
    const all = new Uint8Array(this.prefix.length + bytes.length);
    all.set(this.prefix);
    all.set(bytes, this.prefix.length);
    this.prefix = all;
    const found = sniffTextEncoding(all, final);
    if (!found) return;
    this.decoder = newDecoder(found.encoding);
    this.prefix = new Uint8Array(0);
    this.emit(this.decoder.decode(all.subarray(found.skip), { stream: true }));
  }

  private emit(text: string): void {
    if (text) this.consume(text);
  }
}

/** Cuts text that arrives in pieces into lines; LF, CR and CR LF each end one. */
export class LineSplitter {
  /** Received after the last break. Grows as a rope, so that a text without breaks costs no copying. */
  private rest = '';
  private afterCr = false;

  constructor(private readonly onLine: (line: string) => void) {}

  write(text: string): void {
    let start = this.afterCr && text.startsWith('\n') ? 1 : 0;
    let lf = text.indexOf('\n', start);
    let cr = text.indexOf('\r', start);
    while (lf >= 0 || cr >= 0) {
      const atCr = cr >= 0 && (lf < 0 || cr < lf);
      const end = atCr ? cr : lf;
      const line = text.slice(start, end);
      start = atCr && lf === cr + 1 ? end + 2 : end + 1;
      if (atCr) cr = text.indexOf('\r', start);
      if (lf >= 0 && lf < start) lf = text.indexOf('\n', start);
      if (this.rest) {
        const whole = this.rest + line;
        this.rest = '';
        this.onLine(whole);
      } else this.onLine(line);
    }
    if (text) this.afterCr = text.endsWith('\r');
    if (start < text.length) this.rest += text.slice(start);
  }

  finish(): void {
    const last = this.rest;
    this.rest = '';
    if (last) this.onLine(last);
  }
}
