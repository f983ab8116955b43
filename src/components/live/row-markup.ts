/** The rows of the channel column: stations, and what was watched last. */

import { translate, translatePlural } from '../../i18n/translate';
import type { RecentCatchupItem, RecentItem } from '../../services/channels/recently-watched';
import { epgStore } from '../../services/guide/epg-store';
import { formatPlaybackTime } from '../../services/guide/guide-clock';
import type { GuideChannelId } from '../../services/guide/guide-types';
import { channelHealth } from '../../services/health/channel-health';
import type { Channel } from '../../services/playlist/channel';
import { streamKey } from '../../services/sources/stream-keys';
import {
  type ChannelVersion,
  type ChannelVersionGroup,
  guideChannelForGroup,
  stationTitle,
} from '../../services/stations/station-versions';
import { isFavoriteStation } from '../../services/stations/stations';
import type { CatchupProgress } from '../../services/storage/user-data-records';
import { STAR_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import type { ListEditor } from './list-editor';

/** What the rows show besides their channels. */
export interface RowMarks {
  favorites: ReadonlySet<string>;
  /** Stars would say nothing among favourites. */
  hidesStars: boolean;
  favoriteMode: boolean;
  /** Every channel is a row of its own. */
  isRaw: boolean;
  failedLogos: ReadonlySet<string>;
  editor: ListEditor;
  isPlaying(index: number): boolean;
  /** Start of the archive programme that plays. */
  playingCatchupStart: number | null;
}

const HEALTH_TITLES = {
  healthy: 'channel.healthHealthy',
  suspect: 'channel.healthSuspect',
  unavailable: 'channel.healthUnavailable',
} as const;

export function renderLiveGroup(
  station: ChannelVersionGroup,
  place: SafeMarkup,
  marks: RowMarks,
): SafeMarkup {
  const { editor, isRaw } = marks;
  const { primary, versions } = station;
  const { channel, globalIndex } = primary;
  const name = isRaw ? channel.name : stationTitle(station);
  const isFavorite = isRaw ? marks.favorites.has(streamKey(channel)) : isFavoriteStation(globalIndex);
  const states = classNames({
    playing: versions.some((version) => marks.isPlaying(version.globalIndex)),
    'hidden-entry': editor.isChannelHidden(channel),
    grabbed: editor.isChannelGrabbed(channel),
    'favorite-selected': editor.isFavoriteSelected(channel),
  });
  return html`<div class="channel-row ${states}" data-key="live:${station.key}" data-focusable
    data-channel-index="${globalIndex}" data-live-group-key="${station.key}" ${place}>
    ${numberOf(globalIndex)}
    ${renderLogo(channel, name, marks.failedLogos)}
    ${texts({
      name: editor.isChannelRenaming(channel)
        ? html`<input class="channel-name-field" type="text" value="${channel.name}">`
        : html`${star(isFavorite && !marks.hidesStars)}${name}`,
      badge: isRaw ? null : versionBadge(station, primary),
      detail: editor.isChannelEditing
        ? (channel.sourceName ?? '')
        : titleOnAir(guideChannelForGroup(station)),
    })}
    ${editor.renderChannelEditStatus(channel)}
    ${renderHealth(channel)}
    ${marks.favoriteMode ? favoriteToggle(isFavorite) : null}
    ${playingMark()}
  </div>`;
}

/** @param station the station of a live channel in the selected source */
export function renderRecentItem(
  item: RecentItem,
  position: number,
  station: ChannelVersionGroup | null,
  marks: RowMarks,
): SafeMarkup {
  const { channel, channelIndex } = item;
  const isFavorite = star(isFavoriteStation(channelIndex));
  if (item.kind === 'catchup') return catchupRow(item, position, isFavorite, marks);
  const name = station ? stationTitle(station) : channel.name;
  const own = station?.versions.find(({ globalIndex }) => globalIndex === channelIndex);
  const states = classNames({ playing: marks.isPlaying(channelIndex) });
  return html`<div class="channel-row ${states}" data-key="recent:live:${streamKey(channel)}" data-focusable
    data-recent-index="${position}" data-channel-index="${channelIndex}">
    ${numberOf(channelIndex)}
    ${renderLogo(channel, name, marks.failedLogos)}
    ${texts({
      name: html`${isFavorite}${name}`,
      badge: station && versionBadge(station, own),
      detail: titleOnAir(epgStore.findChannelId(channel)),
    })}
    ${renderHealth(channel)}
    ${playingMark()}
  </div>`;
}

function catchupRow(
  { channel, channelIndex, progress }: RecentCatchupItem,
  position: number,
  isFavorite: SafeMarkup | null,
  marks: RowMarks,
): SafeMarkup {
  const states = classNames({ playing: marks.playingCatchupStart === progress.progStart });
  const resume = { channel: channel.name, position: formatPlaybackTime(progress.position) };
  return html`<div class="channel-row ${states}"
    data-key="recent:catchup:${streamKey(channel)}:${progress.progStart}" data-focusable
    data-recent-index="${position}" data-channel-index="${channelIndex}">
    ${numberOf(channelIndex)}
    ${renderLogo(channel, channel.name, marks.failedLogos)}
    ${texts({
      name: html`${isFavorite}${progress.title}`,
      badge: html`<span class="channel-badge is-catchup">${translate('common.catchup')}</span>`,
      detail: translate('channel.resumeAt', resume),
      progress: watchedPercent(progress),
    })}
    ${playingMark()}
  </div>`;
}

export function watchedPercent({ position, duration, progStart, progEnd }: CatchupProgress): number {
  const length = duration > 0 ? duration : Math.max(1, (progEnd - progStart) / 1000);
  return Math.round(Math.min(1, Math.max(0, position / length)) * 100);
}

export function classNames(states: Readonly<Record<string, boolean>>): string {
  return Object.keys(states)
    .filter((name) => states[name])
    .join(' ');
}

/** The picture of a channel on its plate, or the first letter of its name. */
export function renderLogo(channel: Channel, name: string, failed: ReadonlySet<string>): SafeMarkup {
  return html`<div class="channel-plate">${
    channel.logo
      ? failed.has(channel.logo)
        ? null
        : html`<img class="channel-logo" src="${channel.logo}" alt="" loading="lazy" decoding="async">`
      : html`<span class="channel-initial">${[...name][0]}</span>`
  }</div>`;
}

function numberOf(index: number): SafeMarkup {
  return html`<span class="channel-number">${index + 1}</span>`;
}

function star(shown: boolean): SafeMarkup | null {
  return shown ? html`<span class="channel-star">&#9733; </span>` : null;
}

interface RowTexts {
  name: SafeMarkup;
  badge: SafeMarkup | null;
  /** What is on air, mostly. */
  detail: string;
  /** Seen part of a programme, 0 to 100. */
  progress?: number;
}

function texts({ name, badge, detail, progress }: RowTexts): SafeMarkup {
  return html`<div class="channel-texts">
    <div class="channel-heading"><span class="channel-name">${name}</span>${badge}</div>
    ${detail && html`<div class="channel-detail">${detail}</div>`}
    ${progress !== undefined ? html`<div class="channel-progress"><div style="width:${progress}%"></div></div>` : null}
  </div>`;
}

/** How many versions there are; of a single one, what its name says about it. */
function versionBadge({ versions }: ChannelVersionGroup, own?: ChannelVersion): SafeMarkup | null {
  if (versions.length > 1) {
    return html`<span class="channel-badge">${translatePlural('genre.versions', versions.length)}</span>`;
  }
  const label = own?.label;
  return label && label !== 'Default' ? html`<span class="channel-badge is-subtle">${label}</span>` : null;
}

function titleOnAir(guideChannel: GuideChannelId | null): string {
  return (guideChannel && epgStore.getNowPlaying(guideChannel)?.title) || '';
}

function renderHealth(channel: Channel): SafeMarkup | null {
  const status = channelHealth.getRecord(channel)?.status;
  return status
    ? html`<span class="channel-health is-${status}" title="${translate(HEALTH_TITLES[status])}"></span>`
    : null;
}

function favoriteToggle(on: boolean): SafeMarkup {
  return html`<span class="favorite-toggle ${on ? 'is-on' : ''}">${raw(STAR_ICON)}</span>`;
}

/** Shown by the row's class alone, so that it costs no drawing. */
function playingMark(): SafeMarkup {
  return html`<span class="channel-playing">&#9654;</span>`;
}
