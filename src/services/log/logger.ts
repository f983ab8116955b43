/** Tagged log lines for the console, free of credentials, and the last lines of a few tags for the viewer. */

import { CONFIG } from '../../config/config';
import { redactLogValue, redactSecrets } from './redaction';

export interface Logger {
  /**
   * A sentence first, then `event=area.thing.action`, then further `key=value` texts; an error or a record
   * comes last.
   */
  debug(...args: unknown[]): void;
  info(...args: unknown[]): void;
  warn(...args: unknown[]): void;
  error(...args: unknown[]): void;
  /** Measures: the returned function writes the label with the milliseconds since. */
  time(label: string): () => void;
}

/** The page's string store; the worker's types don't know it. */
interface TextStore {
  getItem(key: string): string | null;
}

type Level = 'debug' | 'info' | 'warn' | 'error';

const LEVEL_WEIGHTS: Readonly<Record<Level | 'silent', number>> = {
  debug: 10,
  info: 20,
  warn: 30,
  error: 40,
  silent: 100,
};

/** Tags whose lines the settings page shows as the player log. */
const LOG_RING_TAGS: ReadonlySet<string> = new Set([
  'Player',
  'VersionFacts',
  'RangeReader',
  'PreviewStrip',
  'VodSubs',
  'Env',
  'GlobalError',
]);
const RING_SIZE = 200;
const MAX_RECORD_CHARS = 300;

const threshold = readThreshold();
const ring: string[] = [];

export function createLogger(tag: string): Logger {
  const prefix = `[${tag}]`;
  const kept = LOG_RING_TAGS.has(tag);

  const write = (level: Level, args: readonly unknown[]): void => {
    if (!isEnabled(level)) return;
    writeConsole(level, [prefix, ...args.map(redactLogValue)]);
    if (kept) remember(ringLine(new Date(), level, prefix, args));
  };

  return {
    debug: (...args) => write('debug', args),
    info: (...args) => write('info', args),
    warn: (...args) => write('warn', args),
    error: (...args) => write('error', args),
    time: (label) => {
      const start = performance.now();
      return () => {
        if (!isEnabled('info')) return;
        writeConsole('info', [prefix, redactSecrets(`${label}: ${Math.round(performance.now() - start)}ms`)]);
      };
    },
  };
}

/** The field of a log line that tells how long something took, from a moment of `performance.now()` on. */
export function elapsedSince(startedAt: number): string {
  return `elapsedMs=${Math.round(performance.now() - startedAt)}`;
}

/** The last lines kept in this thread, oldest first. */
export function recentLogLines(count = 50): string[] {
  return count > 0 ? ring.slice(-count) : [];
}

function isEnabled(level: Level): boolean {
  return LEVEL_WEIGHTS[level] >= threshold;
}

/** Plain text under "iptv_log_level"; the background worker has no store and logs everything. */
function readThreshold(): number {
  try {
    const store = Reflect.get(globalThis, 'localStorage') as TextStore | undefined;
    const stored = store?.getItem(`${CONFIG.STORAGE_PREFIX}log_level`) ?? '';
    return Object.hasOwn(LEVEL_WEIGHTS, stored) ? LEVEL_WEIGHTS[stored as Level] : LEVEL_WEIGHTS.debug;
  } catch {
    return LEVEL_WEIGHTS.debug;
  }
}

function writeConsole(level: Level, args: readonly unknown[]): void {
  if (level === 'error') console.error(...args);
  else if (level === 'warn') console.warn(...args);
  else console.log(...args);
}

function remember(line: string): void {
  ring.push(line);
  if (ring.length > RING_SIZE) ring.shift();
}

function ringLine(now: Date, level: Level, prefix: string, args: readonly unknown[]): string {
  const pad = (value: number, digits = 2): string => String(value).padStart(digits, '0');
  const time = `${pad(now.getHours())}:${pad(now.getMinutes())}:${pad(now.getSeconds())}`;
  const letter = level.charAt(0).toUpperCase();
  const line = `${time}.${pad(now.getMilliseconds(), 3)} ${letter} ${prefix} ${args.map(ringText).join(' ')}`;
  return redactSecrets(line);
}

function ringText(value: unknown): string {
  if (value instanceof Error) return redactSecrets(`${value.name}: ${value.message}`);
  if (typeof value !== 'object' || value === null) return redactSecrets(String(value));
  const json = jsonText(value);
  // Masked before the cut, which could otherwise leave half an address that no rule recognises.
  return json === undefined ? redactSecrets(String(value)) : redactSecrets(json).slice(0, MAX_RECORD_CHARS);
}

function jsonText(value: object): string | undefined {
  try {
    return JSON.stringify(value);
  } catch {
    return undefined;
  }
}
