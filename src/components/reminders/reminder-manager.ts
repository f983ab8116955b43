/** The Reminders view: the programmes that the viewer will be called for, day by day. */

import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { addGuideDays, formatClock, formatIsoDay, formatWeekdayDate } from '../../services/guide/guide-clock';
import { newChannel } from '../../services/playlist/channel';
import { type ProgrammeReminder, reminderKey, reminderStore } from '../../services/reminders/reminder-store';
import { onMinute } from '../../services/timing/minutes';
import type { AppView } from '../app/app-view';
import { channelPlate, onLogoFailure } from '../channels/channel-logos';
import { ConfirmationPrompt } from '../toolkit/confirmation-prompt';
import { focusableAt, query } from '../toolkit/elements';
import { controlButtonMarkup } from '../toolkit/form-controls';
import { FrameDrawing } from '../toolkit/frame-drawing';
import { BACK_ICON, bellIcon, CLOCK_ICON, MINUS_CIRCLE_ICON, TRASH_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { LongList } from '../toolkit/long-list';
import { morph } from '../toolkit/morph';
import { quietPage } from '../toolkit/quiet-page';
import { SpatialNavigator } from '../toolkit/spatial-navigator';
import { showToast } from '../toolkit/toast';

/** Estimates: what a row and a day's heading really take is measured. */
const ROW_HEIGHT = 112;
const HEADING_HEIGHT = 90;
const WINDOW_HEIGHT = 1080;
/** Above the bottom, rows run out under the edge. */
const FADE = 72;

export interface ReminderManagerHandlers {
  onBack(): void;
}

export class ReminderManager implements AppView {
  private readonly confirmationPrompt = new ConfirmationPrompt();
  private readonly nav: SpatialNavigator;
  private readonly list: LongList;
  private readonly drawing = new FrameDrawing(() => this.draw());
  private reminders: readonly ProgrammeReminder[] = [];
  /** When the view was opened: what begins meanwhile stays listed, so that nothing moves under the viewer's hands. */
  private now = 0;
  private openedOn = '';

  constructor(
    private readonly container: HTMLElement,
    private readonly handlers: ReminderManagerHandlers,
  ) {
    const nav = new SpatialNavigator(container);
    this.nav = nav;
    this.list = new LongList({
      root: () => container,
      key: 'reminders-spacer',
      position: 'data-reminder-position',
      pitch: (position) => ROW_HEIGHT + (this.opensDay(position) ? HEADING_HEIGHT : 0),
      assumedSize: WINDOW_HEIGHT,
      fade: FADE,
      showsItemBefore: true,
      overscan: 4,
      count: () => this.reminders.length,
      items: () => (position, place) => this.reminderMarkup(position, place),
      positionOfKey: (key) => this.reminders.findIndex((reminder) => reminderKey(reminder) === key),
      // A row has the focus when its button has it.
      focus: {
        get focused() {
          return nav.focused?.closest<HTMLElement>('.reminder') ?? null;
        },
        focus: (row) => nav.focus(row && query('[data-reminder-action]', row), false),
      },
    });
    container.setAttribute('data-self-activate', '');
    container.addEventListener('scroll', ({ target }) => this.list.onScroll(target), true);
    container.addEventListener('click', ({ target }) => {
      const button = focusableAt(target);
      if (!button) return;
      nav.focus(button, false);
      this.activate(button);
    });
    for (const onChange of [reminderStore.onChange, channelStore.onChange, onLogoFailure]) {
      onChange(() => this.drawing.request());
    }
    onMinute(() => this.followDay());
  }

  get isPromptVisible(): boolean {
    return this.confirmationPrompt.visible;
  }

  open(now = Date.now()): void {
    this.now = now;
    this.openedOn = formatIsoDay(Date.now());
    this.nav.focus(null);
    this.list.restart();
    this.draw();
    this.list.focus(0);
  }

  handleAction(action: KeyAction): void {
    if (this.confirmationPrompt.handleAction(action)) return;
    this.drawing.flush();
    const { nav, list } = this;
    if (nav.showHighlight(action)) return;
    switch (action) {
      case 'back':
        this.handlers.onBack();
        break;
      case 'select':
        if (nav.focused) this.activate(nav.focused);
        break;
      case 'up':
      case 'down':
      case 'left':
      case 'right':
        // The row with the focus may have been scrolled away.
        if (!nav.focused) list.focus(list.positionAt(HEADING_HEIGHT));
        else if (!list.move(action)) nav.move(action);
    }
  }

  dismissPrompt(): void {
    this.confirmationPrompt.hide();
  }

  private activate({ dataset }: HTMLElement): void {
    const { reminderAction, channelKey = '', startMs } = dataset;
    if (reminderAction === 'back') this.handlers.onBack();
    else if (reminderAction === 'clear') this.confirmClearAll();
    else if (reminderAction === 'remove') {
      reminderStore.remove(channelKey, Number(startMs));
      showToast(translate('reminderManager.removed'));
    }
  }

  private confirmClearAll(): void {
    this.confirmationPrompt.show({
      title: translate('reminderManager.clearTitle'),
      message: translate('reminderManager.clearMessage'),
      confirmLabel: translate('common.clear'),
      cancelLabel: translate('common.cancel'),
      onConfirm() {
        reminderStore.clearAll();
        showToast(translate('reminderManager.cleared'));
      },
      onCancel() {},
    });
  }

  /** Left open past midnight, "today" is another day, and the evening's programmes are over. */
  private followDay(): void {
    const today = formatIsoDay(Date.now());
    if (today === this.openedOn) return;
    this.openedOn = today;
    this.now = Date.now();
    this.drawing.request();
  }

  // Drawing

  private draw(): void {
    this.drawing.cancel();
    const { container, list, nav } = this;
    if (!container.checkVisibility()) return; // drawn when it is opened
    this.reminders = reminderStore.listManageable(this.now);
    list.beforeDrawing();
    morph(container, this.reminders.length > 0 ? this.pageMarkup() : emptyMarkup());
    if (list.afterDrawing()) return;
    nav.clearDetachedFocus();
    nav.focus(nav.focused ?? query('[data-reminder-action="back"]', container));
  }

  private pageMarkup(): SafeMarkup {
    const { reminders, list } = this;
    return html`<div class="reminders-page runs-out" data-key="reminders-page" style="--rows-fade:${FADE}px">
      <div class="reminders-side" data-nav-container>
        <h1 class="page-title">${translate('reminderManager.title')}</h1>
        <p class="reminders-summary">${translate('reminderManager.summary', { count: reminders.length })}</p>
        ${backButton()}
        ${button('clear', TRASH_ICON, translate('reminderManager.clearAll'))}
      </div>
      <div class="reminders-list" data-key="reminders-list" data-nav-container data-nav-enter="last-focused">
        ${list.markup()}
      </div>
    </div>`;
  }

  private reminderMarkup(position: number, place: SafeMarkup): SafeMarkup {
    const reminder = this.reminders[position]!;
    const { channelKey, channelName, title, startMs } = reminder;
    const index = reminderStore.resolveChannelIndex(channelKey, channelName);
    const channel = channelStore.getByIndex(index) ?? newChannel(channelName);
    return html`<div class="reminder" data-key="${reminderKey(reminder)}" ${place}>
      ${this.opensDay(position) ? this.dayHeading(startMs) : null}
      <div class="reminder-row">
        <time class="reminder-time" datetime="${new Date(startMs).toISOString()}">${raw(CLOCK_ICON)}${formatClock(startMs)}</time>
        ${channelPlate(channel, channelName)}
        <div class="channel-texts">
          <div class="reminder-title" dir="auto">${title}</div>
          <div class="channel-detail" dir="auto">${channelName}</div>
        </div>
        ${button(
          'remove',
          MINUS_CIRCLE_ICON,
          translate('common.remove'),
          html`data-channel-key="${channelKey}" data-start-ms="${startMs}"`,
        )}
      </div>
    </div>`;
  }

  /** Its day is another than that of the reminder before it. */
  private opensDay(position: number): boolean {
    const [before, reminder] = [this.reminders[position - 1], this.reminders[position]!];
    return !before || formatIsoDay(before.startMs) !== formatIsoDay(reminder.startMs);
  }

  private dayHeading(startMs: number): SafeMarkup {
    const day = formatIsoDay(startMs);
    const { weekday, date } = formatWeekdayDate(startMs);
    let label = weekday;
    if (day === formatIsoDay(this.now)) label = translate('reminderManager.today');
    else if (day === formatIsoDay(addGuideDays(this.now, 1))) label = translate('reminderManager.tomorrow');
    return html`<h2 class="reminder-day">${label} <span>${date}</span></h2>`;
  }
}

function emptyMarkup(): SafeMarkup {
  const [title, text] = [translate('reminderManager.title'), translate('reminderManager.empty')];
  return quietPage(bellIcon(false), title, text, backButton());
}

function backButton(): SafeMarkup {
  return button('back', BACK_ICON, translate('common.back'));
}

function button(action: string, glyph: string, label: string, attributes?: SafeMarkup): SafeMarkup {
  return controlButtonMarkup(
    html`data-key="${action}" data-reminder-action="${action}" ${attributes}`,
    html`${raw(glyph)}${label}`,
  );
}
