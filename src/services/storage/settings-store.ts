/** The viewer's settings as JSON in the string store. Nothing is kept in memory: every read parses the stored text. */

import type { Logger } from '../log/logger';
import type { KeyValueStore } from './key-value-store';

/** Tells the viewer once that something could not be saved, and again only after it was saved in between. */
export class WriteFailureNotice {
  private readonly failing = new Set<string>();
  private handler: (() => void) | null = null;

  setHandler(handler: () => void): void {
    this.handler = handler;
  }

  failed(what: string): void {
    if (this.failing.has(what)) return;
    this.failing.add(what);
    this.handler?.();
  }

  succeeded(what: string): void {
    this.failing.delete(what);
  }
}

/** Why space held by derived data is given up. */
export type EvictionCause = 'local_quota' | 'playlist_change';

export interface SettingsStoreContext {
  store: KeyValueStore;
  /** Frees the space of what can be fetched again. */
  evictDerivedCaches: (cause: EvictionCause) => void;
  /** Called after every change, with its key. */
  onChange: (key: string) => void;
  notice: WriteFailureNotice;
  log: Logger;
}

export class SettingsStore {
  constructor(private readonly context: SettingsStoreContext) {}

  /** The fallback when the key is missing or its text is not JSON. The key's owner checks what it gets. */
  get<T>(key: string, fallback: T): T {
    const text = this.text(key);
    if (text === null) return fallback;
    try {
      return JSON.parse(text) as T;
    } catch {
      return fallback;
    }
  }

  /** False when the value could not be stored, even after derived data made room. Never throws. */
  set(key: string, value: unknown): boolean {
    const { notice, log } = this.context;
    const stored = this.tryWrite(key, value) || this.writeAfterEviction(key, value);
    if (stored) {
      notice.succeeded(key);
    } else {
      log.error(
        `Write of '${key}' still failed after eviction`,
        'event=persistence.local.write.failed',
        'reason=quota_retry_failed',
        `key=${key}`,
      );
      notice.failed(key);
    }
    return stored;
  }

  remove(key: string): void {
    if (this.text(key) === null) return;
    this.context.store.remove(key);
    this.context.onChange(key);
  }

  /** Empties the whole string store, other owners' keys included. */
  clearAll(): void {
    this.context.store.clear();
  }

  /** The stored JSON as it stands, or null. */
  text(key: string): string | null {
    return this.context.store.read(key);
  }

  evictDerivedCaches(cause: EvictionCause): void {
    this.context.evictDerivedCaches(cause);
  }

  private writeAfterEviction(key: string, value: unknown): boolean {
    this.context.log.warn(
      `Quota hit writing '${key}'; evicting derived caches`,
      'event=persistence.local.quota',
      'operation=write',
      `key=${key}`,
    );
    this.context.evictDerivedCaches('local_quota');
    return this.tryWrite(key, value);
  }

  private tryWrite(key: string, value: unknown): boolean {
    try {
      this.context.store.write(key, JSON.stringify(value ?? null));
    } catch {
      return false;
    }
    this.context.onChange(key);
    return true;
  }
}
