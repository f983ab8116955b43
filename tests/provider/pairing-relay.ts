/**
 * The relay between a phone and the screen, and the phone's page at `/add`: the screen leaves a public key and gets
 * a code, the page fetches the key by the code and leaves a sealed box, the screen fetches that.
 */

import { randomBytes, randomInt } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Reply } from './reply.ts';

interface Pairing {
  publicKey: string;
  pollSecret: string;
  /** Milliseconds since 1970. */
  expiresAt: number;
  box: unknown;
}

/** Without letters and digits that are taken for each other. */
const CODE_CHARS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789';
const LIFETIME_SECONDS = 600;
const GONE: Reply = { status: 404, body: 'No such code\n' };

export class PairingRelay {
  private readonly pairings = new Map<string, Pairing>();

  constructor(private readonly now: () => number) {}

  /** Undefined for what is none of the relay's business. */
  answer(method: string, { pathname, searchParams }: URL, body: unknown): Reply | undefined {
    if (pathname === '/add') return page('phone-page.html');
    if (pathname === '/add/nacl.js') return library();
    if (pathname === '/v1/pair' && method === 'POST') return this.open(body);

    const [, code = '', what] = /^\/v1\/pair\/([^/]+)\/(key|box|result)$/.exec(pathname) ?? [];
    if (!what) return undefined;
    const pairing = this.pairings.get(decodeURIComponent(code).toUpperCase());
    if (!pairing || pairing.expiresAt < this.now()) return GONE;
    if (what === 'key') return json({ publicKey: pairing.publicKey });
    if (what === 'box' && method === 'POST') {
      pairing.box = body;
      return { status: 204, body: '' };
    }
    if (searchParams.get('secret') !== pairing.pollSecret) return { status: 403, body: 'Forbidden\n' };
    return pairing.box ? json(pairing.box) : { status: 204, body: '' };
  }

  private open(body: unknown): Reply {
    const { publicKey } = body as { publicKey: string };
    const code = Array.from({ length: 6 }, () => CODE_CHARS[randomInt(CODE_CHARS.length)]).join('');
    const pollSecret = randomBytes(16).toString('base64');
    const expiresAt = this.now() + LIFETIME_SECONDS * 1000;
    this.pairings.set(code, { publicKey, pollSecret, expiresAt, box: null });
    return json({ code, pollSecret, expiresIn: LIFETIME_SECONDS });
  }
}

function json(value: unknown): Reply {
  return { type: 'application/json', body: JSON.stringify(value) };
}

function page(name: string): Reply {
  return { type: 'text/html; charset=utf-8', body: readFileSync(new URL(name, import.meta.url), 'utf8') };
}

function library(): Reply {
  const path = createRequire(import.meta.url).resolve('tweetnacl/nacl-fast.min.js');
  return { type: 'text/javascript', body: readFileSync(path, 'utf8') };
}
