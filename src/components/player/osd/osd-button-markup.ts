/** Draws the button row of the on-screen display. */

import { platform } from '../../../platform/platform';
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
import type { OsdButton, OsdButtonId } from '../player-types';

/**
 * Turns a list of buttons into the markup of one row. The row function compares each position with
 * buttonIndex to find the focused button and hands the volume mode down, so apart from the
 * platform's pointer flag the result depends on the arguments alone. The volume button is special:
 * it alone can look muted or adjusting, and with a pointer it also gets a track filled to its
 * level.
 */
export interface ButtonRowState {
  /** Position of the focused button. */
  buttonIndex: number | null;
  /** Left and right change the volume now. */
  adjustingVolume: boolean;
}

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
  if (buttons.length === 0) return null;
  return html`<div class="osd-buttons">${buttons.map((button, index) =>
    buttonMarkup(button, index === state.buttonIndex, state.adjustingVolume),
  )}</div>`;
}

function buttonMarkup(button: OsdButton, isFocused: boolean, adjustingVolume: boolean): SafeMarkup {
  const { id, label, value, active, muted } = button;
  const isVolume = id === 'volume';
  // Entries that are false or undefined are filtered out before the join, so a focused, unmuted
  // volume button outside volume adjustment gets just "focused".
  const marks = [
    isFocused && 'focused',
    active && 'is-active',
    isVolume && muted && 'is-muted',
    isVolume && isFocused && adjustingVolume && 'is-adjusting',
  ];
  const glyph = raw(OSD_ICONS[id]);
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
  // Rounded to two decimals: 0.456 becomes 46 / 100, so 0.46. A button without a level draws a
  // full track.
  const share = Math.round(level * 100) / 100;
  return html`<span class="osd-volume" data-volume-track><span class="osd-bar" style="--fraction: ${share}"><span
    class="osd-fill"></span></span></span>`;
}
