/** The button row of the on-screen display: what it offers, what each button does, and how it looks. */

import { percentage } from '../../../i18n/punctuation';
import { translate } from '../../../i18n/translate';
import { platform } from '../../../platform/platform';
import { isFavoriteStation, versionIndexes } from '../../../services/stations/stations';
import {
  AUDIO_ICON,
  CALENDAR_ICON,
  FULLSCREEN_ICON,
  LIST_ICON,
  MOON_ICON,
  RESTART_ICON,
  SERVER_ICON,
  STAR_ICON,
  SUBTITLES_ICON,
  VOLUME_ICON,
} from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { PlayerController } from '../player-controller';
import { sleepTimer } from '../sleep-timer';
import { levelBar } from './osd-progress';

/**
 * Decides which buttons the display offers, carries out a press and draws the row. The list is
 * built afresh from the player's state on each call, and a press comes back as an id that is
 * mapped to a panel handler or a player part. Drawing needs no player: it works from the finished
 * list and a focus position, which counts within that list. The volume button is the exception
 * among presses, as its level is changed elsewhere.
 */
export type OsdButtonId =
  | 'channels'
  | 'versions'
  | 'episodes'
  | 'subtitles'
  | 'audio'
  | 'picture'
  | 'volume'
  | 'sleep'
  | 'restart'
  | 'guide'
  | 'favorite';

export interface OsdButton {
  id: OsdButtonId;
  label: string;
  /** Shown beside the label. */
  value?: string;
  /** The volume, 0 to 1. */
  level?: number;
  /**
   * Set for the volume button only, and drawn only there.
   */
  muted?: boolean;
  /** Drawn as switched on. */
  active?: boolean;
}

/**
 * Builds the list in screen order. Conditions sit in front of each entry and leave false or null
 * where a button doesn't apply.
 */
export function osdButtons(player: PlayerController): OsdButton[] {
  const { state, tracks, onDemand, pictureFormat } = player;
  const { vod, currentChannel, currentIndex, videoEl } = state;
  // A film hides the channel, even if currentChannel is still set, so the channel buttons below
  // need just this one test.
  const channel = vod ? null : currentChannel;
  if (!vod && !channel) return [];

  // Without a video element the volume counts as full, so the button reads 100 percent and
  // unmuted.
  const level = videoEl?.volume ?? 1;
  // Films offer subtitles and audio whatever the track lists say. A channel needs at least one
  // subtitle track, but two audio tracks, since one leaves nothing to choose; the same goes for
  // versions.
  const rows: (OsdButton | false | null)[] = [
    channel && { id: 'channels', label: translate('common.channels') },
    channel &&
      versionIndexes(currentIndex).length > 1 && {
        id: 'versions',
        label: translate('player.buttonVersions'),
      },
    onDemand.hasEpisodeList() && { id: 'episodes', label: translate('player.buttonEpisodes') },
    (vod || tracks.getSubtitleTracks().length > 0) && {
      id: 'subtitles',
      label: translate('player.subtitles'),
    },
    (vod || tracks.getAudioTracks().length > 1) && { id: 'audio', label: translate('player.buttonAudio') },
    channel && {
      id: 'picture',
      label: translate('player.buttonPicture'),
      value: pictureFormat.aspectModeLabel(),
    },
    {
      id: 'volume',
      label: translate('player.buttonVolume'),
      value: percentage(Math.round(level * 100)),
      level,
      muted: videoEl?.muted ?? false,
    },
    {
      id: 'sleep',
      label: translate('player.buttonSleep'),
      value: sleepLabel(),
      active: sleepTimer.choice !== 0,
    },
    vod && { id: 'restart', label: translate('player.buttonRestart') },
    channel && { id: 'guide', label: translate('player.buttonGuide') },
    channel && {
      id: 'favorite',
      label: translate('player.buttonFavorite'),
      active: isFavoriteStation(currentIndex),
    },
  ];
  // Closes the gaps, so a button that comes or goes shifts the positions of those after it.
  // Identify a button by id, not by a remembered index.
  return rows.filter((row) => !!row);
}

/**
 * Handlers are optional: a press without one does nothing more than the display change made before
 * it.
 */
