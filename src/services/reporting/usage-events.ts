/** Tells the metadata server, in batches, which parts of the application are used. Never what is watched. */

import { CONFIG } from '../../config/config';
import { currentLocale } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import { StorageService } from '../storage/storage-service';

export interface UsageEvent {
  readonly name: string;
  readonly detail: string;
}

export interface UsageOutlet {
  isAllowed(): boolean;
  send(events: readonly UsageEvent[]): void;
}

const MAX_QUEUED = 50;
const FLUSH_DELAY_MS = 60_000;

export class UsageEvents {
  private queue: UsageEvent[] = [];
  private timer: ReturnType<typeof setTimeout> | undefined;
  private watchingPage = false;

  constructor(private readonly outlet: UsageOutlet) {}

  /**
   * Once 50 events wait, further ones are dropped and the oldest are kept, until a flush or
   * discard empties the queue.
   */
  track(name: string, detail = ''): void {
    if (!this.outlet.isAllowed() || this.queue.length >= MAX_QUEUED) return;
    this.queue.push({ name, detail });
    this.watchPage();
    // Only the first event of a batch starts the timer. Later ones don't postpone it, so an event
    // at 0 s and another at 59 s are both due at 60 s.
    this.timer ??= setTimeout(() => this.flush(), FLUSH_DELAY_MS);
  }

  flush(): void {
    // Must be read before discard(), which puts a new array in place and so leaves this one
    // intact.
    const events = this.queue;
    this.discard();
    // Asked again because permission may have gone since the events were queued; they are then
    // dropped.
    if (events.length > 0 && this.outlet.isAllowed()) this.outlet.send(events);
  }

  discard(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.queue = [];
  }

  private watchPage(): void {
    if (this.watchingPage) return;
    this.watchingPage = true;
    document.addEventListener('visibilitychange', () => {
      if (document.hidden) this.flush();
    });
  }
}

export const usageEvents = new UsageEvents({
  isAllowed: () => CONFIG.TMDB.PROXY_URL !== '' && StorageService.getUsageStats(),
  send: sendUsageEvents,
});

/** Nobody waits for the outcome, and nothing is sent twice. */
export function sendUsageEvents(events: readonly UsageEvent[]): void {
  const url = `${CONFIG.TMDB.PROXY_URL}/v1/events`;
  const batch = { platform: platform.id, version: CONFIG.VERSION, locale: currentLocale(), events };
  // As plain text, the request needs no CORS preflight when the server is on another origin.
  const body = new Blob([JSON.stringify(batch)], { type: 'text/plain' });
  if (sendBeacon(url, body)) return;
  void fetch(url, { method: 'POST', headers: { 'Content-Type': 'text/plain' }, body }).catch(() => {});
}

function sendBeacon(url: string, body: Blob): boolean {
  // A missing or throwing sendBeacon counts as a refusal, so the caller falls back to fetch.
  try {
    return navigator.sendBeacon(url, body);
  } catch {
    return false;
  }
}
