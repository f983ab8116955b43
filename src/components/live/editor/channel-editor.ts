/**
 * Edits channels and groups in the live list itself: OK on a row offers what can be done with it, arrows or the
 * pointer move it. Every edit is stored at once. Favourites are managed here, too.
 */

import { translate } from '../../../i18n/translate';
import { channelStore } from '../../../services/channels/channel-store';
import { RECENTLY_WATCHED } from '../../../services/playlist/channel';
import type { LiveScope } from '../../../services/stations/channel-selection';
import type { ChannelRow } from '../../channels/channel-row';
import { ActionMenu } from '../../toolkit/action-menu';
import { query } from '../../toolkit/elements';
import type { SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import type { SpatialNavigator } from '../../toolkit/spatial-navigator';
import { hideToast, showToast } from '../../toolkit/toast';
import type { GroupRow } from '../group-rail';
import type { ListEditor, ListEditorHooks } from '../list-editor';
import { ChannelChoices, showActions } from './channel-choices';
import {
  channelOf,
  type EditTarget,
  editTargetForElement,
  isListed,
  refocusKey,
  shownGroupId,
} from './edit-target';
import { FavoriteManagement } from './favorite-management';
import { editHints, manageFavoritesButton } from './hint-bar';
import { groupNameExists, moveBeside, neighbourOf, rename, toggleHidden } from './list-edits';
import { bindNameField, focusNameField, nameFieldIn } from './name-field';
import { PointerDrag } from './pointer-drag';
import { markedChannel, markedGroup } from './row-marks';
import { rowActions } from './row-menu';

/**
 * Holds what is being moved, renamed and focused, while the stored edits are made by the functions
 * of `list-edits`. An action changes this state or the store and then calls `redraw`, which
 * remembers the row to focus and asks the list to render. The list calls back for the marks, the
 * footer and the focus. Open boxes get the keys first, then the mode that is on.
 */
export class ChannelEditor implements ListEditor {
  /**
   * Never on together with the favourite management: entering this mode ends the other, and the
   * other doesn't start while this one is on.
   */
  isChannelEditing = false;
  /** Moves with the arrows or the pointer. */
  grabbed: EditTarget | null = null;
  /** Its name is being typed. */
  renaming: EditTarget | null = null;
  /** What had the focus last: the colour keys mean it while the focus is on something that can't be edited. */
  private lastTarget: EditTarget | null = null;
  /** What the next drawing shall focus. */
  private refocused: EditTarget | null = null;
  /**
   * Shared with `choices`, which lists the groups in it, so one menu at most is open.
   */
  private readonly menu = new ActionMenu();
  readonly choices: ChannelChoices;
  readonly favorites: FavoriteManagement;
  private readonly drag: PointerDrag;

  constructor(
    private readonly container: HTMLElement,
    private readonly navigator: SpatialNavigator,
    readonly hooks: ListEditorHooks,
  ) {
    this.favorites = new FavoriteManagement(navigator, hooks, { onDone: () => this.exitEditMode() });
    this.choices = new ChannelChoices(this.menu, {
      onChange: (key) => this.redraw({ kind: 'channel', key }),
      onEpgMappingChanged: hooks.onEpgMappingChanged,
    });
    this.drag = new PointerDrag(container, navigator, {
      // No drag starts while a name is being typed, so a target is never grabbed and renamed at
      // once.
      canDrag: () => this.isChannelEditing && !this.renaming,
      onGrab: (target) => this.grab(target),
      onMove: (target, other, after) => this.place(target, other, after),
      onDrop: () => this.drop(),
    });
    bindNameField(container, { onConfirm: () => this.commitName(), onCancel: () => this.endRenaming() });
    channelStore.onChange(() => this.forgetGone());
  }

  // The two modes

  get isManagingFavorites(): boolean {
    return this.favorites.isOn;
  }

  enterEditMode(group: string): void {
    if (this.isChannelEditing || group === RECENTLY_WATCHED) return;
    const { hooks } = this;
    hooks.setLocation(group, hooks.getCurrentPlaylist());
    this.favorites.end();
    this.isChannelEditing = true;
    const target = this.focusedTarget; // from the button back to the row, too
    // Hidden entries have to be listed here, or nobody could show them again.
    channelStore.setIncludeHidden(true);
    this.redraw(target);
    showToast(translate('channel.editModeOn'));
  }

  exitEditMode(): void {
    if (!this.isChannelEditing && !this.favorites.isOn) return;
    // Menu and boxes go first; left open, they would go on taking the keys after the mode has
    // ended.
    this.menu.hide();
    this.choices.hide();
    hideToast(translate('channel.editModeOn'));
    this.favorites.end();
    this.grabbed = null;
    this.renaming = null;
    const { focused } = this.navigator;
    // "Done" is no row, so the row that had the focus before it gets it back. From any other place
    // the focused element decides, and without a target there the list keeps its own focus.
    const isAtDone = focused?.dataset.editAction !== undefined;
    const target = isAtDone ? this.lastTarget : editTargetForElement(focused);
    this.isChannelEditing = false;
    channelStore.setIncludeHidden(false);
    this.redraw(target); // a station's row stands for the channel again
  }

  enterFavoriteManagement(): void {
    if (this.isChannelEditing || this.favorites.isOn) return;
    this.favorites.start();
    this.redraw(this.lastTarget);
  }

  // Keys

  handleAction(action: KeyAction): boolean {
    // The order matters: a menu or box lies over the list and must get the key before either mode
    // does.
    if (this.menu.handleAction(action) || this.choices.handleAction(action)) return true;
    if (this.favorites.isOn) return this.favorites.handleAction(action);
    return this.isChannelEditing && this.handleEditAction(action);
  }

  handleBack(): boolean {
    // One Back undoes one layer: an open box, then the typing, then the move, then the mode. With
    // a grabbed channel, the first Back drops it and the second ends the editing. False leaves
    // Back to the list.
    if (this.menu.handleAction('back') || this.choices.handleAction('back')) return true;
    if (this.renaming) this.endRenaming();
    else if (this.grabbed) this.drop();
    else if (this.favorites.isOn || this.isChannelEditing) this.exitEditMode();
    else return false;
    return true;
  }

  private handleEditAction(action: KeyAction): boolean {
    const { grabbed, focusedTarget: target } = this;
    if (this.renaming) {
      // While a name is typed every action is taken, so neither the focus nor a colour key can
      // interfere; OK confirms the name.
      if (action === 'select') this.commitName();
      return true;
    }
    switch (action) {
      case 'up':
      case 'down':
        // With something grabbed the key counts as handled even at the end of the list, where
        // nothing moves; otherwise the focus would walk away from the row. With nothing grabbed,
        // false lets the focus move as usual.
        if (grabbed) this.moveGrabbed(action === 'up' ? -1 : 1);
        return grabbed !== null;
      case 'select':
        return this.select();
      case 'yellow':
        this.exitEditMode();
        return true;
      case 'green':
        this.toggleHidden(target);
        return true;
      case 'blue':
        this.startRename(target);
        return true;
      case 'red':
        this.openGroupPicker(target);
        return true;
      default:
        return false;
    }
  }

  /** Buttons, sources and the groups that are always there do what they do at rest. */
  private select(): boolean {
    const { focused } = this.navigator;
    // False hands OK back to the list, which runs the button itself.
    if (focused?.dataset.liveAction !== undefined) return false;
    if (focused?.dataset.editAction !== undefined) this.exitEditMode();
    else if (this.grabbed) this.drop();
    else if (focused && editTargetForElement(focused)) this.openMenu(focused);
    else return focused?.dataset.group === RECENTLY_WATCHED; // nothing there can be edited
    return true;
  }

  /** What the colour keys apply to. */
  private get focusedTarget(): EditTarget | null {
    // What is grabbed wins over the focus, and the last row stands in while the focus is on a
    // button. Null only if no row has had the focus so far.
    return this.grabbed ?? editTargetForElement(this.navigator.focused) ?? this.lastTarget;
  }

  // The menu of a row

  private openMenu(element: HTMLElement): void {
    const target = editTargetForElement(element);
    if (!target) return;
    hideToast(translate('channel.editModeOn'));
    const actions = rowActions(this, target, element.dataset.group ?? '');
    // A channel's title comes from the store, a group's from its drawn row, because a group's key
    // needn't be the text shown.
    const channel = target.kind === 'channel' ? channelOf(target.key) : null;
    const title = channel?.name ?? query('.group-name', element)?.textContent?.trim() ?? '';
    showActions(this.menu, title, actions);
  }

  // Moving

  grab(target: EditTarget): void {
    this.grabbed = target;
    this.redraw(target);
  }

  private drop(): void {
    const { grabbed } = this;
    // Released before the redraw, so the row is drawn without its mark; the local copy still tells
    // where the focus goes. The order was stored with each step, so nothing is saved here.
    this.grabbed = null;
    hideToast(translate('channel.editMoveHint'));
    this.redraw(grabbed);
  }

  /** A reload may take away what is being moved or renamed. */
  private forgetGone(): void {
    if (this.grabbed && !isListed(this.grabbed)) {
      this.grabbed = null;
      hideToast(translate('channel.editMoveHint'));
    }
    if (this.renaming && !isListed(this.renaming)) this.renaming = null;
  }

  private moveGrabbed(step: 1 | -1): void {
    const { grabbed } = this;
    const other = grabbed && neighbourOf(grabbed, step, this.scope);
    // Going down, the target lands after its neighbour, going up before it. At either end there is
    // no neighbour, and nothing is stored or drawn.
    if (other) this.place(grabbed, other, step > 0);
  }

  private place(target: EditTarget, other: string, after: boolean): void {
    moveBeside(target, other, after, this.scope);
    this.redraw(target);
  }

  private get scope(): LiveScope {
    // Read anew for each move, since the group on the screen may have changed in between.
    return { group: this.hooks.getCurrentGroup(), playlist: this.hooks.getCurrentPlaylist() };
  }

  // Hiding and renaming

  toggleHidden(target: EditTarget | null): void {
    if (!target) {
      showToast(translate('channel.editSelectFirst'));
      return;
    }
    // This is the imported function, not the method of the same name. The redraw keeps the focus
    // on the row, which stays listed as hidden while editing.
    toggleHidden(target, this.hooks.getCurrentPlaylist());
    this.redraw(target);
  }

  startRename(target: EditTarget | null): void {
    if (!this.canChange(target)) return;
    // Dropping first keeps moving and renaming apart: Back and OK treat them as separate states.
    if (this.grabbed) this.drop();
    this.renaming = target;
    this.redraw(target);
  }

  private commitName(): void {
    const { renaming: target, hooks } = this;
    const field = nameFieldIn(this.container);
    // Scrolled out of sight, the field is gone, and with it what was typed. A name that was left as it is stays the
    // provider's, who may change it.
    if (target && field && field.value !== field.defaultValue) {
      const group = target.kind === 'group' ? target.key : null;
      if (group !== null && groupNameExists(field.value, group)) {
        // Returning without `endRenaming` leaves the field open, so another name can be tried.
        showToast(translate('channel.editGroupExists'));
        return;
      }
      // Has to be asked before `rename`, which may change the id the group is shown under.
      // Afterwards the old id of the current group would no longer match, and the list would stay
      // on a group that is gone.
      const isShown = group !== null && shownGroupId(group) === hooks.getCurrentGroup();
      rename(target, field.value);
      if (isShown) hooks.showGroup(shownGroupId(group));
    }
    this.endRenaming();
  }

  private endRenaming(): void {
    const { renaming } = this;
    // Cleared before the redraw, or `focusTextInput` would put the keyboard back into the field.
    this.renaming = null;
    nameFieldIn(this.container)?.blur();
    this.redraw(renaming);
  }

  openGroupPicker(target: EditTarget | null): void {
    // A category or a missing target gets a message from `canChange`; a group is passed over in
    // silence, since only channels belong to one.
    if (!this.canChange(target) || target.kind !== 'channel') return;
    if (this.grabbed) this.drop();
    this.choices.openGroupPicker(target.key);
  }

  /** Categories are made of the provider's groups; there is nothing to rename or to move in them. */
  private canChange(target: EditTarget | null): target is EditTarget {
    if (target && target.kind !== 'simple') return true;
    showToast(translate(target ? 'channel.editSimpleHideOnly' : 'channel.editSelectFirst'));
    return false;
  }

  // Pointer and focus

  consumePointerClick(): boolean {
    // Asked about a click before it counts as OK on a row: the click that ends a drag must not
    // open the menu.
    return this.drag.consumeClick();
  }

  finishPointerDrag(): void {
    this.drag.finish();
  }

  trackFocus(element: HTMLElement | null): void {
    // An element that can't be edited leaves the last target as it was; the colour keys and "Done"
    // rely on that.
    this.lastTarget = editTargetForElement(element) ?? this.lastTarget;
  }

  takeRefocusKey(focusedKey: string | null): string | null {
    const { refocused } = this;
    // Used up by one drawing. Later ones keep the focus where the viewer has moved it, by
    // returning `focusedKey`.
    this.refocused = null;
    return refocused ? refocusKey(refocused) : focusedKey;
  }

  focusTextInput(): void {
    if (this.renaming) focusNameField(this.container);
  }

  /** The focus follows the target to its new row. */
  private redraw(target: EditTarget | null): void {
    // Set before `render`, because the drawing fetches it through `takeRefocusKey`. With null the
    // list keeps the focus it has.
    this.refocused = target;
    this.hooks.render();
  }

  // Drawing

  markChannel(row: ChannelRow): ChannelRow {
    return markedChannel(this, row);
  }

  markGroup(row: GroupRow): GroupRow {
    // Groups are marked only while channels are edited; channel rows go through `markedChannel` in
    // every mode.
    return this.isChannelEditing ? markedGroup(this, row) : row;
  }

  renderFooter(favoritesHint: boolean): SafeMarkup | null {
    // The hints of an active mode come before the button, which appears only at rest and only if
    // the list asks for it.
    if (this.favorites.isOn) return this.favorites.hints();
    if (this.isChannelEditing) return editHints(this);
    return favoritesHint ? manageFavoritesButton() : null;
  }
}
