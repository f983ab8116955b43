/** Masks accounts, passwords and tokens in whatever leaves the application's own memory as text. */

import { ENDPOINTS } from '../../config/endpoints';

/** One way a provider's address carries an account, and what stands there afterwards. */
type Rule = readonly [pattern: RegExp, replacement: string];

const SEGMENT = String.raw`[^/\s?#"']+`;

function accountRules(mask: string): readonly Rule[] {
  return [
    [/([?&;](?:username|user|password|pass|pwd|token|auth|api_key|apikey|key)=)[^&#\s"']+/gi, `$1${mask}`],
    [/\/\/[^/\s@:"']+:[^/\s@"']+@/g, `//${mask}:${mask}@`],
    // Encoded addresses: the ids of guide channels begin with one, and other addresses carry them.
    [/\bhttps?%3A%2F%2F[^\s"']+/gi, mask],
    [new RegExp(`(/(?:live|movie|series|timeshift)/)${SEGMENT}/${SEGMENT}/`, 'gi'), `$1${mask}/${mask}/`],
    // host/user/password/101.ts
    [
      new RegExp(String.raw`(//[^/\s"']+/)${SEGMENT}/${SEGMENT}/(\d+(?:\.\w+)?(?=[\s?#"']|$))`, 'g'),
      `$1${mask}/${mask}/$2`,
    ],
  ];
}

const LOG_RULES = accountRules('***');

/** Reports leave the machine: their own masks come first, then everything that a log would mask. */
const REPORT_RULES: readonly Rule[] = [
  [/((?:username|password|token|key|auth|sessionid)=)[^&\s"')]+/gi, '$1…'],
  [/\/\/[^/\s:@]+:[^/\s@]+@/g, '//…@'],
  [/(\/(?:live|movie|series|timeshift)\/)[^/\s]+\/[^/\s]+\//g, '$1…/…/'],
  ...accountRules('…'),
];

const ADDRESS_IN_FOLDERS = /\/\/([^/\s?#"']+)\/([^\s?#"']+\/)([^/\s?#"']*)/g;

/** Folders that only say what kind of stream follows. */
const PLAIN_FOLDERS: ReadonlySet<string> = new Set(['', 'live', 'movie', 'series', 'timeshift']);

/** Whose folders hold no account: the application's own, and the services it was built for. */
const KNOWN_HOSTS: ReadonlySet<string> = new Set(
  [globalThis.location?.href, ...Object.values(ENDPOINTS)]
    .filter((address) => URL.canParse(address))
    .map((address) => new URL(address).host),
);

export function redactSecrets(text: string): string {
  return applyRules(text, LOG_RULES, '***');
}

/** The same for the texts of crash reports. */
export function scrubReportText(text: string): string {
  return applyRules(text, REPORT_RULES, '…');
}

/**
 * Providers put accounts into any folder of an address, so all folders between host and file name are masked. A
 * playlist or guide in a folder may be named by the password.
 */
function applyRules(text: string, rules: readonly Rule[], mask: string): string {
  const masked = rules.reduce((rest, [pattern, replacement]) => rest.replace(pattern, replacement), text);
  return masked.replace(ADDRESS_IN_FOLDERS, (address, host: string, folders: string, file: string) => {
    if (KNOWN_HOSTS.has(host)) return address;
    const names = folders.split('/').map((name) => (PLAIN_FOLDERS.has(name.toLowerCase()) ? name : mask));
    return `//${host}/${names.join('/')}${file.replace(/^.+(?=\.(?:m3u|xml)(?:\.\w+)?$)/i, mask)}`;
  });
}

/**
 * What to write in place of one log argument. Texts, errors, plain records and lists are masked, at any
 * depth; the first change makes a copy, so the caller's value never changes.
 */
export function redactLogValue(value: unknown): unknown {
  return redactValue(value, []);
}

function redactValue(value: unknown, parents: readonly object[]): unknown {
  if (typeof value === 'string') return redactSecrets(value);
  if (value instanceof Error) return redactError(value);
  if (!isPlain(value) || parents.includes(value)) return value; // a cycle is left as it is
  const inside = [...parents, value];
  if (Array.isArray(value)) return redactEntries(value, () => [...value], inside);
  return redactEntries(value, () => ({ ...value }), inside);
}

function redactEntries<T extends object>(source: T, copy: () => T, parents: readonly object[]): T {
  let result: T | null = null;
  for (const [key, value] of Object.entries(source)) {
    const masked = redactValue(value, parents);
    if (masked === value) continue;
    result ??= copy();
    Reflect.set(result, key, masked);
  }
  return result ?? source;
}

/** The error itself when its text is clean, so that the console still shows it as an error. */
function redactError(error: Error): Error | string {
  const text = error.stack || `${error.name}: ${error.message}`;
  const masked = redactSecrets(text);
  return masked === text ? error : masked;
}

function isPlain(value: unknown): value is object {
  if (typeof value !== 'object' || value === null) return false;
  if (Array.isArray(value)) return true;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}
