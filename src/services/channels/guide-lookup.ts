import type { GuideChannelId, Programme } from '../guide/guide-types';
import type { Channel } from '../playlist/channel';

/**
 * What the channel services ask of the programme guide. The guide builds on the channel list, so it comes in
 * here from outside instead of being imported.
 */
export interface GuideLookup {
  findChannelId(channel: Channel): GuideChannelId | null;
  getProgrammeAtStart(
    id: GuideChannelId,
    startMs: number,
  ): Pick<Programme, 'title' | 'description' | 'icon'> | null;
}

const noGuide: GuideLookup = {
  findChannelId: () => null,
  getProgrammeAtStart: () => null,
};

let current = noGuide;

export function setGuideLookup(lookup: GuideLookup): void {
  current = lookup;
}

export function guideLookup(): GuideLookup {
  return current;
}
