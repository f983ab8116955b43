/** Loads every enabled source and merges what they hold into one list. */

export interface PlaylistLoadProgress {
  /** From 1, among the enabled sources. */
  sourceNumber: number;
  sourceCount: number;
  /** Of the current source. */
  inputBytes: number;
  /** Over all sources so far. */
  channelsProcessed: number;
  channelsKept: number;
}
