/** What the container of each copy of a title says: picture size, codec, length, languages. Read once, then stored. */

import { StorageService } from '../storage/storage-service';
import type { VersionFactsRecord } from '../storage/user-data-records';

export type { VersionFactsRecord };

const FACTS_VERSION = 6;
const OLDEST_READABLE_VERSION = 2;

/** Also names a copy's movie hash and shared subtitle timing. Empty without an account or item. */
export function versionFactsKey(accountId: string, kind: string, itemId: string): string {
  return accountId && itemId ? `${accountId}:${kind}:${itemId}` : '';
}

/** The stored facts, those of earlier versions too; null when the copy was never read. */
export function readVersionFacts(accountId: string, kind: string, itemId: string): VersionFactsRecord | null {
  const stored = StorageService.getVersionFacts(versionFactsKey(accountId, kind, itemId));
  const isReadable =
    stored && stored.factsVersion >= OLDEST_READABLE_VERSION && stored.factsVersion <= FACTS_VERSION;
  return isReadable ? { ...stored, ...withDefaults(stored) } : null;
}

export function isCurrentVersionFacts(facts: VersionFactsRecord | null): boolean {
  return facts?.factsVersion === FACTS_VERSION;
}

function withDefaults({ videoCodec, durationSeconds }: Partial<VersionFactsRecord>) {
  return { videoCodec: videoCodec ?? '', durationSeconds: durationSeconds ?? 0 };
}
