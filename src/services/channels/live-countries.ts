/** Which channels the viewer's choice of countries lets through. */
import { type Channel, groupSizes, providerGroup } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { displayGroupKey } from './apply-customization';
import { buildSimpleCategories, groupRegions, type SimpleCategory } from './simple-categories';

/** A region of the country pickers. */
export interface LiveRegion extends SimpleCategory {
  /** Over all loaded channels, whatever the choice. */
  channelCount: number;
}

/** The provider groups of all loaded channels, with what their names tell about regions. */
export class LiveGroups {
  private regionMap: Map<string, string> | null = null;
  private readonly liveRegions = new Map<string, LiveRegion[]>();

  /** @param counts channels by provider group */
  constructor(readonly counts: ReadonlyMap<string, number>) {}

  static *of(channels: readonly Channel[]): Generator<void, LiveGroups> {
    return new LiveGroups(yield* groupSizes(channels));
  }

  /** Region by provider group; groups without one are absent. */
  get regions(): ReadonlyMap<string, string> {
    this.regionMap ??= groupRegions([...this.counts.keys()]);
    return this.regionMap;
  }

  regionsFor(homeRegion: string): readonly LiveRegion[] {
    let regions = this.liveRegions.get(homeRegion);
    if (!regions) {
      regions = buildSimpleCategories([...this.counts.keys()], homeRegion)
        .filter(({ depth, region }) => depth === 0 && region)
        .map((category) => ({ ...category, channelCount: this.countMembers(category) }));
      this.liveRegions.set(homeRegion, regions);
    }
    return regions;
  }

  private countMembers({ members }: SimpleCategory): number {
    return members.reduce((sum, group) => sum + (this.counts.get(group) ?? 0), 0);
  }
}

/**
 * What to keep of a merged list; null when the choice fits no channel and so cuts nothing. Channels that the
 * viewer moved to another group stay.
 */
export function inLiveCountries(
  channels: readonly Channel[],
  choice: readonly string[],
  regions: ReadonlyMap<string, string>,
  movedKeys: ReadonlySet<string> | null,
): Channel[] | null {
  return cut(channels, choice, regions, (channel) => movedKeys?.has(streamKey(channel)) ?? false);
}

/** The same for the list the viewer made of it: what stands in a group of their own stays. */
export function withinLiveCountries(
  channels: readonly Channel[],
  choice: readonly string[],
  regions: ReadonlyMap<string, string>,
  customGroups: readonly string[],
): readonly Channel[] {
  const own = new Set(customGroups);
  return cut(channels, choice, regions, (channel) => own.has(displayGroupKey(channel))) ?? channels;
}

function cut(
  channels: readonly Channel[],
  choice: readonly string[],
  regions: ReadonlyMap<string, string>,
  isExempt: (channel: Channel) => boolean,
): Channel[] | null {
  const chosen = new Set(choice);
  let matches = false;
  const kept = channels.filter((channel) => {
    const region = regions.get(providerGroup(channel));
    if (region === undefined) return true;
    if (!chosen.has(region)) return isExempt(channel);
    matches = true;
    return true;
  });
  return matches ? kept : null;
}

/** The regions whose part of the cache is needed; null for all. A moved channel may lie in any. */
export function regionsToRead(
  choice: readonly string[] | null,
  movedKeys: ReadonlySet<string> | null,
): ReadonlySet<string> | null {
  return choice && !movedKeys ? new Set(choice) : null;
}
