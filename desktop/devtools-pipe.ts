/** Speaks the browser's DevTools protocol over a pair of pipes: no port that others could reach. */

import type { Readable, Writable } from 'node:stream';

type Params = Record<string, unknown>;
type Handler = (params: Params, sessionId: string | undefined) => void;

interface Message {
  id?: number;
  method?: string;
  params?: Params;
  result?: Params;
  error?: { message: string };
  sessionId?: string;
}

/**
 * Replies find their call by id, events their handler by method name, so replies may arrive in any
 * order.
 */
export class DevToolsPipe {
  private nextId = 1;
  private readonly waiting = new Map<number, (message: Message) => void>();
  private readonly handlers = new Map<string, Handler>();

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    // Holds the unfinished tail between chunks, as each message ends with a NUL: '{"id":1}\0{"id"'
    // yields one message and keeps '{"id"' for the next chunk.
    let rest = '';
    input.setEncoding('utf8');
    input.on('data', (text: string) => {
      const messages = (rest + text).split('\0');
      rest = messages.pop() ?? '';
      for (const message of messages) this.receive(JSON.parse(message) as Message);
    });
    // A closed browser ends both pipes; whoever waits for its process learns of it there.
    output.on('error', () => {});
    input.on('error', () => {});
  }

  /**
   * A second handler for the same event replaces the first.
   */
  on(event: string, handler: Handler): void {
    this.handlers.set(event, handler);
  }

  send(method: string, params: Params = {}, sessionId?: string): Promise<Params> {
    const id = this.nextId++;
    return new Promise((resolve, reject) => {
      // Registered before the write, so that the reply finds its entry.
      this.waiting.set(id, ({ error, result = {} }) => {
        if (error) reject(new Error(`${method}: ${error.message}`));
        else resolve(result);
      });
      // JSON.stringify leaves out an undefined sessionId; the command then goes to the browser
      // itself instead of an attached page.
      this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  /**
   * A message with an id settles its call once and is forgotten; events without a handler are
   * dropped.
   */
  private receive(message: Message): void {
    if (message.id !== undefined) {
      this.waiting.get(message.id)?.(message);
      this.waiting.delete(message.id);
    } else if (message.method) {
      this.handlers.get(message.method)?.(message.params ?? {}, message.sessionId);
    }
  }
}
