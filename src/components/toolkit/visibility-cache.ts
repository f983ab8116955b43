/** Remembers which elements are visible: computed styles are dear, and arrows ask for many of them. */

export class VisibilityCache {
  /**
   * Weak keys let an element that has left the page go, together with its verdict.
   */
  private verdicts = new WeakMap<Element, boolean>();
  private readonly subtree: MutationObserver;
  private readonly styleSheets: MutationObserver;

  constructor(container: Element) {
    this.subtree = new MutationObserver((changes) => this.onSubtreeChange(changes));
    this.subtree.observe(container, {
      subtree: true,
      childList: true,
      attributeFilter: ['class', 'style', 'hidden', 'aria-hidden'],
      attributeOldValue: true,
    });
    this.styleSheets = new MutationObserver(() => this.clear());
    this.styleSheets.observe(document.head, {
      subtree: true,
      childList: true,
      characterData: true,
      attributeFilter: ['media', 'disabled', 'href'],
    });
  }

  isVisible(element: Element): boolean {
    // Changes of this very turn haven't been delivered yet.
    this.onSubtreeChange(this.subtree.takeRecords());
    // Taking the records empties the queue, so the observer won't clear the cache again later for
    // the same changes.
    if (this.styleSheets.takeRecords().length > 0) this.clear();
    let verdict = this.verdicts.get(element);
    if (verdict === undefined) {
      // Only this property is read: an element under `display: none` counts as visible unless its
      // visibility is hidden too.
      verdict = getComputedStyle(element).visibility !== 'hidden';
      this.verdicts.set(element, verdict);
    }
    return verdict;
  }

  clear(): void {
    this.verdicts = new WeakMap();
  }

  private onSubtreeChange(changes: readonly MutationRecord[]): void {
    if (changes.some(canChangeVisibility)) this.clear();
  }
}

function canChangeVisibility({ type, attributeName, oldValue, target }: MutationRecord): boolean {
  if (type === 'childList' || !(target instanceof Element)) return true;
  const value = target.getAttribute(attributeName!);
  if (attributeName === 'class') return classesWithoutFocus(value) !== classesWithoutFocus(oldValue);
  // A new transform gives `|` on both sides and keeps the cache; a new display or visibility
  // clears it.
  if (attributeName === 'style') return shownBy(value) !== shownBy(oldValue);
  return true;
}

/** Moving the highlight changes a class too, and must not cost the cache. */
function classesWithoutFocus(value: string | null): string {
  // Order and repeats don't count: `row focused big` and `big row` both come out as `big row`.
  const classes = new Set((value ?? '').split(/\s+/));
  classes.delete('focused');
  classes.delete('');
  return [...classes].sort().join(' ');
}

function shownBy(style: string | null): string {
  // Equal to what a style without display and visibility gives, so a first `color: red` is no
  // change.
  if (!style) return '|';
  const { display, visibility } = parseStyle(style);
  return `${display}|${visibility}`;
}

/**
 * One style object serves every call, so its values must be read before the next text overwrites
 * them.
 */
const parser = document.createElement('span').style;

function parseStyle(style: string): CSSStyleDeclaration {
  parser.cssText = style;
  return parser;
}
