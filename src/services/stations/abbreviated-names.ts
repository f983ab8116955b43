/** Finds stations that a provider lists twice: by full name, and with the later words cut to their initials. */
import type { ChannelVersionGroup } from './station-grouper';

const MIN_ABBREVIATION = 2;
const MAX_ABBREVIATION = 5;

/** A station that may be listed under an abbreviated name. */
interface ShortStation {
  short: number;
  /** The one station whose full name can be cut to this name; null when there are several. */
  long?: number | null;
}

/**
 * The stations with each abbreviated one merged into the one with the full name. Yields after each batch.
 * @param keyWords the words of each station's name, aligned with the stations
 */
export function* foldAbbreviatedStations(
  stations: ChannelVersionGroup[],
  keyWords: readonly string[],
  batch: number,
): Generator<void, ChannelVersionGroup[]> {
  const shortStations = new Map<string, ShortStation>();
  const endings = new Set<string>();
  for (let i = 0; i < stations.length; i++) {
    if (i % batch === batch - 1) yield;
    const ending = shortEnding(keyWords[i]!);
    if (!ending) continue;
    endings.add(ending);
    shortStations.set(inMarket(stations[i]!, keyWords[i]!), { short: i });
  }
  for (let i = 0; i < stations.length; i++) {
    if (i % batch === batch - 1) yield;
    for (const name of abbreviations(keyWords[i]!, endings)) {
      const station = shortStations.get(inMarket(stations[i]!, name));
      if (station) station.long = station.long === undefined ? i : null;
    }
  }
  const pairs = [...shortStations.values()].flatMap(({ short, long }) =>
    long == null ? [] : { short, long },
  );
  return pairs.length ? merge(stations, pairs) : stations;
}

/** The last of several words when it may be an abbreviation, else ''. */
function shortEnding(keyWords: string): string {
  const start = keyWords.lastIndexOf(' ') + 1;
  const length = keyWords.length - start;
  return start > 0 && length >= MIN_ABBREVIATION && length <= MAX_ABBREVIATION ? keyWords.slice(start) : '';
}

/** "sky sport news" may be listed as "sky sn"; the first word always stays. Only names with a wanted ending. */
function abbreviations(keyWords: string, endings: ReadonlySet<string>): string[] {
  const words = keyWords.split(' ');
  const names: string[] = [];
  let abbreviation = '';
  for (let kept = words.length - 1; kept > 0; kept--) {
    const word = words[kept]!;
    const part = /^[0-9]+$/.test(word) ? word : /^[a-z]+$/.test(word) ? word.charAt(0) : '';
    if (!part || abbreviation.length + part.length > MAX_ABBREVIATION) break;
    abbreviation = part + abbreviation;
    if (kept <= words.length - 2 && endings.has(abbreviation)) {
      names.push(`${words.slice(0, kept).join(' ')} ${abbreviation}`);
    }
  }
  return names;
}

/** Names are compared within one country package only. */
function inMarket({ key }: ChannelVersionGroup, name: string): string {
  return `${key.slice(0, Math.max(0, key.indexOf(':')))}|${name}`;
}

function merge(
  stations: readonly ChannelVersionGroup[],
  pairs: readonly { short: number; long: number }[],
): ChannelVersionGroup[] {
  const merged = new Set(pairs.map(({ short }) => short));
  for (const { short, long } of pairs) {
    // No chains: what is merged itself takes nobody in.
    if (merged.has(long)) {
      merged.delete(short);
      continue;
    }
    const target = stations[long]!;
    target.versions = [...target.versions, ...stations[short]!.versions].sort(
      (a, b) => a.globalIndex - b.globalIndex,
    );
  }
  return stations.filter((_, i) => !merged.has(i));
}
