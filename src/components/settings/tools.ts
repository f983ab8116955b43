/** The Data Management category's tools. They act at once, not when the page is saved. */

import { translate } from '../../i18n/translate';
import type { SafeMarkup } from '../toolkit/html';
import { buttonMarkup, groupMarkup, rowMarkup } from './setting-row';
import type { SettingsView } from './settings-view';

export class DataTools {
  constructor(private readonly view: SettingsView) {}

  markup(): SafeMarkup {
    const refresh = buttonMarkup('refresh-data', translate('settings.refreshAll'));
    return groupMarkup(rowMarkup({ title: translate('settings.playlists') }, refresh));
  }

  /** False when the element isn't one of these tools. */
  activate(element: HTMLElement): boolean {
    if (element.id !== 'refresh-data') return false;
    this.view.handlers.onSave('reload');
    return true;
  }
}
