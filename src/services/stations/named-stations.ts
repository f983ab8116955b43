/** Tells stations apart whose names differ only in a word that mostly means quality: "Rai Premium" isn't "Rai 4K". */
import { hasNameWord, parseChannelName } from '../channels/channel-name';
import type { ChannelVersion, ChannelVersionGroup } from './station-grouper';

/** The stations, with those versions by themselves that have such a word and another guide. Yields after each batch. */
export function* separateNamedStations(
  stations: ChannelVersionGroup[],
  batch: number,
): Generator<void, ChannelVersionGroup[]> {
  // Holds just the stations that fall apart, so an empty map means the list can go back as it
  // came, as the same array.
  const separated = new Map<ChannelVersionGroup, ChannelVersionGroup[]>();
  for (let i = 0; i < stations.length; i++) {
    if (i % batch === batch - 1) yield;
    const station = stations[i]!;
    const named = station.versions.length > 1 ? namedStations(station) : [];
    // What is left comes first and the named ones follow it, so together they take the old
    // station's place in the list.
    if (named.length) separated.set(station, [...remainder(station, named), ...named]);
  }
  if (!separated.size) return stations;
  // A station split off here can have the key of one already in the list. The later joins the
  // earlier, and sorting by `globalIndex` restores the channel-list order that `versions` must
  // keep.
  const byKey = new Map<string, ChannelVersionGroup>();
  for (const station of stations.flatMap((each) => separated.get(each) ?? each)) {
    const known = byKey.get(station.key);
    if (!known) byKey.set(station.key, station);
    else {
      // "JOJPlay" was a station by itself already.
      known.versions = [...known.versions, ...station.versions].sort((a, b) => a.globalIndex - b.globalIndex);
    }
  }
  return [...byKey.values()];
}

function namedStations({ key, versions }: ChannelVersionGroup): ChannelVersionGroup[] {
  // The grouper ends a key with "@" and the country when another country had the name first. The
  // new key takes that ending over, or the same names of two countries would merge.
  const country = /@[a-z]+$/.exec(key)?.[0] ?? '';
  const named = new Map<string, ChannelVersionGroup>();
  for (const version of versions) {
    if (!hasNameWord(version.label)) continue;
    const { name, group } = version.channel;
    const { groupKey, displayName, versionLabel } = parseChannelName(name, group, true);
    // A copy, because the old version keeps its label if `hasOwnGuide` turns the split down.
    const own = { ...version, label: versionLabel };
    const station = named.get(groupKey);
    if (station) station.versions.push(own);
    else named.set(groupKey, { key: groupKey + country, displayName, versions: [own], primary: own });
  }
  return [...named.values()].filter((station) => hasOwnGuide(station, versions));
}

/** Both sides have guide ids, and none in common. */
function hasOwnGuide(station: ChannelVersionGroup, versions: readonly ChannelVersion[]): boolean {
  const ids = guideIds(station.versions);
  const others = guideIds(without(versions, [station]));
  return ids.size > 0 && others.size > 0 && ![...ids].some((id) => others.has(id));
}

function remainder(station: ChannelVersionGroup, named: ChannelVersionGroup[]): ChannelVersionGroup[] {
  const versions = without(station.versions, named);
  // Empty when every version went to a named station. Otherwise the primary is set anew, since the
  // old one may have left.
  return versions[0] ? [{ ...station, versions, primary: versions[0] }] : [];
}

function without(versions: readonly ChannelVersion[], stations: ChannelVersionGroup[]): ChannelVersion[] {
  // Compares channels, not versions, because `namedStations` made copies of the versions.
  const taken = new Set(stations.flatMap((station) => station.versions.map(({ channel }) => channel)));
  return versions.filter(({ channel }) => !taken.has(channel));
}

function guideIds(versions: readonly ChannelVersion[]): Set<string> {
  // An empty id becomes an empty list, which `flatMap` drops.
  return new Set(versions.flatMap(({ channel }) => channel.id || []));
}
