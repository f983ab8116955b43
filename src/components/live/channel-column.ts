/** The channel column: the stations of the group, or what was watched last. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate, translatePlural } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { FAVORITES, RECENTLY_WATCHED } from '../../services/playlist/channel';
import { streamKey } from '../../services/sources/stream-keys';
import type { LazyList, ListedChannel } from '../../services/stations/channel-selection';
import { type ChannelVersionGroup, stationTitle } from '../../services/stations/station-versions';
import { isFavoriteStation, nowOn, stationName, stationOf } from '../../services/stations/stations';
import { StorageService } from '../../services/storage/storage-service';
import { type ChannelRow, channelRow, emptyListMessage, resumeRow } from '../channels/channel-row';
import { controlButtonMarkup } from '../toolkit/form-controls';
import { STAR_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import { LongList } from '../toolkit/long-list';
import { isEditing } from './list-editor';
import { COLUMN_SIZE, type ListParts } from './list-view';

/** An 84 px row and a gap. */
const CHANNEL_ROW_STRIDE = 88;

/** A station, or a channel by itself. */
export type ListRow = ChannelVersionGroup | ListedChannel;

/**
 * Rows are read from the selection at each use, so nothing here has to be told when the group
 * changes. What ties drawing and focus together is the key: keyOf writes it into a row and
 * positionOfKey finds the row again, so the two have to be changed together.
 */
export class ChannelColumn {
  readonly list: LongList;

  constructor(private readonly live: ListParts) {
    const { container, navigator } = live;
    this.list = new LongList({
      ...COLUMN_SIZE,
      // These are functions because the list outlives many selections: each call sees the current
      // rows.
      root: () => container,
      key: 'channel-list-spacer',
      position: 'data-list-position',
      pitch: CHANNEL_ROW_STRIDE,
      count: () => this.rows.length,
      items: () => {
        // The rows are taken once for each call of items, so all rows drawn from it come from the
        // same list.
        const { rows } = this;
        return (position, place) => this.renderRow(rows.at(position)!, position, place);
      },
      positionOfKey: (key) => this.positionOfKey(key),
      focus: navigator,
    });
  }

  /** Single channels while each counts by itself: when they are edited, and for what was watched last. */
  get rows(): LazyList<ListRow> {
    const { selection } = this.live;
    // What was watched last is shown as channels even when the selection goes by stations.
    const areStations = selection.by === 'station' && !this.isRecent;
    return areStations ? selection.stations : selection.channels;
  }

  markup(): SafeMarkup {
    const content =
      this.rows.length > 0
        ? this.list.markup()
        : html`<div class="column-message" data-key="empty"><p>${translate(this.emptyMessage())}</p>${
            this.lacksFavorites
              ? controlButtonMarkup(
                  html`data-key="add-favorites" data-add-favorites`,
                  translate('live.actionFavoriteMode'),
                )
              : null
          }</div>`;
    return html`<div class="channel-column" data-key="channel-column" data-nav-container data-nav-enter="last-focused">${content}</div>`;
  }

  private positionOfKey(key: string): number {
    const { selection } = this.live;
    // Cut at the first colon only, as a stream key may contain more of them.
    const name = key.slice(key.indexOf(':') + 1);
    // The part after "ch:" is an index among all channels: "ch:2" asks where the third channel
    // stands in this selection.
    if (key.startsWith('ch:')) return selection.find(Number(name));
    if (this.isRecent) {
      // A channel can be here live and with several programmes, so the whole key is compared,
      // built for each row as in the drawing.
      const { rows } = this;
      return Array.from({ length: rows.length }, (_, i) => this.keyOf(rows.at(i)!)).indexOf(key);
    }
    // Keys of other kinds, such as those of buttons, have no row here.
    if (!key.startsWith('live:')) return -1;
    // A station is found by its own key. A single channel takes two steps: from stream key to
    // index in the store, and from there to its position in the selection.
    return selection.by === 'station'
      ? selection.stations.findIndex((station) => station.key === name)
      : selection.find(channelStore.indexOfKey(name));
  }

