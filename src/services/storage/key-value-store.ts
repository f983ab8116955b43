/** The browser's string store under the application's prefix. Reading never fails; writing may. */

import { CONFIG } from '../../config/config';

export const keyValueStore = {
  /** Null when the key is missing or the store is out of reach. */
  read(key: string): string | null {
    try {
      return localStorage.getItem(CONFIG.STORAGE_PREFIX + key);
    } catch {
      return null;
    }
  },

  /** Throws when the store is full or out of reach. */
  write(key: string, text: string): void {
    localStorage.setItem(CONFIG.STORAGE_PREFIX + key, text);
  },

  remove(key: string): void {
    try {
      localStorage.removeItem(CONFIG.STORAGE_PREFIX + key);
    } catch {
      // Out of reach: there is nothing to remove.
    }
  },

  /** Without the prefix. Empty when the store is out of reach. */
  keys(): string[] {
    try {
      return Object.keys(localStorage)
        .filter((key) => key.startsWith(CONFIG.STORAGE_PREFIX))
        .map((key) => key.slice(CONFIG.STORAGE_PREFIX.length));
    } catch {
      return [];
    }
  },

  /** Every key, also those without the prefix. */
  clear(): void {
    localStorage.clear();
  },
};

export type KeyValueStore = typeof keyValueStore;
