/** The programme guide: the stations of a group and what they show, as a timeline or as a list. */

import { HOUR, MINUTE } from '../../config/durations';
import { platform } from '../../platform/platform';
import { channelStore } from '../../services/channels/channel-store';
import { epgStore } from '../../services/guide/epg-store';
import type { CatchupInfo } from '../../services/guide/guide-types';
import { channelHealth } from '../../services/health/channel-health';
import { reminderStore } from '../../services/reminders/reminder-store';
import type { LiveScope } from '../../services/stations/channel-selection';
import { prepareChannelVersions } from '../../services/stations/station-versions';
import { onStationsChange } from '../../services/stations/stations';
import type { EpgLayout } from '../../services/storage/settings/appearance-settings';
import { StorageService } from '../../services/storage/storage-service';
import { onMinute } from '../../services/timing/minutes';
import type { AppView } from '../app/app-view';
import { onLogoFailure } from '../channels/channel-logos';
import { query, queryAll } from '../toolkit/elements';
import { FrameDrawing } from '../toolkit/frame-drawing';
import type { KeyAction } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';
import { GroupMenu } from './group-menu';
import type { GuideLayout } from './guide-layout';
import { GuideModel } from './guide-model';
import { ListLayout } from './list-layout';
import { ProgrammeActions } from './programme-actions';
import { TimelineLayout } from './timeline-layout';

/**
 * What the guide can't do within its own container goes out through these calls: playing a
 * channel, moving to the tab bar, managing reminders.
 */
export interface EpgGridHandlers {
  /** Plays full screen; live without a catch-up. */
  onChannelSelect(index: number, catchup: CatchupInfo | undefined, scope: LiveScope): void;
  onRevealTabBar(): void;
  /** A click gave the focus to something here. */
  onTakeFocus(): void;
  onManageReminders(): void;
}

/** Not used for so long, the guide was left on another evening: it shows now, and goes on with the clock. */
const EVENING_MS = 4 * HOUR;

/**
 * Keys, pointer events and store changes alter the model or the shown layout, then ask for a
 * drawing; draw() turns that state into markup. A method that changes the model without calling
 * render() or draw() leaves the page as it was until the next drawing.
 */
export class EpgGrid implements AppView {
  private readonly model = new GuideModel();
  private readonly actions: ProgrammeActions;
  private readonly menu: GroupMenu;
  /**
   * Both layouts live as long as the view. The record serves code that works with either one
   * through shown; the exact types are for calls that only one layout gets, such as turnWheel() on
   * the timeline.
   */
  private readonly layouts: Record<EpgLayout, GuideLayout> & { timeline: TimelineLayout; list: ListLayout };
  private layout: EpgLayout = StorageService.getEpgLayout();
  /**
   * However a drawing is asked for, it ends in draw(), which checks the visibility first.
   */
  private readonly drawing = new FrameDrawing(() => this.draw());
  /** The next drawing has the selected station in the middle. */
  private isEntered = false;
  /**
   * Zero counts as left long ago, so until the first key or pointer use every drawing shows today
   * and now.
   */
  private usedAt = 0;
  /**
   * Set only by a drawing that really took place; one skipped because the container is hidden
   * doesn't count.
   */
  private drawnAt = 0;

