/** The guide's view. No guide is loaded yet, and the page says so. */

import { translate } from '../../i18n/translate';
import type { CatchupInfo } from '../../services/guide/guide-types';
import type { AppView } from '../app/app-view';
import { isMove, quietPage } from '../app/quiet-page';
import type { LiveScope } from '../live/live-scope';
import { CALENDAR_ICON } from '../toolkit/glyphs';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';

type EpgAppView = Pick<
  AppView,
  'render' | 'handleAction' | 'isPromptVisible' | 'dismissPrompt' | 'restoreFocusRing'
>;

export class EpgGrid implements EpgAppView {
  readonly isPromptVisible: boolean = false;
  /** The group menu or the search box is open. */
  readonly isFilterOpen: boolean = false;

  constructor(
    private readonly container: HTMLElement,
    _onChannelSelect: (index: number, catchup?: CatchupInfo, scope?: LiveScope | null) => void,
    private readonly onRevealTabBar: () => void,
    _onManageReminders: () => void,
  ) {
    this.render();
  }

  render(): void {
    morph(this.container, quietPage(CALENDAR_ICON, translate('epg.title'), translate('epg.noData')));
  }

  handleAction(action: KeyAction, _detail?: KeyDetail): void {
    if (isMove(action)) this.onRevealTabBar();
  }

  resetDay(): void {}

  focusChannel(_index: number): void {}

  scrollToLive(): void {}

  focusReminderEntry(): void {}

  dismissPrompt(): void {}

  deactivateFilters(): void {}

  restoreFocusRing(): void {}
}
