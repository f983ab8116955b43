/** The preview pane: the picture, what is on now and next, and the station's versions. */

import { translate } from '../../i18n/translate';
import { epgStore } from '../../services/guide/epg-store';
import { formatClock } from '../../services/guide/guide-clock';
import type { Programme } from '../../services/guide/guide-types';
import type { Channel } from '../../services/playlist/channel';
import { type ChannelVersionGroup, guideChannelForGroup } from '../../services/stations/station-versions';
import { readLiveResolution, resolutionSize } from '../../services/stations/stream-resolutions';
import { channelPlate } from '../channels/channel-logos';
import { PLAY_OUTLINE_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';

/**
 * Turns a previewed channel, or null, into the markup of a pane. `renderPreviewPane` builds the
 * frame with the picture's slot and, for a channel, hands over to `infoMarkup`, which asks the
 * guide store and adds a `programmeMarkup` row for each programme it finds. Nothing is remembered
 * between calls, so what is on now is as current as the last call.
 */
export interface PreviewedChannel {
  channel: Channel;
  name: string;
  station: ChannelVersionGroup | null;
}

/**
 * With null the slot holds a glyph and a text, and the frame lacks `data-focusable`, so a click
 * there finds nothing to act on. With a channel the slot stays empty. Its `data-mini-video-slot`
 * is needed in both cases: `ListView` measures that element to learn where the picture belongs.
 */
export function renderPreviewPane(previewed: PreviewedChannel | null): SafeMarkup {
  return html`<div class="preview-pane" data-key="channel-preview" data-nav-container>
    <div class="preview-video focus-ring-only" data-key="mini-video" ${previewed ? html`data-focusable data-mini-fullscreen` : null}>
      <div class="preview-slot" data-mini-video-slot>${
        previewed
          ? null
          : html`<span class="preview-glyph">${raw(PLAY_OUTLINE_ICON)}</span>
              <p class="preview-empty">${translate('channel.previewEmpty')}</p>`
      }</div>
    </div>
    ${previewed ? infoMarkup(previewed) : null}
  </div>`;
}

function infoMarkup({ channel, name, station }: PreviewedChannel): SafeMarkup {
  const versions = station?.versions.length ?? 0;
  const hasVersions = station !== null && versions > 1;
  // The channel's own guide entry wins. The station's is tried only when there are two or more
  // versions; a lone version without an entry gets no programme rows.
  const guideChannel =
    epgStore.findChannelId(channel) ?? (hasVersions ? guideChannelForGroup(station) : null);
  const now = guideChannel ? epgStore.getNowPlaying(guideChannel) : null;
  // An empty answer gives undefined here, which drops the row just as null does.
  const next = guideChannel ? epgStore.getUpcoming(guideChannel, 1)[0] : null;
  return html`<div class="preview-info" data-key="preview-info">
    <div class="preview-heading">
      ${channelPlate(channel, name)}
      <div>
        <h2 class="preview-name" dir="auto">${name}</h2>
        <span class="preview-resolution" data-preview-resolution>${resolutionSize(readLiveResolution(channel))}</span>
      </div>
    </div>
    ${now ? programmeMarkup('now', translate('player.now'), now) : null}
    ${next ? programmeMarkup('next', translate('player.next'), next) : null}
    <div class="preview-foot" data-key="preview-foot">
      ${
        hasVersions
          ? html`<button type="button" class="preview-versions" data-key="mini-versions" data-focusable
              data-mini-versions tabindex="-1">${translate('channel.changeVersion', { count: versions })}</button>`
          : null
      }
      <p class="preview-hint">${translate('channel.previewHint')}</p>
    </div>
  </div>`;
}

/**
 * `when` also goes into the `data-key`, which keeps the two rows apart as `preview-now` and
 * `preview-next`; the visible word is `label`, already translated.
 */
function programmeMarkup(when: 'now' | 'next', label: string, { start, stop, title }: Programme): SafeMarkup {
  return html`<div class="preview-programme is-${when}" data-key="preview-${when}">
    <span class="preview-when">${label}</span>
    <span class="preview-time">${formatClock(start)} – ${formatClock(stop)}</span>
    <p class="preview-title" dir="auto">${title}</p>
  </div>`;
}
