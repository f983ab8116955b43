/**
 * The row that stands for a channel wherever channels are listed: number, logo, name, what is on, health. A list sets
 * its sizes by the custom properties that `css/channels.css` begins with.
 */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import type { RecentCatchupItem } from '../../services/channels/recently-watched';
import { clamp } from '../../services/clamp';
import { formatPlaybackTime } from '../../services/guide/guide-clock';
import { channelHealth } from '../../services/health/channel-health';
import { ALL_CHANNELS, type Channel } from '../../services/playlist/channel';
import { isSourceEnabled } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import { html, type SafeMarkup } from '../toolkit/html';
import { progressBar } from '../toolkit/progress-bar';
import { channelPlate, type LateLogos } from './channel-logos';

export interface ChannelRow {
  channel: Channel;
  /** In the channel store; the number of a channel is one higher. */
  index: number;
  /** Of the channel, its station, or the programme that can be resumed. */
  name: string;
  /** The second line: what is on now, mostly. */
  detail?: string;
  /** Stands behind the name. */
  badge?: { text: string; kind?: 'is-subtle' | 'is-catchup' };
  /** Seen part of a programme from the archive, 0 to 100. */
  seen?: number;
  /** The first letter of the name stands for a logo that can't be had. */
  hasLetter?: boolean;
  isFavorite?: boolean;
  isPlaying?: boolean;
  /** More classes of the row. */
  states?: string;
  /** Takes the place of the name and the line below. */
  field?: SafeMarkup;
  /** More marks at the end of the row. */
  marks?: readonly (SafeMarkup | null)[];
}

const HEALTH_LABELS = {
  healthy: 'channel.healthHealthy',
  suspect: 'channel.healthSuspect',
  unavailable: 'channel.healthUnavailable',
} as const;

/**
 * @param attributes of the row's element: its key, its place, what a click on it means
 * @param late in a panel that moves: its logos come when it stands still
 */
export function channelRow(row: ChannelRow, attributes: SafeMarkup, late?: LateLogos): SafeMarkup {
  const { channel, index, name, detail, badge, seen, hasLetter } = row;
  const { isFavorite, isPlaying, states = '', field, marks } = row;
  const star = isFavorite ? html`<span class="channel-star">&#9733; </span>` : null;
  return html`<div class="channel-row ${isPlaying ? 'playing' : ''} ${states}" data-focusable ${attributes}>
    <span class="channel-number">${index + 1}</span>
    ${channelPlate(channel, name, late, hasLetter)}
    <div class="channel-texts">
      <div class="channel-heading">
        ${field ?? line('channel-name', html`${star}${name}`)}
        ${badge ? html`<span class="channel-badge ${badge.kind ?? ''}" dir="auto">${badge.text}</span>` : null}
      </div>
      ${!field && detail ? line('channel-detail', detail) : null}
      ${seen === undefined ? null : progressBar(seen)}
    </div>
    ${marks}
    ${seen === undefined ? healthDot(channel) : null}
    ${isPlaying ? html`<span class="channel-playing">&#9654;</span>` : null}
  </div>`;
}

/** The programme of a channel's archive that the viewer has left unfinished. */
export function resumeRow({ channel, channelIndex: index, progress }: RecentCatchupItem): ChannelRow {
  const { title, position, duration, progStart, progEnd } = progress;
  const length = duration > 0 ? duration : Math.max(1, (progEnd - progStart) / 1000);
  return {
    channel,
    index,
    name: title || channel.name,
    detail: translate('channel.resumeAt', {
      channel: channel.name,
      position: formatPlaybackTime(position),
    }),
    badge: { text: translate('common.catchup'), kind: 'is-catchup' },
    seen: Math.round(clamp(position / length, 0, 1) * 100),
  };
}

/** A line that can run through its box when it is too long; the text inside is what moves. */
function line(name: string, text: SafeMarkup | string): SafeMarkup {
  return html`<div class="${name}" dir="auto" data-line><span>${text}</span></div>`;
}

function healthDot(channel: Channel): SafeMarkup | null {
  const status = channelHealth.getRecord(channel)?.status;
  if (!status) return null;
  const label = translate(HEALTH_LABELS[status]);
  return html`<span class="channel-health is-${status}" role="img" title="${label}" aria-label="${label}"></span>`;
}

/** Why a list without a row has none. `source` is the one whose tab is selected; '' for all. */
export function emptyListMessage(source: string): MessageKey {
  if (channelStore.allSourcesDisabled) return 'channel.noEnabledSources';
  if (channelStore.getGroupCount(ALL_CHANNELS, source) > 0) return 'channel.empty'; // there are others
  const reasons = StorageService.getPlaylists()
    .filter((playlist) => isSourceEnabled(playlist) && (!source || playlist.id === source))
    .map(({ id }) => channelStore.missingReason(id));
  if (!reasons.length || reasons.includes(null)) return 'channel.empty';
  return reasons.includes('awaited') ? 'common.loading' : 'channel.sourceFailed';
}
