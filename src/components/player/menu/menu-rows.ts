/** What the player menu lists in each of its modes, and how it looks. */

import type { MessageKey } from '../../../i18n/messages/en';
import { percentage } from '../../../i18n/punctuation';
import { translate } from '../../../i18n/translate';
import { platform } from '../../../platform/platform';
import type { SubtitleSize, SubtitleStyle } from '../../../services/storage/settings/player-settings';
import type { TrackMenuEntry } from '../../../services/subtitles/track-controller';
import { closeBoxButton } from '../../toolkit/close-box';
import {
  ARROW_DOWN_ICON,
  AUDIO_ICON,
  CALENDAR_ICON,
  CLOUD_DOWNLOAD_ICON,
  FULLSCREEN_ICON,
  INFO_ICON,
  SETTINGS_ICON,
  STAR_ICON,
  SUBTITLES_ICON,
  VOLUME_ICON,
} from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { ColourKey } from '../../toolkit/key-action';
import { levelBar } from '../osd/osd-progress';
import type { PlayerController } from '../player-controller';

export type MenuMode = 'main' | 'audio' | 'subtitles';

/**
 * A coloured key goes by its plain name, the menu's own actions are wrapped in underscores.
 * leadMarkup() tells them apart by that prefix, so a new action has to keep to it.
 */
export type MenuActionId =
  | ColourKey
  | '__aspect_cycle__'
  | '__audio_open__'
  | '__subs_open__'
  | '__menu_back__'
  | '__audio_track__'
  | '__subs_track__'
  | '__subs_offset__'
  | '__subs_size__'
  | '__subs_style__'
  | '__volume__';

/**
 * A row is plain data: the functions below fill it from the player, and rowMarkup() draws
 * whichever of the optional fields are set.
 */
export interface MenuRow {
  action: MenuActionId;
  label: string;
  value?: string;
  glyph?: string;
  /** Only on rows of a track; -1 switches subtitles off. */
  trackIndex?: number;
  isChosen?: boolean;
  /**
   * Changes the look alone: the row is still drawn as focusable and keeps its action.
   */
  isUnavailable?: boolean;
  /** The row is a slider at this level, 0 to 1. */
  level?: number;
}

const SUBTITLES_OFF = -1;

/**
 * Listed in the order in which the menu shows them. The first entry is the action and also ends up
 * in the class name of the coloured mark.
 */
const COLOUR_ACTIONS: readonly (readonly [ColourKey, MessageKey, string])[] = [
  ['red', 'player.guide', CALENDAR_ICON],
  ['green', 'player.toggleFavorite', STAR_ICON],
  ['yellow', 'player.channelInfo', INFO_ICON],
  ['blue', 'common.settings', SETTINGS_ICON],
];

/**
 * A Record over all sizes, so a size added to the settings doesn't compile until it has a label
 * here. The styles below work the same way.
 */
const SIZE_LABELS: Readonly<Record<SubtitleSize, MessageKey>> = {
  small: 'subtitle.sizeSmall',
  medium: 'subtitle.sizeMedium',
  large: 'subtitle.sizeLarge',
  xlarge: 'subtitle.sizeXLarge',
  xxlarge: 'subtitle.sizeXXLarge',
};
const STYLE_LABELS: Readonly<Record<SubtitleStyle, MessageKey>> = {
  default: 'subtitle.styleDefault',
  black: 'subtitle.styleBlack',
  yellow: 'subtitle.styleYellow',
};

/**
 * Asks the player anew on each call and keeps nothing. The number of rows can differ between two
 * calls, so an index into an earlier list may mean another row.
 */
export function menuRows(mode: MenuMode, player: PlayerController): MenuRow[] {
  if (mode === 'audio') return audioRows(player);
  return mode === 'subtitles' ? subtitleRows(player) : mainRows(player);
}

function mainRows(player: PlayerController): MenuRow[] {
  const audio = player.tracks.getAudioTracks();
  const subtitles = player.tracks.getSubtitleTracks();
  // The coloured keys are offered only while there is a current channel; otherwise the menu begins
  // with the picture format.
  const rows: MenuRow[] = player.getCurrentChannel()
    ? COLOUR_ACTIONS.map(([action, label, glyph]) => ({ action, label: translate(label), glyph }))
    : [];
  rows.push({
    action: '__aspect_cycle__',
    label: translate('player.pictureFormat'),
    value: player.pictureFormat.aspectModeLabel(),
    glyph: FULLSCREEN_ICON,
  });
  // A single audio track leaves nothing to choose, so two are needed. For subtitles one is enough,
  // since they can also be off.
  if (audio.length > 1) {
    rows.push({
      action: '__audio_open__',
      label: translate('player.audioTrack'),
      value: audio.find(({ active }) => active)?.label,
      glyph: AUDIO_ICON,
    });
  }
  if (subtitles.length > 0) {
    // Without an active track this row says that subtitles are off, whereas the audio row above
    // simply goes without a value.
    rows.push({
      action: '__subs_open__',
      label: translate('player.subtitles'),
      value: subtitles.find(({ active }) => active)?.label ?? translate('common.off'),
      glyph: SUBTITLES_ICON,
    });
  }
  return [...rows, volumeRow(player)];
}

function audioRows(player: PlayerController): MenuRow[] {
  const tracks = player.tracks.getAudioTracks().map((track) => trackRow('__audio_track__', track));
  // The volume closes this list as it does the main one; the list of subtitles has no such row.
  return [backRow(), ...tracks, volumeRow(player)];
}

