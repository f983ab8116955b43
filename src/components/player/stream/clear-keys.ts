/** ClearKey keys as playlists write them: pairs, a map, a JSON Web Key set, or the address that gives them. */

import { asText, isRecord } from '../../../services/json-values';

export interface ClearKeys {
  licenseUrl: string;
  /** Key ids to keys, 32 lower-case hexadecimal digits each. */
  clearKeys: Record<string, string>;
}

const DATA_URL = /^data:application\/json(?:;charset=utf-8)?(;base64)?,(.*)$/is;
const HEX_KEY = /^[0-9a-f]{32}$/i;
const BASE64_KEY = /^([a-z0-9+/_-]{22})(?:==)?$/i;

/** Null when the value is neither keys nor an address. An empty text is ClearKey without either. */
export function readClearKeys(value: unknown): ClearKeys | null {
  if (typeof value !== 'string') return fromObject(value);
  const text = value.trim();
  if (text === '') return { licenseUrl: '', clearKeys: {} };
  if (/^https?:/i.test(text)) return URL.canParse(text) ? { licenseUrl: text, clearKeys: {} } : null;
  if (/^data:/i.test(text)) return fromDataUrl(text);
  if (text.startsWith('{')) return fromJson(text);
  const pairs = text.split(',').map((pair) => pair.split(':'));
  return pairs.every((pair) => pair.length === 2) ? collect(pairs as [string, string][], false) : null;
}

/** 32 hexadecimal digits from hexadecimal or base64 (URL-safe or not); empty for anything else. */
function normalizeKeyId(value: unknown, base64Only: boolean): string {
  const text = asText(value).trim();
  if (!base64Only && HEX_KEY.test(text)) return text.toLowerCase();
  const encoded = BASE64_KEY.exec(text)?.[1]?.replaceAll('-', '+').replaceAll('_', '/');
  if (!encoded) return '';
  const bytes = atob(encoded);
  // Encoded again it must be the same text: 22 characters hold four bits more than 16 bytes.
  if (btoa(bytes) !== `${encoded}==`) return '';
  return Array.from(bytes, (byte) => byte.charCodeAt(0).toString(16).padStart(2, '0')).join('');
}

function fromDataUrl(url: string): ClearKeys | null {
  const [, base64, payload = ''] = DATA_URL.exec(url) ?? [];
  try {
    return fromJson(base64 ? decodeBase64Text(payload) : decodeURIComponent(payload));
  } catch {
    return null;
  }
}

function fromJson(text: string): ClearKeys | null {
  try {
    return fromObject(JSON.parse(text));
  } catch {
    return null;
  }
}

function fromObject(value: unknown): ClearKeys | null {
  if (!isRecord(value)) return null;
  if (!Object.hasOwn(value, 'keys')) return collect(Object.entries(value), false);
  const { keys, type } = value;
  const isSet = Array.isArray(keys) && (type === undefined || type === 'temporary');
  if (!isSet || !keys.every((key) => isRecord(key) && key.kty === 'oct')) return null;
  return collect(
    keys.map(({ kid, k }) => [kid, k]),
    true,
  );
}

/** Every pair must be good, and a key id has one key. */
function collect(pairs: [keyId: unknown, key: unknown][], base64Only: boolean): ClearKeys | null {
  const clearKeys: Record<string, string> = {};
  for (const [rawId, rawKey] of pairs) {
    const keyId = normalizeKeyId(rawId, base64Only);
    const key = normalizeKeyId(rawKey, base64Only);
    if (!keyId || !key || (clearKeys[keyId] ?? key) !== key) return null;
    clearKeys[keyId] = key;
  }
  return pairs.length > 0 ? { licenseUrl: '', clearKeys } : null;
}

function decodeBase64Text(payload: string): string {
  const bytes = Uint8Array.from(atob(payload), (byte) => byte.charCodeAt(0));
  return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
}
