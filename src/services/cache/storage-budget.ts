/** How much room the caches may take, by what the browser grants the application. */

import { CONFIG } from '../../config/config';

export interface StorageEstimate {
  /** Bytes; null where the browser doesn't tell. */
  usage: number | null;
  quota: number | null;
}

const BUDGET_WITHOUT_QUOTA = 384 * 1024 * 1024;
const MAX_BUDGET = 1024 * 1024 * 1024;
/** The rest stays for the viewer's own records. */
const QUOTA_SHARE = 0.75;
const ESTIMATE_REUSE_MS = 60_000;

let remembered: { estimate: StorageEstimate; takenAt: number } | null = null;

/** Bytes for all caches together, always above 0. */
export function cacheBudget(quota: number | null): number {
  if (quota === null) return BUDGET_WITHOUT_QUOTA;
  return Math.max(1, Math.min(MAX_BUDGET, Math.floor(quota * QUOTA_SHARE)));
}

/** Bytes for the guides, which would otherwise push out everything else. */
export function epgCacheCap(quota: number | null): number {
  return Math.floor(cacheBudget(quota) * CONFIG.EPG.CACHE_BUDGET_SHARE);
}

export async function estimateStorage(): Promise<StorageEstimate> {
  try {
    const { usage = null, quota = null } = await navigator.storage.estimate();
    return { usage, quota };
  } catch {
    return { usage: null, quota: null };
  }
}

/** The last estimate while it is fresh, as the browser takes its time over one. */
export async function recentStorageEstimate(): Promise<StorageEstimate> {
  const now = Date.now();
  if (remembered && now - remembered.takenAt < ESTIMATE_REUSE_MS) return remembered.estimate;
  const estimate = await estimateStorage();
  remembered = estimate.quota === null ? null : { estimate, takenAt: now };
  return estimate;
}

export function forgetStorageEstimate(): void {
  remembered = null;
}
