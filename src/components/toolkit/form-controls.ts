/**
 * The controls of forms and settings: a button, choices side by side, a dropdown, a text field. Each keeps its value
 * in the page; `controlValue` reads it back.
 */

import { closeBoxButton } from './close-box';
import { query, queryAll } from './elements';
import { CHEVRON_LEFT_ICON } from './glyphs';
import { html, raw, type SafeMarkup } from './html';
import type { SpatialNavigator } from './spatial-navigator';

export interface ControlOption {
  value: string;
  label: string;
}

/** An option, or the heading of those that follow. */
export type DropdownRow = ControlOption | { section: string };

/** The longest labels decide a dropdown's width; to lay out hundreds of languages for that would be slow. */
const SIZER_LABELS = 4;

/** @param attributes what the button does, and what finds it again */
export function controlButtonMarkup(
  attributes: SafeMarkup,
  label: string | SafeMarkup,
  look: '' | 'is-danger' | 'is-main' = '',
): SafeMarkup {
  return html`<button type="button" class="control-button ${look}" ${attributes} data-focusable>${label}</button>`;
}

export function toggleGroupMarkup(
  id: string,
  options: readonly ControlOption[],
  current: string,
): SafeMarkup {
  const buttons = options.map(
    ({
      value,
      label,
    }) => html`<button type="button" class="toggle-option ${value === current ? 'active' : ''}"
      data-value="${value}" data-focusable aria-pressed="${value === current}">${label}</button>`,
  );
  return html`<div class="toggle-group" id="${id}" role="group">${buttons}</div>`;
}

/** Makes an option the only active one of its group. */
export function chooseToggleOption(option: HTMLElement): void {
  for (const other of option.parentElement!.children) {
    other.classList.toggle('active', other === option);
    other.setAttribute('aria-pressed', String(other === option));
  }
}

/** As wide as its widest option, so that choosing moves nothing. */
export function dropdownMarkup(id: string, rows: readonly DropdownRow[], current: string): SafeMarkup {
  const options = rows.filter((row): row is ControlOption => 'value' in row);
  const shown = options.find(({ value }) => value === current) ?? options[0];
  const menu = rows.map((row) =>
    'value' in row
      ? html`<button type="button" class="dropdown-option ${row.value === current ? 'active' : ''}" role="option"
          data-dropdown-value="${row.value}" data-focusable>${row.label}</button>`
      : html`<div class="dropdown-section">${row.section}</div>`,
  );
  const widest = options.map(({ label }) => label).sort((a, b) => b.length - a.length);
  return html`<div class="dropdown" id="${id}" data-value="${current}">
    <div class="dropdown-sizer" aria-hidden="true">${widest.slice(0, SIZER_LABELS).map((label) => html`<span>${label}</span>`)}</div>
    <button type="button" class="dropdown-trigger" data-dropdown-trigger data-focusable aria-haspopup="listbox"
      aria-expanded="false"><span class="dropdown-label">${shown?.label}</span>${raw(CHEVRON_LEFT_ICON)}</button>
    <div class="dropdown-menu" data-box><div class="dropdown-options" role="listbox">${menu}</div>${closeBoxButton()}</div>
  </div>`;
}

export function disabledDropdownMarkup(id: string, text: string): SafeMarkup {
  return html`<div class="dropdown" id="${id}" data-value=""><button type="button"
    class="dropdown-trigger" disabled><span class="dropdown-label">${text}</span>${raw(
      CHEVRON_LEFT_ICON,
    )}</button></div>`;
}

export interface TextFieldOptions {
  value?: string;
  placeholder?: string;
  type?: 'text' | 'password';
  /** For assistive technology, where the label beside the field says less. */
  name?: string;
}

/** @param attributes what finds the field again */
export function textFieldMarkup(
  attributes: SafeMarkup,
  { value = '', placeholder = '', type = 'text', name }: TextFieldOptions = {},
): SafeMarkup {
  return html`<input class="text-field" ${attributes} type="${type}" value="${value}" data-focusable
    placeholder="${placeholder}" ${name ? html`aria-label="${name}"` : null} autocomplete="off"
    autocapitalize="none" spellcheck="false">`;
}

/** What a control stands on, a text as it was typed; null for one that isn't there or has no choice. */
export function controlValue(control: HTMLElement | null): string | null {
  if (!control) return null;
  if (control instanceof HTMLInputElement) return control.value;
  return control.dataset.value ?? query('.active', control)?.dataset.value ?? null;
}

/** Lets a dropdown stand on another of its options. */
export function showDropdownValue(dropdown: HTMLElement, value: string): void {
  dropdown.dataset.value = value;
  for (const option of queryAll('.dropdown-option', dropdown)) {
    const isChosen = option.dataset.dropdownValue === value;
    option.classList.toggle('active', isChosen);
    if (isChosen) query('.dropdown-label', dropdown)!.textContent = option.textContent;
  }
}

/** The dropdowns of one page: at most one is open, and while it is, the focus stays in its menu. */
export class Dropdowns {
  constructor(
    private readonly nav: SpatialNavigator,
    private readonly onChoose: (dropdown: HTMLElement, value: string) => void,
  ) {}

  get openMenu(): HTMLElement | null {
    return query('.dropdown.is-open .dropdown-menu', this.nav.container);
  }

  /** True when the element belongs to a dropdown, which has then done what OK asks for. */
  activate(element: HTMLElement): boolean {
    const dropdown = element.closest<HTMLElement>('.dropdown');
    if (!dropdown) return false;
    if (element.dataset.dropdownValue !== undefined) this.choose(dropdown, element);
    else if (dropdown.classList.contains('is-open')) this.close();
    else this.open(dropdown);
    return true;
  }

  /** True when one was open; its trigger has the focus then. */
  close(): boolean {
    const dropdown = this.openMenu?.parentElement;
    if (!dropdown) return false;
    dropdown.classList.remove('is-open', 'opens-up');
    const trigger = query('.dropdown-trigger', dropdown);
    trigger?.setAttribute('aria-expanded', 'false');
    this.nav.focus(trigger);
    return true;
  }

  /** To the option that is chosen, else the first. */
  focusMenu(): void {
    const { openMenu } = this;
    if (!openMenu) return;
    const options = query('.dropdown-options', openMenu)!;
    this.nav.focus(query('.dropdown-option.active', options) ?? query('.dropdown-option', options));
  }

  private open(dropdown: HTMLElement): void {
    this.close();
    dropdown.classList.add('is-open');
    const page = this.nav.container.getBoundingClientRect();
    const { top, bottom } = dropdown.getBoundingClientRect();
    const { height } = this.openMenu!.getBoundingClientRect();
    dropdown.classList.toggle('opens-up', bottom + height > page.bottom && top - height > page.top);
    query('.dropdown-trigger', dropdown)?.setAttribute('aria-expanded', 'true');
    this.focusMenu();
  }

  private choose(dropdown: HTMLElement, option: HTMLElement): void {
    const value = option.dataset.dropdownValue!;
    showDropdownValue(dropdown, value);
    this.close();
    this.onChoose(dropdown, value);
  }
}
