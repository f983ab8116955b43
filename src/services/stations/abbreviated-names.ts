/** Finds stations that a provider lists twice: by full name, and with the later words cut to their initials. */
import type { ChannelVersionGroup } from './station-grouper';

const MIN_ABBREVIATION = 2;
const MAX_ABBREVIATION = 5;

/**
 * The stations with each abbreviated one merged into the one with the full name. Yields after each batch.
 * @param keyWords the words of each station's name, aligned with the stations
 */
export function* foldAbbreviatedStations(
  stations: ChannelVersionGroup[],
  keyWords: readonly string[],
  batch: number,
): Generator<void, ChannelVersionGroup[]> {
  const endings = new Set<string>();
  for (const words of keyWords) endings.add(shortEnding(words));
  yield;
  /** By abbreviated name the one station whose full name can be cut to it; null when there are several. */
  const longStations = new Map<string, number | null>();
  for (let i = 0; i < stations.length; i++) {
    if (i % batch === batch - 1) yield;
    for (const name of abbreviations(keyWords[i]!, endings)) {
      const key = inMarket(stations[i]!, name);
      longStations.set(key, longStations.has(key) ? null : i);
    }
  }
  if (!longStations.size) return stations;
  const pairs: { short: number; long: number }[] = [];
  for (let i = 0; i < stations.length; i++) {
    if (i % batch === batch - 1) yield;
    const long = shortEnding(keyWords[i]!) && longStations.get(inMarket(stations[i]!, keyWords[i]!));
    if (typeof long === 'number') pairs.push({ short: i, long });
  }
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