  /** There are channels, and the viewer has marked none. While they mark some, they know how. */
  private get lacksFavorites(): boolean {
    // Does not ask whether the list is empty; markup does that before it uses this.
    const { actions, editor, selection } = this.live;
    const isBusy = actions.favoriteMode || isEditing(editor);
    return selection.group === FAVORITES && !isBusy && channelStore.channels.length > 0;
  }

  private get isRecent(): boolean {
    return this.live.selection.group === RECENTLY_WATCHED;
  }

  private keyOf(row: ListRow): string {
    const name = nameOf(row);
    if (!this.isRecent) return `live:${name}`;
    // The start of the programme tells two programmes of one channel apart. Without one, the entry
    // is the channel watched live.
    const start = 'recent' in row && row.recent?.progress.progStart;
    return start ? `recent:catchup:${name}:${start}` : `recent:live:${name}`;
  }

  private emptyMessage(): MessageKey {
    const { source } = this.live.selection;
    if (this.isRecent) return 'channel.recentEmpty';
    return emptyListMessage(source);
  }

  private renderRow(row: ListRow, position: number, place: SafeMarkup): SafeMarkup {
    const { editor } = this.live;
    const content = this.contentOf(row);
    // The two attributes differ because an entry of the recent list is identified by its position,
    // and any other row by its name.
    const attributes = this.isRecent
      ? html`data-recent-index="${position}"`
      : html`data-live-group-key="${nameOf(row)}"`;
    // Without an editor, or when it returns nothing, the plain content is drawn.
    return channelRow(
      editor?.markChannel(content) ?? content,
      html`data-key="${this.keyOf(row)}" data-channel-index="${content.index}" ${attributes} ${place}`,
    );
  }

  /**
   * Three kinds of row, tested in this order: a station with its versions, something watched
   * lately, and a single channel.
   */
  private contentOf(row: ListRow): ChannelRow {
    const { selection, editor, preview, actions } = this.live;
    const { group } = selection;
    if ('versions' in row) {
      const { channel, globalIndex: index } = row.primary;
      const isFavorite = isFavoriteStation(index);
      return {
        channel,
        index,
        name: stationTitle(row),
        isFavorite: isFavorite && group !== FAVORITES, // there it would say nothing
        isPlaying: row.versions.some(({ globalIndex }) => preview.isPlaying(globalIndex)),
        badge: versionBadge(row, index),
        detail: nowOn(index)?.title,
        marks: actions.favoriteMode ? [favoriteToggle(isFavorite)] : undefined,
      };
    }
    const { channel, index, recent } = row;
    if (recent) {
      // Compared by the start of the programme, not by channel, so the other entries of the same
      // channel are not marked with it.
      const isPlaying = preview.playingCatchupStart === recent.progress.progStart;
      return { ...resumeRow(recent), isFavorite: isFavoriteStation(index), isPlaying };
    }
    const content = { channel, index, isPlaying: preview.isPlaying(index), detail: nowOn(index)?.title };
    // While editing, the row stands for this one channel: it has its own name, and a star only if
    // it is itself a favourite. Otherwise name and star are those of its station.
    if (isEditing(editor)) {
      const isFavorite = group !== FAVORITES && StorageService.isFavorite(streamKey(channel));
      return { ...content, name: channel.name, isFavorite };
    }
    const station = stationOf(index);
    // A channel without a station gets no badge.
    const badge = station ? versionBadge(station, index) : undefined;
    return { ...content, name: stationName(index), isFavorite: isFavoriteStation(index), badge };
  }
}

function nameOf(row: ListRow): string {
  return 'versions' in row ? row.key : streamKey(row.channel);
}

/** How many versions there are; of a single one, what its name says about it. */
function versionBadge({ versions }: ChannelVersionGroup, index: number): ChannelRow['badge'] {
  // Three versions give a count. A single one labelled "HD" gives a subtle "HD", and one labelled
  // "Default" gives none.
  if (versions.length > 1) return { text: translatePlural('genre.versions', versions.length) };
  const label = versions.find(({ globalIndex }) => globalIndex === index)?.label;
  return label && label !== 'Default' ? { text: label, kind: 'is-subtle' } : undefined;
}

function favoriteToggle(isOn: boolean): SafeMarkup {
  return html`<span class="favorite-toggle ${isOn ? 'is-on' : ''}">${raw(STAR_ICON)}</span>`;
}
