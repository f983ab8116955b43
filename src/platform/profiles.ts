/** What differs between the hosts that the application runs on. */

import { KEY_CODES, type KeyCodes } from './key-codes';

export type PlatformId = 'browser' | 'desktop' | 'tizen';

export type LaunchParams = Readonly<Record<string, string>>;

export interface PlatformProfile {
  readonly id: PlatformId;
  readonly keys: KeyCodes;
  /** What the host's own media player can do. */
  readonly media: {
    readonly nativeHlsAndTs: boolean;
    readonly stallWatchdog: boolean;
    readonly closedCaptionsViaTv: boolean;
    readonly queueSeeks: boolean;
    readonly avplay: boolean;
  };
  /** A local service comes with the application. */
  readonly hasLocalService: boolean;
  readonly pointer: boolean;
  /** Leaving asks a question instead of waiting for a second Back. */
  readonly confirmExit: boolean;
  readonly remindersWhileClosed: boolean;

  /** The first call of every start, before any storage opens. */
  init(): void;
  setPlaying(playing: boolean): void;
  exit(): void;
  /** What the application was started with, if the host hands over anything. */
  launchParams(): LaunchParams | undefined;
  onRelaunch(callback: (params: LaunchParams) => void): void;
  /** The host's country in three capital letters, or an empty text. */
  countryAlpha3(): string;
}

export const browserPlatform: PlatformProfile = {
  id: 'browser',
  keys: KEY_CODES,
  media: {
    nativeHlsAndTs: false,
    stallWatchdog: true,
    closedCaptionsViaTv: false,
    queueSeeks: false,
    avplay: false,
  },
  hasLocalService: false,
  pointer: true,
  confirmExit: false,
  remindersWhileClosed: false,

  init() {},
  setPlaying() {},
  exit() {
    window.close();
  },
  launchParams() {
    return undefined;
  },
  onRelaunch() {},
  countryAlpha3() {
    return '';
  },
};

/** The desktop host ends with its last window, so leaving is the browser's. */
export const desktopPlatform: PlatformProfile = { ...browserPlatform, id: 'desktop' };

/** Televisions whose media element plays live streams itself, and whose film player stands behind it. */
export const tizenPlatform: PlatformProfile = {
  ...browserPlatform,
  id: 'tizen',
  keys: { ...KEY_CODES, BACK: 10009, CH_UP: 427, CH_DOWN: 428, PLAY_PAUSE: 10252 },
  media: {
    nativeHlsAndTs: true,
    stallWatchdog: false,
    closedCaptionsViaTv: false,
    queueSeeks: true,
    avplay: true,
  },
  pointer: false,
  confirmExit: true,
};
