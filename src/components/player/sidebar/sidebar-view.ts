/** Draws the sidebar, and keeps where its two lists are scrolled to. */

import { translate } from '../../../i18n/translate';
import { channelStore } from '../../../services/channels/channel-store';
import { query, queryAll } from '../../toolkit/elements';
import { morph } from '../../toolkit/morph';
import { VirtualColumn } from '../../toolkit/virtual-column';
import type { SlidePanel } from '../slide-panel';
import { Marquee } from './marquee';
import type { SidebarPane } from './sidebar-events';
import type { SidebarFocus } from './sidebar-focus';
import { widestGroup } from './sidebar-groups';
import { SidebarLogos } from './sidebar-logos';
import { type ChannelPane, type GroupPane, sidebarMarkup } from './sidebar-markup';
import type { SidebarEntry, SidebarSource } from './sidebar-source';

const CHANNEL_ROW_HEIGHT = 88;
const GROUP_ROW_HEIGHT = 64;
const FADE_HEIGHT = 48;
const ASSUMED_HEIGHT = 800;

export interface SidebarViewContext {
  readonly panel: SlidePanel;
  readonly source: SidebarSource;
  readonly focus: SidebarFocus;
  isPlaying(entry: SidebarEntry): boolean;
}

export class SidebarView {
  readonly columns: Readonly<Record<SidebarPane, VirtualColumn>> = {
    channels: this.columnOf('channels', CHANNEL_ROW_HEIGHT),
    groups: this.columnOf('groups', GROUP_ROW_HEIGHT),
  };
  readonly logos = new SidebarLogos(
    () => this.context.panel.element,
    () => this.render(),
  );
  /** The panel slides in; whatever would make that stutter waits. */
  isMoving = false;
  groupsExpanded = false;
  /** The groups' rows are drawn from their first use on, which makes the opening lighter. */
  private groupsDrawn = false;
  private readonly marquee = new Marquee();

  constructor(private readonly context: SidebarViewContext) {}

  /** Settles when the panel stands still; false when it was closed meanwhile. */
  async slideIn(): Promise<boolean> {
    this.isMoving = true;
    this.groupsDrawn = false;
    this.setExpanded(false);
    const isOpen = await this.context.panel.slideIn();
    if (!isOpen || !this.isMoving) return false;
    this.isMoving = false;
    this.finish();
    return true;
  }

  slideOut(): void {
    this.isMoving = false;
    this.marquee.run([]);
    this.logos.cancel();
    void this.context.panel.slideOut();
  }

  expandGroups(expanded: boolean): void {
    this.groupsDrawn ||= expanded;
    this.setExpanded(expanded);
    void this.context.panel.comeToRest();
  }

  groupPaneWidth(): number {
    return this.find('.sidebar-groups')?.offsetWidth ?? 0;
  }

  render(): void {
    const { panel, source } = this.context;
    const { element } = panel;
    if (!element || !panel.isOpen) return;
    source.followStore();
    morph(element, sidebarMarkup(this.groupPane(), this.channelPane()));
    this.columns.channels.writeOffset();
    this.columns.groups.writeOffset();
    if (!this.isMoving) this.finish();
  }

  /** Brings in what would make a moving panel stutter. */
  private finish(): void {
    const { element } = this.context.panel;
    const rows = (element ? queryAll('.sidebar-row', element) : []).filter((row) =>
      this.columns.channels.isInSight(Number(row.dataset.sidebarPos)),
    );
    this.marquee.run(rows.flatMap((row) => queryAll('[data-line]', row)));
    this.logos.load(rows);
  }

  private setExpanded(expanded: boolean): void {
    this.groupsExpanded = expanded;
    this.context.panel.element?.classList.toggle('groups-expanded', expanded);
  }

  private groupPane(): GroupPane {
    const { source, focus } = this.context;
    return {
      groups: this.groupsDrawn ? source.groups : [],
      widest: widestGroup(source.groups),
      selected: source.group,
      column: this.columns.groups,
      focused: focus.shownIn('groups'),
    };
  }

  private channelPane(): ChannelPane {
    const { source, focus, isPlaying } = this.context;
    return {
      title: source.groups.find(({ id }) => id === source.group)?.label ?? translate('common.channels'),
      query: source.query,
      searchPending: source.searchPending,
      tabs: channelStore.playlistTabs,
      selectedTab: source.playlist,
      numberDigits: String(channelStore.channels.length).length,
      entries: source,
      column: this.columns.channels,
      focused: focus.shownIn('channels'),
      isPlaying,
      logos: this.logos,
      isMoving: this.isMoving,
    };
  }

  private columnOf(pane: SidebarPane, rowHeight: number): VirtualColumn {
    return new VirtualColumn({
      element: () => this.find(`.sidebar-${pane} [data-rows]`),
      rowHeight,
      fade: FADE_HEIGHT,
      assumedHeight: ASSUMED_HEIGHT,
      draw: () => this.render(),
    });
  }

  private find(selector: string): HTMLElement | null {
    const { element } = this.context.panel;
    return element && query(selector, element);
  }
}
