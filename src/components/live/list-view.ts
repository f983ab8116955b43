/** Draws the live list, and keeps its scroll positions and its focus from one drawing to the next. */

import { onLogoFailure } from '../channels/channel-logos';
import { FrameDrawing } from '../toolkit/frame-drawing';
import { LongList } from '../toolkit/long-list';
import { morph } from '../toolkit/morph';
import type { SpatialNavigator } from '../toolkit/spatial-navigator';
import { COLUMN_FADE, type ListMarkupContext, listMarkup, regionInSight, stationRows } from './list-markup';
import type { LivePreview } from './live-preview';
import type { GroupEntry } from './rail-entries';
import { renderEntry } from './rail-markup';

/** An 84 px row and a gap. */
const CHANNEL_ROW_STRIDE = 88;
/** A 60 px row and its margin. */
const GROUP_ROW_STRIDE = 68;
const ASSUMED_HEIGHT = 900;

export interface ListViewContext extends Omit<ListMarkupContext, 'rail' | 'channels'> {
  readonly container: HTMLElement;
  readonly navigator: SpatialNavigator;
  readonly preview: LivePreview;
  /** The place of the picture may have moved. */
  readonly onPreviewLayout: () => void;
}

export class ListView {
  readonly rail: LongList;
  readonly channels: LongList;
  private wasRecent = false;
  private readonly drawing = new FrameDrawing(() => this.draw(false));

  constructor(private readonly context: ListViewContext) {
    const { container, navigator, contents, editor } = context;
    const common = {
      root: () => container,
      fade: COLUMN_FADE,
      assumedSize: ASSUMED_HEIGHT,
      focus: navigator,
    };
    this.rail = new LongList({
      ...common,
      key: 'group-list-spacer',
      position: 'data-group-position',
      pitch: GROUP_ROW_STRIDE,
      showsItemBefore: true, // the region's name may lie over it
      count: () => contents.entries.length,
      items: () => {
        const { entries, currentGroup: group, usesSimpleCategories: isSimple } = contents;
        const countOf = (entry: GroupEntry) => contents.countOf(entry);
        return (position, place) =>
          renderEntry(entries[position]!, place, { group, isSimple, editor, countOf });
      },
      positionOfKey: (key) => contents.entries.findIndex(({ id }) => `g:${id}` === key),
      onDrawn: () => {
        const header = this.find('.region-header');
        if (header) header.textContent = regionInSight(contents, this.rail);
      },
    });
    this.channels = new LongList({
      ...common,
      key: 'channel-list-spacer',
      position: 'data-list-position',
      pitch: CHANNEL_ROW_STRIDE,
      count: () => contents.rows.length,
      items: () => stationRows(context),
      positionOfKey: (key) => this.rowOfKey(key),
    });
    onLogoFailure(() => this.drawing.request());
  }

  /** The next drawing starts at the first station. */
  scrollToTop(): void {
    this.channels.restart();
  }

  onScroll(element: EventTarget | null): void {
    this.rail.onScroll(element);
    this.channels.onScroll(element);
  }

  /** @param full after changes of state: without a focus, the playing row gets it */
  draw(full: boolean): void {
    const { container, navigator, editor, contents, preview, onPreviewLayout } = this.context;
    const { rail, channels } = this;
    contents.update(full);
    const { focused } = navigator;
    const isMarked = !focused || focused.classList.contains('focused');
    const focusKey = editor.takeRefocusKey(focused?.dataset.key ?? null);
    if (contents.isRecent && !this.wasRecent) this.find('.channel-column')?.scrollTo(0, 0);
    this.wasRecent = contents.isRecent;
    rail.beforeDrawing(focusKey);
    channels.beforeDrawing(focusKey);
    const playing = full && !focusKey ? contents.findRow(preview.playingIndex) : -1;
    if (playing >= 0) channels.center(playing);

    const isActing = isMarked && focused?.dataset.liveAction !== undefined;
    morph(container, listMarkup({ ...this.context, rail, channels }, isActing));

    const hasFocus = [rail.afterDrawing(), channels.afterDrawing()].includes(true);
    editor.syncEpgPickerScroll();
    this.restoreFocus(full, focusKey, hasFocus);
    if (!isMarked) navigator.clearHighlight();
    editor.focusTextInput();
    if (preview.previewIndex >= 0 && !contents.isRaw) onPreviewLayout();
  }

  /** The row that a focus key names: a station's, or that of a channel the editor has changed. */
  private rowOfKey(key: string): number {
    const { rows } = this.context.contents;
    const name = key.slice(key.indexOf(':') + 1);
    if (key.startsWith('ch:')) return rows.findIndex(({ primary }) => primary.globalIndex === Number(name));
    return key.startsWith('live:') ? rows.findIndex((station) => station.key === name) : -1;
  }

  private restoreFocus(full: boolean, focusKey: string | null, isInList: boolean): void {
    const { navigator, editor, contents, preview } = this.context;
    const picker = editor.focusGroupPicker();
    if (!picker && isInList) return;
    const wanted = picker ?? (focusKey ? this.find(`[data-key="${CSS.escape(focusKey)}"]`) : null);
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
