/** What the player knows: the one record that its modules read and write. Positions in seconds, times in ms. */

import type { VodPlayback } from '../../services/catalog/vod-playback';
import type { CatchupInfo } from '../../services/guide/guide-types';
import type { Channel } from '../../services/playlist/channel';
import type { LiveScope } from '../../services/stations/channel-selection';
import type { VariantFacts } from '../../services/tracks/manifest-tracks';

/** Where the picture is drawn: nowhere, in the live list's preview, or on the whole screen. */
export type Presentation = 'idle' | 'mini' | 'full';

/**
 * One playback, from its start to the next start or stop. Timers and late answers keep the record they began
 * with and do nothing once it is over.
 */
export interface Playback {
  readonly generation: number;
  readonly startedAt: number;
  /** Aborted when something else plays, or nothing. */
  readonly over: AbortSignal;
  end(): void;
  /** The address that was loaded; the element may know only the engine's own. */
  url: string;
  /** Where to seek once the element knows its duration; 0 for the beginning. */
  pendingResumeSecs: number;
  /** Where the viewer asked to be. Stands for the position until the element is there. */
  pendingSeekTarget: number | null;
  /** The target that the element was already asked for twice. */
  resubmittedSeekTarget: number | null;
  /** The stream was loaded and has shown no picture yet. */
  startupPending: boolean;
  /** The element stood still while it still worked; one that fails says that it is paused, too. */
  wasPaused: boolean;
  /** "handling": another version is about to be tried; "final": nothing more will be. */
  failure: 'none' | 'handling' | 'final';
  /** What the viewer reads for want of a picture; '' while there is one, or may soon be. */
  message: string;
  /** Filled where the loader reads manifests itself. */
  manifestVariants: VariantFacts[];
  /** When the position was last saved. */
  checkpointAt: number;

  /** Live: what this playback has already told the viewer's lists. */
  isHealthNoted: boolean;
  isHistoryWritten: boolean;
  historyTimer: ReturnType<typeof setTimeout> | undefined;
  /** Live: times in a row that the provider closed the connection. */
  reconnects: number;

  /** Archive: which of the provider's address forms is in use, and whether it gave data. */
  catchupSourceIndex: number;
  catchupVariantConfirmed: boolean;

  /** Films and episodes: data came since the file was (re)opened. */
  vodStarted: boolean;
  /** How often a jump within the file was refused since it last played on. */
  vodRefusedJumps: number;
  /** The last position above 0. */
  vodPosition: number;
  /** 0 for never. */
  vodReopenedAt: number;
  /** 0 for never. */
  viewerSeekAt: number;
  /** The play is counted in the watch history. */
  vodHistoryRecorded: boolean;
  episodePromptDismissed: boolean;
  /** The end was reached and the next episode is offered. */
  episodeEnded: boolean;
}

export interface PlayerState {
  videoEl: HTMLVideoElement | null;
  /** The channel of a live stream or an archive programme; kept after a stop. */
  currentChannel: Channel | null;
  /** Its position in the channel list; -1 for none, also when it left the list. */
  currentIndex: number;
  /** The last position it had. */
  currentIndexAnchor: number;
  /** Where it was chosen from. */
  currentScope: LiveScope | null;
  catchupInfo: CatchupInfo | null;
  /** The film or the episode that plays, or that plays next while its countdown runs. */
  vod: VodPlayback | null;
  presentation: Presentation;
  playback: Playback;
}

export function newPlayerState(): PlayerState {
  return {
    videoEl: null,
    currentChannel: null,
    currentIndex: -1,
    currentIndexAnchor: -1,
    currentScope: null,
    catchupInfo: null,
    vod: null,
    presentation: 'idle',
    playback: newPlayback(0),
  };
}

/** Ends the present playback for everything that still waits on its behalf. */
export function startPlaybackGeneration(state: PlayerState): Playback {
  clearTimeout(state.playback.historyTimer);
  state.playback.end();
  state.playback = newPlayback(state.playback.generation + 1);
  return state.playback;
}

/** Live in the narrow sense: no archive programme, no film. */
export function isLive(state: PlayerState): boolean {
  return state.currentChannel !== null && !state.catchupInfo && !state.vod;
}

/** A stream that only starts or has failed says "paused" by itself. */
export function isPausedByViewer({ videoEl, playback }: PlayerState): boolean {
  return videoEl?.paused === true && !playback.startupPending && playback.failure === 'none';
}

/** The position as the viewer sees it. */
export function shownPosition({ playback, videoEl }: PlayerState): number {
  return playback.pendingSeekTarget ?? videoEl?.currentTime ?? 0;
}

function newPlayback(generation: number): Playback {
  const now = Date.now();
  const life = new AbortController();
  return {
    generation,
    startedAt: now,
    over: life.signal,
    end: () => life.abort(),
    url: '',
    pendingResumeSecs: 0,
    pendingSeekTarget: null,
    resubmittedSeekTarget: null,
    startupPending: false,
    wasPaused: false,
    failure: 'none',
    message: '',
    manifestVariants: [],
    checkpointAt: now,
    isHealthNoted: false,
    isHistoryWritten: false,
    historyTimer: undefined,
    reconnects: 0,
    catchupSourceIndex: 0,
    catchupVariantConfirmed: false,
    vodStarted: false,
    vodRefusedJumps: 0,
    vodPosition: 0,
    vodReopenedAt: 0,
    viewerSeekAt: 0,
    vodHistoryRecorded: false,
    episodePromptDismissed: false,
    episodeEnded: false,
  };
}
