/** Draws the sidebar's two panes, and keeps where the viewer is in them. */

import { translate } from '../../../i18n/translate';
import { channelStore } from '../../../services/channels/channel-store';
import { epgStore } from '../../../services/guide/epg-store';
import { channelHealth } from '../../../services/health/channel-health';
import { RECENTLY_WATCHED } from '../../../services/playlist/channel';
import type { ListedChannel } from '../../../services/stations/channel-selection';
import { nowOn, onStationsChange } from '../../../services/stations/stations';
import { StorageService } from '../../../services/storage/storage-service';
import { onMinute } from '../../../services/timing/minutes';
import { LateLogos, onLogoFailure } from '../../channels/channel-logos';
import { channelRow, resumeRow } from '../../channels/channel-row';
import { sourceTabs } from '../../channels/source-tabs';
import { closeBoxButton } from '../../toolkit/close-box';
import { query, queryAll } from '../../toolkit/elements';
import { FrameDrawing } from '../../toolkit/frame-drawing';
import { CHEVRON_LEFT_ICON, SEARCH_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import { type DrawItem, type FocusHolder, LongList } from '../../toolkit/long-list';
import { morph } from '../../toolkit/morph';
import { Marquee } from './marquee';
import type { Sidebar } from './sidebar';
import { drawGroup, groupKey, groupPane, type SidebarGroup, SidebarGroups } from './sidebar-groups';

export type SidebarPane = 'channels' | 'groups';

/** Position of the search field above the channels. */
const SEARCH_FIELD = -1;

const CHANNEL_KEY = 'ch:';
const CHANNEL_ROW_PITCH = 88;
const GROUP_ROW_PITCH = 64;
const FADE_HEIGHT = 48;
const ASSUMED_HEIGHT = 800;

export class SidebarView {
  /** The panel slides in; whatever would make that stutter waits. */
  isMoving = false;
  groupsExpanded = false;
  /** The groups' rows are drawn from their first use on, which makes the opening lighter. */
  private groupsDrawn = false;
  private readonly holder = new PanelFocus();
  private readonly groupList = new SidebarGroups();
  private readonly logos = new LateLogos(() => this.sidebar.panel.element);
  private readonly marquee = new Marquee();
  readonly drawing = new FrameDrawing(() => this.render());
  private readonly finishing = new FrameDrawing(() => this.finish());
  private readonly lists: Readonly<Record<SidebarPane, LongList>>;

  constructor(private readonly sidebar: Sidebar) {
    const common = {
      root: () => sidebar.panel.element,
      fade: FADE_HEIGHT,
      assumedSize: ASSUMED_HEIGHT,
      overscan: 8, // nearly another window; more would make the opening slower
      focus: this.holder,
    };
    this.lists = {
      channels: new LongList({
        ...common,
        key: 'sidebar-channels',
        position: 'data-sidebar-pos',
        pitch: CHANNEL_ROW_PITCH,
        count: () => sidebar.selection.channels.length,
        items: () => this.drawChannel(),
        positionOfKey: (key) => this.positionOf(key),
        onDrawn: () => this.finishing.request(),
      }),
      groups: new LongList({
        ...common,
        key: 'sidebar-groups',
        position: 'data-group-pos',
        pitch: GROUP_ROW_PITCH,
        count: () => (this.groupsDrawn ? this.groups.length : 0),
        items: () => drawGroup(this.groups, sidebar.selection.group),
        positionOfKey: (key) => this.groups.findIndex((group) => groupKey(group) === key),
      }),
    };
    const redraw = () => this.drawing.request();
    epgStore.onChange(redraw);
    channelHealth.onChange(redraw);
    StorageService.onFavoritesChange(() => {
      this.groupList.forget();
      redraw();
    });
    onStationsChange(redraw);
    onLogoFailure(redraw);
    onMinute(redraw);
  }

  /** What can be chosen from the selected source. */
  get groups(): readonly SidebarGroup[] {
    return this.groupList.of(this.sidebar.selection.source);
  }

  // Sliding

  /** Settles when the panel stands still; false when it was closed meanwhile. */
  async slideIn(): Promise<boolean> {
    this.isMoving = true;
    this.groupsDrawn = false;
    this.logos.hold();
    this.setExpanded(false);
    const isOpen = await this.sidebar.panel.slideIn();
    if (!isOpen || !this.isMoving) return false;
    this.isMoving = false;
    this.finishing.request();
    return true;
  }

  slideOut(): void {
    this.isMoving = false;
    this.marquee.run([]);
    this.logos.hold();
    void this.sidebar.panel.slideOut();
  }

  openGroups(): void {
    const { selection, panel } = this.sidebar;
    this.groupsDrawn = true;
    this.groupList.forget(); // something may have been watched since
    this.setExpanded(true);
    const selected = this.groups.findIndex(({ id }) => id === selection.group);
    this.showRow('groups', selected);
    void panel.comeToRest();
  }

  closeGroups(): void {
    this.setExpanded(false);
    this.enter('channels');
    void this.sidebar.panel.comeToRest();
  }

  groupPaneWidth(): number {
    return this.find('.sidebar-groups')?.offsetWidth ?? 0;
  }

  private setExpanded(expanded: boolean): void {
    this.groupsExpanded = expanded;
    this.sidebar.panel.element?.classList.toggle('groups-expanded', expanded);
  }

  // The focus

  /** Which one the keys move in. */
  get pane(): SidebarPane {
    return this.holder.pane;
  }

  /** Of the focused row in its pane; -1 for the search field, and while nothing has the focus. */
  get position(): number {
    return this.lists[this.pane].focused;
  }

  get isInSearchField(): boolean {
    return this.holder.focused?.classList.contains('sidebar-search') === true;
  }

  /** Draws the channels with the focus on one of them, else on the first; without any, on the search field. */
  showChannel(position: number): void {
    if (!this.showRow('channels', position)) this.focusSearchField();
  }

  /** Draws a pane anew with a row in its middle, which gets the focus. */
  private showRow(pane: SidebarPane, wanted: number): boolean {
    const list = this.lists[pane];
    const position = Math.max(0, wanted);
    this.sidebar.followStore();
    this.holder.focus(null);
    list.center(position);
    this.draw();
    const row = this.find(`[data-${pane === 'groups' ? 'group' : 'sidebar'}-pos="${position}"]`);
    this.focus(row); // before the list asks for its place: the page is laid out once
    list.writeOffset();
    return row !== null;
  }

  focusSearchField(): void {
    this.focus(this.find('.sidebar-search'));
  }

  /** Gives a row or the search field the focus, and its pane the keys. */
  focus(row: HTMLElement | null): void {
    this.holder.focus(row);
  }

  /** Back to where the focus was in a pane. */
  enter(pane: SidebarPane): void {
    const position = this.holder.last[pane];
    if (position === SEARCH_FIELD || !this.lists[pane].focus(position)) this.focusSearchField();
  }

  move(direction: 'up' | 'down'): void {
    const list = this.lists[this.pane];
    const { focused } = this.holder;
    if (focused) this.focus(focused); // the pointer may have taken the mark away
    if (this.isInSearchField) {
      if (direction === 'down') list.focus(0);
    } else if (!focused) {
      list.focus(list.positionAt(CHANNEL_ROW_PITCH / 2)); // the viewer has scrolled the row away
    } else if (!list.move(direction) && direction === 'up' && this.pane === 'channels') {
      this.focusSearchField();
    }
  }

  /** The pointer has left; the keys go on from where they were. */
  clearMark(): void {
    this.holder.focused?.classList.remove('focused');
  }

  onScroll(element: EventTarget | null): void {
    for (const list of Object.values(this.lists)) list.onScroll(element);
  }

  /** On hosts whose lists don't scroll by the wheel. */
  onWheel(event: WheelEvent, pane: SidebarPane): void {
    if (pane !== this.pane) this.enter(pane);
    this.lists[pane].onWheel(event);
  }

  // Drawing

  /** After changes: what the viewer looks at stays in sight, and keeps the focus. */
  render(): void {
    const { sidebar } = this;
    const { holder } = this;
    const { channels, groups } = this.lists;
    this.drawing.cancel();
    if (!sidebar.visible) return;
    sidebar.followStore();
    const isMarked = holder.focused?.classList.contains('focused') !== false;
    groups.beforeDrawing();
    channels.beforeDrawing();
    this.draw();
    groups.afterDrawing();
    channels.afterDrawing();
    if (holder.focused?.isConnected === false) holder.focus(null);
    if (isMarked) this.focus(holder.focused);
    else this.clearMark();
  }

  private draw(): void {
    const { element } = this.sidebar.panel;
    if (element) morph(element, this.markup());
    this.finishing.request();
  }

  /** Brings in what would make a moving panel stutter. */
  private finish(): void {
    if (this.isMoving || !this.sidebar.panel.isOpen) return;
    const { channels } = this.lists;
    const last = channels.positionAt(this.find('.sidebar-channels > .sidebar-rows')?.clientHeight ?? 0);
    const rows = queryAll('.channel-row', this.sidebar.panel.element ?? document.body).filter((row) => {
      const position = channels.positionOf(row);
      return position >= channels.positionAt(0) && position <= last;
    });
    this.marquee.run(rows.flatMap((row) => queryAll('[data-line]', row)));
    this.logos.load(rows);
  }

  private markup(): SafeMarkup {
    const digits = String(channelStore.channels.length).length;
    return html`<section class="sidebar-groups" data-pane="groups">${groupPane(this.groups, this.lists.groups)}</section>
      <section class="sidebar-channels" data-pane="channels"
        style="--number-digits: ${digits}">${this.channelPane()}</section>`;
  }

  private channelPane(): SafeMarkup {
    const { text, source, group, isSearching } = this.sidebar.selection;
    const tab = channelStore.playlistTabs.find(({ id }) => id === source);
    const title = this.groups.find(({ id }) => id === group)?.label ?? translate('common.channels');
    const placeholder = tab
      ? translate('search.sidebarPlaylist', { name: tab.name })
      : translate('search.sidebarAll');
    return html`${closeBoxButton()}
      <button type="button" tabindex="-1" class="sidebar-title" data-open-groups>${raw(CHEVRON_LEFT_ICON)}<span
        dir="auto">${title}</span></button>
      <label class="sidebar-search" data-focusable data-sidebar-pos="${SEARCH_FIELD}">
        ${raw(SEARCH_ICON)}<input type="text" tabindex="-1" spellcheck="false" autocomplete="off" dir="auto"
          placeholder="${placeholder}" aria-label="${translate('search.ariaChannels')}"
          data-search-query="${text}" data-search-pending="${isSearching}">
      </label>
      ${sourceTabs(source, (id) => html`data-sidebar-playlist="${id}"`)}
      <div class="sidebar-rows">${this.lists.channels.markup()}</div>`;
  }

  private drawChannel(): DrawItem {
    const { sidebar } = this;
    const { channels } = sidebar.selection;
    return (position, place) => {
      const entry = channels.at(position);
      if (!entry) return null;
      const { channel, index, recent } = entry;
      const row = recent
        ? resumeRow(recent)
        : { channel, index, name: channel.name, detail: nowOn(index)?.title };
      const attributes = html`data-key="${entryKey(entry)}" data-sidebar-index="${index}" ${place}`;
      return channelRow({ ...row, isPlaying: sidebar.isPlaying(entry) }, attributes, this.logos);
    };
  }

  private positionOf(key: string): number {
    const { selection } = this.sidebar;
    if (selection.group !== RECENTLY_WATCHED) return selection.find(Number(key.slice(CHANNEL_KEY.length)));
    const { channels } = selection;
    for (let position = 0; position < channels.length; position++) {
      if (entryKey(channels.at(position)!) === key) return position;
    }
    return -1;
  }

  private find(selector: string): HTMLElement | null {
    const { element } = this.sidebar.panel;
    return element && query(selector, element);
  }
}

/** What has the focus. A navigator would scroll the page to a panel that still slides in. */
class PanelFocus implements FocusHolder {
  focused: HTMLElement | null = null;
  pane: SidebarPane = 'channels';
  /** Where the focus was last in each pane. */
  readonly last: Record<SidebarPane, number> = { channels: 0, groups: 0 };

  focus(element: HTMLElement | null): void {
    this.focused?.classList.remove('focused');
    this.focused = element;
    if (!element) return;
    element.classList.add('focused');
    const group = element.getAttribute('data-group-pos');
    this.pane = group === null ? 'channels' : 'groups';
    this.last[this.pane] = Number(group ?? element.getAttribute('data-sidebar-pos'));
  }
}

function entryKey({ index, recent }: ListedChannel): string {
  return recent ? `recent:catchup:${index}:${recent.progress.progStart}` : `${CHANNEL_KEY}${index}`;
}
