/** Draws the player menu. */

import { translate } from '../../../i18n/translate';
import { platform } from '../../../platform/platform';
import { closeBoxButton } from '../../toolkit/close-box';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { MenuMode, MenuRow } from './menu-rows';

/**
 * Keyed by the menu modes, so strict type checking refuses a mode that has no title here.
 */
const TITLES = {
  main: 'player.menu',
  audio: 'player.audioTrack',
  subtitles: 'player.subtitles',
} as const;

/** @param playing name of the channel that plays, or null */
export function menuMarkup(
  mode: MenuMode,
  rows: readonly MenuRow[],
  focusIdx: number,
  playing: string | null,
): SafeMarkup {
  // The key of the list contains the mode, which keeps the lists of two modes apart. The subtitle
  // is left out when no name is given.
  return html`${closeBoxButton()}
    <h2 class="panel-title">${translate(TITLES[mode])}</h2>
    ${playing === null ? null : html`<p class="panel-subtitle">${translate('player.playing', { name: playing })}</p>`}
    <div class="panel-rows" data-key="rows:${mode}">${rows.map((row, index) =>
      rowMarkup(row, index, index === focusIdx),
    )}</div>`;
}

function rowMarkup(row: MenuRow, index: number, isFocused: boolean): SafeMarkup {
  const { action, label, value, trackIndex, isChosen, isUnavailable, level } = row;
  // Conditions that don't hold leave false or undefined behind, which the filter below removes
  // before the classes are joined.
  const marks = [isFocused && 'focused', isChosen && 'is-chosen', isUnavailable && 'is-unavailable'];
  // Compared with undefined and not tested for truth, because 0 is a valid track index.
  const track = trackIndex === undefined ? '' : `data-track-index="${trackIndex}"`;
  const slider =
    level === undefined
      ? ''
      : `data-volume role="slider" aria-valuemin="0" aria-valuemax="100" aria-valuenow="${Math.round(level * 100)}"`;
  // The two prepared attributes go through raw() so that their quotes remain quotes. They hold
  // fixed text and numbers only; label and value are inserted the ordinary way.
  return html`<div class="panel-row ${marks.filter(Boolean).join(' ')}" data-focusable data-menu-action="${action}"
    data-menu-row="${index}" ${raw(track)} ${raw(slider)}>
    ${leadMarkup(row)}
    <span class="panel-label">${label}</span>
    ${value === undefined ? null : html`<span class="panel-value">${value}</span>`}
    ${
      level === undefined
        ? null
        : html`<span class="menu-slider"><span class="osd-bar" style="--fraction: ${level}"><span
            class="osd-fill"></span></span></span>`
    }
  </div>`;
}

/** What stands before the label: the way back, the tick of a choice, the colour of a key, or a picture. */
function leadMarkup({ action, trackIndex, isChosen, glyph }: MenuRow): (SafeMarkup | null)[] {
  // The first case that fits wins. A track row gets its tick element even when it isn't chosen,
  // only empty, so chosen and unchosen rows are built alike.
  const picture = glyph ? html`<span class="panel-glyph">${raw(glyph)}</span>` : null;
  if (action === '__menu_back__') return [html`<span class="panel-lead" aria-hidden="true">‹</span>`];
  if (trackIndex !== undefined) {
    return [html`<span class="panel-lead" aria-hidden="true">${isChosen ? '✓' : ''}</span>`, picture];
  }
  // With a pointer there are no coloured keys to point out, and these rows show their picture
  // instead.
  const isColourKey = !action.startsWith('__');
  return [isColourKey && !platform.pointer ? html`<span class="edit-key key-${action}"></span>` : picture];
}
