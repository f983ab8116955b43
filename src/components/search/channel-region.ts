/** Where a channel is from, for the viewer who finds its name in many countries. */

import { countryDisplayName } from '../../i18n/country-names';
import { parseChannelName } from '../../services/channels/channel-name';
import { channelStore, type LiveRegion } from '../../services/channels/channel-store';
import { type Channel, providerGroup } from '../../services/playlist/channel';

const regionsByGroup = new WeakMap<readonly LiveRegion[], ReadonlyMap<string, LiveRegion>>();

/** The country of its group, else what its name says; empty when neither is known. */
export function channelRegion(channel: Channel): string {
  const regions = channelStore.getLiveRegions();
  const own = groupsOf(regions).get(providerGroup(channel));
  if (own?.country) return countryDisplayName(own.country);
  const market = parseChannelName(channel.name, channel.group).market.toUpperCase();
  if (!market) return own?.region ?? '';
  const country = regions.find(({ region }) => region === market)?.country;
  return country ? countryDisplayName(country) : market;
}

function groupsOf(regions: readonly LiveRegion[]): ReadonlyMap<string, LiveRegion> {
  let groups = regionsByGroup.get(regions);
  if (!groups) {
    groups = new Map(regions.flatMap((region) => region.members.map((member) => [member, region] as const)));
    regionsByGroup.set(regions, groups);
  }
  return groups;
}
