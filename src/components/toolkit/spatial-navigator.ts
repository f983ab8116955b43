/** Moves a highlight between the controls of one view by where they stand on the screen. */

import type { KeyAction } from './key-action';
import { areKeysInUse } from './key-input';
import { CONTAINER_PENALTY, findBest, type NavBox, type NavDirection } from './nav-geometry';
import { VisibilityCache } from './visibility-cache';

export interface NavCandidate extends NavBox {
  element: HTMLElement;
  /** The nearest element with `data-nav-container`, from the candidate itself upwards. */
  container: Element | null;
}

/** Focus changes that follow each other faster than this scroll at once. */
const SMOOTH_SCROLL_GAP_MS = 200;
/** By then a smooth scroll has ended. */
const SCROLL_TIME_MS = 1500;

export class SpatialNavigator {
  /** What has the focus; it keeps it while its highlight is off. */
  focused: HTMLElement | null = null;
  private lastFocusAt = 0;
  private lastRevealAt = 0;
  private restrictRoot: Element | null = null;
  private readonly lastFocusedIn = new WeakMap<Element, HTMLElement>();
  private readonly visibility: VisibilityCache;

  constructor(
    readonly container: HTMLElement,
    private readonly onFocusChange?: (focused: HTMLElement | null) => void,
  ) {
    this.visibility = new VisibilityCache(container);
    container.addEventListener('nav:hover', ({ target }) => {
      // Without scrolling: that would hand the resting pointer the next element, and so on.
      if (target instanceof HTMLElement && target.hasAttribute('data-focusable')) this.focus(target, false);
    });
    container.addEventListener('nav:unhover', ({ target }) => {
      if (target === this.focused) this.clearHighlight();
    });
  }

  get root(): Element {
    return this.restrictRoot ?? this.container;
  }

  /** Confines searches to one element; callers set it around a call and clear it right after. */
  setRestrict(root: Element | null): void {
    this.restrictRoot = root;
    this.visibility.clear();
  }

  getFocusables(): HTMLElement[] {
    return focusablesIn(this.root);
  }

  /** The elements that can take the focus now; if none can and `fallBack` is set, all of them. */
  getCandidates(
    elements: readonly HTMLElement[] = this.getFocusables(),
    fallBack = true,
    onlyContainer: Element | null = null,
  ): NavCandidate[] {
    const candidates: NavCandidate[] = [];
    for (const element of elements) {
      const container = containerOf(element);
      if (onlyContainer && container !== onlyContainer) continue;
      candidates.push({ element, container, rect: element.getBoundingClientRect() });
    }
    const navigable = candidates.filter((candidate) => this.isNavigable(candidate));
    return navigable.length === 0 && fallBack ? candidates : navigable;
  }

  isNavigable({ element, rect }: NavCandidate): boolean {
    return rect.width > 0 && rect.height > 0 && this.visibility.isVisible(element);
  }

