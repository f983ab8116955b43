/** The button that is Back for a viewer without a remote control. */

import { translate } from '../../i18n/translate';
import { CHEVRON_LEFT_ICON } from '../toolkit/glyphs';

const button = document.createElement('button');

export function mountPointerBack(onClick: () => void): void {
  button.type = 'button';
  button.className = 'pointer-back';
  button.tabIndex = -1;
  button.innerHTML = CHEVRON_LEFT_ICON;
  button.addEventListener('click', onClick);
  namePointerBack();
  document.body.append(button);
}

/** In the language in use. */
export function namePointerBack(): void {
  button.title = `${translate('common.back')} (Esc)`;
  button.setAttribute('aria-label', translate('common.back'));
}
