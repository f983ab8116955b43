/** Moves channels and groups by dragging them with the pointer. */

import { focusableAt } from '../../toolkit/elements';
import type { SpatialNavigator } from '../../toolkit/spatial-navigator';
import { type EditTarget, editTargetForElement, isSameTarget } from './edit-target';

/** A press that moves less is a click. */
const DRAG_START_PX = 8;

export interface PointerDragHandlers {
  canDrag(): boolean;
  onGrab(target: EditTarget): void;
  /** The pointer is over another row of the same kind, in its upper or its lower half. */
  onMove(target: EditTarget, other: string, after: boolean): void;
  onDrop(): void;
}

interface Press {
  readonly target: EditTarget;
  readonly x: number;
  readonly y: number;
  isDragging: boolean;
  /** The place taken last: rows move under a pointer that rests. */
  place: string;
}

export class PointerDrag {
  private press: Press | null = null;
  private swallowsClick = false;
  private clickTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    container: HTMLElement,
    private readonly navigator: SpatialNavigator,
    private readonly handlers: PointerDragHandlers,
  ) {
    container.addEventListener('pointerdown', (event) => this.onPointerDown(event));
    container.addEventListener('pointermove', (event) => this.onPointerMove(event));
    container.addEventListener('pointerup', () => this.finish());
  }

  /** Ends a press or a drag. */
  finish(): void {
    const { press } = this;
    this.press = null;
    if (!press?.isDragging) return;
    this.handlers.onDrop();
    this.clickTimer = setTimeout(() => {
      this.swallowsClick = false;
    });
  }

  /** True once after a drag: the click that ends it means nothing. */
  consumeClick(): boolean {
    const isSwallowed = this.swallowsClick;
    clearTimeout(this.clickTimer);
    this.swallowsClick = false;
    return isSwallowed;
  }

  private onPointerDown({ button, target: pressed, clientX: x, clientY: y }: PointerEvent): void {
    const element = focusableAt(pressed);
    const target = editTargetForElement(element);
    if (button !== 0 || !target || !this.handlers.canDrag()) return;
    this.navigator.focus(element);
    this.press = { target, x, y, isDragging: false, place: '' };
  }

  private onPointerMove({ target: under, clientX, clientY }: PointerEvent): void {
    const { press } = this;
    if (!press || press.target.kind === 'simple') return;
    if (!press.isDragging) {
      if (Math.hypot(clientX - press.x, clientY - press.y) < DRAG_START_PX) return;
      press.isDragging = true;
      clearTimeout(this.clickTimer);
      this.swallowsClick = true;
      this.handlers.onGrab(press.target);
    }
    const element = focusableAt(under);
    const other = editTargetForElement(element);
    if (!element || other?.kind !== press.target.kind || isSameTarget(other, press.target)) return;
    const { top, height } = element.getBoundingClientRect();
    const after = clientY >= top + height / 2;
    const place = `${other.kind}:${other.key}:${after ? 'after' : 'before'}`;
    if (place === press.place) return;
    press.place = place;
    this.handlers.onMove(press.target, other.key, after);
  }
}
