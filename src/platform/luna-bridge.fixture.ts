/** A service bus for tests: it notes what is asked, and the test answers when it likes. */

import { onTestFinished } from 'vitest';
import type { LunaReply } from './luna-bridge';

/** One request, with the service's part of the address left out: "start", "sendDrmMessage". */
export interface BusCall {
  readonly address: string;
  readonly method: string;
  readonly request: LunaReply;
  isOpen: boolean;
  /** Null stands for an answer that is no object. */
  answer(reply: LunaReply | null): void;
}

/** Until the test ends. What `replyTo` gives is answered in a later turn, as the platform does. */
export function startFakeBus(replyTo: (call: BusCall) => LunaReply | undefined = () => undefined): BusCall[] {
  const calls: BusCall[] = [];
  globalThis.PalmServiceBridge = class {
    onservicecallback: ((answer: string) => void) | null = null;
    private made: BusCall | null = null;

    call(address: string, request: string): void {
      const call: BusCall = {
        address,
        method: address.slice(address.lastIndexOf('/') + 1),
        request: JSON.parse(request),
        isOpen: true,
        answer: (reply) => this.onservicecallback?.(JSON.stringify(reply)),
      };
      this.made = call;
      calls.push(call);
      const reply = replyTo(call);
      if (reply) queueMicrotask(() => call.answer(reply));
    }

    cancel(): void {
      if (this.made) this.made.isOpen = false;
    }
  };
  onTestFinished(() => {
    globalThis.PalmServiceBridge = undefined;
  });
  return calls;
}
