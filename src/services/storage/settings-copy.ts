/**
 * The settings once more, in the database. The browser brings its string store to the disk seconds to minutes late,
 * and may empty it when it starts on a full disk; the database is written at once. Both carry a running number, and
 * at the start the higher one wins.
 */

import { createLogger } from '../log/logger';
import { TaskQueue } from '../timing/task-queue';
import type { KeyValueStore } from './key-value-store';
import {
  awaitRequest,
  keysWithPrefix,
  runTransaction,
  USER_META_STORE,
  writeWithRoom,
} from './persistence-db';
import { DATASET_NAMES, datasetOf } from './user-datasets';

export interface SettingsCopyEvents {
  onStored(): void;
  onFailed(): void;
}

interface Setting {
  key: string;
  text: string;
}

/** The running number: a setting of its own in the string store, a record in the database. */
const REVISION = 'settings_revision';
const SETTING_PREFIX = 'setting:';
/** What the string store holds beside the settings. */
const NO_SETTINGS: ReadonlySet<string> = new Set([
  REVISION,
  'log_level',
  'cached_playlist',
  'stream_mimes',
  ...DATASET_NAMES.map((name) => datasetOf(name).legacyKey),
]);

/** No copy has this number. */
const UNKNOWN = -1;

const log = createLogger('StorageService');

export class SettingsCopy {
  private readonly queue = new TaskQueue();
  private readonly changedKeys = new Set<string>();
  /** The number that the copy had when it was last seen, or null while it must not be touched. */
  private copied: number | null = null;
  private revision = 0;

  constructor(
    private readonly store: KeyValueStore,
    private readonly openDb: () => Promise<IDBDatabase | null>,
    private readonly makeRoom: () => Promise<void>,
    private readonly events: SettingsCopyEvents,
  ) {}

  /**
   * At the start, before a setting is read. Never fails. When the copy can't be read, this run leaves it alone:
   * the string store may just have been emptied.
   */
  async restore(): Promise<void> {
    this.revision = Number(this.store.read(REVISION)) || 0;
    try {
      const db = await this.openDb();
      if (!db) return;
      const copied = await runTransaction(db, USER_META_STORE, 'readonly', async (transaction) => {
        const meta = transaction.objectStore(USER_META_STORE);
        const revision = await readRevision(meta);
        if (revision > this.revision) {
          this.putBack(await awaitRequest(meta.getAll(keysWithPrefix(SETTING_PREFIX))), revision);
        }
        return revision;
      });
      this.copied = copied;
      if (copied < this.revision || copied === 0) this.changed();
    } catch (error) {
      log.warn(
        'The copy of the settings could not be read',
        'event=persistence.settings.copy.read.failed',
        'operation=read',
        error,
      );
    }
  }

  /** After every change of the string store; without a key, everything is copied. */
  changed(key?: string): void {
    if (key !== undefined && NO_SETTINGS.has(key)) return;
    this.revision = Math.max(this.revision, Number(this.store.read(REVISION)) || 0) + 1;
    try {
      this.store.write(REVISION, String(this.revision));
    } catch {
      // The copy has the higher number then, and the same settings.
    }
    if (this.copied === null) return;
    if (key === undefined) this.copied = UNKNOWN;
    else this.changedKeys.add(key);
    void this.queue.run(() => this.write());
  }

  /** Completes when every change has been copied, or could not be: what was refused before is tried again. */
  flush(): Promise<void> {
    return this.queue.run(() => this.write());
  }

  /**
   * Deletes the copy, until the next start. Its number stays and is the highest: a string store whose deletion
   * didn't reach the disk must not bring the settings back.
   */
  forget(): Promise<void> {
    this.copied = null;
    return this.queue.run(async () => {
      const db = await this.openDb();
      if (!db) throw new Error('IndexedDB unavailable');
      await runTransaction(db, USER_META_STORE, 'readwrite', (transaction) => {
        const meta = transaction.objectStore(USER_META_STORE);
        meta.delete(keysWithPrefix(SETTING_PREFIX));
        meta.put({ key: REVISION, revision: this.revision + 1 });
      });
    });
  }

  private putBack(settings: readonly Setting[], revision: number): void {
    log.warn(
      'Settings taken from their copy',
      'event=persistence.settings.restored',
      `settings=${settings.length}`,
      `revision=${revision}`,
      `lost=${revision - this.revision}`,
    );
    const texts = new Map(settings.map(({ key, text }) => [key.slice(SETTING_PREFIX.length), text]));
    for (const key of this.settingKeys()) if (!texts.has(key)) this.store.remove(key);
    for (const [key, text] of texts) this.store.write(key, text);
    this.store.write(REVISION, String(revision));
    this.revision = revision;
  }

  private async write(): Promise<void> {
    if (this.copied === null || this.copied === this.revision) return;
    try {
      const db = await this.openDb();
      if (!db) return;
      await writeWithRoom(() => this.writeChanges(db), this.makeRoom);
      this.events.onStored();
    } catch (error) {
      log.error(
        'Settings could not be copied',
        'event=persistence.settings.copy.failed',
        'operation=write',
        error,
      );
      this.events.onFailed();
    }
  }

  /** What changed, or everything when the copy isn't as this page left it: lost, or written by another window. */
  private async writeChanges(db: IDBDatabase): Promise<void> {
    const revision = await runTransaction(db, USER_META_STORE, 'readwrite', async (transaction) => {
      const meta = transaction.objectStore(USER_META_STORE);
      const isKnown = (await readRevision(meta)) === this.copied;
      if (!isKnown) meta.delete(keysWithPrefix(SETTING_PREFIX));
      for (const key of isKnown ? this.changedKeys : this.settingKeys()) {
        const text = this.store.read(key);
        if (text === null) meta.delete(SETTING_PREFIX + key);
        else meta.put({ key: SETTING_PREFIX + key, text } satisfies Setting);
      }
      meta.put({ key: REVISION, revision: this.revision });
      this.changedKeys.clear();
      if (this.copied !== null) this.copied = UNKNOWN; // until it is committed
      return this.revision;
    });
    if (this.copied !== null) this.copied = revision;
  }

  private settingKeys(): string[] {
    return this.store.keys().filter((key) => !NO_SETTINGS.has(key));
  }
}

async function readRevision(meta: IDBObjectStore): Promise<number> {
  const record: { revision?: number } | undefined = await awaitRequest(meta.get(REVISION));
  return record?.revision ?? 0;
}
