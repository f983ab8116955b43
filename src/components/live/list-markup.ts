/** The whole live list: actions, groups, stations and the preview, side by side. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { FAVORITES } from '../../services/playlist/channel';
import { isSourceEnabled } from '../../services/sources/playlist-source';
import { stationTitle } from '../../services/stations/station-versions';
import { StorageService } from '../../services/storage/storage-service';
import { html, type SafeMarkup } from '../toolkit/html';
import type { DrawItem, LongList } from '../toolkit/long-list';
import { renderActionColumn } from './action-column';
import type { ListContents } from './list-contents';
import type { ListEditor } from './list-editor';
import type { LiveActions } from './live-actions';
import type { LivePreview } from './live-preview';
import { renderPreviewPane } from './preview-markup';
import { regionHeader } from './rail-entries';
import { railMarkup } from './rail-markup';
import { classNames, type RowMarks, renderLiveGroup, renderRecentItem } from './row-markup';

/** At the bottom of a column rows run out under its edge. */
export const COLUMN_FADE = 80;

/** It lies over the top of the rail. */
const REGION_HEADER_HEIGHT = 42;

/**
 * Preview and actions are narrowed to the members that drawing reads. The two long lists supply
 * the markup of their own rows, so stations are not drawn one by one here.
 */
export interface ListMarkupContext {
  readonly contents: ListContents;
  readonly editor: ListEditor;
  readonly preview: Pick<LivePreview, 'previewIndex' | 'playingCatchupStart' | 'isPlaying'>;
  readonly actions: Pick<LiveActions, 'buttons' | 'favoriteMode'>;
  readonly rail: LongList;
  readonly channels: LongList;
}

/** @param isActing the focus is in the action column */
export function listMarkup(context: ListMarkupContext, isActing: boolean): SafeMarkup {
  const { contents, editor, actions } = context;
  const { isChannelEditing, isManagingFavorites } = editor;
  // Favourites show hints when there is a row to manage or managing is already on, so an emptied
  // list keeps its footer until the viewer leaves that mode. The same value sets the class and
  // goes to renderFooter, which keeps the layout and the footer in step.
  const hasHints =
    !isChannelEditing &&
    contents.currentGroup === FAVORITES &&
    (isManagingFavorites || contents.rows.length > 0);
  const states = classNames({
    editing: isChannelEditing,
    'favorite-managing': isManagingFavorites,
    'has-preview': !contents.isRaw,
    'has-channel-hints': hasHints,
  });
  // The width of the number column follows the highest number: 950 channels give 3 digits, 1200
  // give 4, and an empty store still gives 1.
  const digits = String(channelStore.channels.length).length;
  return html`<div class="live-list ${states}" style="--column-fade:${COLUMN_FADE}px;--number-digits:${digits}">
    ${
      isManagingFavorites
        ? null
        : renderActionColumn(actions.buttons, { isOpen: isActing, isEditing: isChannelEditing })
    }
    ${groupsMarkup(context)}
    <div class="channel-column" data-key="channel-column" data-nav-container data-nav-enter="last-focused">
      ${columnMarkup(context)}
    </div>
    ${contents.isRaw ? null : paneMarkup(context)}
    ${editor.renderFooter(hasHints)}
    ${editor.renderGroupPicker()}
  </div>`;
}

/** Draws the rows of the channel column. */
export function stationRows(context: Omit<ListMarkupContext, 'rail' | 'channels'>): DrawItem {
  // Rows and marks are taken once, when the drawing function is made, and shared by all rows it
  // draws. After a change of rows or favourites a new function is needed, or the old stars are
  // drawn again.
  const { rows } = context.contents;
  const marks = rowMarks(context);
  return (position, place) => renderLiveGroup(rows[position]!, place, marks);
}

/** The region that the topmost groups in sight belong to. */
export function regionInSight(contents: ListContents, rail: LongList): string {
  // The first 42 pixels of the rail lie under the header, so the row that counts is the one found
  // below them.
  return regionHeader(contents.entries, rail.positionAt(REGION_HEADER_HEIGHT));
}

function groupsMarkup({ contents, rail }: ListMarkupContext): SafeMarkup {
  // The channel count comes from the first entry of the rail, so the entries must not be empty
  // when this runs.
  return railMarkup({
    channelCount: contents.countOf(contents.entries[0]!),
    tabs: channelStore.playlistTabs,
    playlist: contents.currentPlaylist,
    regionHeader: regionInSight(contents, rail),
    rows: rail.markup(),
  });
}

function columnMarkup(context: ListMarkupContext): SafeMarkup {
  const { contents, channels } = context;
  const { rows, recentItems } = contents;
  // Recent items are drawn all at once instead of through the long list, which is why the arrows
  // walk them from sibling to sibling. Without items the code goes on to the test for empty rows.
  if (contents.isRecent && recentItems.length > 0) {
    const marks = rowMarks(context);
    return html`${recentItems.map((item, position) =>
      renderRecentItem(item, position, contents.stationOf(item.channelIndex), marks),
    )}`;
  }
  if (rows.length === 0) return html`<p class="column-message">${translate(emptyMessage(contents))}</p>`;
  return channels.markup();
}

/**
 * The narrowest reason wins: an empty history says nothing about the sources, and a failure is
 * only looked for when at least one source is switched on.
 */
function emptyMessage({ isRecent, currentPlaylist }: ListContents): MessageKey {
  if (isRecent) return 'channel.recentEmpty';
  if (channelStore.allSourcesDisabled) return 'channel.noEnabledSources';
  return hasFailed(currentPlaylist) ? 'channel.sourceFailed' : 'channel.empty';
}

/** Whether nothing came from the selected source, or from any while all are shown. */
function hasFailed(playlist: string): boolean {
  const failures = StorageService.getPlaylistFailStreaks();
  const shown = StorageService.getPlaylists().filter(
    (source) => isSourceEnabled(source) && (!playlist || source.id === playlist),
  );
  // The length is tested because every() is true for an empty array. With sources a and b and a
  // streak of 2 for a alone, showing both is no failure, but selecting a is.
  return shown.length > 0 && shown.every(({ id }) => (failures[id] ?? 0) > 0);
}

function paneMarkup({ contents, preview }: ListMarkupContext): SafeMarkup {
  const channel = channelStore.getByIndex(preview.previewIndex);
  if (!channel) return renderPreviewPane(null);
  const station = contents.stationOf(preview.previewIndex);
  // A channel that belongs to a station is shown under the station's title, any other under its
  // own name.
  const name = station ? stationTitle(station) : channel.name;
  return renderPreviewPane({ channel, name, station });
}

function rowMarks({
  contents,
  editor,
  preview,
  actions,
}: Omit<ListMarkupContext, 'rail' | 'channels'>): RowMarks {
  // The favourites become a set once per drawing, so a row needs no search through the list. Among
  // the favourites the stars are hidden, as each row there would have one.
  return {
    favorites: new Set(StorageService.getFavorites()),
    hidesStars: contents.currentGroup === FAVORITES,
    favoriteMode: actions.favoriteMode,
    isRaw: contents.isRaw,
    editor,
    // Asked anew for each row, while the catch-up start below is fixed at the time the marks are
    // made.
    isPlaying: (index) => preview.isPlaying(index),
    playingCatchupStart: preview.playingCatchupStart,
  };
}
