/** Draws the whole live list, and keeps its focus, its scroll offsets and the place of the picture. */

import { channelStore } from '../../services/channels/channel-store';
import { FAVORITES, RECENTLY_WATCHED } from '../../services/playlist/channel';
import { html, type SafeMarkup } from '../toolkit/html';
import type { FocusHolder } from '../toolkit/long-list';
import { morph } from '../toolkit/morph';
import type { ChannelList } from './channel-list';
import { isEditing } from './list-editor';

/** Of both columns. At the bottom their rows run out under the edge. */
export const COLUMN_SIZE = { fade: 80, assumedSize: 900 };

/** What the drawing is made from. */
export type ListParts = Pick<
  ChannelList,
  'container' | 'selection' | 'editor' | 'actions' | 'rail' | 'column' | 'preview' | 'render'
> & { readonly navigator: FocusHolder };

export class ListView {
  /** The next drawing has the focus where the viewer comes in: at the channel that plays, else where they were. */
  isEntered = false;
  /** Where the preview's picture belongs. */
  private pictureBox = '';

  constructor(private readonly live: ChannelList) {}

  /** What the drawing shows follows the data, and the editor: it wants each channel by itself. */
  follow(): void {
    const { selection, editor, rail } = this.live;
    selection.by = isEditing(editor) ? 'channel' : 'station';
    selection.inListOrder = isEditing(editor);
    rail.followStore();
  }

  draw(): void {
    const { container, navigator, editor, rail, column, focus } = this.live;
    const { isEntered } = this;
    this.isEntered = false;
    this.follow();
    const playing = isEntered ? this.revealPlaying() : -1;
    const { focused } = navigator;
    const isMarked = isEntered || focused?.classList.contains('focused') === true;
    const ownKey = focused?.dataset.key ?? null;
    const key = editor ? editor.takeRefocusKey(ownKey) : ownKey;
    const lists = [rail.list, column.list];
    for (const list of lists) list.beforeDrawing(key);

    morph(container, listMarkup(this.live, isMarked && focused?.dataset.liveAction !== undefined));

    const isKept =
      lists.map((list) => list.afterDrawing()).includes(true) ||
      (key !== null && focus.focusSelector(`[data-key="${CSS.escape(key)}"]`));
    if (isEntered) focus.enter(playing);
    else if (focused && !isKept) focus.enter(); // what had the focus is gone
    if (!isMarked) navigator.clearHighlight();
    editor?.focusTextInput();
    this.followPictureBox();
  }

  /** Instead of a drawing, while a snapshot stands in its place. */
  enterSnapshot(): void {
    if (!this.isEntered) return;
    this.isEntered = false;
    const { rail, column, focus } = this.live;
    for (const { list } of [rail, column]) list.writeOffset();
    focus.enter();
  }

  /** The row of the channel that plays, in a wider group if need be. What was watched last stays on the screen. */
  private revealPlaying(): number {
    const { selection, preview } = this.live;
    const { playingIndex } = preview;
    return selection.group === RECENTLY_WATCHED
      ? selection.find(playingIndex)
      : selection.widenTo(playingIndex);
  }

  /** The player lays the picture out when it starts one; afterwards only when its place has moved. */
  private followPictureBox(): void {
    const { container, preview, handlers } = this.live;
    const box = container.querySelector('[data-mini-video-slot]')?.getBoundingClientRect();
    const place = box ? [box.left, box.top, box.width, box.height].join() : '';
    const hasMoved = place !== this.pictureBox;
    this.pictureBox = place;
    if (hasMoved && place && preview.previewIndex >= 0) handlers.onPreviewLayout();
  }
}

/** @param isActing the focus is in the action column */
export function listMarkup(
  { selection, editor, actions, rail, column, preview }: ListParts,
  isActing = false,
): SafeMarkup {
  const { isChannelEditing = false, isManagingFavorites = false } = editor ?? {};
  const hasPreview = !isEditing(editor);
  const hasHints =
    !isChannelEditing && selection.group === FAVORITES && (isManagingFavorites || column.rows.length > 0);
  const states = [
    isChannelEditing ? 'editing' : '',
    isManagingFavorites ? 'favorite-managing' : '',
    hasPreview ? 'has-preview' : '',
    hasHints ? 'has-channel-hints' : '',
  ];
  const digits = String(channelStore.channels.length).length;
  return html`<div class="live-list runs-out ${states.join(' ')}" style="--rows-fade:${COLUMN_SIZE.fade}px;--number-digits:${digits}">
    ${isManagingFavorites ? null : actions.markup(isActing)}
    ${rail.markup()}
    ${column.markup()}
    ${hasPreview ? preview.markup() : null}
    ${editor?.renderFooter(hasHints)}
  </div>`;
}
