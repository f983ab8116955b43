/** Shifts the programme times of one channel, on top of what its guide is shifted by. */

import { CONFIG } from '../../../config/config';
import { colon } from '../../../i18n/punctuation';
import { translate } from '../../../i18n/translate';
import { clamp } from '../../../services/clamp';
import { channelCorrection, correctChannel } from '../../../services/guide/channel-times';
import { epgStore } from '../../../services/guide/epg-store';
import { formatEpgOffset } from '../../../services/guide/guide-offset';
import type { Channel } from '../../../services/playlist/channel';
import { streamKey } from '../../../services/sources/stream-keys';
import { html } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { dialogMarkup, isBesideDialog, OverlayElement } from '../../toolkit/overlay-element';
import { channelOf } from './edit-target';
import { backHint } from './hint-bar';

/**
 * Runs a small dialog that keeps nothing about a channel but its key. Clicks on its buttons and
 * key actions lead to the same two operations, stepping and resetting, and both end by storing a
 * correction, telling the owner and drawing again. Offsets are read from the guide services
 * whenever they are needed, so the drawn numbers follow what was stored. A key that no longer
 * finds a channel closes the dialog at the next drawing.
 */
const { OFFSET_STEP_MINUTES: STEP, OFFSET_MAX_MINUTES: MOST } = CONFIG.EPG;

export interface OffsetPickerHandlers {
  onChange(channelKey: string): void;
}

export class OffsetPicker {
  private channelKey = '';
  private readonly overlay = new OverlayElement('channel-version-picker', (target) => {
    const step = target.closest<HTMLElement>('[data-epg-offset-delta]')?.dataset.epgOffsetDelta;
    if (step) this.adjust(Number(step));
    else if (target.closest('[data-epg-offset-reset]')) this.reset();
    else if (isBesideDialog(target)) this.hide();
  });

  constructor(private readonly handlers: OffsetPickerHandlers) {}

  /**
   * The overlay opens before the drawing because drawing hides it again when the key finds no
   * channel; in the other order it would stay open.
   */
  show(channelKey: string): void {
    this.channelKey = channelKey;
    this.overlay.show();
    this.draw();
  }

  hide(): void {
    this.overlay.hide();
  }

  /** True while the picker is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    if (!this.overlay.visible) return false;
    // Select means reset, the button drawn as focused, since left and right change the offset
    // instead of moving the focus.
    if (action === 'left') this.adjust(-STEP);
    else if (action === 'right') this.adjust(STEP);
    else if (action === 'select') this.reset();
    else if (action === 'back') this.hide();
    return true;
  }

  private adjust(minutes: number): void {
    const channel = channelOf(this.channelKey);
    if (!channel) return;
    // The limit holds for the total, so the guide's own shift is added before clamping and taken
    // off before storing. With a guide at 60, a correction of 30 and a step of 15, the total
    // becomes 105 and 45 is stored, provided MOST allows 105.
    const total = clamp(totalOffset(channel) + minutes, -MOST, MOST);
    this.store(total - epgStore.getSourceOffsetMinutes(channel));
  }

  /** The channel follows its guide again. */
  private reset(): void {
    this.store(null);
  }

  /**
   * Storing comes first because the drawing reads the correction back.
   */
  private store(minutes: number | null): void {
    correctChannel(this.channelKey, minutes);
    this.handlers.onChange(this.channelKey);
    this.draw();
  }

  private draw(): void {
    const channel = channelOf(this.channelKey);
    if (!channel) {
      this.hide();
      return;
    }
    // The reset button names the guide's shift alone, the amount that would remain, while the
    // large figure shows the total.
    const offset = formatEpgOffset(epgStore.getSourceOffsetMinutes(channel));
    const title = html`${translate('settings.timeCorrection')}${colon()}<bdi>${channel.name}</bdi>`;
    const content = html`<div class="offset-total">${formatEpgOffset(totalOffset(channel))}</div>
      <div class="offset-buttons">
        <button type="button" class="confirmation-btn" data-key="epg-offset:earlier" data-epg-offset-delta="${-STEP}"
          aria-label="${translate('settings.offsetEarlier')}">−</button>
        <button type="button" class="confirmation-btn focused" data-key="epg-offset:source" data-epg-offset-reset>${translate('channel.editEpgOffsetFollowSource', { offset })}</button>
        <button type="button" class="confirmation-btn" data-key="epg-offset:later" data-epg-offset-delta="${STEP}"
          aria-label="${translate('settings.offsetLater')}">+</button>
      </div>
      <p class="channel-version-hint">${translate('channel.editEpgOffsetHint')}</p>
      ${backHint()}`;
    this.overlay.draw(dialogMarkup(title, content));
  }
}

/** Whether there are programmes that could be shifted. */
export function hasProgrammes(channel: Channel): boolean {
  // A channel without a guide id and an id without a programme list both give false.
  const id = epgStore.findChannelId(channel);
  return id !== null && (epgStore.programmes[id]?.length ?? 0) > 0;
}

/** What the guide is shifted by, and the channel on top of it. */
export function totalOffset(channel: Channel): number {
  return epgStore.getSourceOffsetMinutes(channel) + channelCorrection(streamKey(channel));
}