  constructor(
    private readonly container: HTMLElement,
    private readonly handlers: EpgGridHandlers,
  ) {
    const { model } = this;
    const onChange = () => this.render();
    const actions = new ProgrammeActions({
      // The scope is read when something is played, not here, so it fits the group or search
      // chosen by then.
      onPlay: (index, catchup) => handlers.onChannelSelect(index, catchup, this.currentScope()),
      onChange,
    });
    const menu = new GroupMenu(container, model.selection, {
      onChoose: (id) => model.selectGroup(id),
      onToggle: () => {
        model.focusFilter('group');
        this.render();
      },
    });
    const parts = {
      container,
      model,
      menu,
      actions,
      handlers: {
        onChange,
        // The ring is taken off before the focus leaves, so that two places don't look focused at
        // once.
        onRevealTabBar: () => {
          this.clearFocusRing();
          handlers.onRevealTabBar();
        },
        onManageReminders: () => handlers.onManageReminders(),
        onToggleLayout: () => this.toggleLayout(),
        onOpenSearch: () => this.openSearchInput(),
        onPlayStation: () => this.playStation(),
      },
    };
    this.actions = actions;
    this.menu = menu;
    this.layouts = { timeline: new TimelineLayout(parts), list: new ListLayout(parts) };
    // Comes after the menu and the layouts are assigned, because listenToViewer() reads these
    // fields at once.
    this.listenToViewer();
    for (const changes of [
      epgStore.onChange,
      reminderStore.onChange,
      channelHealth.onChange,
      StorageService.onFavoritesChange,
      onStationsChange,
      onLogoFailure,
      onMinute, // the line at the current time, and what is on, move by themselves
    ]) {
      changes(onChange);
    }
    // New channels don't go straight to render() like the changes above: their stations are
    // prepared first, and the drawing follows.
    channelStore.onChange(() => void this.showChannels());
  }

  // Drawing

  /** Draws the view in the next frame. */
  render(): void {
    this.drawing.request();
  }

  /** Other channels are there; the stations of a long list are built while the page goes on. */
  private async showChannels(): Promise<void> {
    // A hidden guide prepares nothing. After the wait, draw() looks at the visibility again, since
    // the view may have been left meanwhile.
    if (!this.container.checkVisibility()) return;
    await prepareChannelVersions(this.model.selection.source);
    this.render();
  }

  private draw(): void {
    // A direct call from noteUse() or openSearchInput() takes the place of a requested frame. This
    // has to come first: the search started below requests a new frame, which must not be
    // cancelled.
    this.drawing.cancel();
    const { container, model, menu, shown } = this;
    if (!container.checkVisibility()) return; // drawn when it is shown
    // Comes before the model and the layout are read for markup, so this same drawing already
    // shows today. It repeats with every drawing until somebody uses the guide again.
    if (this.isLeft) this.showToday();
    this.drawnAt = Date.now();
    model.follow();
    // Runs up to its first await within this drawing; its results come with a later frame.
    if (model.selection.isSearchOutdated) void this.search(model.selection.text);
    shown.beforeDrawing();
    // Done once per entry: with the flag left on, each minute's drawing would pull the list back
    // to the selected station while somebody scrolls. A drawing skipped for a hidden container
    // keeps the flag for later.
    if (this.isEntered) shown.lists[0]?.center(model.position);
    this.isEntered = false;
    menu.beforeDrawing();
    // The new elements are in the page only from here on, so afterDrawing() and the scrolling
    // below have to follow.
    morph(container, shown.markup());
    shown.afterDrawing();
    if (menu.isOpen) menu.list.afterDrawing();
    const control = '.epg-day.selected, .source-tab.focused';
    for (const chosen of queryAll(control, container)) {
      // With 'nearest', a day or tab that is already in view doesn't move.
      chosen.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    }
  }

  private get isLeft(): boolean {
    return Date.now() - this.usedAt > EVENING_MS;
  }

  /** The first key after a computer slept acts on what shows now, which isn't drawn yet: timers slept, too. */
  private readonly noteUse = () => {
    // Minutes request a drawing while the guide is visible, so a gap of over two means that timers
    // stood still or the guide was hidden. usedAt is set afterwards on purpose: last used at 20:00
    // and woken at 07:00, draw() still sees 11 hours, more than 4, and goes to today.
    if (Date.now() - this.drawnAt > 2 * MINUTE) this.draw();
    this.usedAt = Date.now();
  };

  private get shown(): GuideLayout {
    return this.layouts[this.layout];
  }

  // For the application

  /** Where channel up and down stay, when a channel was chosen here. */
  currentScope(): LiveScope {
    return this.model.selection.scope;
  }

  /** The next drawing shows today, and now. */
  resetDay(): void {
    this.model.resetDay();
    // The timeline is set even while the list is shown, unlike in scrollToLive(), which moves only
    // the shown layout.
    this.layouts.timeline.showNow();
    this.render();
  }

