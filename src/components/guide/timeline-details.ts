/** The strip above the timeline: what is known of the programme with the focus. */

import { translate } from '../../i18n/translate';
import {
  formatClock,
  formatDuration,
  formatRemaining,
  programmeProgress,
} from '../../services/guide/guide-clock';
import type { Programme } from '../../services/guide/guide-types';
import { truncateText } from '../../services/guide/programme-texts';
import { reminderStore } from '../../services/reminders/reminder-store';
import { streamKey } from '../../services/sources/stream-keys';
import { type ChannelVersionGroup, stationTitle } from '../../services/stations/station-versions';
import { bellIcon } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import { progressBar } from '../toolkit/progress-bar';
import { emptyText, stateOf } from './guide-model';

/**
 * Gives the facts and title as one element and the description, if there is one, as a sibling
 * after it; there is no wrapper around the two. The caller passes the time, so the state, the bar
 * and the remaining minutes all belong to the same moment.
 */
export function timelineDetailMarkup(
  station: ChannelVersionGroup | undefined,
  programme: Programme | undefined,
  now: number,
): SafeMarkup {
  // Without a station there isn't even a name to show, so the strip is empty.
  if (!station) return html``;
  const name = html`<span class="epg-detail-station" dir="auto">${stationTitle(station)}</span>`;
  if (!programme) {
    // The station is still named when no programme has the focus. The key "none" can't equal a
    // start time, so this element isn't mistaken for that of a programme.
    return html`<div class="epg-detail-main" data-key="none"><div class="epg-detail-facts">${name}</div>
      <h2 class="epg-detail-title is-empty">${emptyText()}</h2></div>`;
  }
  const { start, stop, title, description } = programme;
  // The state decides what the facts hold: a live programme gets the sign, the bar and the time
  // that remains, any other one its full length.
  const state = stateOf(programme, now);
  const isLive = state === 'live';
  // An hour-long programme that has run for 45 minutes gives 75. The value is used only while it
  // is live.
  const percent = Math.round(programmeProgress(start, stop, now) * 100);
  // A short cell has no room for the bell.
  const hasBell = state === 'future' && reminderStore.has(streamKey(station.primary.channel), start);
  // A new element for each programme: a title's direction isn't found anew when only its text changes.
  return html`<div class="epg-detail-main" data-key="${start}">
      <div class="epg-detail-facts">${name}
        <span>${formatClock(start)}–${formatClock(stop)}</span>
        ${isLive ? html`<span class="epg-live">${translate('common.live')}</span>` : null}
        ${isLive ? progressBar(percent) : null}
        <span>${isLive ? formatRemaining(stop, now) : formatDuration(stop - start)}</span>
        ${hasBell ? raw(bellIcon(true)) : null}
      </div>
      <h2 class="epg-detail-title" dir="auto">${title}</h2>
    </div>
    ${description && html`<p class="epg-detail-text" data-key="text:${start}" dir="auto">${truncateText(description, 300)}</p>`}`;
}