function subtitleRows(player: PlayerController): MenuRow[] {
  const tracks = player.tracks.getSubtitleTracks();
  const offset = player.tracks.subtitleOffsetState();
  const { size, style } = player.tracks.subtitleAppearanceState();
  // The row for 'off' is chosen exactly when no track is active, so there is a tick somewhere in
  // either case.
  const rows: MenuRow[] = [
    backRow(),
    {
      action: '__subs_track__',
      label: translate('common.off'),
      trackIndex: SUBTITLES_OFF,
      isChosen: !tracks.some(({ active }) => active),
    },
    ...tracks.map((track) => trackRow('__subs_track__', track)),
  ];
  // The offset is listed only when the controller says it can be changed, while size and style are
  // there even with subtitles off.
  if (offset.available) {
    rows.push({ action: '__subs_offset__', label: translate('player.subtitleSync'), value: offset.label });
  }
  rows.push(
    { action: '__subs_size__', label: translate('player.subtitleSize'), value: translate(SIZE_LABELS[size]) },
    {
      action: '__subs_style__',
      label: translate('player.subtitleStyle'),
      value: translate(STYLE_LABELS[style]),
    },
  );
  return rows;
}

function backRow(): MenuRow {
  return { action: '__menu_back__', label: translate('common.back') };
}

/**
 * The track index is the controller's own number and not the place in the menu. The first subtitle
 * track, for instance, stands in menu row 2, after the way back and 'off'.
 */
function trackRow(action: MenuActionId, track: TrackMenuEntry): MenuRow {
  return {
    action,
    label: track.label,
    trackIndex: track.index,
    isChosen: track.active,
    isUnavailable: !track.available,
    glyph: trackGlyph(track),
  };
}

function trackGlyph({ online, more }: TrackMenuEntry): string | undefined {
  // Checked first, so an entry that is both 'more' and online gets the arrow and not the cloud.
  if (more) return ARROW_DOWN_ICON;
  return online ? CLOUD_DOWNLOAD_ICON : undefined;
}

function volumeRow({ media }: PlayerController): MenuRow {
  // Read once for both text and slider, so they agree. A level of 0.354 reads as 35 percent, while
  // the bar gets the unrounded figure.
  const level = media.getVolume();
  return {
    action: '__volume__',
    label: translate('player.volume'),
    value: percentage(Math.round(level * 100)),
    glyph: VOLUME_ICON,
    level,
  };
}

// How it looks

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
  // Exactly one row is marked as focused, provided focusIdx lies within the list; beyond it, none
  // is.
  return html`${closeBoxButton()}
    <h2 class="panel-title">${translate(TITLES[mode])}</h2>
    ${playing === null ? null : html`<p class="panel-subtitle" dir="auto">${translate('player.playing', { name: playing })}</p>`}
    <div class="panel-rows" data-key="rows:${mode}">${rows.map((row, index) =>
      rowMarkup(row, index, index === focusIdx),
    )}</div>`;
}

function rowMarkup(row: MenuRow, index: number, isFocused: boolean): SafeMarkup {
  const { action, label, value, trackIndex, isChosen, isUnavailable, level } = row;
  const marks = [isFocused && 'focused', isChosen && 'is-chosen', isUnavailable && 'is-unavailable'];
  // Both 0 and the -1 of 'off' must reach the attribute, so only undefined leaves it out.
  const track = trackIndex === undefined ? '' : `data-track-index="${trackIndex}"`;
  // A muted level of 0 is still a slider, hence the comparison with undefined. For assistive
  // technology 0.5 is announced as 50 on a scale to 100.
  const slider =
    level === undefined
      ? ''
      : `data-volume role="slider" aria-valuemin="0" aria-valuemax="100" aria-valuenow="${Math.round(level * 100)}"`;
  // The row carries its action, its place and, where it has one, its track index as attributes, so
  // the element alone tells what was picked.
  return html`<div class="panel-row ${marks.filter(Boolean).join(' ')}" data-focusable data-menu-action="${action}"
    data-menu-row="${index}" ${raw(track)} ${raw(slider)}>
    ${leadMarkup(row)}
    <span class="panel-label" dir="auto">${label}</span>
    ${value === undefined ? null : html`<span class="panel-value" dir="auto">${value}</span>`}
    ${level === undefined ? null : html`<span class="menu-slider">${levelBar(level)}</span>`}
  </div>`;
}

/** What stands before the label: the way back, the tick of a choice, the colour of a key, or a picture. */
function leadMarkup({ action, trackIndex, isChosen, glyph }: MenuRow): (SafeMarkup | null)[] {
  // The picture comes ready-made as markup and would show up as text without raw().
  const picture = glyph ? html`<span class="panel-glyph">${raw(glyph)}</span>` : null;
  if (action === '__menu_back__') return [html`<span class="panel-lead" aria-hidden="true">‹</span>`];
  // Only track rows can have two things in front, first the tick and then the picture of an online
  // or 'more' entry.
  if (trackIndex !== undefined) {
    return [html`<span class="panel-lead" aria-hidden="true">${isChosen ? '✓' : ''}</span>`, picture];
  }
  // The coloured mark replaces the picture only where there is no pointer. The menu's own actions
  // keep their picture on either kind of device, or have nothing if none was set.
  const isColourKey = !action.startsWith('__');
  return [isColourKey && !platform.pointer ? html`<span class="edit-key key-${action}"></span>` : picture];
}
