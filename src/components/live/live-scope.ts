/** The list a live channel was chosen from; channel up and down can stay inside it. */
export interface LiveScope {
  /** A group id, as `services/playlist/channel` names them. */
  group: string;
  /** The source whose tab was selected; absent while all sources are shown. */
  playlist?: string;
}
