/** Draws the live list, and keeps its scroll positions and its focus from one drawing to the next. */

import { morph } from '../toolkit/morph';
import type { SpatialNavigator } from '../toolkit/spatial-navigator';
import { VirtualColumn } from '../toolkit/virtual-column';
import { COLUMN_FADE, type ListMarkupContext, listMarkup, stationRowsMarkup } from './list-markup';
import type { LivePreview } from './live-preview';

/** An 84 px row and a gap. */
const CHANNEL_ROW_STRIDE = 88;
/** A 60 px row and its margin. */
const GROUP_ROW_STRIDE = 68;
const ASSUMED_HEIGHT = 900;

export interface ListViewContext extends Omit<ListMarkupContext, 'rail' | 'channels' | 'failedLogos'> {
  readonly container: HTMLElement;
  readonly navigator: SpatialNavigator;
  readonly preview: LivePreview;
  /** The place of the picture may have moved. */
  readonly onPreviewLayout: () => void;
}

/** The rail's topmost entry: it stays there when editing adds or removes an entry above it. */
interface RailAnchor {
  id: string;
  delta: number;
  isRaw: boolean;
}

export class ListView {
  readonly rail: VirtualColumn;
  readonly channels: VirtualColumn;
  /** The next drawing keeps the offset it was given instead of the one the column has. */
  private skipChannelScrollSync = false;
  private wasRecent = false;
  private railAnchor: RailAnchor | null = null;
  private readonly failedLogos = new Set<string>();
  private logoFrame = 0;

  constructor(private readonly context: ListViewContext) {
    const height = { fade: COLUMN_FADE, assumedHeight: ASSUMED_HEIGHT };
    this.rail = new VirtualColumn({
      element: () => this.find('.group-list'),
      rowHeight: GROUP_ROW_STRIDE,
      ...height,
      draw: () => this.draw(false),
    });
    this.channels = new VirtualColumn({
      element: () => this.find('.channel-column'),
      rowHeight: CHANNEL_ROW_STRIDE,
      ...height,
      draw: () => this.drawStations(),
    });
  }

  /** The next drawing starts at the first station. */
  scrollToTop(): void {
    this.channels.offset = 0;
    this.skipChannelScrollSync = true;
  }

  onScroll(element: EventTarget | null): void {
    if (element === this.find('.group-list')) this.rail.onScroll();
    else if (element === this.find('.channel-column') && !this.context.contents.isRecent) {
      this.channels.onScroll();
    }
  }

  /** A logo that can't be loaded isn't asked for again. */
  dropLogo(address: string): void {
    this.failedLogos.add(address);
    this.logoFrame ||= requestAnimationFrame(() => {
      this.logoFrame = 0;
      this.draw(false);
    });
  }

  /** @param full after changes of state: brings the focused or the playing row into sight */
  draw(full: boolean): void {
    const { container, navigator, editor, contents, preview, onPreviewLayout } = this.context;
    contents.update(full);
    const { focused } = navigator;
    const isMarked = !focused || focused.classList.contains('focused');
    const focusKey = editor.takeRefocusKey(focused?.dataset.key ?? null);
    this.takeOffsets(full);
    const row = full || focusKey?.startsWith('ch:') ? this.rowOfKey(focusKey) : -1;
    if (full) this.revealRows(focusKey, row);
    this.anchorRail();

    morph(container, listMarkup(this.markupContext, isMarked && focused?.dataset.liveAction !== undefined));

    if (!contents.isRecent) this.channels.writeOffset();
    this.rail.writeOffset();
    editor.syncEpgPickerScroll();
    this.restoreFocus(full, focusKey, row);
    if (!isMarked) navigator.clearHighlight();
    editor.focusTextInput();
    if (preview.previewIndex >= 0 && !contents.isRaw) onPreviewLayout();
  }

  /** Only the stations near the window: all that changes while the column scrolls. */
  private drawStations(): void {
    const spacer = this.find('[data-key="channel-list-spacer"]');
    if (!spacer) return;
    const { navigator } = this.context;
    const isMarked = navigator.focused?.classList.contains('focused');
    morph(spacer, stationRowsMarkup(this.markupContext));
    navigator.clearDetachedFocus();
    if (isMarked) navigator.focused?.classList.add('focused');
  }

  private get markupContext(): ListMarkupContext {
    const { rail, channels, failedLogos } = this;
    return { ...this.context, rail, channels, failedLogos };
  }

  private takeOffsets(full: boolean): void {
    const { isRecent } = this.context.contents;
    if (isRecent && !this.wasRecent) this.find('.channel-column')?.scrollTo(0, 0);
    else if (full && !this.skipChannelScrollSync && !this.wasRecent) this.channels.readOffset();
    this.skipChannelScrollSync = false;
    this.wasRecent = isRecent;
    this.rail.readOffset();
  }

  private revealRows(focusKey: string | null, row: number): void {
    const { contents, preview } = this.context;
    const playing = focusKey ? -1 : contents.findRow(preview.playingIndex);
    if (row >= 0) this.channels.reveal(row);
    else if (playing >= 0) this.channels.center(playing);
    const group = contents.entries.findIndex(({ id }) => `g:${id}` === focusKey);
    if (group >= 0) this.rail.reveal(group);
  }

  private anchorRail(): void {
    const { railAnchor, rail } = this;
    const { entries, isRaw } = this.context.contents;
    if (railAnchor && railAnchor.isRaw !== isRaw) {
      const position = entries.findIndex(({ id }) => id === railAnchor.id);
      if (position >= 0) rail.offset = rail.topOf(position) + railAnchor.delta;
    }
    const top = rail.positionAt(0);
    this.railAnchor = { id: entries[top]?.id ?? '', delta: rail.offset - rail.topOf(top), isRaw };
  }

  /** The row that a focus key names: a station's, or that of a channel the editor has changed. */
  private rowOfKey(key: string | null): number {
    const { rows } = this.context.contents;
    const name = key?.slice(key.indexOf(':') + 1);
    if (key?.startsWith('ch:')) return rows.findIndex(({ primary }) => primary.globalIndex === Number(name));
    return key?.startsWith('live:') ? rows.findIndex((station) => station.key === name) : -1;
  }

  private restoreFocus(full: boolean, focusKey: string | null, row: number): void {
    const { navigator, editor, contents, preview } = this.context;
    const wanted =
      editor.focusGroupPicker() ??
      (focusKey ? this.find(`[data-key="${CSS.escape(focusKey)}"]`) : null) ??
      this.findRow(row);
    const entry = full
      ? (wanted ??
        this.findRow(contents.findRow(preview.playingIndex)) ??
        this.find('.channel-row') ??
        this.find('.group-row.active'))
      : wanted;
    if (entry) navigator.focus(entry);
    else if (full) navigator.focusFirst();
    else navigator.clearDetachedFocus();
  }

  private findRow(position: number): HTMLElement | null {
    return this.find(`[data-list-position="${position}"]`);
  }

  private find(selector: string): HTMLElement | null {
    return this.context.container.querySelector(selector);
  }
}
