/**
 * Keyed update of an element tree: new markup is laid over the existing children, so that elements that stay
 * keep their identity, keyboard focus, scroll offsets and running media.
 */

import { createLogger } from '../../services/log/logger';
import type { SafeMarkup } from './html';

const log = createLogger('morph');

/** Gives the element the children of the markup. Children with the same `data-key` are kept and updated. */
export function morph(element: Element, markup: SafeMarkup): void {
  const template = document.createElement('template');
  template.innerHTML = markup.value;
  morphChildren(element, template.content);
}

function morphChildren(parent: Element, source: ParentNode & Node): void {
  const oldNodes = [...parent.childNodes];
  const newNodes = [...source.childNodes];
  const matches = matchNodes(oldNodes, newNodes);

  // What goes, goes first: otherwise every kept element behind it would count as misplaced and be moved.
  const kept = new Set(matches);
  for (const node of oldNodes) if (!kept.has(node)) node.remove();

  let place = parent.firstChild;
  for (const [position, newNode] of newNodes.entries()) {
    const match = matches[position];
    if (!match) {
      parent.insertBefore(newNode, place);
    } else {
      morphNode(match, newNode);
      if (match === place) place = place.nextSibling;
      else moveBefore(parent, match, place);
    }
  }
}

/** For every new node the old one that becomes it, if any. */
function matchNodes(oldNodes: readonly ChildNode[], newNodes: readonly ChildNode[]): (ChildNode | null)[] {
  const keyed = new Map<string, ChildNode>();
  const unkeyed: ChildNode[] = [];
  for (const node of oldNodes) {
    const key = keyOf(node);
    if (key === null) unkeyed.push(node);
    else if (keyed.has(key)) log.warn('duplicate old data-key:', key);
    else keyed.set(key, node);
  }

  const seen = new Set<string>();
  let cursor = 0;
  return newNodes.map((node) => {
    const key = keyOf(node);
    if (key !== null && !seen.has(key)) {
      seen.add(key);
      const match = keyed.get(key);
      return match && isSameKind(match, node) ? match : null;
    }
    if (key !== null) log.warn('duplicate new data-key:', key);
    for (let i = cursor; i < unkeyed.length; i++) {
      if (!isSameKind(unkeyed[i]!, node)) continue;
      cursor = i + 1;
      return unkeyed[i]!;
    }
    return null;
  });
}

function keyOf(node: Node): string | null {
  return node instanceof Element ? node.getAttribute('data-key') : null;
}

function isSameKind(a: Node, b: Node): boolean {
  return a.nodeType === b.nodeType && a.nodeName === b.nodeName;
}

function morphNode(old: ChildNode, next: ChildNode): void {
  if (old instanceof Text) {
    if (old.data !== (next as Text).data) old.data = (next as Text).data;
  } else if (old instanceof Element && next instanceof Element && !old.isEqualNode(next)) {
    morphAttributes(old, next);
    if (!next.hasAttribute('data-morph-preserve')) morphChildren(old, next);
  }
}

/** By name: of `attributes` the element would keep an object for each as long as it lives. */
function morphAttributes(old: Element, next: Element): void {
  for (const name of next.getAttributeNames()) {
    const value = next.getAttribute(name)!;
    if (old.getAttribute(name) !== value) old.setAttribute(name, value);
  }
  for (const name of old.getAttributeNames()) {
    if (!next.hasAttribute(name)) old.removeAttribute(name);
  }
}

/** Moves a child; where the engine can, without unloading what is inside it. */
function moveBefore(parent: Element, node: ChildNode, place: ChildNode | null): void {
  if ('moveBefore' in parent && node.isConnected) parent.moveBefore(node, place);
  else parent.insertBefore(node, place);
}