  /** The focus goes to the station of a channel when it is listed, else to the first. */
  focusChannel(index: number): void {
    const { model } = this;
    model.isMarked = true;
    model.selectedChannelIdx = index;
    // A channel that isn't listed gives a negative position, and Math.max(0, -1) selects the first
    // station.
    model.selectAt(Math.max(0, model.selection.find(index)));
    model.focusCol = 'channels';
    // No drawing is requested here; the centring waits for the next one.
    this.isEntered = true;
  }

  scrollToLive(): void {
    this.shown.showNow();
    this.render();
  }

  focusReminderEntry(): void {
    this.model.focusCol = 'legend';
    this.restoreFocusRing();
  }

  get isPromptVisible(): boolean {
    return this.actions.resumePrompt.visible;
  }

  dismissPrompt(): void {
    this.actions.dismiss();
  }

  /** The group menu is open, or somebody types in the search field. */
  get isFilterOpen(): boolean {
    return this.menu.isOpen || this.isTyping;
  }

  /** Closes the menu and the search field, and ends what a search holds in the background. */
  deactivateFilters(): void {
    // Only the state changes; an open menu leaves the page with the next drawing.
    this.menu.isOpen = false;
    this.model.selection.release();
    if (this.isTyping) this.searchInput?.blur();
  }

  deactivate(): void {
    this.deactivateFilters();
  }

  clearFocusRing(): void {
    this.model.isMarked = false;
    // Taken off the page directly, so the ring is gone at once and not a frame later.
    for (const marked of queryAll('.focused', this.container)) marked.classList.remove('focused');
  }

  restoreFocusRing(): void {
    this.model.isMarked = true;
    this.render();
  }

  // Keys

  handleAction(action: KeyAction): void {
    const { model, menu, actions, shown } = this;
    this.noteUse();
    // A visible prompt comes first: an action it takes reaches neither the menu nor the layout.
    if (actions.resumePrompt.handleAction(action)) return;
    // A drawing still waiting is done now, so the key acts on what the model holds and the viewer
    // sees.
    this.drawing.flush();
    // The key that brings the ring back is also carried out below.
    if (!model.isMarked) this.restoreFocusRing();
    // Works with the group menu open, too, since openSearchInput() closes it. Otherwise an open
    // menu gets every key, and back leaves the search field before the layout hears of it.
    if (action === 'yellow') this.openSearchInput();
    else if (menu.isOpen) menu.handleAction(action);
    else if (action === 'back' && this.isTyping) this.leaveSearchInput();
    else shown.handleAction(action);
  }

  private toggleLayout(): void {
    // Has to change before showToday(), which works on the layout that is shown by then.
    this.layout = this.layout === 'timeline' ? 'list' : 'timeline';
    StorageService.setEpgLayout(this.layout);
    this.menu.isOpen = false;
    this.model.focusCol = 'layout';
    this.isEntered = true;
    this.showToday(); // on their way to the switch, keys pass over the days
    this.render();
  }

  /** The next drawing does. */
  private showToday(): void {
    this.model.resetDay();
    this.shown.showNow();
  }

  private playStation(): void {
    // Without a selected station nothing happens. The undefined catch-up means live.
    const { station } = this.model;
    if (station) {
      this.handlers.onChannelSelect(station.primary.globalIndex, undefined, this.currentScope());
    }
  }

  // The search

  private get searchInput(): HTMLInputElement | null {
    return query<HTMLInputElement>('.epg-search-input', this.container);
  }

  private get isTyping(): boolean {
    // Without the null check, a page with no active element and no search field would compare null
    // with null and count as typing.
    return document.activeElement !== null && document.activeElement === this.searchInput;
  }

  private openSearchInput(): void {
    this.menu.isOpen = false;
    this.model.focusFilter('search');
    // Drawn at once and not in the next frame, because the field has to be in the page before it
    // can get the focus.
    this.draw();
    const { searchInput: input } = this;
    input?.focus();
    input?.setSelectionRange(input.value.length, input.value.length);
  }

  private leaveSearchInput(): void {
    this.searchInput?.blur();
    this.model.focusFilter('search');
    this.render();
  }

  private exitSearchToChannels(): void {
    this.searchInput?.blur();
    // With no station found there is nothing to move to, so the focus column stays as it is.
    if (this.model.station) this.model.focusCol = 'channels';
    this.render();
  }

