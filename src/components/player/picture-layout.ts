/** Where the picture is drawn: in the live list's preview, over the whole screen, and the way between them. */

import type { BufferingIndicator } from './osd/buffering-indicator';
import type { PlayerState } from './player-state';

const SCREEN = { top: 0, left: 0, width: 1920, height: 1080 } as const;
const SLOT_RADIUS = 8;
/** A little more than the transition of "mini-expanding", in case its end is never reported. */
const MOVE_MS = 320;

const SIDES = ['top', 'left', 'width', 'height'] as const;

interface Box {
  top: number;
  left: number;
  width: number;
  height: number;
}

export class PictureLayout {
  /** The picture left the full screen; it shrinks once the list with its preview slot is drawn. */
  private pendingShrinkAnim = false;
  /** Pixels at the lower end of the picture that the player's display covers. */
  private coveredBelow = 0;
  private move: {
    video: HTMLVideoElement;
    to: Box;
    timer: ReturnType<typeof setTimeout>;
    listening: AbortController;
  } | null = null;

  constructor(
    private readonly state: PlayerState,
    private readonly buffering: Pick<BufferingIndicator, 'placeOver'>,
  ) {}

  /** Subtitles move out of the way of what covers the lower end of the picture. */
  keepSubtitlesAbove(display: HTMLElement | null): void {
    if (!display) return;
    new ResizeObserver(() => {
      const isShown = display.offsetParent !== null;
      this.coveredBelow = isShown ? SCREEN.height - display.offsetTop : 0;
      this.liftSubtitles();
    }).observe(display);
  }

  /** Draws the element, a fresh one too, where the presentation wants it. */
  activate(): void {
    this.state.videoEl?.classList.add('active');
    this.liftSubtitles();
    this.applyPresentation();
  }

  /** Asked for after every drawing of the list, also while the picture is on its way. */
  applyPresentation(): void {
    const { videoEl, presentation } = this.state;
    if (!videoEl) return;
    const isMini = presentation === 'mini';
    const slot = isMini ? slotBox() : null;
    if (this.isMovingTo(videoEl, slot ?? SCREEN)) return;
    if (isMini && this.pendingShrinkAnim) {
      if (slot) this.animateFullToMini(videoEl, slot); // else the list is still hidden, and asks again
      return;
    }
    this.clearExpandAnimation();
    videoEl.classList.toggle('mini', isMini);
    if (isMini) this.snapToMiniSlot();
    else this.fillScreen(videoEl);
  }

  private liftSubtitles(): void {
    this.state.videoEl?.style.setProperty('--covered-below', `${this.coveredBelow}px`);
  }

  animateMiniToFull(): void {
    const { videoEl } = this.state;
    this.pendingShrinkAnim = false;
    if (!videoEl) return;
    this.moveTo(videoEl, SCREEN, 0, () => {
      if (this.state.presentation !== 'full') return;
      videoEl.classList.remove('mini');
      this.fillScreen(videoEl);
    });
  }

  /** The next `applyPresentation` moves the picture into the preview. */
  shrinkOnNextLayout(): void {
    this.clearExpandAnimation();
    this.pendingShrinkAnim = true;
  }

  /** Draws the element nowhere. */
  deactivate(): void {
    const { videoEl } = this.state;
    this.pendingShrinkAnim = false;
    this.clearExpandAnimation();
    if (!videoEl) return;
    videoEl.classList.remove('active', 'mini');
    this.fillScreen(videoEl);
  }

  private animateFullToMini(video: HTMLVideoElement, slot: Box): void {
    this.pendingShrinkAnim = false;
    video.classList.add('active', 'mini');
    placeAt(video, SCREEN, 0);
    this.moveTo(video, slot, SLOT_RADIUS, () => {
      if (this.state.presentation === 'mini') this.snapToMiniSlot();
    });
  }

  private snapToMiniSlot(): void {
    const { videoEl } = this.state;
    const slot = slotBox();
    if (!videoEl || !slot) return;
    videoEl.classList.add('mini');
    placeAt(videoEl, slot);
    this.buffering.placeOver(videoEl);
  }

  private fillScreen(video: HTMLVideoElement): void {
    for (const name of [...SIDES, 'border-radius']) video.style.removeProperty(name);
    this.buffering.placeOver(video);
  }

  /** Lets the element glide from its present box to another; the transition's end or the timer finishes. */
  private moveTo(video: HTMLVideoElement, box: Box, radius: number, finish: () => void): void {
    this.clearExpandAnimation();
    video.getBoundingClientRect(); // the box to start from must be laid out before the transition is on
    video.classList.add('mini', 'mini-expanding');
    video.getBoundingClientRect();
    placeAt(video, box, radius);
    const end = () => {
      this.clearExpandAnimation();
      finish();
    };
    const listening = new AbortController();
    video.addEventListener('transitionend', end, { signal: listening.signal });
    this.move = { video, to: box, timer: setTimeout(end, MOVE_MS), listening };
  }

  private isMovingTo(video: HTMLVideoElement, box: Box): boolean {
    const { move } = this;
    return move?.video === video && SIDES.every((side) => move.to[side] === box[side]);
  }

  private clearExpandAnimation(): void {
    if (!this.move) return;
    clearTimeout(this.move.timer);
    this.move.listening.abort();
    this.move = null;
    this.state.videoEl?.classList.remove('mini-expanding');
  }
}

/** The preview's place on the screen in whole pixels, if it has one. */
function slotBox(): Box | null {
  const rect = document.querySelector('[data-mini-video-slot]')?.getBoundingClientRect();
  if (!rect || rect.width <= 0 || rect.height <= 0) return null;
  return {
    top: Math.round(rect.top),
    left: Math.round(rect.left),
    width: Math.round(rect.width),
    height: Math.round(rect.height),
  };
}

function placeAt(video: HTMLVideoElement, box: Box, radius?: number): void {
  for (const side of SIDES) video.style[side] = `${box[side]}px`;
  video.style.borderRadius = radius === undefined ? '' : `${radius}px`;
}
