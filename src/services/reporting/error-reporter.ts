/** Builds crash reports as Sentry envelopes, free of accounts, and keeps their number small. */

import { CONFIG } from '../../config/config';
import { platform } from '../../platform/platform';
import { engineVersion } from '../../platform/web-engine';
import { scrubReportText } from '../log/redaction';
import { type StackFrame, stackFrames } from './stack-frames';

export interface ReportAddress {
  readonly endpoint: string;
  readonly key: string;
}

/**
 * Counts different failures, since repeated ones don't enter the set.
 */
const MAX_REPORTS = 10;
const MAX_MESSAGE_CHARS = 500;

/** scheme://key@host/project */
export function parseReportAddress(address: string): ReportAddress | null {
  // Without a match every part is undefined, so testing the key covers the whole address. Project
  // 7 gives a path of /api/7/envelope/.
  const [, scheme, key, host, project] = /^(https?):\/\/([^@]+)@([^/]+)\/(\d+)$/.exec(address) ?? [];
  return key ? { endpoint: `${scheme}://${host}/api/${project}/envelope/`, key } : null;
}

export class ErrorReporter {
  /** Type and message of every failure reported in this run. */
  private readonly reported = new Set<string>();

  constructor(
    private readonly address: ReportAddress | null,
    private readonly isAllowed: () => boolean,
    private readonly send: (url: string, envelope: string) => void,
  ) {}

  report(type: string, message: string, stack: string): void {
    // Permission is asked anew for each report. A refused failure isn't remembered, so it can
    // still be reported once permission is given.
    if (!this.address || this.reported.size >= MAX_REPORTS || !this.isAllowed()) return;
    // Scrubbed before it is cut, so that the scrubbing sees whole addresses and not one that ends
    // in the middle.
    const text = scrubReportText(message).slice(0, MAX_MESSAGE_CHARS);
    // Messages that differ only in scrubbed parts or beyond the limit count as the same failure.
    const identity = `${type}:${text}`;
    if (this.reported.has(identity)) return;
    // Remembered before sending: a failure whose sending fails isn't tried again in this run.
    this.reported.add(identity);
    const { endpoint, key } = this.address;
    const envelope = buildEnvelope(type, text, stackFrames(stack, scriptFolder()));
    this.send(`${endpoint}?sentry_key=${key}&sentry_version=7`, envelope);
  }
}

/** Three lines of JSON: the envelope's header, the item's header, and the event. */
function buildEnvelope(type: string, message: string, frames: readonly StackFrame[]): string {
  const eventId = randomHex(16);
  const now = new Date();
  // The event repeats the header's id, and its time is in seconds, whereas the header has the same
  // moment as ISO text.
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
  // JSON.stringify escapes line breaks within values, so a message of several lines can't break
  // the envelope's three.
  return [header, { type: 'event' }, event].map((line) => JSON.stringify(line)).join('\n');
}

/** The folder of this script, which holds all of the application's. */
function scriptFolder(): string {
  // Keeps the final slash, so that a folder whose name merely begins alike doesn't match.
  return import.meta.url.slice(0, import.meta.url.lastIndexOf('/') + 1);
}

function randomHex(bytes: number): string {
  const random = crypto.getRandomValues(new Uint8Array(bytes));
  // Padding keeps two digits for each byte, 5 becoming "05", so 16 bytes always give 32
  // characters.
  return Array.from(random, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
