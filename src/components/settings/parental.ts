/** The Parental lock category. */

import { translate } from '../../i18n/translate';
import { parentalLock } from '../../services/parental/parental-lock';
import type { SafeMarkup } from '../toolkit/html';
import { groupMarkup, rowMarkup } from './setting-row';
import type { SettingsView } from './settings-view';

export class ParentalSettings {
  constructor(readonly view: SettingsView) {}

  markup(): SafeMarkup {
    // The title states what holds at the moment of drawing: `hidesAdult` is read from the lock on
    // each call, so a page that was drawn earlier keeps its old words until this markup is made
    // again.
    const title = translate(parentalLock.hidesAdult ? 'parental.adultHidden' : 'parental.adultShown');
    return groupMarkup(
      rowMarkup({ title, hint: translate('parental.intro') }, null),
      '',
      'parental-settings',
    );
  }

  /** False when the element isn't one of this category. */
  activate(_element: HTMLElement): boolean {
    return false;
  }
}
