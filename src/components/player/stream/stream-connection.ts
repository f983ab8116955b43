/** One connection to a stream: looked into first, then read from its beginning or given up. */

import { fetchAddress } from '../../../services/net/credentials';

export class StreamConnection {
  private readonly request = new AbortController();
  /** What was looked at, for the reader that comes after. */
  private readonly opening: Uint8Array<ArrayBuffer>[] = [];
  private reader: ReadableStreamDefaultReader<Uint8Array<ArrayBuffer>> | null = null;

  constructor(private readonly url: string) {}

  get isClosed(): boolean {
    return this.request.signal.aborted;
  }

  /** Asks the server; `from` leaves out so many bytes. */
  async open(from = 0): Promise<Response> {
    const headers: HeadersInit = from > 0 ? { Range: `bytes=${from}-` } : {};
    const response = await fetchAddress(this.url, { headers, signal: this.request.signal });
    this.reader = response.body?.getReader() ?? null;
    return response;
  }

  /** At least so many of the first bytes, unless there are fewer. */
  async peek(length: number): Promise<Uint8Array> {
    const seen = () => this.opening.reduce((total, chunk) => total + chunk.length, 0);
    while (seen() < length) {
      const chunk = await this.read();
      if (!chunk) break;
      this.opening.push(chunk);
    }
    return new Uint8Array(await new Blob(this.opening).arrayBuffer());
  }

  async *chunks(): AsyncGenerator<Uint8Array<ArrayBuffer>> {
    yield* this.opening.splice(0);
    for (let chunk = await this.read(); chunk; chunk = await this.read()) yield chunk;
  }

  close(): void {
    this.request.abort();
  }

  private async read(): Promise<Uint8Array<ArrayBuffer> | undefined> {
    return (await this.reader?.read())?.value;
  }
}
