/**
 * Lets a phone send a source to this screen. A relay hands out a short code; the phone opens a page with it, seals
 * the source for this screen's key and leaves it at the relay, where it is fetched. Nobody between can read it.
 */

import { CONFIG } from '../../config/config';
import { platform } from '../../platform/platform';
import { isFiniteNumber, isRecord, isText } from '../json-values';
import { createLogger } from '../log/logger';
import { FetchTextError, fetchWithTimeout } from '../net/fetch-text';
import { wait } from '../timing/waiting';
import type { PairingPayload } from './pairing-box';

export type PairingState =
  | { state: 'starting' | 'unavailable' | 'expired' }
  /** The link is the page's address with the code in it. */
  | { state: 'ready'; code: string; link: string };

export interface PairingOptions {
  onChange(state: PairingState): void;
  onSource(payload: PairingPayload): void;
  relayUrl?: string;
  siteUrl?: string;
  pollMs?: number;
  now?: () => number;
}

/** The relay's answer to a new public key. */
interface PairingCode {
  code: string;
  pollSecret: string;
  /** Seconds. */
  expiresIn: number;
}

/** A phone may have sent its source just before the code's end. */
const GRACE_MS = 30_000;

const log = createLogger('Pairing');

/** A phone may send its source to every host but a plain browser, where typing is no trouble. */
export function pairingSupported(): boolean {
  return platform.id !== 'browser';
}

/** Whether a panel is shown: this build must know a relay and a page for the phone. */
export function isPairingOffered(): boolean {
  return pairingSupported() && CONFIG.TMDB.PROXY_URL !== '' && CONFIG.PAIRING.SITE_URL !== '';
}

export class PairingSession {
  private current: PairingState = { state: 'starting' };
  /** Ended by every stop; what is answered later is dropped. */
  private run: AbortController | null = null;
  private readonly relayUrl: string;
  private readonly siteUrl: string;
  private readonly pollMs: number;
  private readonly now: () => number;

  constructor(private readonly options: PairingOptions) {
    this.relayUrl = options.relayUrl ?? CONFIG.TMDB.PROXY_URL;
    this.siteUrl = options.siteUrl ?? CONFIG.PAIRING.SITE_URL;
    this.pollMs = options.pollMs ?? CONFIG.PAIRING.POLL_MS;
    this.now = options.now ?? Date.now;
  }

  get view(): PairingState {
    return this.current;
  }

  get active(): boolean {
    return this.run !== null;
  }

  start(): void {
    if (this.run || !this.relayUrl || !this.siteUrl) return;
    this.run = new AbortController();
    void this.pair(this.run.signal);
  }

  stop(): void {
    this.run?.abort();
    this.run = null;
  }

  /** With new keys and a new code. */
  restart(): void {
    this.stop();
    this.start();
  }

  private async pair(signal: AbortSignal): Promise<void> {
    this.show({ state: 'starting' });
    const box = await import('./pairing-box').catch(() => null);
    const keys = box?.newPairingKeys();
    const answer = keys && (await this.requestCode(keys.publicKey, signal));
    if (signal.aborted) return;
    if (!answer) {
      log.warn('No pairing code', 'event=pairing.unavailable');
      this.end('unavailable');
      return;
    }

    const { code } = answer;
    const lastPoll = this.now() + answer.expiresIn * 1000 + GRACE_MS;
    this.show({ state: 'ready', code, link: `${this.siteUrl}#${code}` });
    for (;;) {
      await wait(this.pollMs);
      if (signal.aborted) return;
      const { status, body } = await this.requestBox(answer, signal);
      if (signal.aborted) return;
      if (status === 200) {
        this.receive(box!.openPairingBox(body, keys!.secretKey));
        return;
      }
      if (status === 404 || status === 410 || this.now() > lastPoll) {
        this.end('expired');
        return;
      }
    }
  }

  private receive(payload: PairingPayload | null): void {
    if (!payload) {
      log.warn('Unreadable box from the relay', 'event=pairing.invalid');
      this.restart();
      return;
    }
    log.info('Source from the website', 'event=pairing.received', `type=${payload.type}`);
    this.stop();
    this.options.onSource(payload);
  }

  private show(state: PairingState): void {
    this.current = state;
    this.options.onChange(state);
  }

  private end(state: 'unavailable' | 'expired'): void {
    this.run = null;
    this.show({ state });
  }

  private async requestCode(publicKey: string, signal: AbortSignal): Promise<PairingCode | null> {
    try {
      const response = await this.request('/v1/pair', signal, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ publicKey }),
      });
      if (response.status !== 200) throw new Error(`HTTP ${response.status}`);
      const answer: unknown = await response.json();
      if (!isPairingCode(answer)) throw new Error('Malformed answer');
      return answer;
    } catch (error) {
      log.debug('No code from the relay:', error);
      return null;
    }
  }

  /** Status 0 when the relay didn't answer. */
  private async requestBox(
    { code, pollSecret }: PairingCode,
    signal: AbortSignal,
  ): Promise<{ status: number; body?: unknown }> {
    const path = `/v1/pair/${encodeURIComponent(code)}/result?secret=${encodeURIComponent(pollSecret)}`;
    try {
      const response = await this.request(path, signal);
      const { status } = response;
      return { status, body: status === 200 ? await response.json().catch(() => null) : null };
    } catch (error) {
      return { status: (error instanceof FetchTextError && error.status) || 0 };
    }
  }

  private request(path: string, signal: AbortSignal, init: RequestInit = {}): Promise<Response> {
    return fetchWithTimeout(this.relayUrl + path, { ...init, signal }, CONFIG.PAIRING.TIMEOUT_MS);
  }
}

function isPairingCode(answer: unknown): answer is PairingCode {
  return (
    isRecord(answer) && isText(answer.code) && isText(answer.pollSecret) && isFiniteNumber(answer.expiresIn)
  );
}
