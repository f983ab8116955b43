import type { Channel } from '../playlist/channel';

/** One of the copies in which a provider lists a station. */
export interface ChannelVersion {
  channel: Channel;
  /** Position in the channel store's list. */
  globalIndex: number;
  /** Short text that tells the copies apart, such as "HD". */
  label: string;
  groupName: string;
}

/** A station: all channels that show the same programme. */
export interface ChannelVersionGroup {
  key: string;
  displayName: string;
  /** At least one, in channel-list order. */
  versions: ChannelVersion[];
  /** The version that plays when the station is chosen. */
  primary: ChannelVersion;
  /** Placeholder feeds of an events category, folded into one. */
  idle?: true;
}
