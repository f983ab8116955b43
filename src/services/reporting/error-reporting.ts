/**
 * Reports errors that nobody caught to the address that the build names: Sentry envelopes, free of accounts, each
 * failure once and only a few in a run.
 */

import { CONFIG } from '../../config/config';
import { ENDPOINTS } from '../../config/endpoints';
import { platform } from '../../platform/platform';
import { engineVersion } from '../../platform/web-engine';
import { scrubReportText } from '../log/redaction';
import { StorageService } from '../storage/storage-service';

export interface ReportAddress {
  readonly endpoint: string;
  readonly key: string;
}

export interface ReportOutlet {
  isAllowed(): boolean;
  send(url: string, envelope: string): void;
}

const MAX_REPORTS = 10;
const MAX_MESSAGE_CHARS = 500;

/** scheme://key@host/project */
export function parseReportAddress(address: string): ReportAddress | null {
  const [, scheme, key, host, project] = /^(https?):\/\/([^@]+)@([^/]+)\/(\d+)$/.exec(address) ?? [];
  return key ? { endpoint: `${scheme}://${host}/api/${project}/envelope/`, key } : null;
}

export class ErrorReporter {
  /** Type and message of every failure reported in this run. */
  private readonly reported = new Set<string>();

  constructor(
    private readonly address: ReportAddress | null,
    private readonly outlet: ReportOutlet,
  ) {}

  report(type: string, message: string, stack: string): void {
    if (!this.address || this.reported.size >= MAX_REPORTS || !this.outlet.isAllowed()) return;
    const text = scrubReportText(message).slice(0, MAX_MESSAGE_CHARS);
    const identity = `${type}:${text}`;
    if (this.reported.has(identity)) return;
    this.reported.add(identity);
    const { endpoint, key } = this.address;
    const envelope = buildEnvelope(type, text, stackFrames(stack, scriptFolder()));
    this.outlet.send(`${endpoint}?sentry_key=${key}&sentry_version=7`, envelope);
  }
}

/** Three lines of JSON: the envelope's header, the item's header, and the event. */
function buildEnvelope(type: string, message: string, frames: readonly StackFrame[]): string {
  const eventId = randomHex(16);
  const now = new Date();
  const event = {
    event_id: eventId,
    timestamp: now.getTime() / 1000,
    platform: 'javascript',
    level: 'error',
    release: `orvu-iptv@${CONFIG.VERSION}`,
    environment: 'production',
    tags: { platform: platform.id },
    user: { ip_address: null },
    contexts: { browser: { name: 'Chromium', version: engineVersion(navigator.userAgent) } },
    exception: { values: [{ type, value: message, stacktrace: { frames } }] },
  };
  const header = { event_id: eventId, sent_at: now.toISOString() };
  return [header, { type: 'event' }, event].map((line) => JSON.stringify(line)).join('\n');
}

/** The folder of this script, which holds all of the application's. */
function scriptFolder(): string {
  return import.meta.url.slice(0, import.meta.url.lastIndexOf('/') + 1);
}

function randomHex(bytes: number): string {
  const random = crypto.getRandomValues(new Uint8Array(bytes));
  return Array.from(random, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

const reporter = new ErrorReporter(parseReportAddress(ENDPOINTS.reportUrl), {
  isAllowed: () => StorageService.getUsageStats(),
  send: sendReport,
});

/** Sends each failure once, and only a few in a run. Nobody waits for the outcome. */
export function reportError(type: string, message: string, stack: string): void {
  reporter.report(type, message, stack);
}

export function installErrorReporting(): void {
  window.addEventListener('error', ({ error, message, filename, lineno, colno }) => {
    const { name, stack } = error instanceof Error ? error : { name: '', stack: '' };
    reportError(name || 'Error', message || String(error), stack || `at ? (${filename}:${lineno}:${colno})`);
  });
  window.addEventListener('unhandledrejection', ({ reason }) => {
    if (reason instanceof Error) reportError(reason.name || 'Error', reason.message, reason.stack ?? '');
    else reportError('UnhandledRejection', String(reason), '');
  });
}

function sendReport(url: string, body: string): void {
  void fetch(url, { method: 'POST', headers: { 'Content-Type': 'text/plain' }, body }).catch(() => {});
}

export interface StackFrame {
  readonly function: string;
  readonly filename: string;
  readonly lineno: number;
  readonly colno: number;
  /** The file is one of the application's own scripts. */
  readonly in_app: boolean;
}

/**
 * The outermost call first. Files in the application's script folder (an address ending in "/") are named
 * from that folder on, so that a report is the same on every machine.
 */
export function stackFrames(stack: string, scriptFolder: string): StackFrame[] {
  const frames: StackFrame[] = [];
  for (const line of stack.split('\n')) {
    const [, name = '?', file, lineno, colno] =
      /^\s*at (?:(.+?) \()?(.+):(\d+):(\d+)\)?\s*$/.exec(line) ?? [];
    if (file === undefined) continue;
    const own = file.startsWith(scriptFolder);
    frames.push({
      function: name,
      filename: own ? `app://${pathFromFolder(file, scriptFolder)}` : scrubReportText(file),
      lineno: Number(lineno),
      colno: Number(colno),
      in_app: own,
    });
  }
  return frames.reverse();
}

function pathFromFolder(address: string, folder: string): string {
  return address.slice(folder.lastIndexOf('/', folder.length - 2)).replace(/[?#].*$/, '');
}
