import { CONFIG } from '../../config/config';

/** The viewer's edits of the channel list as they are stored. */

/** Edits of one channel. */
export interface ChannelOverride {
  hidden?: boolean;
  name?: string;
  /** Key of the group the channel was moved to. */
  group?: string;
  epgChannelId?: string;
  /** Whole minutes added to the guide source's own offset; never 0. */
  epgOffsetDeltaMinutes?: number;
}

/** Edits of one group. */
export interface GroupOverride {
  hidden?: boolean;
  /** Out of sight while the parental lock is active. */
  locked?: boolean;
  name?: string;
}

export interface ChannelCustomizationRecord {
  version: number;
  /** By stream key. Without a prototype, as the keys come from outside. */
  overrides: Record<string, ChannelOverride>;
  /** Stream keys in the viewer's order; empty for the playlist's order. */
  order: string[];
  groupOrder: string[];
  /** By group key; without a prototype. */
  groupOverrides: Record<string, GroupOverride>;
  /** Keys of the groups the viewer made, in the order of making. */
  customGroups: string[];
  /** Ids of the groups inside which the viewer moved channels by hand. */
  arrangedGroups?: string[];
}

export function newCustomizationRecord(): ChannelCustomizationRecord {
  return {
    version: CONFIG.CHANNEL_CUSTOMIZATION_VERSION,
    overrides: Object.create(null),
    order: [],
    groupOrder: [],
    groupOverrides: Object.create(null),
    customGroups: [],
  };
}