  /** Gives an element the focus, marks it and scrolls it into view. */
  focus(element: HTMLElement | null, reveal = true): void {
    if (element) this.rememberFocus(element);
    if (element === this.focused) {
      element?.classList.add('focused');
      return;
    }
    this.focused?.classList.remove('focused');
    this.focused = element;
    if (element) {
      element.classList.add('focused');
      const now = Date.now();
      const isSmooth =
        now - this.lastFocusAt > SMOOTH_SCROLL_GAP_MS && element.closest('[data-smooth-scroll]') !== null;
      const behavior = isSmooth ? 'smooth' : 'instant';
      if (reveal) element.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior });
      this.lastFocusAt = now;
      this.lastRevealAt = reveal ? now : 0;
    }
    this.onFocusChange?.(element);
  }

  /** For who has moved the page while it may still have been on its way to the focused element: it gets there at once. */
  arrive(): void {
    if (!this.focused || Date.now() - this.lastRevealAt > SCROLL_TIME_MS) return;
    this.focused.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' });
  }

  /** Takes the mark away; the next move still starts from the focused element. */
  clearHighlight(): void {
    this.focused?.classList.remove('focused');
  }

  /** Gives the mark back. A key that does this finds it on the screen, wherever the wheel has taken the page. */
  restoreHighlight(): void {
    if (!this.focused) return;
    this.focus(this.focused);
    if (areKeysInUse()) this.focused.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }

  /**
   * A key shows at least where the focus is.
   * @returns true for an OK when the pointer had taken the mark away, or the wheel the page: nobody chooses what they
   * don't see
   */
  showHighlight(action: KeyAction): boolean {
    const { focused, container } = this;
    if (!focused || !container.contains(focused)) return false;
    const isMarked = focused.classList.contains('focused');
    focused.classList.add('focused');
    if (action !== 'select' || (isMarked && !this.isLeftBehind(focused))) return false;
    this.restoreHighlight();
    return true;
  }

  /** Out of the window. What had the focus a moment ago may still be on its way there. */
  private isLeftBehind(focused: HTMLElement): boolean {
    if (Date.now() - this.lastFocusAt < SCROLL_TIME_MS) return false;
    const { top, bottom, height } = focused.getBoundingClientRect();
    const window = this.container.getBoundingClientRect();
    return height > 0 && (bottom <= window.top || top >= window.bottom);
  }

  /** After a new drawing: forgets a focused element that is no longer there. */
  clearDetachedFocus(): void {
    if (this.focused && !this.container.contains(this.focused)) this.focus(null);
  }

  focusFirst(): boolean {
    return this.focusCandidate(this.getCandidates()[0]);
  }

  focusBySelector(selector: string): void {
    const element = this.root.querySelector<HTMLElement>(selector);
    if (element) this.focus(element);
  }

  /** Focuses something in a container: what it had last, if it wants that, else `preferred`, else the first. */
  enter(container: Element, preferred: HTMLElement | null = null): boolean {
    const candidates = this.getCandidates(focusablesIn(container), true, container);
    const find = (element: HTMLElement | null | undefined) =>
      candidates.find((candidate) => candidate.element === element);
    const remembered = returnsToLast(container) ? this.lastFocusedIn.get(container) : null;
    return this.focusCandidate(find(remembered) ?? find(preferred) ?? candidates[0]);
  }

  /** Moves the focus; true when it moved or was placed. */
  move(direction: NavDirection): boolean {
    return this.moveInContainer(direction) || this.moveAnywhere(direction);
  }

  private moveInContainer(direction: NavDirection): boolean {
    const { focused, root } = this;
    const container = focused && root.contains(focused) ? containerOf(focused) : null;
    if (!container || !root.contains(container)) return false;
    const candidates = this.getCandidates(focusablesIn(container), false, container);
    const from = candidates.find(({ element }) => element === focused);
    if (!from) return false;
    const { target, score } = findBest(candidates, from, direction);
    return score <= CONTAINER_PENALTY && this.focusCandidate(target);
  }

  private moveAnywhere(direction: NavDirection): boolean {
    const candidates = this.getCandidates();
    const from = candidates.find(({ element }) => element === this.focused);
    if (!from) return this.focusCandidate(candidates[0]);
    from.element.classList.add('focused'); // the pointer may have taken the mark away
    const { target } = findBest(candidates, from, direction);
    return this.focusCandidate(target && this.enterTarget(target, candidates));
  }

  /** Where a move into another container ends: at its last focused element, if it wants that. */
  private enterTarget(target: NavCandidate, candidates: readonly NavCandidate[]): NavCandidate {
    const { container } = target;
    if (!container || !returnsToLast(container) || container.contains(this.focused)) return target;
    const remembered = this.lastFocusedIn.get(container);
    const candidate = candidates.find(({ element }) => element === remembered);
    if (!candidate) this.lastFocusedIn.delete(container);
    return candidate ?? target;
  }

  private focusCandidate(candidate: NavCandidate | null | undefined): boolean {
    if (!candidate) return false;
    this.focus(candidate.element);
    return true;
  }

  private rememberFocus(element: HTMLElement): void {
    const container = containerOf(element);
    if (container) this.lastFocusedIn.set(container, element);
  }
}

function focusablesIn(root: Element): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>('[data-focusable]')];
}

function containerOf(element: Element): Element | null {
  return element.closest('[data-nav-container]');
}

function returnsToLast(container: Element): boolean {
  return container.getAttribute('data-nav-enter') === 'last-focused';
}