export function pressOsdButton(player: PlayerController, id: OsdButtonId): void {
  const { state, osd, handlers, onDemand, seeking, pictureFormat } = player;
  switch (id) {
    case 'channels':
      giveRoom(player);
      handlers.onOpenChannels?.();
      break;
    case 'versions':
      giveRoom(player);
      handlers.onOpenVersions?.(state.currentIndex);
      break;
    case 'guide':
      // Hides outright, unlike giveRoom, so a message doesn't bring the display back over the
      // guide.
      osd.hide();
      handlers.onOpenGuide?.();
      break;
    case 'episodes':
      onDemand.openEpisodePanel();
      break;
    case 'subtitles':
      handlers.onOpenSubtitles?.();
      break;
    case 'audio':
      handlers.onOpenAudio?.();
      break;
    case 'picture':
      pictureFormat.cycleAspectMode();
      break;
    case 'restart':
      // The fraction runs from 0 to 1, so 0 is the very beginning.
      seeking.seekToFraction(0);
      break;
    case 'favorite':
      handlers.onToggleFavorite?.();
      break;
    case 'sleep':
      sleepTimer.cycle(state.vod !== null);
      break;
    case 'volume': // the display itself turns it into a level control
      break;
  }
}

/** To a panel. Why there is no picture stays on the screen. */
function giveRoom(player: PlayerController): void {
  // Hiding comes first: in the reverse order a pending message would end up hidden too.
  player.osd.hide();
  if (player.getMessage()) player.osd.show();
}

/**
 * The choice is "end", 0 for off, or else a timed one, for which the minutes left are shown and
 * not the minutes chosen.
 */
function sleepLabel(): string {
  if (sleepTimer.choice === 'end') return translate('player.sleepAtEnd');
  if (sleepTimer.choice === 0) return translate('common.off');
  return translate('player.sleepMinutes', { minutes: sleepTimer.minutesLeft() });
}

// How it looks

export interface ButtonRowState {
  /** Position of the focused button. */
  buttonIndex: number | null;
  /** Left and right change the volume now. */
  adjustingVolume: boolean;
}

/**
 * The Record type demands an icon for each id, so a new button id without one fails to compile.
 */
const OSD_ICONS: Readonly<Record<OsdButtonId, string>> = {
  channels: LIST_ICON,
  versions: SERVER_ICON,
  episodes: LIST_ICON,
  subtitles: SUBTITLES_ICON,
  audio: AUDIO_ICON,
  picture: FULLSCREEN_ICON,
  volume: VOLUME_ICON,
  sleep: MOON_ICON,
  restart: RESTART_ICON,
  guide: CALENDAR_ICON,
  favorite: STAR_ICON,
};

export function buttonRowMarkup(buttons: readonly OsdButton[], state: ButtonRowState): SafeMarkup | null {
  // Null leaves no empty wrapper in the card.
  if (buttons.length === 0) return null;
  return html`<div class="osd-buttons">${buttons.map((button, index) =>
    buttonMarkup(button, index === state.buttonIndex, state.adjustingVolume),
  )}</div>`;
}

function buttonMarkup(button: OsdButton, isFocused: boolean, adjustingVolume: boolean): SafeMarkup {
  const { id, label, value, active, muted } = button;
  const isVolume = id === 'volume';
  const marks = [
    isFocused && 'focused',
    active && 'is-active',
    isVolume && muted && 'is-muted',
    isVolume && isFocused && adjustingVolume && 'is-adjusting',
  ];
  const glyph = raw(OSD_ICONS[id]);
  // The mute and track marks exist only where there is a pointer; OsdPointer looks for the track
  // mark to start a volume drag.
  const hasPointer = isVolume && platform.pointer;
  return html`<button type="button" tabindex="-1" class="osd-button ${marks.filter(Boolean).join(' ')}"
    data-key="osd-btn:${id}" data-osd-button="${id}">
    <span class="osd-button-state">${
      hasPointer
        ? html`<span class="osd-glyph" data-volume-mute>${glyph}</span>${volumeTrack(button)}`
        : html`<span class="osd-glyph">${glyph}</span>`
    }${value === undefined ? null : html`<span class="osd-value">${value}</span>`}</span>
    <span class="osd-button-label">${label}</span>
  </button>`;
}

function volumeTrack({ level = 1 }: OsdButton): SafeMarkup {
  // A level of 0.456 gives 0.46. The bar carries no seek bar mark, so moving the playhead leaves
  // it alone.
  const share = Math.round(level * 100) / 100;
  return html`<span class="osd-volume" data-volume-track>${levelBar(share)}</span>`;
}
