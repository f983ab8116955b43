/** Calls to the service bus of webOS televisions. Other hosts have no bus: there every call fails at once. */

export type LunaReply = Readonly<Record<string, unknown>>;

export interface LunaCallOptions {
  /** Stands behind the service's address. */
  readonly method?: string;
  readonly parameters?: LunaReply;
  /** Replies keep coming until the call is cancelled. */
  readonly subscribe?: boolean;
  /** Like the other two, it may run before the call's handle is there. */
  onSuccess?(reply: LunaReply): void;
  onFailure?(reply: LunaReply): void;
  /** After either of the others. */
  onComplete?(reply: LunaReply): void;
}

export interface LunaCall {
  /** No callback runs afterwards. */
  cancel(): void;
}

/** What the television's browser offers: one object for each call. */
interface ServiceBridge {
  onservicecallback: ((answer: string) => void) | null;
  call(address: string, request: string): void;
  cancel(): void;
}

declare global {
  var PalmServiceBridge: (new () => ServiceBridge) | undefined;
}

const UNAVAILABLE = 'PalmServiceBridge unavailable';
const UNREADABLE = 'Invalid Luna response';
const UNSENT = 'PalmServiceBridge call failed';

/** Keeps each call alive until it ends: its caller may not hold on to it. */
const activeCalls = new Set<LunaCall>();

export function hasLunaBridge(): boolean {
  return typeof globalThis.PalmServiceBridge === 'function';
}

/** A plain call ends with its first reply, a subscription when it is cancelled. */
export function callLuna(uri: string, options: LunaCallOptions = {}): LunaCall {
  const call = new BridgeCall(options);
  activeCalls.add(call);
  const { method } = options;
  call.send(uri.replace(/\/$/, '') + (method ? `/${method}` : ''));
  return call;
}

class BridgeCall implements LunaCall {
  private readonly isSubscription: boolean;
  private bridge: ServiceBridge | null = null;

  constructor(private readonly options: LunaCallOptions) {
    this.isSubscription = options.subscribe === true || options.parameters?.subscribe === true;
  }

  send(address: string): void {
    const { parameters } = this.options;
    const request = this.isSubscription ? { ...parameters, subscribe: true } : { ...parameters };
    let failure = UNAVAILABLE;
    try {
      if (!globalThis.PalmServiceBridge || !hasLunaBridge()) throw new Error(UNAVAILABLE);
      this.bridge = new globalThis.PalmServiceBridge();
      this.bridge.onservicecallback = (answer) => this.receive(answer);
      failure = UNSENT;
      this.bridge.call(address, JSON.stringify(request));
    } catch (error) {
      this.end(lunaErrorReply(error, failure));
    }
  }

  cancel(): void {
    const { bridge } = this;
    this.bridge = null;
    activeCalls.delete(this);
    if (!bridge) return;
    bridge.onservicecallback = null;
    try {
      bridge.cancel();
    } catch {
      // the bus has ended it already
    }
  }

  private receive(answer: string): void {
    const reply = parseReply(answer);
    if (this.isSubscription) this.tell(reply);
    else this.end(reply);
  }

  private end(reply: LunaReply): void {
    try {
      this.tell(reply);
    } finally {
      this.cancel();
    }
  }

  private tell(reply: LunaReply): void {
    const { options } = this;
    if (!activeCalls.has(this)) return;
    try {
      if (isLunaError(reply)) options.onFailure?.(reply);
      else options.onSuccess?.(reply);
    } finally {
      options.onComplete?.(reply);
    }
  }
}

function parseReply(answer: string): LunaReply {
  try {
    const reply: unknown = JSON.parse(answer);
    return typeof reply === 'object' && reply !== null
      ? (reply as LunaReply)
      : lunaErrorReply(null, UNREADABLE);
  } catch (error) {
    return lunaErrorReply(error, UNREADABLE);
  }
}

/** A reply that says nothing of either kind is a success. */
function isLunaError({ returnValue, errorCode }: LunaReply): boolean {
  return returnValue === false || (typeof errorCode === 'number' && errorCode !== 0);
}

function lunaErrorReply(error: unknown, otherwise: string): LunaReply {
  const message = error instanceof Error ? error.message : '';
  return { returnValue: false, errorCode: -1, errorText: message || otherwise };
}
