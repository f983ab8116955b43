/**
 * The box in which a phone sends a source, and the keys for it. What it holds is checked field by field: it comes
 * from outside, however well it was sealed. Loaded when a code is wanted.
 */

import { box } from 'tweetnacl';
import { isRecord } from '../json-values';

/** A playlist link, or a login. Its addresses have been checked. */
export type PairingPayload =
  | { type: 'playlist'; url: string; name?: string }
  | { type: 'xtream'; serverUrl: string; username: string; password: string; name?: string };

const MAX_ADDRESS = 4096;
const MAX_NAME = 120;
const MAX_CREDENTIAL = 256;

/** Null when any part of it can't be used. */
export function parsePairingPayload(value: unknown): PairingPayload | null {
  if (!isRecord(value)) return null;
  const name = trimmed(value.name ?? '');
  if (name === null || name.length > MAX_NAME) return null;
  const named = name ? { name } : {};

  if (value.type === 'playlist') {
    const url = webAddress(value.url);
    return url ? { type: 'playlist', url, ...named } : null;
  }
  if (value.type !== 'xtream') return null;
  const serverUrl = webAddress(value.server);
  const username = trimmed(value.username);
  const { password } = value; // as it was typed: blanks may belong to it
  if (!serverUrl || !isCredential(username) || !isCredential(password)) return null;
  return { type: 'xtream', serverUrl, username, password, ...named };
}

function webAddress(value: unknown): string | null {
  const address = trimmed(value);
  if (!address || address.length > MAX_ADDRESS || !URL.canParse(address)) return null;
  const { protocol, hostname } = new URL(address);
  return /^https?:$/.test(protocol) && hostname ? address : null;
}

function isCredential(value: unknown): value is string {
  return typeof value === 'string' && value !== '' && value.length <= MAX_CREDENTIAL;
}

function trimmed(value: unknown): string | null {
  return typeof value === 'string' ? value.trim() : null;
}

export interface PairingKeys {
  /** Base64, for the relay. */
  readonly publicKey: string;
  readonly secretKey: Uint8Array;
}

export function newPairingKeys(): PairingKeys {
  const { publicKey, secretKey } = box.keyPair();
  return { publicKey: btoa(String.fromCharCode(...publicKey)), secretKey };
}

/** Null for a box that wasn't sealed for this key, was changed on its way, or holds nothing that can be used. */
export function openPairingBox(value: unknown, secretKey: Uint8Array): PairingPayload | null {
  if (!isRecord(value)) return null;
  const [sealed, nonce, sender] = [value.sealed, value.nonce, value.senderPublicKey].map(bytesOf);
  if (!sealed || nonce?.length !== box.nonceLength || sender?.length !== box.publicKeyLength) return null;
  const opened = box.open(sealed, nonce, sender, secretKey);
  if (!opened) return null;
  try {
    return parsePairingPayload(JSON.parse(new TextDecoder().decode(opened)));
  } catch {
    return null;
  }
}

function bytesOf(base64: unknown): Uint8Array | null {
  if (typeof base64 !== 'string') return null;
  try {
    return Uint8Array.from(atob(base64), (char) => char.charCodeAt(0));
  } catch {
    return null;
  }
}
