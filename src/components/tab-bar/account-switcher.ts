/** The avatar at the end of the tab bar, and its menu of accounts whose films and series can be shown. */

import { translate } from '../../i18n/translate';
import { type PlaylistSource, sourceDisplayName } from '../../services/sources/playlist-source';
import { closeBoxButton, registerBoxCloser } from '../toolkit/close-box';
import { CHECK_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';

export interface AccountSwitcherHandlers {
  onToggleMenu(isOpen: boolean): void;
  onSelect(accountId: string): void;
}

/** The name under which the menu's box is closed by the pointer. */
const BOX = 'account';

/**
 * Keeps the accounts, the selection and the menu row in focus, and redraws the slot from them. The
 * owner passes keys to handleAction, while clicks are caught at the document; both end in the same
 * openMenu, closeMenu and choose.
 */
export class AccountSwitcher {
  private accounts: readonly PlaylistSource[] = [];
  private selectedId = '';
  private focused = false;
  private open = false;
  private menuIndex = 0;

  constructor(
    private readonly slot: HTMLElement,
    private readonly handlers: AccountSwitcherHandlers,
  ) {}

  /** Starts the pointer handling; called once. */
  init(): void {
    registerBoxCloser(BOX, () => this.closeMenu());
    document.addEventListener('click', ({ target }) => this.onClick(target as Element));
    this.slot.addEventListener('pointermove', ({ target }) => {
      const row = (target as Element).closest<HTMLElement>('[data-account-id]');
      const index = this.accounts.findIndex(({ id }) => id === row?.dataset.accountId);
      // Off the rows the lookup gives -1. An unchanged index stops here too, else every small move
      // of the pointer would redraw the menu.
      if (index < 0 || index === this.menuIndex) return;
      this.menuIndex = index;
      this.render();
    });
  }

  get shown(): boolean {
    return this.accounts.length > 0;
  }

  get menuOpen(): boolean {
    return this.open;
  }

  setAccounts(accounts: readonly PlaylistSource[], selectedId: string): void {
    this.accounts = accounts;
    this.selectedId = selectedId;
    if (accounts.length === 0) this.open = false;
    this.render();
  }

  setFocused(focused: boolean): void {
    if (focused === this.focused) return;
    this.focused = focused;
    this.render();
  }

  openMenu(): void {
    if (!this.shown) return;
    this.open = true;
    // The guard above ensures there is an account, and selected() returns an element of this same
    // list, so indexOf finds it. An unknown id starts at row 0.
    this.menuIndex = this.accounts.indexOf(this.selected()!);
    this.render();
    // Comes last, so a handler that asks menuOpen already sees the new state.
    this.handlers.onToggleMenu(true);
  }

  closeMenu(): void {
    // Clicks elsewhere on the page also end here, and the handler is to hear only of a menu that
    // was open.
    if (!this.open) return;
    this.open = false;
    this.render();
    this.handlers.onToggleMenu(false);
  }

  /** The keys while the menu is open. */
  handleAction(action: KeyAction): void {
    if (!this.open) return;
    switch (action) {
      case 'up':
        this.moveMenuFocus(-1);
        break;
      case 'down':
        this.moveMenuFocus(1);
        break;
      case 'select':
        this.choose(this.accounts[this.menuIndex]!.id);
        break;
      case 'back':
      case 'left':
        this.closeMenu();
    }
  }

  choose(accountId: string): void {
    // Compared before the selection changes. The menu closes first, so onToggleMenu(false) comes
    // before onSelect; choosing the selected account again only closes the menu.
    const isNew = accountId !== this.selectedId;
    this.closeMenu();
    if (!isNew) return;
    this.selectedId = accountId;
    this.render();
    this.handlers.onSelect(accountId);
  }

  /** The chosen account, else the first. */
  private selected(): PlaylistSource | undefined {
    return this.accounts.find(({ id }) => id === this.selectedId) ?? this.accounts[0];
  }

  private moveMenuFocus(delta: number): void {
    const count = this.accounts.length;
    // Adding count keeps the remainder from going negative: with 3 rows, up from row 0 gives (0 -
    // 1 + 3) % 3 = 2, the last one.
    this.menuIndex = (this.menuIndex + delta + count) % count;
    this.render();
  }

  /**
   * A row selects, the avatar toggles, and a click anywhere else closes. Where closest finds no
   * avatar it returns null, for which contains is false, so such a click reaches the last branch.
   */
  private onClick(target: Element): void {
    const row = target.closest<HTMLElement>('[data-account-id]');
    if (row && this.slot.contains(row)) {
      this.choose(row.dataset.accountId!);
    } else if (this.slot.contains(target.closest('[data-key="account-avatar"]'))) {
      if (this.open) this.closeMenu();
      else this.openMenu();
    } else {
      this.closeMenu();
    }
  }

  /**
   * Public because the labels are translated here and the owner redraws when the language changes.
   * Without accounts the slot is emptied.
   */
  render(): void {
    const account = this.selected();
    if (!account) {
      this.slot.replaceChildren();
      return;
    }
    const label = translate('nav.switchAccount');
    const isMarked = this.focused && !this.open; // the open menu has the focus in it
    morph(
      this.slot,
      html`<button type="button" class="account-button ${isMarked ? 'focused' : ''}" data-key="account-avatar"
        tabindex="-1" aria-label="${label}">${avatarMarkup(sourceDisplayName(account))}</button>
        ${this.open ? this.menuMarkup(account) : ''}`,
    );
    // Must follow the morph, which marks the new row; nearest scrolls only if that row is out of
    // sight.
    this.slot.querySelector('.account-row.focused')?.scrollIntoView({ block: 'nearest' });
  }

  private menuMarkup(selected: PlaylistSource): SafeMarkup {
    const rows = this.accounts.map((account, index) => {
      const name = sourceDisplayName(account);
      // Compared as objects, which works because selected is taken from this.accounts.
      const marks = `${index === this.menuIndex ? 'focused' : ''} ${account === selected ? 'current' : ''}`;
      return html`<button type="button" class="account-row ${marks}" data-key="acc:${account.id}"
        data-account-id="${account.id}" tabindex="-1">${avatarMarkup(name)}<span
        class="account-name">${name}</span>${account === selected ? raw(CHECK_ICON) : ''}</button>`;
    });
    return html`<div class="account-menu" data-key="account-menu" data-nav-container data-box="${BOX}">
      ${closeBoxButton()}<h2 class="account-title">${translate('nav.switchAccount')}</h2>${rows}</div>`;
  }
}

/** The round mark of an account: a letter on a colour that follows from its name. */
export function avatarColor(name: string): string {
  let hash = 0;
  // The shift by 0 makes the 32-bit result unsigned, so the remainder below is a hue from 0 to
  // 359. For "a" the hash is 97, and so is the hue.
  for (let i = 0; i < name.length; i++) hash = (Math.imul(hash, 31) + name.charCodeAt(i)) >>> 0;
  return `hsl(${hash % 360}, 55%, 45%)`;
}

/** The name's first letter as a capital; "#" when it starts with a digit or a sign. */
export function avatarLetter(name: string): string {
  const first = name.trim().charAt(0);
  // From U+0080 on everything counts as a letter, as é and 中 do. A blank name leaves '', which
  // fails both tests and gives "#".
  const isLetter = /[a-z]/i.test(first) || first >= '\u0080';
  return isLetter ? first.toUpperCase() : '#';
}

function avatarMarkup(name: string): SafeMarkup {
  return html`<span class="account-avatar" style="--avatar: ${avatarColor(name)}"
    aria-hidden="true">${avatarLetter(name)}</span>`;
}
