/** DRM settings of a DASH stream, read from the stream properties of its playlist entry. */

import { asRecord, asText, entriesOf, isRecord, isString } from '../../../services/json-values';
import type { StreamProperties } from '../../../services/playlist/channel';
import { readClearKeys } from './clear-keys';

export interface WidevineConfig {
  type: 'widevine';
  /** May be empty, as for every key system. */
  licenseUrl: string;
  /** Sent with every licence request. */
  headers: Record<string, string>;
  /** What the playlist asks for and playback can't honour. */
  unsupportedOptions: string[];
}

export interface ClearKeyConfig {
  type: 'clearkey';
  licenseUrl: string;
  headers: Record<string, string>;
  /** Key ids to keys, 32 lower-case hexadecimal digits each. */
  clearKeys: Record<string, string>;
  unsupportedOptions: string[];
}

export interface PlayReadyConfig {
  type: 'playready';
  licenseUrl: string;
  customData: string;
  unsupportedOptions: string[];
}

/** `value` names the key system, or says what is wrong; it may hold secrets of the playlist. */
export interface UnsupportedDrm {
  type: 'unsupported';
  value: string;
}

/** The configurations that the DASH engine is given. */
export type EngineDrmConfig = WidevineConfig | ClearKeyConfig;
export type DrmConfig = EngineDrmConfig | PlayReadyConfig | UnsupportedDrm;

type KeySystem = EngineDrmConfig['type'] | PlayReadyConfig['type'];

const KEY_SYSTEMS: Readonly<Record<string, KeySystem>> = {
  playready: 'playready',
  'com.microsoft.playready': 'playready',
  'com.microsoft.playready.recommendation': 'playready',
  'urn:uuid:9a04f079-9840-4286-ab92-e65be0885f95': 'playready',
  widevine: 'widevine',
  'com.widevine.alpha': 'widevine',
  'urn:uuid:edef8ba9-79d6-4ace-a3c8-27dcd51d21ed': 'widevine',
  clearkey: 'clearkey',
  'org.w3.clearkey': 'clearkey',
  'urn:uuid:e2719d58-a985-b3c9-781a-b030af78d30e': 'clearkey',
};

/** Property names by what they hold; the first with a value counts. */
const PROPERTIES = {
  json: ['inputstream.adaptive.drm'],
  legacy: ['inputstream.adaptive.drm_legacy', 'drm_legacy'],
  licenseType: ['inputstream.adaptive.license_type', 'license_type', 'drm_type'],
  licenseKey: ['inputstream.adaptive.license_key', 'license_key', 'drm_license_url'],
  customData: ['drm_custom_data'],
  licenseData: ['inputstream.adaptive.license_data', 'license_data'],
} as const;

const RECIPE = 'license request/response recipe';
const LICENSE_DATA = 'license data/PSSH';
const LICENSE_HEADERS = 'license headers';

const INVALID_CLEAR_KEY: UnsupportedDrm = {
  type: 'unsupported',
  value: 'invalid ClearKey license configuration',
};

/** The settings that a stream's properties name, in any of their three styles; null without any. */
export function drmConfigFromExtras(extras: StreamProperties | null): DrmConfig | null {
  if (!extras) return null;
  const read = (names: readonly string[]): string =>
    names.map((name) => extras[name]?.trim() ?? '').find((value) => value !== '') ?? '';
  const json = read(PROPERTIES.json);
  if (json) return parseInputstreamDrm(json);
  const legacy = read(PROPERTIES.legacy);
  if (legacy) return parseLegacyDrm(legacy);
  const licenseType = read(PROPERTIES.licenseType);
  if (!licenseType) return null;
  return splitStyle(licenseType, read(PROPERTIES.licenseKey), {
    customData: read(PROPERTIES.customData),
    hasLicenseData: read(PROPERTIES.licenseData) !== '',
  });
}

/** Only Widevine and ClearKey are the playback engine's; PlayReady belongs to televisions. */
export function needsEngineDrm(config: DrmConfig | null): config is EngineDrmConfig {
  return config?.type === 'widevine' || config?.type === 'clearkey';
}

/** What a log line may say of it: a configuration without a key system is its whole text, keys and all. */
export function keySystemNameOf({ value }: UnsupportedDrm): string {
  return value.split('|', 1)[0]!.trim() || 'none';
}

/** A licence type, and a licence key of the form "licence|headers|request recipe|response recipe". */
function splitStyle(
  licenseType: string,
  licenseKey: string,
  { customData, hasLicenseData }: { customData: string; hasLicenseData: boolean },
): DrmConfig {
  const parts = licenseKey.split('|').map((part) => part.trim());
  const [license = '', headers = ''] = parts;
  const data = hasLicenseData ? [LICENSE_DATA] : [];
  const recipe = parts.slice(2, 4).some(Boolean) ? [RECIPE] : [];
  switch (keySystemOf(licenseType)) {
    case 'clearkey': {
      const anyRecipe = parts.slice(2).some(Boolean) ? [RECIPE] : [];
      return clearKeyConfig(license, headersFromQuery(headers), [...anyRecipe, ...data]);
    }
    case 'widevine':
      return {
        type: 'widevine',
        licenseUrl: license,
        headers: headersFromQuery(headers),
        unsupportedOptions: [...recipe, ...data],
      };
    case 'playready':
      return {
        type: 'playready',
        licenseUrl: license,
        customData,
        unsupportedOptions: [...(headers ? [LICENSE_HEADERS] : []), ...recipe, ...data],
      };
    default:
      return { type: 'unsupported', value: licenseType };
  }
}

