/** What the player menu lists, in each of its modes. */

import type { MessageKey } from '../../../i18n/messages/en';
import { translate } from '../../../i18n/translate';
import type { Channel } from '../../../services/playlist/channel';
import type { SubtitleSize, SubtitleStyle } from '../../../services/storage/settings/player-settings';
import type { TrackMenuEntry } from '../../../services/subtitles/track-controller';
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
import type { ColourKey } from '../../toolkit/key-action';

export type MenuMode = 'main' | 'audio' | 'subtitles';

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

export interface MenuRow {
  action: MenuActionId;
  label: string;
  value?: string;
  glyph?: string;
  /** Only on rows of a track; -1 switches subtitles off. */
  trackIndex?: number;
  isChosen?: boolean;
  isUnavailable?: boolean;
  /** The row is a slider at this level, 0 to 1. */
  level?: number;
}

/** What the rows are made from; asked anew for each drawing. */
export interface MenuSources {
  getCurrentChannel(): Channel | null;
  getAudioTracks(): readonly TrackMenuEntry[];
  getSubtitleTracks(): readonly TrackMenuEntry[];
  getSubtitleOffsetState(): { available: boolean; label: string };
  getSubtitleAppearance(): { size: SubtitleSize; style: SubtitleStyle };
  volume?: { get(): number };
  aspect?: { getLabel(): string };
}

const SUBTITLES_OFF = -1;

const COLOUR_ACTIONS: readonly (readonly [ColourKey, MessageKey, string])[] = [
  ['red', 'player.guide', CALENDAR_ICON],
  ['green', 'player.toggleFavorite', STAR_ICON],
  ['yellow', 'player.channelInfo', INFO_ICON],
  ['blue', 'common.settings', SETTINGS_ICON],
];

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

export function menuRows(mode: MenuMode, sources: MenuSources): MenuRow[] {
  if (mode === 'audio') return audioRows(sources);
  return mode === 'subtitles' ? subtitleRows(sources) : mainRows(sources);
}

function mainRows(sources: MenuSources): MenuRow[] {
  const { aspect } = sources;
  const audio = sources.getAudioTracks();
  const subtitles = sources.getSubtitleTracks();
  const rows: MenuRow[] = sources.getCurrentChannel()
    ? COLOUR_ACTIONS.map(([action, label, glyph]) => ({ action, label: translate(label), glyph }))
    : [];
  if (aspect) {
    rows.push({
      action: '__aspect_cycle__',
      label: translate('player.pictureFormat'),
      value: aspect.getLabel(),
      glyph: FULLSCREEN_ICON,
    });
  }
  if (audio.length > 1) {
    rows.push({
      action: '__audio_open__',
      label: translate('player.audioTrack'),
      value: audio.find(({ active }) => active)?.label,
      glyph: AUDIO_ICON,
    });
  }
  if (subtitles.length > 0) {
    rows.push({
      action: '__subs_open__',
      label: translate('player.subtitles'),
      value: subtitles.find(({ active }) => active)?.label ?? translate('common.off'),
      glyph: SUBTITLES_ICON,
    });
  }
  return [...rows, ...volumeRow(sources)];
}

function audioRows(sources: MenuSources): MenuRow[] {
  const tracks = sources.getAudioTracks().map((track) => trackRow('__audio_track__', track));
  return [backRow(), ...tracks, ...volumeRow(sources)];
}

function subtitleRows(sources: MenuSources): MenuRow[] {
  const tracks = sources.getSubtitleTracks();
  const offset = sources.getSubtitleOffsetState();
  const { size, style } = sources.getSubtitleAppearance();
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
  if (more) return ARROW_DOWN_ICON;
  return online ? CLOUD_DOWNLOAD_ICON : undefined;
}

function volumeRow({ volume }: MenuSources): MenuRow[] {
  if (!volume) return [];
  const level = volume.get();
  return [
    {
      action: '__volume__',
      label: translate('player.volume'),
      value: `${Math.round(level * 100)}%`,
      glyph: VOLUME_ICON,
      level,
    },
  ];
}
