/** The guide's view. No guide is loaded yet, and the page says so. */

import { translate } from '../../i18n/translate';
import type { AppView } from '../app/app-view';
import { CALENDAR_ICON } from '../toolkit/glyphs';
import type { KeyAction } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';
import { isMove, quietPage } from '../toolkit/quiet-page';

export class EpgGrid implements AppView {
  constructor(
    private readonly container: HTMLElement,
    private readonly handlers: { onRevealTabBar(): void },
  ) {
    this.render();
  }

  render(): void {
    morph(this.container, quietPage(CALENDAR_ICON, translate('epg.title'), translate('epg.noData')));
  }

  handleAction(action: KeyAction): void {
    if (isMove(action)) this.handlers.onRevealTabBar();
  }
}
