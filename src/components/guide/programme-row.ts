/** A programme in the guide's list: when it is on, what it is about, and what the viewer has seen of it. */

import { translate } from '../../i18n/translate';
import { catchupAvailability } from '../../services/channels/catchup-availability';
import { clamp } from '../../services/clamp';
import { formatClock, formatDuration, programmeProgress } from '../../services/guide/guide-clock';
import type { Programme } from '../../services/guide/guide-types';
import { truncateText } from '../../services/guide/programme-texts';
import type { Channel } from '../../services/playlist/channel';
import { reminderStore } from '../../services/reminders/reminder-store';
import { streamKey } from '../../services/sources/stream-keys';
import type { CatchupProgress } from '../../services/storage/user-data-records';
import { bellIcon, REPLAY_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import { progressBar } from '../toolkit/progress-bar';
import { stateOf } from './guide-model';
import { catchupProgressOf } from './programme-actions';

/** Draws the rows of one channel: what they have in common is looked up once. */
export function programmeRows(
  channel: Channel,
): (programme: Programme, hasFocus: boolean, place: SafeMarkup) => SafeMarkup {
  // The progress map is read once for the channel and is empty when it has no catchup source. It
  // and the current time stay fixed inside the returned function, so all rows drawn with it agree
  // on what is past, live or future. Call programmeRows() again to pick up newer progress or a
  // later time.
  const progress = catchupProgressOf(channel);
  const key = streamKey(channel);
  const now = Date.now();
  return (programme, hasFocus, place) => {
    const { start, stop, title, description } = programme;
    const state = stateOf(programme, now);
    const isLive = state === 'live';
    // Progress counts only for a past programme that the archive has. It is found by the exact
    // start, so a record under another start doesn't match. Without a record the result is
    // undefined, otherwise null; both leave out the mark below.
    const seen =
      state === 'past' && catchupAvailability.isAvailable(channel, start) ? progress.get(start) : null;
    // Worked out for each row, but drawn only in a live one.
    const elapsed = Math.round(programmeProgress(start, stop, now) * 100);
    return html`<div class="epg-programme-item state-${state} ${isLive ? 'current' : ''} ${hasFocus ? 'focused' : ''}"
      data-key="${start}" data-focusable data-click-once ${place}>
      <div class="epg-programme-when"><div class="epg-programme-start">${formatClock(start)}${state === 'past' ? raw(REPLAY_ICON) : null}</div>
        <div class="epg-programme-length">${formatDuration(stop - start)}</div></div>
      <div class="epg-programme-texts">
        <div class="epg-programme-heading">
          ${isLive ? html`<span class="epg-live">${translate('common.live')}</span>` : null}
          <span class="epg-programme-title" dir="auto">${title}</span>
          ${state === 'future' ? raw(bellIcon(reminderStore.has(key, start))) : null}
          ${seen && seenMarkup(seen)}
        </div>
        ${isLive ? progressBar(elapsed) : null}
        ${description && html`<p class="epg-programme-text" dir="auto">${truncateText(description, 200)}</p>`}
      </div>
    </div>`;
  };
}

/**
 * A completed record gets the watched mark whatever its position says.
 */
function seenMarkup({ completed, position, duration }: CatchupProgress): SafeMarkup {
  if (completed) return html`<span class="epg-seen watched">${translate('epg.watched')}</span>`;
  // 900 of 3600 gives 25, and a position beyond the end is held at 100. A duration of 0 makes the
  // division meaningless, which is why the bar below is drawn only when the duration is above 0.
  const percent = clamp(Math.round((position / duration) * 100), 0, 100);
  return html`<span class="epg-seen resume">${translate('common.resume')}</span>${duration > 0 ? progressBar(percent) : null}`;
}
