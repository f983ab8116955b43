/** What the application is, and whose work is in it. */

import { CONFIG } from '../../config/config';
import { translate } from '../../i18n/translate';
import { html, type SafeMarkup } from '../toolkit/html';
import { groupMarkup } from './setting-row';

/**
 * Fixed English wording, the same in every language of the application, unlike the lines that go
 * through `translate`.
 */
const TMDB_ATTRIBUTION =
  'This application uses TMDB and the TMDB APIs but is not endorsed, certified, or otherwise approved by TMDB.';

/**
 * The texts are translated on each call, so markup made after a change of language has the new
 * one.
 */
export function aboutMarkup(): SafeMarkup {
  // Shown in this order, one paragraph each, below the name and version.
  const lines = [
    TMDB_ATTRIBUTION,
    translate('settings.aboutSubtitles'),
    translate('settings.aboutBasedOn'),
    translate('settings.aboutWelcome'),
    translate('settings.aboutPrivacy'),
    translate('settings.aboutSupport'),
  ];
  return groupMarkup(html`<div class="settings-about">
    <p class="settings-about-name">${CONFIG.APP_NAME}<span> v${CONFIG.VERSION}</span></p>
    ${lines.map((line) => html`<p>${line}</p>`)}
  </div>`);
}