  private async search(text: string): Promise<void> {
    const results = this.model.selection.search(text);
    // Shows the started search right away; a second drawing follows only when the search reports a
    // result worth one.
    this.render();
    if (await results) this.render();
  }

  // The pointer, and typing

  private listenToViewer(): void {
    const { container, layouts, menu, model } = this;
    container.setAttribute('data-self-activate', '');
    // Listens in the capture phase, so a guide left for hours is redrawn before the click listener
    // below acts.
    for (const use of ['pointermove', 'wheel', 'click']) container.addEventListener(use, this.noteUse, true);
    container.addEventListener('click', ({ target }) => {
      if (target instanceof Element) this.click(target);
    });
    container.addEventListener('nav:hover', ({ target }) => {
      const option = (target as Element).closest<HTMLElement>('[data-group-index]');
      if (option) menu.mark.focus(option);
      else if (!menu.isOpen) this.shown.hover(target as Element);
    });
    container.addEventListener('nav:wheel', (event) => {
      const isInRows = this.layout === 'timeline' && (event.target as Element).closest('#epg-tl-rows');
      // The event is marked as handled only when the timeline really turned; otherwise the
      // sender's own scrolling goes on.
      if (platform.pointer && isInRows && layouts.timeline.turnWheel(event.detail)) event.preventDefault();
    });
    const follow = ({ target }: Event) => {
      for (const list of [menu.list, ...this.shown.lists]) list.onScroll(target);
    };
    // Scroll events of inner elements don't bubble, so only a capturing listener on the container
    // hears them.
    container.addEventListener('scroll', follow, true);
    container.addEventListener('input', ({ target }) => {
      if (target !== this.searchInput) return;
      model.focusFilter('search');
      void this.search(this.searchInput!.value);
    });
    // Covers a field focused by a click or by the system as well as by openSearchInput().
    container.addEventListener('focusin', ({ target }) => {
      if (target !== this.searchInput) return;
      menu.isOpen = false;
      model.focusFilter('search');
      this.restoreFocusRing();
    });
    container.addEventListener('keydown', (event) => {
      // While an input method composes a word, Enter accepts the word and must not end the search.
      if (event.target === this.searchInput && !event.isComposing) this.onSearchKey(event);
    });
  }

  private onSearchKey(event: KeyboardEvent): void {
    const isDone = event.key === 'Enter' || event.key === 'ArrowDown';
    // Other keys pass through untouched and edit the text.
    if (!isDone && event.key !== 'Escape' && event.keyCode !== platform.keys.BACK) return;
    event.preventDefault();
    // Handlers further out would otherwise act on the same key again, for instance go back once
    // more.
    event.stopPropagation();
    if (isDone) this.exitSearchToChannels();
    else this.leaveSearchInput();
  }

  private click(target: Element): void {
    const { model, menu, handlers, shown } = this;
    const part = (selector: string) => target.closest<HTMLElement>(selector);
    model.isMarked = true;
    handlers.onTakeFocus();
    const option = part('[data-group-index]');
    const tab = part('[data-playlist-index]');
    const day = part('[data-day-index]');
    // Noted before the menu closes, since every click closes it. Without this, a click on the
    // toggle of an open menu would open it again.
    const wasOpen = menu.isOpen;
    menu.isOpen = false;
    if (option) {
      menu.choose(Number(option.dataset.groupIndex));
    } else if (part('[data-epg-group-toggle]')) {
      if (!wasOpen) menu.open();
    } else if (part('[data-epg-reminders]')) {
      model.focusCol = 'legend';
      handlers.onManageReminders();
    } else if (part('[data-epg-layout]')) {
      this.toggleLayout();
    } else if (tab) {
      model.focusCol = 'playlists';
      model.playlistFocusIdx = Number(tab.dataset.playlistIndex);
      model.selectPlaylist(tab.dataset.playlist ?? '');
    } else if (day) {
      model.focusCol = 'dates';
      shown.selectDay(Number(day.dataset.dayIndex));
    } else {
      // What belongs to none of the shared controls is left to the layout.
      shown.click(target);
    }
    this.render();
  }
}
