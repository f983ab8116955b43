/** The records of the programme guide that storage, player and views share. Times in ms since the epoch. */

export interface Programme {
  start: number;
  stop: number;
  title: string;
  description: string;
  category: string;
  icon: string;
}

export interface GuideChannel {
  name: string;
  icon: string;
  aliases?: string[];
}

/** The guide of one source. Both maps are plain records without a prototype, keyed by the XMLTV channel id. */
export interface GuideData {
  channels: Record<string, GuideChannel>;
  programmes: Record<string, Programme[]>;
  channelCatalogComplete?: boolean;
  sourceName?: string;
  tzOffsetMinutes?: number | null;
}

/** One guide channel of the merged guides: the encoded source address, "::" and the XMLTV channel id. */
export type GuideChannelId = string;

/** A past programme to be played from a channel's archive. Start and end in Unix seconds. */
export interface CatchupInfo {
  start: number;
  end: number;
  title: string;
  description: string;
  icon: string;
  epgSourceUrl?: string;
  resumeSecs?: number;
}
