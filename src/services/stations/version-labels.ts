/** Which version of a station plays, and how its versions are told apart. */
import { MAX_VERSION_LABEL } from '../channels/channel-name';
import { streamKey } from '../sources/stream-keys';
import type { ChannelVersion, ChannelVersionGroup } from './station-grouper';

const MAX_SHORT_GROUP_NAME = 14;

/** Adds the group's name to labels that occur more than once. */
export function disambiguateVersionLabels(versions: readonly ChannelVersion[]): void {
  if (versions.length < 2) return;
  const counts = new Map<string, number>();
  for (const { label } of versions) counts.set(label, (counts.get(label) ?? 0) + 1);
  if (counts.size === versions.length) return;
  for (const version of versions) {
    const group = (counts.get(version.label) ?? 0) > 1 ? shortGroupName(version.groupName) : '';
    if (group) version.label = `${version.label} · ${group}`.slice(0, MAX_VERSION_LABEL);
  }
}

/** The one the viewer chose, else the first in plain HD, else the first. */
export function choosePrimaryVersion(
  { key, versions, primary }: ChannelVersionGroup,
  preferred: Readonly<Record<string, string>>,
): ChannelVersion {
  if (versions.length < 2) return primary;
  const wanted = preferred[key];
  const chosen = wanted ? versions.find(({ channel }) => streamKey(channel) === wanted) : undefined;
  return chosen ?? versions.find(({ label }) => /\bHD\b/i.test(label) && !/RAW/i.test(label)) ?? versions[0]!;
}

/** A group name without its region, cut to fit into a label. */
function shortGroupName(group: string): string {
  return group
    .replace(/^[A-Za-z0-9+]{1,8}\s*[|:：]\s*/, '')
    .replace(/[^\w\s+/.-]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, MAX_SHORT_GROUP_NAME);
}
