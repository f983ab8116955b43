/** What the rows of channels and groups say about their edits. */

import { translate } from '../../../i18n/translate';
import { channelCustomization } from '../../../services/channels/channel-customization';
import { formatEpgOffset } from '../../../services/guide/guide-offset';
import type { Channel } from '../../../services/playlist/channel';
import { streamKey } from '../../../services/sources/stream-keys';
import { CLOCK_ICON, EYE_OFF_ICON, UP_DOWN_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import { offsetDelta, totalOffset } from './offset-picker';

/** The row moves with the arrows. */
export const GRAB_MARK = html`<span class="grab-mark">${raw(UP_DOWN_ICON)}</span>`;

/** For a group, whose row has no room for the word. */
export function hiddenMark(): SafeMarkup {
  return html`<span class="hidden-mark" role="img" aria-label="${translate('channel.editHidden')}">${raw(EYE_OFF_ICON)}</span>`;
}

/** @param isOut hidden by itself or with its group */
export function channelBadges(channel: Channel, isOut: boolean): (SafeMarkup | null)[] {
  const badge = (text: string) => html`<span class="channel-badge">${text}</span>`;
  const isMapped = Boolean(channelCustomization.overrideFor(streamKey(channel))?.epgChannelId);
  return [
    isOut ? badge(translate('channel.editHidden')) : null,
    isMapped ? badge(translate('channel.editEpgMapped')) : null,
    offsetDelta(channel) ? offsetBadge(totalOffset(channel)) : null,
  ];
}

function offsetBadge(minutes: number): SafeMarkup {
  return html`<span class="channel-badge offset-badge" role="img"
    aria-label="${translate('settings.timeCorrection')}">${raw(CLOCK_ICON)}${formatEpgOffset(minutes)}</span>`;
}
