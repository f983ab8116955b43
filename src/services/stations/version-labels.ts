/** Which version of a station plays, and how its versions are told apart. */
import { MAX_VERSION_LABEL } from '../channels/channel-name';
import { streamKey } from '../sources/stream-keys';
import type { ChannelVersion, ChannelVersionGroup } from './station-grouper';

const MAX_SHORT_GROUP_NAME = 14;

/** The versions that the viewer chose, as they are stored. */
export interface VersionChoices {
  /** Stream keys by station key. */
  readonly byStation: ReadonlyMap<string, string>;
  readonly streams: ReadonlySet<string>;
}

export function versionChoices(stored: Readonly<Record<string, string>>): VersionChoices {
  return { byStation: new Map(Object.entries(stored)), streams: new Set(Object.values(stored)) };
}

/** Adds the group's name to labels that occur in several groups, and a number where that doesn't help. */
export function disambiguateVersionLabels(versions: readonly ChannelVersion[]): void {
  if (new Set(versions.map(({ label }) => label)).size === versions.length) return;
  const groups = new Map<string, Set<string>>();
  for (const { label, groupName } of versions) {
    const known = groups.get(label);
    if (known) known.add(groupName);
    else groups.set(label, new Set([groupName]));
  }
  for (const version of versions) {
    const group = groups.get(version.label)!.size > 1 ? shortGroupName(version.groupName) : '';
    if (group) version.label = `${version.label} · ${group}`.slice(0, MAX_VERSION_LABEL);
  }
  const numbers = new Map<string, number>();
  for (const version of versions) {
    const { label } = version;
    let number = numbers.get(label) ?? 0;
    while (numbers.has(version.label)) {
      number++;
      version.label = numbered(label, number + 1);
    }
    numbers.set(label, number);
    numbers.set(version.label, 0);
  }
}

/** The one the viewer chose, if any. */
export function chosenVersion(
  { key, versions }: ChannelVersionGroup,
  choices: VersionChoices,
): ChannelVersion | undefined {
  const { byStation, streams } = choices;
  if (!streams.size) return undefined;
  const wanted = byStation.get(key);
  // A station may have had another key when its version was chosen.
  const isChosen = (stream: string) => (wanted ? stream === wanted : streams.has(stream));
  return versions.find(({ channel }) => isChosen(streamKey(channel)));
}

/** The one the viewer chose, else the first in plain HD, else the first. */
export function choosePrimaryVersion(station: ChannelVersionGroup, choices: VersionChoices): ChannelVersion {
  const { versions } = station;
  if (versions.length < 2) return station.primary;
  return (
    chosenVersion(station, choices) ??
    versions.find(({ label }) => /\bHD\b/i.test(label) && !/RAW/i.test(label)) ??
    versions[0]!
  );
}

function numbered(label: string, number: number): string {
  const ending = ` ${number}`;
  return label.slice(0, MAX_VERSION_LABEL - ending.length) + ending;
}

/** A group name without its region, cut to fit into a label. */
function shortGroupName(group: string): string {
  return group
    .replace(/^[A-Za-z0-9+]{1,8}\s*[|:：]\s*/, '')
    .replace(/[^\p{L}\p{M}\p{N}_\s+/.-]+/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, MAX_SHORT_GROUP_NAME);
}
