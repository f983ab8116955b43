/** The rows of the channel column: stations, and what was watched last. */

import { translatePlural } from '../../i18n/translate';
import type { RecentItem } from '../../services/channels/recently-watched';
import { epgStore } from '../../services/guide/epg-store';
import type { GuideChannelId } from '../../services/guide/guide-types';
import { streamKey } from '../../services/sources/stream-keys';
import {
  type ChannelVersion,
  type ChannelVersionGroup,
  guideChannelForGroup,
  stationTitle,
} from '../../services/stations/station-versions';
import { isFavoriteStation } from '../../services/stations/stations';
import { type ChannelRow, channelRow, resumeRow } from '../channels/channel-row';
import { STAR_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import type { ListEditor } from './list-editor';

/** What the rows show besides their channels. */
export interface RowMarks {
  /**
   * Stream keys, consulted in raw mode only; otherwise `isFavoriteStation` answers by channel
   * index.
   */
  favorites: ReadonlySet<string>;
  /** Stars would say nothing among favourites. */
  hidesStars: boolean;
  /**
   * Puts a star toggle on each live group row, filled or not, whatever `hidesStars` says.
   */
  favoriteMode: boolean;
  /** Every channel is a row of its own. */
  isRaw: boolean;
  /**
   * Supplies the hidden, grabbed, selected and renaming states, and an extra status mark for each
   * live group row.
   */
  editor: ListEditor;
  isPlaying(index: number): boolean;
  /** Start of the archive programme that plays. */
  playingCatchupStart: number | null;
}

/**
 * One row stands for all versions of a station, but its channel, index and edit states are those
 * of the primary version. While channels are edited, the detail names the source instead of the
 * programme on air.
 */
export function renderLiveGroup(
  station: ChannelVersionGroup,
  place: SafeMarkup,
  marks: RowMarks,
): SafeMarkup {
  const { editor, isRaw } = marks;
  const { primary, versions, key } = station;
  const { channel, globalIndex: index } = primary;
  // In raw mode each version has its own row, so the star must come from that very stream and not
  // from the station it belongs to.
  const isFavorite = isRaw ? marks.favorites.has(streamKey(channel)) : isFavoriteStation(index);
  // The row counts as playing when any version plays. With versions at indexes 4 and 9 and 4 as
  // primary, playing 9 still marks the row, whose `data-channel-index` stays 4.
  return channelRow(
    {
      channel,
      index,
      name: isRaw ? channel.name : stationTitle(station),
      isFavorite: isFavorite && !marks.hidesStars,
      isPlaying: versions.some(({ globalIndex }) => marks.isPlaying(globalIndex)),
      badge: isRaw ? undefined : versionBadge(station, primary),
      detail: editor.isChannelEditing ? channel.sourceName : titleOnAir(guideChannelForGroup(station)),
      states: classNames({
        'hidden-entry': editor.isChannelHidden(channel),
        grabbed: editor.isChannelGrabbed(channel),
        'favorite-selected': editor.isFavoriteSelected(channel),
      }),
      field: editor.isChannelRenaming(channel)
        ? html`<input class="channel-name-field" type="text" value="${channel.name}">`
        : undefined,
      marks: [
        editor.renderChannelEditStatus(channel),
        marks.favoriteMode
          ? html`<span class="favorite-toggle ${isFavorite ? 'is-on' : ''}">${raw(STAR_ICON)}</span>`
          : null,
      ],
    },
    html`data-key="live:${key}" data-channel-index="${index}" data-live-group-key="${key}" ${place}`,
  );
}

/** @param station the station of a live channel in the selected source */
export function renderRecentItem(
  item: RecentItem,
  position: number,
  station: ChannelVersionGroup | null,
  marks: RowMarks,
): SafeMarkup {
  const { channel, channelIndex: index } = item;
  const isFavorite = isFavoriteStation(index);
  const place = html`data-recent-index="${position}" data-channel-index="${index}"`;
  // A catch-up item resumes a programme, so its key includes the start: two programmes of one
  // channel get different keys, and neither equals the channel's live key.
  if (item.kind === 'catchup') {
    const { progStart } = item.progress;
    const isPlaying = marks.playingCatchupStart === progStart;
    const key = `recent:catchup:${streamKey(channel)}:${progStart}`;
    return channelRow({ ...resumeRow(item), isFavorite, isPlaying }, html`data-key="${key}" ${place}`);
  }
  // The version that was watched, which need not be the primary one. It is undefined without a
  // station, or when no version has this index, and then a single-version station gets no badge.
  const own = station?.versions.find(({ globalIndex }) => globalIndex === index);
  const row: ChannelRow = {
    channel,
    index,
    name: station ? stationTitle(station) : channel.name,
    isFavorite,
    isPlaying: marks.isPlaying(index),
    badge: station ? versionBadge(station, own) : undefined,
    detail: titleOnAir(epgStore.findChannelId(channel)),
  };
  return channelRow(row, html`data-key="recent:live:${streamKey(channel)}" ${place}`);
}

/**
 * Joins the names whose state is true, in the order they were written; none gives an empty string.
 * `{ 'hidden-entry': true, grabbed: false, 'favorite-selected': true }` becomes "hidden-entry
 * favorite-selected".
 */
export function classNames(states: Readonly<Record<string, boolean>>): string {
  return Object.keys(states)
    .filter((name) => states[name])
    .join(' ');
}

/** How many versions there are; of a single one, what its name says about it. */
function versionBadge({ versions }: ChannelVersionGroup, own?: ChannelVersion): ChannelRow['badge'] {
  // The count takes precedence over any label, so `own` matters only for a station with one
  // version.
  if (versions.length > 1) return { text: translatePlural('genre.versions', versions.length) };
  const label = own?.label;
  return label && label !== 'Default' ? { text: label, kind: 'is-subtle' } : undefined;
}

/**
 * Empty when the channel has no guide entry, when nothing is on now, or when the programme has no
 * title.
 */
function titleOnAir(guideChannel: GuideChannelId | null): string {
  return (guideChannel && epgStore.getNowPlaying(guideChannel)?.title) || '';
}
