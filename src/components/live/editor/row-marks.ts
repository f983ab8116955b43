/** What the rows of channels and groups show of their edits. */

import { translate } from '../../../i18n/translate';
import { channelCustomization } from '../../../services/channels/channel-customization';
import { channelCorrection } from '../../../services/guide/channel-times';
import { formatEpgOffset } from '../../../services/guide/guide-offset';
import type { Channel } from '../../../services/playlist/channel';
import { streamKey } from '../../../services/sources/stream-keys';
import type { ChannelRow } from '../../channels/channel-row';
import { CLOCK_ICON, EYE_OFF_ICON, UP_DOWN_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { GroupRow } from '../group-rail';
import type { ChannelEditor } from './channel-editor';
import { type EditTarget, editTargetForGroup, isSameTarget } from './edit-target';
import { groupTitle, isHidden } from './list-edits';
import { nameFieldMarkup } from './name-field';
import { totalOffset } from './offset-picker';

/**
 * Adds the state of an edit to rows before they are drawn. Both exported functions build an edit
 * target for their row, compare it with what the editor has grabbed or is renaming, and return a
 * copy with classes, a name field and marks filled in, leaving the given row untouched. The badges
 * of a channel come from its stored customization and time correction rather than from the editor.
 */
export function markedChannel(editor: ChannelEditor, row: ChannelRow): ChannelRow {
  const { channel } = row;
  const target: EditTarget = { kind: 'channel', key: streamKey(channel) };
  const isOut = channelCustomization.isChannelHidden(channel);
  const isGrabbed = isSameTarget(editor.grabbed, target);
  const isSelected = editor.favorites.isSelected(channel);
  // The row's own marks come first, and null stands for a mark that doesn't apply. Outside a
  // rename the row keeps the field it came with.
  return {
    ...row,
    states: `${isOut ? 'hidden-entry' : ''} ${isGrabbed ? 'grabbed' : ''} ${isSelected ? 'favorite-selected' : ''}`,
    field: isSameTarget(editor.renaming, target) ? nameFieldMarkup('rename', channel.name) : row.field,
    marks: [
      ...(row.marks ?? []),
      ...channelBadges(channel, isOut),
      editor.favorites.isOn ? editor.favorites.tick(channel) : null,
      isGrabbed ? GRAB_MARK : null,
    ],
  };
}

export function markedGroup(editor: ChannelEditor, row: GroupRow): GroupRow {
  const target = editTargetForGroup(row.entry.id);
  // An entry without an edit target is handed back as it is.
  if (!target) return row;
  const isOut = isHidden(target, editor.hooks.getCurrentPlaylist());
  const isGrabbed = isSameTarget(editor.grabbed, target);
  const isRenamed = isSameTarget(editor.renaming, target);
  // There is one place for a mark, so a grabbed group that is also hidden shows the arrows, and
  // only its hidden-entry class still tells the rest. With null the rail falls back to the number
  // of channels, and with an undefined field to the name.
  return {
    ...row,
    states: `${isOut ? 'hidden-entry' : ''} ${isGrabbed ? 'grabbed' : ''}`,
    field: isRenamed ? nameFieldMarkup('rename', groupTitle(target.key)) : undefined,
    mark: isGrabbed ? GRAB_MARK : isOut ? hiddenMark() : null,
  };
}

/** The row moves with the arrows. */
const GRAB_MARK = html`<span class="grab-mark">${raw(UP_DOWN_ICON)}</span>`;

/** For a group, whose row has no room for the word. */
function hiddenMark(): SafeMarkup {
  return html`<span class="hidden-mark" role="img" aria-label="${translate('channel.editHidden')}">${raw(EYE_OFF_ICON)}</span>`;
}

/** @param isOut hidden by itself or with its group */
function channelBadges(channel: Channel, isOut: boolean): (SafeMarkup | null)[] {
  const badge = (text: string) => html`<span class="channel-badge">${text}</span>`;
  // No override and an override without a guide id both count as not mapped.
  const isMapped = Boolean(channelCustomization.overrideFor(streamKey(channel))?.epgChannelId);
  // The channel's own correction decides whether the offset badge appears, but the badge shows the
  // total. A guide at 60 with a correction of -60 gives a badge for 0, while a guide at 60 without
  // a correction gives none.
  return [
    isOut ? badge(translate('channel.editHidden')) : null,
    isMapped ? badge(translate('channel.editEpgMapped')) : null,
    channelCorrection(streamKey(channel)) ? offsetBadge(totalOffset(channel)) : null,
  ];
}

function offsetBadge(minutes: number): SafeMarkup {
  return html`<span class="channel-badge offset-badge" role="img"
    aria-label="${translate('settings.timeCorrection')}">${raw(CLOCK_ICON)}${formatEpgOffset(minutes)}</span>`;
}
