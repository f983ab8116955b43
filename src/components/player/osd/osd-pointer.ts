/** The pointer over the on-screen display: where it is, what it drags, and the wheel. */

import { platform } from '../../../platform/platform';
import { clamp } from '../../../services/clamp';
import type { WheelTurn } from '../../toolkit/key-input';
import { WheelNotches, wheelDeltaPixels } from '../../toolkit/wheel-notches';

/** The seek bar is thin: a click this close above or below it counts, too. */
const SEEK_BAR_REACH = 20;

export interface OsdPointerContext {
  readonly container: HTMLElement;
  isVisible(): boolean;
  isAdjustingVolume(): boolean;
  canSeek(): boolean;
  onMove(): void;
  onClick(x: number, y: number): void;
  /** A click beside the player's view. */
  onClickElsewhere(): void;
  /** The seek bar is being dragged; nothing is sought yet. */
  onSeekDrag(fraction: number): void;
  onSeek(fraction: number): void;
  onVolume(level: number): void;
  onWheel(direction: 1 | -1): void;
  onDragEnd(): void;
}

interface Drag {
  control: 'seek' | 'volume';
  /** The control's place when the drag began. */
  rect: DOMRect;
  fraction: number;
}

export class OsdPointer {
  private x: number | null = null;
  private y: number | null = null;
  private drag: Drag | null = null;
  /** The click that ends a drag means nothing. */
  private suppressClick = false;
  private readonly wheelNotches = new WheelNotches();

  constructor(private readonly context: OsdPointerContext) {
    const { container } = context;
    container.addEventListener('pointermove', (event) => this.move(event));
    container.addEventListener('click', (event) => this.click(event));
    const wheelArea = platform.pointer ? document.documentElement : container;
    wheelArea.addEventListener('nav:wheel', (event) => this.wheel(event));
    if (!platform.pointer) return;
    container.addEventListener('pointerdown', (event) => this.press(event));
    document.addEventListener('click', ({ target }) => {
      if (!container.contains(target as Node)) context.onClickElsewhere();
    });
  }

  get position(): { x: number | null; y: number | null } {
    return { x: this.x, y: this.y };
  }

  /** Where the viewer holds the seek bar, or null. */
  get seekDrag(): number | null {
    return this.drag?.control === 'seek' ? this.drag.fraction : null;
  }

  forget(): void {
    this.x = null;
    this.y = null;
  }

  /** The first element of a selector that is drawn at the point, edges included. */
  find(selector: string, x: number, y: number): HTMLElement | null {
    const elements = this.context.container.querySelectorAll<HTMLElement>(selector);
    return [...elements].find((element) => holds(element.getBoundingClientRect(), x, y)) ?? null;
  }

  /** How far along the seek bar the point lies; null beside it. */
  seekFractionAt(x: number, y: number): number | null {
    const rect = this.context.container.querySelector('[data-seekbar]')?.getBoundingClientRect();
    return rect && holds(rect, x, y, SEEK_BAR_REACH) ? fractionAlong(rect, x) : null;
  }

  private move({ clientX, clientY }: PointerEvent): void {
    this.x = clientX;
    this.y = clientY;
    this.context.onMove();
  }

  private click(event: MouseEvent): void {
    if (this.suppressClick) this.suppressClick = false;
    else if (!isInPanel(event)) this.context.onClick(event.clientX, event.clientY);
  }

  private press(event: PointerEvent): void {
    const { clientX: x, clientY: y } = event;
    if (event.button !== 0 || !this.context.isVisible() || isInPanel(event)) return;
    const drag = this.dragAt(x, y);
    if (!drag) return;
    event.preventDefault();
    this.drag = drag;
    this.dragTo(x);

    const listening = new AbortController();
    const { signal } = listening;
    const end = (release: PointerEvent) => {
      listening.abort();
      this.release(drag, release.clientX);
    };
    document.addEventListener('pointermove', ({ clientX }) => this.dragTo(clientX), { signal });
    document.addEventListener('pointerup', end, { signal });
    document.addEventListener('pointercancel', end, { signal });
  }

  private dragAt(x: number, y: number): Drag | null {
    const track = this.find('[data-volume-track]', x, y);
    if (track) return { control: 'volume', rect: track.getBoundingClientRect(), fraction: 0 };
    if (!this.context.canSeek() || this.seekFractionAt(x, y) === null) return null;
    const bar = this.context.container.querySelector('[data-seekbar]')!;
    return { control: 'seek', rect: bar.getBoundingClientRect(), fraction: 0 };
  }

  private dragTo(x: number): void {
    const { drag, context } = this;
    const fraction = drag && fractionAlong(drag.rect, x);
    if (!drag || fraction === null) return;
    drag.fraction = fraction;
    if (drag.control === 'seek') context.onSeekDrag(fraction);
    else context.onVolume(fraction);
  }

  private release(drag: Drag, x: number): void {
    this.dragTo(x);
    this.drag = null;
    if (drag.control === 'seek') this.context.onSeek(drag.fraction);
    this.suppressClick = true;
    setTimeout(() => {
      this.suppressClick = false; // a release elsewhere makes no click
    });
    this.context.onDragEnd();
  }

  private wheel(event: CustomEvent<WheelTurn>): void {
    const { deltaY, deltaMode } = event.detail;
    if (deltaY === 0 || !this.context.isVisible()) return;
    if (!this.context.isAdjustingVolume() && !this.isOverVolume()) return;
    event.preventDefault();
    const step = this.wheelNotches.step(
      wheelDeltaPixels(deltaY, deltaMode, window.innerHeight),
      event.timeStamp,
    );
    if (step !== 0) this.context.onWheel(step < 0 ? 1 : -1);
  }

  private isOverVolume(): boolean {
    const { x, y } = this;
    return x !== null && y !== null && this.find('[data-osd-button="volume"]', x, y) !== null;
  }
}

/** Share of the way along a control; null for one without width. */
export function fractionAlong({ left, width }: DOMRect, x: number): number | null {
  return width > 0 ? clamp((x - left) / width, 0, 1) : null;
}

function holds({ left, right, top, bottom, width }: DOMRect, x: number, y: number, reach = 0): boolean {
  return width > 0 && x >= left && x <= right && y >= top - reach && y <= bottom + reach;
}

/** The sidebar and the menu lie over the display and answer for themselves. */
function isInPanel({ target }: Event): boolean {
  return target instanceof Element && target.closest('[data-box]') !== null;
}
