/** The keys for one pairing code, and the box that a phone seals with them. Loaded when a code is wanted. */

import { box } from 'tweetnacl';
import { isRecord } from '../storage/settings/stored-values';
import { type PairingPayload, parsePairingPayload } from './pairing-payload';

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
