/** The way of the arrows over the controls that both layouts have, and what OK does there. */

import type { KeyAction } from '../toolkit/key-action';
import type { GuideLayout, GuideParts } from './guide-layout';

/**
 * Routes a key by the control that has the focus. Up and Down are settled first, for they leave
 * the row whatever the control; the rest goes to the method of that control, which moves the focus
 * in the model, asks the layout, or calls a handler. With one bar the order is group, search,
 * days, reminders, layout switch.
 */
export class ControlKeys {
  constructor(
    private readonly parts: GuideParts,
    private readonly layout: GuideLayout,
  ) {}

  handleAction(action: KeyAction): void {
    const { model, handlers } = this.parts;
    if (action === 'up') this.goUp();
    else if (action === 'down') this.goDown();
    else if (model.focusCol === 'playlists') model.moveInTabs(action);
    else if (model.focusCol === 'filters') this.moveInFilters(action);
    else if (model.focusCol === 'dates') this.moveInDays(action);
    else if (model.focusCol === 'legend') this.moveAtReminders(action);
    else this.handleLayoutToggleAction(action);
    // Runs after every key, also one that moved nothing.
    handlers.onChange();
  }

  /** The tabs of the sources stand above the filters, and above everything else in their row. */
  private goUp(): void {
    const { model, handlers } = this.parts;
    const { focusCol, tabIds } = model;
    // With one bar the tabs are above all other controls, else only above the filters. Without
    // tabs, Up goes on to the tab bar.
    const isUnderTabs = this.layout.hasOneBar ? focusCol !== 'playlists' : focusCol === 'filters';
    if (isUnderTabs && tabIds.length > 0) model.focusTabs();
    else handlers.onRevealTabBar();
  }

  private goDown(): void {
    const { model } = this.parts;
    if (model.focusCol === 'playlists') model.focusFilter('group');
    else this.layout.enter();
  }

  private moveInFilters(action: KeyAction): void {
    const { model, menu, handlers } = this.parts;
    const { hasOneBar } = this.layout;
    const isGroup = model.filterFocus === 'group';
    // The order of the branches counts: OK on the search is taken before OK on the group, and Left
    // opens the menu only from the group and without one bar.
    if (action === 'select' && !isGroup) handlers.onOpenSearch();
    else if (action === 'select') menu.open();
    else if (action === 'left' && isGroup && !hasOneBar) menu.openByLeft();
    else if (action === 'left') model.filterFocus = 'group';
    else if (action === 'right' && isGroup) model.filterFocus = 'search';
    else if (action === 'right' && hasOneBar) model.focusDays('legend');
  }

  private moveInDays(action: KeyAction): void {
    const { model } = this.parts;
    const { layout } = this;
    // Left and Right select each day they pass. With three days, Right on day 2 finds no further
    // one and goes to the reminders.
    const { selectedDay, days } = model;
    if (action === 'select') layout.enter();
    else if (action === 'left' && selectedDay > 0) layout.selectDay(selectedDay - 1);
    else if (action === 'left' && layout.hasOneBar) model.focusFilter('search');
    else if (action === 'right' && selectedDay < days.length - 1) layout.selectDay(selectedDay + 1);
    else if (action === 'right') model.focusCol = 'legend';
  }

  private moveAtReminders(action: KeyAction): void {
    const { model, handlers } = this.parts;
    if (action === 'left') model.focusDays(this.layout.hasOneBar ? 'filters' : 'legend');
    else if (action === 'right') model.focusCol = 'layout';
    else if (action === 'select') handlers.onManageReminders();
  }

  /**
   * The last control: Right does nothing here.
   */
  private handleLayoutToggleAction(action: KeyAction): void {
    const { model, handlers } = this.parts;
    if (action === 'left') model.focusCol = 'legend';
    else if (action === 'select') handlers.onToggleLayout();
  }
}
