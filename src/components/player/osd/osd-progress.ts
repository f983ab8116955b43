/** What moves in the display while something plays: seek bar, times, and the picture of the place sought. In seconds. */

import { translate } from '../../../i18n/translate';
import { clamp } from '../../../services/clamp';
import { formatPlaybackTime } from '../../../services/guide/guide-clock';
import type { CatchupInfo } from '../../../services/guide/guide-types';
import { query, queryAll } from '../../toolkit/elements';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { DvrState } from '../dvr-window';
import type { OsdSnapshot } from './osd-snapshot';

export interface Playhead {
  position: number;
  /** 0 while it isn't known. */
  duration: number;
  /** 0 to 1. */
  fraction: number;
}

/** Null for a live channel, which has a window instead. */
export function playheadOf({ playback, vodTitle, catchup }: OsdSnapshot): Playhead | null {
  if (vodTitle !== null) return playhead(playback, 0);
  return catchup && playhead(playback, programmeLength(catchup));
}

/** "LIVE" or how far the playhead is behind. */
export function behindLiveLabel({ atLiveEdge, behindLive }: DvrState): string {
  return atLiveEdge ? translate('common.live') : `-${formatPlaybackTime(behindLive)}`;
}

/** @param fallback length while the media element knows none */
function playhead(playback: OsdSnapshot['playback'], fallback: number): Playhead {
  const known = playback && Number.isFinite(playback.duration) && playback.duration > 0;
  const duration = known ? playback.duration : fallback;
  const at = playback?.position ?? 0;
  const position = duration > 0 ? Math.min(at, duration) : at;
  return { position, duration, fraction: duration > 0 ? position / duration : 0 };
}

function programmeLength({ start, end }: CatchupInfo): number {
  return Math.max(0, end - start);
}

/** @param attributes what finds the bar again */
export function levelBar(fraction: number, attributes: SafeMarkup | null = null): SafeMarkup {
  return html`<span class="osd-bar" ${attributes} style="--fraction: ${fraction}"><span class="osd-fill"></span></span>`;
}

// Without a new drawing

/** False when something has come, gone or changed its name: more than a part that moves. */
export function moveParts(display: HTMLElement, snapshot: OsdSnapshot): boolean {
  const { vodTitle, scrubPreview, dvr } = snapshot;
  if (vodTitle === null) {
    const isLive = query('[data-golive]', display)?.classList.contains('is-live');
    if (isLive !== dvr?.atLiveEdge) return false;
  } else {
    const shown = query('[data-scrub]', display)?.getAttribute('data-scrub') ?? null;
    if (shown !== (scrubPreview?.url ?? null)) return false;
  }
  const playhead = playheadOf(snapshot);
  if (dvr) {
    fillSeekBar(display, dvr.fraction);
    write(display, '[data-behind-live]', behindLiveLabel(dvr));
  } else if (playhead) {
    fillSeekBar(display, playhead.fraction);
    write(display, '[data-position]', formatPlaybackTime(playhead.position));
  } // a plain live row moves with the next drawing
  return true;
}

/** The viewer holds the seek bar there. */
export function showSeekDrag(display: HTMLElement, { playback, dvr }: OsdSnapshot, fraction: number): void {
  fillSeekBar(display, fraction);
  const duration = playback?.duration ?? 0;
  if (!dvr && Number.isFinite(duration) && duration > 0) {
    write(display, '[data-position]', formatPlaybackTime(fraction * duration));
  }
}

/** Centres the picture over its place on the bar, as far as it stays inside. */
export function placeScrubPicture(display: HTMLElement, fraction: number): void {
  const picture = query('[data-scrub]', display);
  const track = picture?.parentElement;
  if (!picture || !track) return;
  const half = picture.offsetWidth / 2;
  const width = track.clientWidth;
  picture.style.left =
    width <= 2 * half ? `${fraction * 100}%` : `${clamp(fraction * width, half, width - half)}px`;
}

function fillSeekBar(display: HTMLElement, fraction: number): void {
  query('[data-seekbar]', display)?.style.setProperty('--fraction', String(fraction));
  placeScrubPicture(display, fraction);
}

function write(display: HTMLElement, selector: string, text: string): void {
  for (const element of queryAll(selector, display)) element.textContent = text;
}
