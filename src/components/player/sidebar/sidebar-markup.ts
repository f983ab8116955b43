/** Draws the sidebar's two panes. */

import { translate } from '../../../i18n/translate';
import { groupIconMarkup } from '../../../services/channels/group-icons';
import { epgStore } from '../../../services/guide/epg-store';
import { formatPlaybackTime } from '../../../services/guide/guide-clock';
import { channelHealth } from '../../../services/health/channel-health';
import type { Channel } from '../../../services/playlist/channel';
import { closeBoxButton } from '../../toolkit/close-box';
import { CHEVRON_LEFT_ICON, SEARCH_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { VirtualColumn } from '../../toolkit/virtual-column';
import type { SidebarGroup } from './sidebar-groups';
import type { SidebarEntry } from './sidebar-source';

/**
 * What rowsMarkup needs from either pane: the column decides which positions are drawn and where
 * they stand, and the focus marks at most one of them.
 */
interface Pane {
  column: VirtualColumn;
  /** Position of the row with the focus; null while the pane has none. */
  focused: number | null;
}

export interface GroupPane extends Pane {
  groups: readonly SidebarGroup[];
  /**
   * Drawn a second time as a hidden entry, so its icon, label and count take up their room even
   * while its own row is scrolled out of the drawn range.
   */
  widest: SidebarGroup | undefined;
  selected: string;
}

export interface ChannelPane extends Pane {
  title: string;
  query: string;
  /**
   * Only passed on as an attribute of the search field; the rows drawn come from entries alone.
   */
  searchPending: boolean;
  /** The enabled sources; one alone needs no tabs. */
  tabs: readonly { id: string; name: string }[];
  /**
   * Id of a source, or '' for all of them, which matches none of the tabs given here.
   */
  selectedTab: string;
  /** Length of the highest channel number. */
  numberDigits: number;
  /**
   * Entries are asked for one position at a time, and only for the drawn range, so a long list
   * costs no more than the rows in sight. An undefined entry leaves its row out.
   */
  entries: { length: number; at(position: number): SidebarEntry | undefined };
  isPlaying(entry: SidebarEntry): boolean;
  logos: { isReady(url: string): boolean; hasFailed(url: string): boolean };
  /** Pictures wait until the panel stands still. */
  isMoving: boolean;
}

export function sidebarMarkup(groups: GroupPane, channels: ChannelPane): SafeMarkup {
  // The listeners in sidebar-events tell the panes apart by data-pane="groups" and take everything
  // else for the channels.
  return html`<section class="sidebar-groups" data-pane="groups">${groupPaneMarkup(groups)}</section>
    <section class="sidebar-channels" data-pane="channels"
      style="--number-digits: ${channels.numberDigits}">${channelPaneMarkup(channels)}</section>`;
}

/** The logo as it is drawn once it is ready. */
export function logoPicture(url: string): SafeMarkup {
  // Shared by logoMarkup and SidebarLogos.reveal, so a logo that arrives late ends up with the
  // same markup as one that was ready at drawing.
  return html`<img src="${url}" alt="" draggable="false">`;
}

function groupPaneMarkup(pane: GroupPane): SafeMarkup {
  const { groups, widest, selected } = pane;
  // The hidden copy has no data-group-pos, so neither a click nor the search for the focused row
  // can land on it.
  return html`<div class="sidebar-group is-widest" aria-hidden="true">${widest && groupContent(widest)}</div>
    <h2 class="panel-title">${translate('common.groups')}</h2>
    ${rowsMarkup(pane, groups.length, (position, place, isFocused) => {
      const group = groups[position]!;
      const marks = `${group.id === selected ? 'selected' : ''} ${group.nested ? 'is-nested' : ''} ${isFocused}`;
      return html`<div class="sidebar-group ${marks}" data-key="group:${group.id}" data-focusable
        data-group-id="${group.id}" data-group-pos="${position}" style="${place}">${groupContent(group)}</div>`;
    })}`;
}

function groupContent({ label, builtin, count }: SidebarGroup): SafeMarkup {
  return html`<span class="sidebar-group-icon">${raw(groupIconMarkup(label, builtin))}</span>
    <span class="sidebar-group-label">${label}</span><span class="sidebar-count">${count}</span>`;
}

function channelPaneMarkup(pane: ChannelPane): SafeMarkup {
  const { title, query, searchPending, tabs, selectedTab, entries, focused } = pane;
  // With '' selected no tab is found, and the placeholder speaks of all sources instead of naming
  // one.
  const tab = tabs.find(({ id }) => id === selectedTab);
  const placeholder = tab
    ? translate('search.sidebarPlaylist', { name: tab.name })
    : translate('search.sidebarAll');
  // Position -1 makes the search field a place for the focus like a row, while clicks start
  // channels only from 0 up. The query is put in a data attribute, not in the input's value;
  // SidebarSearchField.write sets the value, and only when it differs.
  return html`${closeBoxButton()}
    <button type="button" tabindex="-1" class="sidebar-title" data-open-groups>${raw(CHEVRON_LEFT_ICON)}<span>${title}</span></button>
    <label class="sidebar-search ${focused === -1 ? 'focused' : ''}" data-focusable data-sidebar-pos="-1">
      ${raw(SEARCH_ICON)}<input type="text" tabindex="-1" spellcheck="false" autocomplete="off"
        placeholder="${placeholder}" aria-label="${translate('search.ariaChannels')}"
        data-search-query="${query}" data-search-pending="${searchPending}">
    </label>
    ${tabs.length > 1 ? tabsMarkup(tabs, selectedTab) : null}
    ${rowsMarkup(pane, entries.length, (position, place, isFocused) => {
      const entry = entries.at(position);
      return entry ? channelRow(pane, entry, position, place, isFocused) : null;
    })}`;
}

function tabsMarkup(tabs: ChannelPane['tabs'], selected: string): SafeMarkup {
  // The empty id is a real choice: a click on this tab selects '' as the source, so handlers must
  // test for a missing attribute, not for an empty one. Two sources give three tabs.
  const all = { id: '', name: translate('common.all') };
  return html`<div class="sidebar-tabs">${[all, ...tabs].map(
    ({
      id,
      name,
    }) => html`<button type="button" tabindex="-1" class="sidebar-tab ${id === selected ? 'selected' : ''}"
      data-key="tab:${id}" data-sidebar-playlist="${id}">${name}</button>`,
  )}</div>`;
}

/** Rows stand at their place in a spacer as high as all of them. */
function rowsMarkup(
  { column, focused }: Pane,
  count: number,
  row: (position: number, place: string, isFocused: string) => SafeMarkup | null,
): SafeMarkup {
  // The end is exclusive: a range of 10 to 25 draws positions 10 to 24.
  const { start, end } = column.rangeOf(count);
  const rows: (SafeMarkup | null)[] = [];
  for (let position = start; position < end; position++) {
    rows.push(row(position, `top: ${column.topOf(position)}px`, position === focused ? 'focused' : ''));
  }
  // The top of position count, one past the last row, is the height of all rows together, so the
  // scrollbar fits the whole list though few rows exist. The scroll listener recognises the list
  // by data-rows.
  return html`<div class="sidebar-rows" data-rows><div class="sidebar-spacer" style="height: ${column.topOf(count)}px">${rows}</div></div>`;
}

function channelRow(
  { isPlaying, logos, isMoving }: ChannelPane,
  entry: SidebarEntry,
  position: number,
  place: string,
  isFocused: string,
): SafeMarkup {
  const { channel, index, recent } = entry;
  // One channel can have several programmes to resume, so the programme's start is part of the
  // key; the index alone would give those rows the same one.
  const key = recent ? `recent:catchup:${index}:${recent.progress.progStart}` : `ch:${index}`;
  // A missing or empty programme title falls back to the channel's name.
  const name = recent?.progress.title || channel.name;
  const second = recent
    ? translate('channel.resumeAt', {
        channel: channel.name,
        position: formatPlaybackTime(recent.progress.position),
      })
    : titleNow(channel);
  // The number shown is the place in the store's list, not in this one: index 41 reads 42 even as
  // the first search result.
  return html`<div class="sidebar-row ${isPlaying(entry) ? 'playing' : ''} ${isFocused}" data-key="${key}"
    data-focusable data-sidebar-index="${index}" data-sidebar-pos="${position}" style="${place}">
    <span class="sidebar-number">${index + 1}</span>
    ${logoMarkup(channel, logos, isMoving)}
    <span class="sidebar-texts">
      <span class="sidebar-name" data-line><span>${name}</span></span>
      ${second ? html`<span class="sidebar-now" data-line><span>${second}</span></span>` : null}
    </span>
    ${recent ? html`<span class="sidebar-tag">${translate('common.catchup')}</span>` : healthDot(channel)}
  </div>`;
}

/**
 * Gives '' when the channel has no guide or nothing is on now, and channelRow then leaves out the
 * second line.
 */
function titleNow(channel: Channel): string {
  const guideId = epgStore.findChannelId(channel);
  return (guideId && epgStore.getNowPlaying(guideId)?.title) || '';
}

function logoMarkup({ logo, name }: Channel, logos: ChannelPane['logos'], isMoving: boolean): SafeMarkup {
  // Spreading splits the name by code points, so a first sign outside the basic plane, such as an
  // emoji, isn't cut in half.
  if (!logo) return html`<span class="sidebar-logo is-letter">${[...name][0]}</span>`;
  // Without data-logo-src the empty frame is passed over by SidebarLogos.load, so a failed picture
  // isn't asked for again with each drawing.
  if (logos.hasFailed(logo)) return html`<span class="sidebar-logo"></span>`;
  // While the panel moves, even a ready logo gets only a frame with its address; SidebarLogos
  // finds such frames by the attribute and removes it when it puts the picture in.
  return logos.isReady(logo) && !isMoving
    ? html`<span class="sidebar-logo">${logoPicture(logo)}</span>`
    : html`<span class="sidebar-logo" data-logo-src="${logo}"></span>`;
}

const HEALTH_LABELS = {
  healthy: 'channel.healthHealthy',
  suspect: 'channel.healthSuspect',
  unavailable: 'channel.healthUnavailable',
} as const;

/**
 * A channel without a health record gets no dot at all, rather than one for an unknown state.
 */
function healthDot(channel: Channel): SafeMarkup | null {
  const status = channelHealth.getRecord(channel)?.status;
  if (!status) return null;
  const label = translate(HEALTH_LABELS[status]);
  return html`<span class="health-dot is-${status}" role="img" title="${label}" aria-label="${label}"></span>`;
}
