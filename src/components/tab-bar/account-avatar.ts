/** The round mark of an account: a letter on a colour that follows from its name. */

import { html, type SafeMarkup } from '../toolkit/html';

export function avatarColor(name: string): string {
  let hash = 0;
  for (let i = 0; i < name.length; i++) hash = (Math.imul(hash, 31) + name.charCodeAt(i)) >>> 0;
  return `hsl(${hash % 360}, 55%, 45%)`;
}

/** The name's first letter as a capital; "#" when it starts with a digit or a sign. */
export function avatarLetter(name: string): string {
  const first = name.trim().charAt(0);
  const isLetter = /[a-z]/i.test(first) || first >= '\u0080';
  return isLetter ? first.toUpperCase() : '#';
}

export function avatarMarkup(name: string): SafeMarkup {
  return html`<span class="account-avatar" style="--avatar: ${avatarColor(name)}"
    aria-hidden="true">${avatarLetter(name)}</span>`;
}
