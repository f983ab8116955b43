/** The records that pass between the player, its overlays and the application. Times in seconds where not said. */

/** Where the picture is drawn: nowhere, in the live list's preview, or on the whole screen. */
export type Presentation = 'idle' | 'mini' | 'full';

/** The picture format of live channels. */
export type AspectMode = 'auto' | '16:9' | '4:3' | 'crop';

/** What the player asks of the application. A hook that is missing is skipped. */
export interface OsdActions {
  onOpenAudio?(): void;
  onOpenSubtitles?(): void;
  onOpenChannels?(): void;
  onOpenGuide?(): void;
  onToggleFavorite?(): void;
  onOpenVersions?(channelIndex: number): void;
  /** The station's versions in their order; the given one may be among them. */
  liveVersionIndexes?(channelIndex: number): number[];
}

/** Why a provider refused a stream: it is gone, the server has a problem, or it said no. */
export interface RefusalInfo {
  kind: 'missing' | 'server' | 'refused';
  status: number;
}
