/** Which copy of a title suits the viewer best, judged by what is known of each. */

import type { CatalogIndexEntry } from '../../../services/catalog/catalog-entry';
import { prefixLanguage } from '../../../services/catalog/title-names';
import { audioLanguageMatch } from '../../../services/catalog/version-filters';
import { canonicalLanguage, languageCodes } from '../../../services/languages/iso-639';
import type { VersionFactsRecord } from '../../../services/storage/user-data-records';

export interface VersionInfo {
  entry: CatalogIndexEntry;
  /** Null when its file was never read. */
  facts: VersionFactsRecord | null;
  /** How it last played, "1920x1080 (1080p)"; empty when it never did. */
  resolution: string;
  /** Those with episodes; null for films and when nobody looked yet. */
  seasons: readonly number[] | null;
  isUnavailable: boolean;
  /** Only while the viewer wants 4K. */
  isUhd: boolean;
}

/** What the viewer and the title ask for. */
export interface VersionWishes {
  originalLanguage: string;
  /** Two-letter codes, the preferred one first. */
  viewerLanguages: readonly string[];
}

/** The best first; equal ones stay in their order. */
export function rankVersions<Version extends VersionInfo>(
  versions: readonly Version[],
  wishes: VersionWishes,
): Version[] {
  const mostSeasons = Math.max(0, ...versions.map(({ seasons }) => seasons?.length ?? 0));
  return versions
    .map((version) => ({ version, merits: meritsOf(version, wishes, mostSeasons) }))
    .sort((a, b) => firstDifference(b.merits, a.merits))
    .map(({ version }) => version);
}

/**
 * How well a copy's sound suits the viewer: above the number of their languages when it is one of them, as much as
 * that when nothing is known, and -1 when they understand none of it.
 */
export function languageTier(
  facts: VersionFactsRecord | null,
  viewerLanguages: readonly string[],
  nameLanguage: string,
): number {
  const unknown = viewerLanguages.length;
  if (!facts) return unknown;
  const spoken = new Set(languageCodes(facts.audioLanguages));
  if (spoken.size === 0) {
    if (!nameLanguage) return -1;
    return viewerLanguages.includes(nameLanguage) ? unknown + 0.5 : unknown;
  }
  const place = viewerLanguages.findIndex((language) => spoken.has(language));
  return place < 0 ? -1 : 2 * unknown - place;
}

/** Buttons keep their places: as in that order, and what isn't in it behind. */
export function inHeldOrder<Version extends VersionInfo>(
  versions: readonly Version[],
  heldIds: readonly string[],
): Version[] {
  const placeOf = ({ entry }: Version) => {
    const place = heldIds.indexOf(entry.id);
    return place < 0 ? heldIds.length : place;
  };
  return [...versions].sort((a, b) => placeOf(a) - placeOf(b));
}

/** What counts most comes first; more is better. */
function meritsOf(version: VersionInfo, wishes: VersionWishes, mostSeasons: number): number[] {
  const { entry, facts, seasons, isUnavailable, isUhd } = version;
  const tier = languageTier(facts, wishes.viewerLanguages, prefixLanguage(entry.name));
  const original = audioLanguageMatch(wishes.originalLanguage, [entry], () => facts);
  const isUnderstood = original === 'match' || tier > wishes.viewerLanguages.length;
  const mayBeUnderstood = original === 'unknown' || tier === wishes.viewerLanguages.length;
  return [
    isUnavailable ? 0 : 1,
    isUnderstood ? 2 : mayBeUnderstood ? 1 : 0,
    seasons && seasons.length < mostSeasons ? 0 : 1,
    { match: 2, unknown: 1, none: 0 }[original],
    isUhd ? 1 : 0,
    tier,
    facts ? (facts.hdr ? 1 : -1) : 0,
    pixelsOf(version),
    facts ? 0 : namedLanguageMerit(prefixLanguage(entry.name), wishes),
  ];
}

/** Until a file is read its name tells best: nobody wants to begin with a copy that they don't understand. */
function namedLanguageMerit(language: string, { originalLanguage, viewerLanguages }: VersionWishes): number {
  if (!language) return 0;
  const wanted = [canonicalLanguage(originalLanguage), ...viewerLanguages];
  const place = wanted.indexOf(language);
  return place < 0 ? -1 : wanted.length - place;
}

function pixelsOf({ facts, resolution }: VersionInfo): number {
  if (facts?.width && facts.height) return facts.width * facts.height;
  const [, width = 0, height = 0] = /(\d+)x(\d+)/.exec(resolution) ?? [];
  return Number(width) * Number(height);
}

function firstDifference(a: readonly number[], b: readonly number[]): number {
  const place = a.findIndex((merit, index) => merit !== b[index]);
  return place < 0 ? 0 : a[place]! - b[place]!;
}
