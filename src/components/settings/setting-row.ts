/** A row of the settings page, and a setting's row from its description. */

import { THEMES, type Theme } from '../../config/appearance';
import { colon } from '../../i18n/punctuation';
import { translate } from '../../i18n/translate';
import type { Setting, SettingRow } from '../../services/storage/settings/setting';
import { SETTINGS } from '../../services/storage/settings/settings';
import { StorageService } from '../../services/storage/storage-service';
import { query } from '../toolkit/elements';
import {
  controlButtonMarkup,
  controlValue,
  dropdownMarkup,
  toggleGroupMarkup,
} from '../toolkit/form-controls';
import { html, type SafeMarkup } from '../toolkit/html';
import { addressFieldMarkup, fieldAddress } from './address-field';

/** Settings that have a row, in the order of the page. */
export const PAGE_SETTINGS = (Object.values(SETTINGS) as Setting<unknown>[]).filter(({ row }) => row);

export interface RowText {
  /** Empty where the button says it all. */
  title: string;
  /**
   * Admits an explicit undefined, as settingRow hands over the result of `hint && translate(hint)`
   * as it comes.
   */
  hint?: string | undefined;
}

export function rowMarkup(text: RowText, controls: SafeMarkup | null): SafeMarkup {
  return html`<div class="settings-row">${rowContentMarkup(text, controls)}</div>`;
}

/** What the row is about on the left, its controls on the right. */
export function rowContentMarkup({ title, hint }: RowText, controls: SafeMarkup | null): SafeMarkup {
  // Empty texts drop out here, so a row with neither title nor hint gets no text block at all
  // instead of an empty one that takes up the left side.
  const texts = [
    title && html`<p class="settings-row-title">${title}</p>`,
    hint && html`<p class="settings-row-hint">${hint}</p>`,
  ].filter(Boolean);
  return html`${texts.length ? html`<div class="settings-row-text">${texts}</div>` : null}
    ${controls ? html`<div class="settings-row-controls">${controls}</div>` : null}`;
}

export function buttonMarkup(id: string, label: string, look: '' | 'is-danger' | 'is-main' = ''): SafeMarkup {
  return controlButtonMarkup(html`id="${id}" data-key="${id}"`, label, look);
}

/** Rows that belong together. */
export function groupMarkup(rows: unknown, title = '', id = ''): SafeMarkup {
  // The rows may be one piece of markup, a list, or lists within a list, as the callers on the
  // settings page pass them. An empty title or id leaves out the heading or the attribute.
  return html`${title ? html`<h3 class="settings-group-title">${title}</h3>` : null}
    <div class="settings-group" ${id ? html`id="${id}"` : null}>${rows}</div>`;
}

/**
 * Keeps the order of PAGE_SETTINGS, on which generalCategory relies when it drops the first row.
 * The assertion on `row` holds because PAGE_SETTINGS lists only settings that have one.
 */
export function settingRows(category: SettingRow<unknown>['category']): SafeMarkup[] {
  return PAGE_SETTINGS.filter(({ row }) => row!.category === category).map((setting) => settingRow(setting));
}

/** The row of a setting as it is stored. */
export function settingRow<T>(setting: Setting<T>, text: Partial<RowText> = {}): SafeMarkup {
  // The setting must have a row. Callers that name a setting directly don't pass through the
  // filter of PAGE_SETTINGS, so nothing checks this for them.
  const { label, hint, look } = setting.row!;
  const title = text.title ?? translate(label);
  const control = settingControl(setting, StorageService.readSetting(setting), title);
  // The swatches fill the row alone: neither title nor hint is drawn, whatever the caller gave in
  // `text`.
  if (look === 'swatches') return html`<div class="settings-row">${control}</div>`;
  return rowMarkup({ title, hint: text.hint ?? (hint && translate(hint)) }, control);
}

/** What the page shows for a setting; undefined when it shows none. */
export function shownValue<T>(setting: Setting<T>, page: HTMLElement): T | undefined {
  // Finds the control by the id that settingControl gave it, so both must take it from
  // `row.control`.
  const control = query(`#${setting.row!.control}`, page);
  if (control instanceof HTMLInputElement) return setting.read(fieldAddress(control));
  const shown = controlValue(control);
  if (shown === null || !setting.choices) return undefined;
  // Comparing ids brings back the typed choice and not the text in the page: 'off' finds false,
  // '30' finds the number 30. A value that belongs to no choice gives undefined, which changeOf
  // takes as nothing to store.
  return setting.choices.find((choice) => choiceId(choice) === shown);
}

function settingControl<T>({ choices, row }: Setting<T>, value: T, name: string): SafeMarkup {
  const { control, look, choiceLabel } = row!;
  // Without choices a setting is an address to be typed. shownValue relies on the same split: an
  // input element is read as an address, everything else by its chosen id.
  if (!choices) {
    return addressFieldMarkup(html`id="${control}"`, {
      value: String(value),
      placeholder: 'http://…/guide.xml',
      name,
    });
  }
  const current = choiceId(value);
  if (look === 'swatches') return themeGridMarkup(control, current);
  const options = choices.map((choice) => ({
    value: choiceId(choice),
    label: choiceLabel?.(choice) ?? choiceId(choice),
  }));
  return look === 'dropdown'
    ? dropdownMarkup(control, options, current)
    : toggleGroupMarkup(control, options, current);
}

/**
 * Choices of one setting must not share an id, or shownValue would return the first of them. True
 * becomes 'on', false 'off', and 30 becomes '30'.
 */
function choiceId(value: unknown): string {
  return typeof value === 'boolean' ? (value ? 'on' : 'off') : String(value);
}

/** Each theme with a small picture of the application in its colours. */
function themeGridMarkup(id: string, selectedId: string): SafeMarkup {
  const swatches = THEMES.map((theme) => themeSwatchMarkup(theme, selectedId));
  return html`<div class="theme-grid" id="${id}">${swatches}</div>`;
}

function themeSwatchMarkup({ id, name }: Theme, selectedId: string): SafeMarkup {
  const isSelected = id === selectedId;
  // The picture is hidden from assistive technology, so its sample tabs and channels aren't read
  // out; the label of the button says the setting and the theme's name instead. The class and
  // `aria-pressed` both follow the value that was stored when the row was drawn.
  return html`<button type="button" class="theme-swatch ${isSelected ? 'active' : ''}" data-theme-id="${id}"
    data-value="${id}" data-focusable aria-pressed="${isSelected}" aria-label="${translate('settings.theme')}${colon()}${name}">
    <span class="theme-preview" data-theme="${id}" aria-hidden="true">
      <span class="theme-preview-tabs"><b>${translate('nav.live')}</b><i>${translate('nav.movies')}</i><i>${translate(
        'nav.series',
      )}</i></span>
      <span class="theme-preview-tiles"><b>ch1</b><i>ch2</i><i>ch3</i></span>
      <span class="theme-preview-row">${translate('settings.previewChannelOne')}</span>
      <span class="theme-preview-row is-muted">${translate('settings.previewChannelTwo')}</span>
      <span class="theme-preview-foot">${translate('settings.previewEpgNow')}<i></i><i></i><i></i></span>
    </span>
    <span class="theme-name">${name}</span>
  </button>`;
}
