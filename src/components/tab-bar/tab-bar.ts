/** The strip across the top of every section: its tabs, the search box, the settings and the account. */

import { CONFIG } from '../../config/config';
import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { SETTINGS_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';
import { AccountSwitcher } from './account-switcher';
import { SearchBox } from './search-box';

/** One place of the bar. "live", "search" and "settings" have a look or a meaning of their own. */
export interface TabSection {
  readonly id: string;
  readonly labelKey: MessageKey;
  /** Needs an account with films and series. */
  readonly needsAccount?: true;
}

export interface TabBarHandlers {
  /** A section was chosen by key; `onEnter` follows. */
  onSwitch(section: string): void;
  onEnter(section: string): void;
  /** Back from the bar into the section it stands over. */
  onReturn(section: string): void;
  onSearchQuery(text: string): void;
  onSearchLeave(): void;
  onSearchClose(): void;
  onSelectAccount(accountId: string): void;
  /** The pointer opened the account menu over a view that has the focus, or the menu gives that back. */
  onPointerMenu(isOpen: boolean): void;
}

/** Where the search field may begin when no tab stands before it. */
const LEFT_MARGIN = 96;

/** What the bar consists of, made when it is first shown. */
interface BarParts {
  readonly element: HTMLElement;
  readonly search: SearchBox;
  readonly switcher: AccountSwitcher;
}

export class TabBar {
  private parts: BarParts | null = null;
  private sections: readonly TabSection[] = [];
  private accounts: readonly PlaylistSource[] = [];
  private selectedAccountId = '';
  private active = 'live';
  /** A place among the sections; behind them comes the account. */
  private focusIndex = 0;
  private isShown = false;
  private hasFocus = false;
  private reachedByBack = false;
  private searchExpanded = false;

  constructor(private readonly handlers: TabBarHandlers) {}

  /** Starts the pointer handling; called once. */
  init(): void {
    document.addEventListener('click', ({ target }) => {
      const button = (target as Element).closest<HTMLElement>('.tab-bar [data-section]');
      if (this.isShown && button) this.onClick(button);
    });
    // Before the view acts on the click: who goes on there has no use for an empty search box.
    const onViewClick = ({ target }: MouseEvent) => {
      if (!this.searchExpanded || this.searchText.trim()) return;
      if ((target as Element).closest('.view')) this.leaveSearch();
    };
    document.addEventListener('click', onViewClick, true);
  }

  get shown(): boolean {
    return this.isShown;
  }

  /** The account menu takes the keys also when the pointer has opened it. */
  get focused(): boolean {
    return this.hasFocus || (this.parts?.switcher.menuOpen ?? false);
  }

  get searchOpen(): boolean {
    return this.searchExpanded;
  }

  get searchText(): string {
    return this.parts?.search.text ?? '';
  }

  get accountShown(): boolean {
    return this.accounts.length > 0;
  }

  /** Back leaves the application instead of returning into the section. */
  get backExits(): boolean {
    if (!this.hasFocus || this.searchExpanded || this.parts?.switcher.menuOpen) return false;
    return this.active === 'live' || (this.reachedByBack && this.focusIndex === this.indexOf(this.active));
  }

  /** Draws the bar in the language in use. */
  refresh(): void {
    this.render();
    this.parts?.switcher.render();
  }

  /** The focus stays where the viewer has moved it, if that is still there. */
  setSections(sections: readonly TabSection[]): void {
    const focused = this.hasFocus ? this.sections[this.focusIndex]?.id : this.active;
    this.sections = sections;
    if (this.indexOf(this.active) < 0) this.active = 'live';
    if (focused === undefined)
      this.focusIndex = sections.length; // the account
    else this.focusIndex = this.indexOf(this.indexOf(focused) < 0 ? this.active : focused);
    this.render();
  }

  setAccounts(accounts: readonly PlaylistSource[], selectedId: string): void {
    this.accounts = accounts;
    this.selectedAccountId = selectedId;
    if (!this.accountShown && this.onAccount()) this.focusIndex = this.indexOf(this.active);
    this.parts?.switcher.setAccounts(accounts, selectedId);
    this.render();
  }

  /** @param keepsSearch what was typed is there again when the bar comes back */
  setShown(shown: boolean, keepsSearch = false): void {
    this.isShown = shown;
    document.body.classList.toggle('tabbar-docked', shown);
    if (shown) {
      this.parts ??= this.build();
    } else {
      this.hasFocus = false;
      this.parts?.switcher.closeMenu();
      if (keepsSearch) this.parts?.search.stopTyping();
      else this.shrinkSearch();
    }
    this.parts?.element.classList.toggle('tab-bar--hidden', !shown);
    this.render();
  }

  setActive(section: string): void {
    if (section !== 'search') this.shrinkSearch();
    const isOnTheWay = this.hasFocus && section === this.active; // the view only shows again
    if (!isOnTheWay) this.focusIndex = Math.max(0, this.indexOf(section));
    this.active = section;
    this.render();
  }

  /** Opens the search box, unless it is, with what the results on the screen answer. */
  showSearch(text: string): void {
    if (this.searchExpanded || !this.parts) return;
    this.active = 'search';
    this.focusIndex = this.indexOf('search');
    this.searchExpanded = true;
    this.render();
    const { element, search } = this.parts;
    const lastTab = [...element.querySelectorAll('.tab')].at(-1);
    const leftLimit = lastTab?.getBoundingClientRect().right;
    const hasCatalog = this.sections.some(({ needsAccount }) => needsAccount);
    const hint = translate(hasCatalog ? 'search.all' : 'search.channels');
    search.open(text, hint, leftLimit ?? element.getBoundingClientRect().left + LEFT_MARGIN);
  }

  focus(reachedByBack = false): void {
    if (!this.isShown) return;
    this.hasFocus = true;
    this.reachedByBack = reachedByBack;
    this.focusIndex = Math.max(0, this.indexOf(this.active));
    this.render();
  }

  blur(): void {
    if (!this.hasFocus) return;
    this.hasFocus = false;
    this.render();
  }

  /** The keys while the bar has the focus. */
  handleAction(action: KeyAction): void {
    const { parts } = this;
    if (!this.focused || !parts) return;
    if (parts.switcher.menuOpen) {
      parts.switcher.handleAction(action);
      return;
    }
    if (this.searchExpanded && this.handleSearchAction(action, parts.search)) return;
    switch (action) {
      case 'left':
        this.moveFocus(-1);
        break;
      case 'right':
        this.moveFocus(1);
        break;
      case 'select':
        if (this.onAccount()) parts.switcher.openMenu();
        else if (this.onSearch()) this.openSearch(parts);
        else this.chooseFocused();
        break;
      case 'down':
      case 'back':
        if (this.searchExpanded && !parts.search.text.trim()) this.closeSearch(); // there are no results to go to
        this.focusIndex = this.indexOf(this.active);
        this.blur();
        this.handlers.onReturn(this.active);
    }
  }

  /** True when the open search box used the key. */
  private handleSearchAction(action: KeyAction, search: SearchBox): boolean {
    if (action === 'back') {
      this.closeSearch();
      return true;
    }
    if (search.hasKeyboard) return true;
    if (!this.onSearch()) return false;
    if (action === 'select') {
      search.type();
      this.render();
      return true;
    }
    if (action !== 'down') return false;
    if (search.text.trim()) {
      this.blur();
      this.handlers.onEnter('search');
    }
    return true;
  }

  private onClick(button: HTMLElement): void {
    const section = button.dataset.section!;
    button.blur();
    if (section === 'search') {
      if (this.searchExpanded) this.leaveSearch();
      else this.openSearch(this.parts!);
      return;
    }
    this.focusIndex = this.indexOf(section);
    if (this.searchExpanded) {
      this.chooseFocused();
      return;
    }
    this.active = section;
    this.hasFocus = false;
    this.render();
    this.handlers.onEnter(section);
  }

  private chooseFocused(): void {
    const { focusIndex } = this;
    const { id } = this.sections[focusIndex]!;
    if (id === 'settings' && this.parts?.search.text.trim())
      this.shrinkSearch(); // Back leads to the results
    else if (this.searchExpanded) this.closeSearch(); // shows the view before, which moves the focus
    this.focusIndex = focusIndex;
    this.active = id;
    this.render();
    this.handlers.onSwitch(id);
    this.blur();
    this.handlers.onEnter(id);
  }

  private openSearch({ search }: BarParts): void {
    this.hasFocus = true;
    this.showSearch('');
    this.handlers.onEnter('search');
    search.type();
    this.render();
  }

  private closeSearch(): void {
    this.shrinkSearch();
    this.hasFocus = true;
    this.reachedByBack = false; // the next one leads into the section, not out of the application
    this.render();
    this.handlers.onSearchClose();
  }

  /** By pointer: Back is to act on the page at once. */
  private leaveSearch(): void {
    this.closeSearch();
    this.blur();
    this.handlers.onReturn(this.active);
  }

  private shrinkSearch(): void {
    if (!this.searchExpanded) return;
    this.searchExpanded = false;
    this.parts?.search.close();
  }

  private moveFocus(delta: number): void {
    const count = this.sections.length + (this.accountShown ? 1 : 0);
    this.focusIndex = (this.focusIndex + delta + count) % count;
    this.render();
  }

  private indexOf(section: string): number {
    return this.sections.findIndex(({ id }) => id === section);
  }

  private onAccount(): boolean {
    return this.focusIndex === this.sections.length;
  }

  private focusAccount(): void {
    this.focusIndex = this.sections.length;
    this.render();
  }

  private onSearch(): boolean {
    return this.focusIndex === this.indexOf('search');
  }

  private build(): BarParts {
    const element = document.createElement('div');
    element.className = 'tab-bar';
    element.setAttribute('data-self-activate', '');
    document.body.append(element);
    morph(element, this.markup());
    const searchSlot = element.querySelector<HTMLElement>('[data-key="search-slot"]')!;
    const search = new SearchBox(searchSlot, {
      onQuery: (text) => this.handlers.onSearchQuery(text),
      onLeave: () => {
        if (!search.text.trim()) return; // there are no results to go to
        search.stopTyping();
        this.blur();
        this.handlers.onSearchLeave();
      },
      onClose: () => this.closeSearch(),
      onBlur: () => this.render(),
    });
    const switcher = new AccountSwitcher(element.querySelector<HTMLElement>('[data-key="account-slot"]')!, {
      onSelect: (id) => this.handlers.onSelectAccount(id),
      onToggleMenu: (isOpen) => {
        if (this.isShown && !this.hasFocus) this.handlers.onPointerMenu(isOpen);
        else if (isOpen) this.focusAccount();
      },
    });
    switcher.init();
    switcher.setAccounts(this.accounts, this.selectedAccountId);
    return { element, search, switcher };
  }

  private render(): void {
    const { parts } = this;
    if (!parts || !this.isShown) return;
    morph(parts.element, this.markup());
    const onSearch = this.hasFocus && this.onSearch();
    parts.search.update({
      fieldFocused: onSearch && this.searchExpanded,
      iconFocused: onSearch && !this.searchExpanded,
      active: this.active === 'search',
    });
    parts.switcher.setFocused(this.hasFocus && this.onAccount());
  }

  private markup(): SafeMarkup {
    const tabs = this.sections.filter(({ id }) => id !== 'search' && id !== 'settings');
    const settings = this.sections.find(({ id }) => id === 'settings')!;
    return html`<div class="tab-bar-row" data-nav-container>
      <img class="tab-wordmark" src="./logo/orvu-wordmark.svg" alt="${CONFIG.APP_NAME}">
      <nav class="tabs">${tabs.map((section) => this.button(section, 'tab', translate(section.labelKey)))}</nav>
      <div class="tab-search ${this.searchExpanded ? 'expanded' : ''}" data-key="search-slot"
        data-morph-preserve></div>
      ${this.button(settings, 'tab-icon', raw(SETTINGS_ICON))}
      <div class="account-slot" data-key="account-slot" data-morph-preserve></div>
    </div>`;
  }

  private button({ id, labelKey }: TabSection, look: string, content: string | SafeMarkup): SafeMarkup {
    const isFocused = this.hasFocus && this.focusIndex === this.indexOf(id);
    const marks = `${isFocused ? 'focused' : ''} ${id === this.active ? 'active' : ''}`;
    return html`<button type="button" class="${look} ${marks}" data-key="${id}" data-section="${id}"
      tabindex="-1" aria-label="${translate(labelKey)}">${content}</button>`;
  }
}
