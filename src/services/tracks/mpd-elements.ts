/** Looks elements of a DASH manifest up by local name, since providers use any namespace prefix. */

export interface AdaptationSet {
  element: Element;
  representations: Element[];
}

export function childrenNamed(parent: Element, name: string): Element[] {
  return Array.from(parent.children).filter((child) => child.localName === name);
}

export function descendantsNamed(root: Element, name: string): Element[] {
  return Array.from(root.getElementsByTagNameNS('*', name));
}

/** The trimmed text of the first child of that name, or empty. */
export function firstText(parent: Element, name: string): string {
  return childrenNamed(parent, name)[0]?.textContent?.trim() ?? '';
}

/** The first representation's attribute, else the set's own. */
export function setAttribute({ element, representations }: AdaptationSet, name: string): string {
  return representations[0]?.getAttribute(name) || element.getAttribute(name) || '';
}
