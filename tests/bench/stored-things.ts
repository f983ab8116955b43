/** What the viewer has stored: put there at the start, watched all evening, and looked for after the plug was pulled. */

import { newChannel } from '../../src/services/playlist/channel.ts';
import { streamKey } from '../../src/services/sources/stream-keys.ts';
import type { App } from '../e2e/app.ts';
import { findPart } from '../e2e/part.ts';
import type { Provider } from '../provider/provider.ts';

const TITLES = ['2001', '2002', '2003', '2004'];
const CHANNELS = ['101', '102', '103', '104', '105'];
const HOUR = 3_600_000;

/** The viewer's records in the database. What the presses add comes to what is put there at the start. */
export class StoredThings {
  private present: string[] = [];
  private readonly ever = new Set<string>();

  constructor(private readonly app: App) {}

  /** One thing of each kind that a viewer stores, and reminders that call during the evening. */
  async fill({ url, account }: Provider, accountId: string, minutes: number): Promise<void> {
    const storage = await findPart(this.app, 'getResume', 'setResume');
    for (const [index, itemId] of TITLES.entries()) {
      const title = { accountId, kind: 'vod', itemId, name: `Film ${itemId}`, poster: '' };
      await storage('toggleWatchlist', { ...title, rating: '', categoryId: '', addedAt: Date.now() + index });
      const point = { ext: 'mp4', position: 70, duration: 180, updatedAt: Date.now() + index };
      await storage('setResume', { ...title, ...point });
    }
    const reminders = await findPart(this.app, 'listManageable', 'dueNow');
    const edits = await findPart(this.app, 'toggleHidden', 'setEpgOffsetDelta');
    const keys = CHANNELS.map((id) =>
      streamKey(newChannel('', `${url}/live/${account.username}/${account.password}/${id}.ts`)),
    );
    for (const [index, channelKey] of keys.entries()) {
      await storage('toggleFavorite', channelKey);
      await edits('rename', channelKey, `My channel ${index + 1}`);
      const startMs = Date.now() + ((index + 1) * minutes * 60_000) / (keys.length + 1);
      const programme = { title: `Programme ${index + 1}`, startMs, stopMs: startMs + 5 * HOUR };
      await reminders('add', { channelKey, channelName: `My channel ${index + 1}`, ...programme });
    }
    this.note(await this.read());
  }

  /**
   * What went since the last look. One press shows all groups of a country again: they count as one. Another corrects
   * the times of a guide: what was filed under those stands under others now.
   */
  async lostLately(): Promise<string[]> {
    const before = this.present;
    this.note(await this.read());
    const come = this.present.filter((key) => !before.includes(key)).map(withoutTime);
    const lost = before.filter((key) => !this.present.includes(key) && !come.includes(withoutTime(key)));
    const groups = lost.filter((key) => key.startsWith('custom:group:'));
    const others = lost.filter((key) => !groups.includes(key));
    return groups.length ? [...others, groups.join(' and ')] : others;
  }

  /** What isn't there any more after something was done to the application: records and settings. */
  async lostBy(action: () => Promise<void>): Promise<string[]> {
    const before = await this.read(true);
    await action();
    const after = await this.read(true);
    this.note(await this.read());
    return before.filter((key) => !after.includes(key));
  }

  summary(): string {
    const isThere = this.present.length;
    return `${this.ever.size} stored, ${this.ever.size - isThere} taken off by a press, ${isThere} there`;
  }

  private note(keys: string[]): void {
    this.present = keys;
    for (const key of keys) this.ever.add(key);
  }

  /** The keys of what only the viewer takes off; else all records, and the settings by name and value. */
  private read(all = false): Promise<string[]> {
    return this.app.page.evaluate(async (isAll) => {
      const answerOf = <T>(request: IDBRequest<T>) =>
        new Promise<T>((resolve, reject) => {
          request.onsuccess = () => resolve(request.result);
          request.onerror = () => reject(request.error);
        });
      const db = await answerOf(indexedDB.open('iptv'));
      const stores = ['favorites', 'reminders', 'watchlist', 'playback-progress', 'channel-state'];
      if (isAll) stores.push('recently-watched', 'online-sub-picks');
      const transaction = db.transaction(stores, 'readonly');
      const lists = await Promise.all(
        stores.map((name) => answerOf(transaction.objectStore(name).getAllKeys())),
      );
      db.close();
      // What is noted of channels with stored things goes at the next start after those were taken off.
      const keys = lists
        .flat()
        .map(String)
        .filter((key) => !key.startsWith('seen:'));
      if (!isAll) return keys.filter((key) => !/^(resolution|version-facts):/.test(key));
      const settings = Object.entries(localStorage).filter(
        ([key]) => key.startsWith('iptv_') && !/cache|last_|revision|fail_streaks/.test(key),
      );
      return [...keys, ...settings.map(([key, value]) => `${key}=${value.slice(0, 300)}`)];
    }, all);
  }
}

function withoutTime(key: string): string {
  return key.replace(/\|\d+$/, '');
}

/** As after weeks away: whatever can be fetched again has to be, however the provider feels. */
export function forgetCaches(app: App): Promise<void> {
  return app.page.evaluate(async () => {
    const db = await new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open('iptv');
      request.onsuccess = () => resolve(request.result);
      request.onerror = () => reject(request.error);
    });
    const caches = [...db.objectStoreNames].filter((name) => name.includes('cache'));
    const transaction = db.transaction(caches, 'readwrite');
    for (const name of caches) transaction.objectStore(name).clear();
    await new Promise((resolve) => {
      transaction.oncomplete = resolve;
    });
    db.close();
  });
}
