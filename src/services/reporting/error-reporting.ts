/** Reports errors that nobody caught, as Sentry envelopes, to the address that the build names. */

import { CONFIG } from '../../config/config';
import { ENDPOINTS } from '../../config/endpoints';
import { platform } from '../../platform/platform';
import { engineVersion } from '../../platform/web-engine';
import { scrubReportText } from '../log/redaction';
import { StorageService } from '../storage/storage-service';
import { type StackFrame, stackFrames } from './stack-frames';

export interface ReportAddress {
  readonly endpoint: string;
  readonly key: string;
}

const MAX_REPORTS = 10;
const MAX_MESSAGE_CHARS = 500;

const reportAddress = parseReportAddress(ENDPOINTS.reportUrl);
/** Type and message of what this run has reported. */
const reported = new Set<string>();

export function installErrorReporting(): void {
  window.addEventListener('error', ({ error, message, filename, lineno, colno }) => {
    const name = error instanceof Error ? error.name : '';
    const stack = error instanceof Error ? error.stack : '';
    reportError(name || 'Error', message || String(error), stack || `at ? (${filename}:${lineno}:${colno})`);
  });
  window.addEventListener('unhandledrejection', ({ reason }) => {
    if (reason instanceof Error) reportError(reason.name || 'Error', reason.message, reason.stack ?? '');
    else reportError('UnhandledRejection', String(reason), '');
  });
}

/** Sends each failure once, and only a few in a run. Nobody waits for the outcome. */
export function reportError(type: string, message: string, stack: string): void {
  if (!reportAddress || reported.size >= MAX_REPORTS || !StorageService.getUsageStats()) return;
  const text = scrubReportText(message).slice(0, MAX_MESSAGE_CHARS);
  const identity = `${type}:${text}`;
  if (reported.has(identity)) return;
  reported.add(identity);
  void fetch(`${reportAddress.endpoint}?sentry_key=${reportAddress.key}&sentry_version=7`, {
    method: 'POST',
    headers: { 'Content-Type': 'text/plain' },
    body: buildEnvelope(type, text, stackFrames(stack, scriptFolder())),
  }).catch(() => {});
}

/** scheme://key@host/project */
export function parseReportAddress(address: string): ReportAddress | null {
  const [, scheme, key, host, project] = /^(https?):\/\/([^@]+)@([^/]+)\/(\d+)$/.exec(address) ?? [];
  return key ? { endpoint: `${scheme}://${host}/api/${project}/envelope/`, key } : null;
}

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
