/** What the viewer chooses for one channel in a box of its own: another group, another guide, other times. */

import { translate } from '../../../i18n/translate';
import { channelCustomization } from '../../../services/channels/channel-customization';
import type { ActionMenu, MenuAction } from '../../toolkit/action-menu';
import type { KeyAction } from '../../toolkit/key-action';
import { showToast } from '../../toolkit/toast';
import { channelOf } from './edit-target';
import { editGroupKeys, groupNameExists, groupTitle, moveToGroup } from './list-edits';
import { MappingPicker } from './mapping-picker';
import { NamePrompt } from './name-field';
import { hasProgrammes, OffsetPicker } from './offset-picker';

/** An entry of a menu, and what it does. */
export interface EditAction extends MenuAction {
  run(): void;
}

/**
 * The menu reports only the id of the chosen entry, so the entry is looked up again in the same
 * list. Ids must therefore be unique within one list: of two equal ones, the first would run. An
 * id that isn't found does nothing.
 */
export function showActions(menu: ActionMenu, title: string, actions: readonly EditAction[]): void {
  menu.show(title, actions, (id) => actions.find((action) => action.id === id)?.run());
}

export interface ChannelChoicesHandlers {
  /** Something else was chosen for the channel. */
  onChange(channelKey: string): void;
  onEpgMappingChanged(): void;
}

export class ChannelChoices {
  private readonly namePrompt = new NamePrompt();
  private readonly mappingPicker = new MappingPicker({
    // The mapping is stored before anyone is told, and `onChange` comes last, so a redraw it
    // causes already finds the new guide.
    onChoose: (channelKey, id) => {
      channelCustomization.setEpgChannel(channelKey, id);
      this.handlers.onEpgMappingChanged();
      this.handlers.onChange(channelKey);
    },
  });
  private readonly offsetPicker = new OffsetPicker({
    onChange: (channelKey) => this.handlers.onChange(channelKey),
  });
  private readonly boxes = [this.namePrompt, this.mappingPicker, this.offsetPicker];

  /** @param menu lists the groups */
  constructor(
    private readonly menu: ActionMenu,
    private readonly handlers: ChannelChoicesHandlers,
  ) {}

  /**
   * Closes the boxes only. The menu belongs to the caller, which has to hide it as well, as the
   * editor does in `exitEditMode`.
   */
  hide(): void {
    for (const box of this.boxes) box.hide();
  }

  /** True while a box is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    // `some` stops at the first box that takes the action, so one key never reaches two of them.
    return this.boxes.some((box) => box.handleAction(action));
  }

  openGroupPicker(channelKey: string): void {
    // An empty `group` means the one the source gave the channel; the entry "source" passes it.
    const choose = (group: string) => {
      moveToGroup(channelKey, group);
      this.handlers.onChange(channelKey);
    };
    // The prefix keeps these ids apart from the fixed ones: a provider's group called "new" gets
    // "group:new" and doesn't open the prompt for a new group.
    const groups = editGroupKeys().map((key) => ({
      id: `group:${key}`,
      label: groupTitle(key),
      run: () => choose(key),
    }));
    showActions(this.menu, translate('channel.editMoveToGroup'), [
      { id: 'source', label: translate('channel.editSourceGroup'), run: () => choose('') },
      ...groups,
      {
        id: 'new',
        label: translate('channel.editNewGroup'),
        // Cancelling the prompt opens this picker again, with the groups read anew.
        run: () => this.askForNewGroup(choose, () => this.openGroupPicker(channelKey)),
      },
    ]);
  }

  openEpgPicker(channelKey: string): void {
    const channel = channelOf(channelKey);
    if (channel) this.mappingPicker.show(channel);
  }

  openEpgOffsetPicker(channelKey: string): void {
    const channel = channelOf(channelKey);
    if (channel && hasProgrammes(channel)) this.offsetPicker.show(channelKey);
    else showToast(translate('channel.editEpgOffsetUnavailable'));
  }

  private askForNewGroup(choose: (group: string) => void, onCancel: () => void): void {
    this.namePrompt.show(translate('channel.editNewGroup'), translate('channel.editNewGroupName'), {
      onName: (name) => {
        // Returning false keeps the prompt open for another try after a name that is taken. A
        // blank name returns true like an accepted one, but moves nothing.
        const exists = groupNameExists(name);
        if (exists) showToast(translate('channel.editGroupExists'));
        else if (name.trim()) choose(name);
        return !exists;
      },
      onCancel,
    });
  }
}
