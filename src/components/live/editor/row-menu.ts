/** What OK offers on a row of the live list while it is edited. */

import { translate } from '../../../i18n/translate';
import { showToast } from '../../toolkit/toast';
import type { EditAction } from './channel-choices';
import type { ChannelEditor } from './channel-editor';
import type { EditTarget } from './edit-target';
import { isHidden } from './list-edits';

/** @param group the id of a group's row */
export function rowActions(editor: ChannelEditor, target: EditTarget, group: string): EditAction[] {
  // The actions are built up front and do nothing until their run is called; the kind of the
  // target then picks which are offered and in what order.
  const { hooks, choices } = editor;
  const open = {
    id: 'open',
    label: translate('channel.editShowChannels'),
    run: () => hooks.showGroup(group),
  };
  const collapse = {
    id: 'collapse',
    label: translate('channel.editCollapse'),
    run: () => hooks.collapseGroup(group),
  };
  const move = {
    id: 'move',
    label: translate('channel.editGrab'),
    run: () => {
      editor.grab(target);
      showToast(translate('channel.editMoveHint'));
    },
  };
  // The label is settled when the menu is built, so actions built before a toggle still carry the
  // old wording.
  const hide = {
    id: 'hide',
    label: translate(isHidden(target, hooks.getCurrentPlaylist()) ? 'channel.editShow' : 'channel.editHide'),
    key: 'green',
    run: () => editor.toggleHidden(target),
  } as const;
  const name = {
    id: 'rename',
    label: translate('channel.editRename'),
    key: 'blue',
    run: () => editor.startRename(target),
  } as const;
  // A simple category is offered neither move nor rename. Collapse appears only while its fold is
  // open; a folded one, or one with nothing to fold, gets open and hide.
  if (target.kind === 'simple')
    return hooks.groupFold(group) === 'open' ? [open, collapse, hide] : [open, hide];
  if (target.kind === 'group') return [open, move, hide, name];
  // What remains is a channel. Its actions work on the target, or on its key alone for the two
  // guide pickers, so the group id plays no part here.
  return [
    move,
    hide,
    name,
    {
      id: 'group',
      label: translate('channel.editMoveToGroup'),
      key: 'red',
      run: () => editor.openGroupPicker(target),
    },
    { id: 'epg', label: translate('channel.editEpg'), run: () => choices.openEpgPicker(target.key) },
    {
      id: 'offset',
      label: translate('settings.timeCorrection'),
      run: () => choices.openEpgOffsetPicker(target.key),
    },
  ];
}