/** One line: "key system|licence|headers|…". */
function parseLegacyDrm(text: string): DrmConfig {
  const parts = text.split('|').map((part) => part.trim());
  const [system = '', license = '', headers = ''] = parts;
  switch (keySystemOf(system)) {
    case 'clearkey':
      return clearKeyConfig(license, headersFromQuery(headers), parts.slice(3).some(Boolean) ? [RECIPE] : []);
    case 'widevine':
      return {
        type: 'widevine',
        licenseUrl: license,
        headers: headersFromQuery(headers),
        unsupportedOptions: [],
      };
    case 'playready':
      return {
        type: 'playready',
        licenseUrl: license,
        customData: '',
        unsupportedOptions: headers ? [LICENSE_HEADERS] : [],
      };
    default:
      return { type: 'unsupported', value: system || text };
  }
}

/** A JSON object of key systems. PlayReady wins, then Widevine, then ClearKey, wherever they stand. */
function parseInputstreamDrm(text: string): DrmConfig {
  const systems = parseObject(text);
  if (!systems) return { type: 'unsupported', value: 'invalid inputstream.adaptive.drm' };
  const entryOf = (wanted: KeySystem) =>
    Object.entries(systems).find(([name]) => keySystemOf(name) === wanted);

  const playready = entryOf('playready');
  if (playready) {
    const entry = asRecord(playready[1]);
    return {
      type: 'playready',
      licenseUrl: trimmedText(asRecord(entry.license).server_url),
      customData: trimmedText(asRecord(entry.optional_key_req_params).custom_data),
      unsupportedOptions: unsupportedDrmOptions(entry, 'playready'),
    };
  }
  const widevine = entryOf('widevine');
  if (widevine) {
    const entry = asRecord(widevine[1]);
    const license = asRecord(entry.license);
    return {
      type: 'widevine',
      licenseUrl: trimmedText(license.server_url),
      headers: readHeaders(license.req_headers),
      unsupportedOptions: unsupportedDrmOptions(entry, 'widevine'),
    };
  }
  const clearkey = entryOf('clearkey');
  if (clearkey) return clearKeyEntry(clearkey[1]);
  return { type: 'unsupported', value: Object.keys(systems)[0] ?? 'empty inputstream.adaptive.drm' };
}

/** Stricter than the others: keys that are read wrongly would look like a broken stream. */
function clearKeyEntry(entry: unknown): DrmConfig {
  const license = isRecord(entry) && entry.license !== undefined ? entry.license : {};
  if (!isRecord(entry) || !isRecord(license)) return INVALID_CLEAR_KEY;
  const { keyids, server_url: serverUrl, req_headers: headers } = license;
  const valid =
    (keyids === undefined ? serverUrl === undefined || typeof serverUrl === 'string' : isRecord(keyids)) &&
    (headers === undefined ||
      typeof headers === 'string' ||
      (isRecord(headers) && Object.values(headers).every(isString)));
  if (!valid) return INVALID_CLEAR_KEY;
  return clearKeyConfig(
    keyids ?? trimmedText(serverUrl),
    readHeaders(headers),
    unsupportedDrmOptions(entry, 'clearkey'),
  );
}

/** The names in a key system's entry that mean nothing to playback. */
function unsupportedDrmOptions(entry: Record<string, unknown>, system: KeySystem): string[] {
  const license = ['server_url', ...(system === 'playready' ? [] : ['req_headers'])];
  if (system === 'clearkey') license.push('keyids');
  const unknown = (value: unknown, known: readonly string[], prefix = ''): string[] =>
    Object.entries(asRecord(value))
      .filter(([name, option]) => option !== undefined && !known.includes(name))
      .map(([name]) => prefix + name);
  return [
    ...unknown(entry, ['priority', 'license', 'optional_key_req_params']),
    ...unknown(entry.license, license, 'license.'),
    ...unknown(
      entry.optional_key_req_params,
      system === 'playready' ? ['custom_data'] : [],
      'optional_key_req_params.',
    ),
  ];
}

/** ClearKey from its keys in any form, or from the address that gives them. */
function clearKeyConfig(
  value: unknown,
  headers: Record<string, string>,
  unsupportedOptions: string[],
): ClearKeyConfig | UnsupportedDrm {
  const read = readClearKeys(value);
  return read ? { type: 'clearkey', ...read, headers, unsupportedOptions } : INVALID_CLEAR_KEY;
}

function keySystemOf(name: string): KeySystem | undefined {
  const key = name.trim().toLowerCase();
  return Object.hasOwn(KEY_SYSTEMS, key) ? KEY_SYSTEMS[key] : undefined;
}

/** A query text, or an object of which the text values count. */
function readHeaders(value: unknown): Record<string, string> {
  if (typeof value === 'string') return headersFromQuery(value);
  return entriesOf(value, isString);
}

function headersFromQuery(text: string): Record<string, string> {
  const headers: Record<string, string> = {};
  for (const piece of text.split('&')) {
    const [rawName = '', ...rest] = piece.split('=');
    const rawValue = rest.join('=');
    let name = rawName.trim();
    let value = rawValue;
    try {
      [name, value] = [decodeQueryText(rawName).trim(), decodeQueryText(rawValue)];
    } catch {
      // not percent-encoded after all: taken as written
    }
    if (name) headers[name] = value;
  }
  return headers;
}

function decodeQueryText(text: string): string {
  return decodeURIComponent(text.replaceAll('+', ' '));
}

function parseObject(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

function trimmedText(value: unknown): string {
  return asText(value).trim();
}
