/** The themes to choose from, each with a small picture of the application in its colours. */

import { THEMES, type Theme } from '../../config/appearance';
import { translate } from '../../i18n/translate';
import { html, type SafeMarkup } from '../toolkit/html';

/**
 * The swatches follow the order of THEMES. A selectedId that matches no theme leaves them all
 * unpressed.
 */
export function themeGridMarkup(id: string, selectedId: string): SafeMarkup {
  const swatches = THEMES.map((theme) => themeSwatchMarkup(theme, selectedId));
  return html`<div class="theme-grid" id="${id}">${swatches}</div>`;
}

/**
 * The theme's id is set as data-theme on the preview alone, so the picture can differ from the
 * page around it. The sample texts inside are hidden from screen readers, which get the button's
 * aria-label instead. The selection is given twice, as a class for the looks and as aria-pressed
 * for assistive technology; both come from the same comparison.
 */
export function themeSwatchMarkup({ id, name }: Theme, selectedId: string): SafeMarkup {
  const isSelected = id === selectedId;
  return html`<button type="button" class="theme-swatch ${isSelected ? 'active' : ''}" data-theme-id="${id}"
    data-value="${id}" data-focusable aria-pressed="${isSelected}" aria-label="${name} theme">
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
