/** Brings every key action to exactly one receiver: the first rule that applies takes it. */

import { createLogger } from '../../services/log/logger';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import { hideNumberEntry, showNumberEntry } from '../toolkit/number-entry';
import type { App } from './app';
import type { ViewEntry } from './app-view';

const logger = createLogger('App');

/** One key action on its way to whoever takes it. */
interface KeyPress {
  readonly action: KeyAction;
  readonly detail?: KeyDetail;
  /** The view on top when the key came. */
  readonly top: ViewEntry;
}

type KeyContext = Pick<App, 'views' | 'sections' | 'screens' | 'sleepTimer' | 'exit' | 'loader'>;

/** True when the key is taken; then no later rule sees it. */
type KeyRule = (context: KeyContext, press: KeyPress) => boolean;

/** A foreign page lies over everything: nothing below it may move unseen. */
const trailer: KeyRule = (context, { action, top }) => {
  const { trailer } = context.screens;
  const isTaken = trailer.handleAction(action);
  if (isTaken && !trailer.visible) showFocusAgain(context, top);
  return isTaken;
};

const numberGivenUp: KeyRule = (_, { action }) => {
  if (action !== 'number_cancel') return false;
  hideNumberEntry();
  return true;
};

/** Any key in the timer's last minute keeps the picture. */
const sleepWarning: KeyRule = ({ sleepTimer }) => sleepTimer.noteInput();

const questions: KeyRule = (context, { action, top }) => {
  const { exit, screens } = context;
  const question = [screens.reminderPrompt, exit.guard].find((one) => one.handleAction(action));
  if (question && !question.visible) showFocusAgain(context, top);
  return question !== undefined;
};

const overlays: KeyRule = ({ screens }, { action }) =>
  [screens.firstRunSetup, screens.welcome].some((overlay) => overlay.handleAction(action));

const viewPrompts: KeyRule = (context, { action, detail, top }) => {
  const asking = askingView(context.views.all, top);
  asking?.view.handleAction(action, detail);
  if (asking === top && !top.view.isPromptVisible) showFocusAgain(context, top);
  return asking !== undefined;
};

/** The pointer took the mark away when what it had opened came to lie under it. */
function showFocusAgain({ views, screens }: KeyContext, top: ViewEntry): void {
  if (views.shown === top && !screens.tabBar.focused) top.view.restoreFocusRing?.();
}

const tabBar: KeyRule = ({ screens, exit }, { action }) => {
  if (!screens.tabBar.focused) return false;
  if (action === 'back' && screens.tabBar.backExits) exit.backToExit();
  else screens.tabBar.handleAction(action);
  return true;
};

/** While channels are loading there is nothing to choose in the list. */
const loading: KeyRule = ({ loader, sections, exit }, { action }) => {
  if (!loader.coversList) return false;
  const leaves = action === 'up' || action === 'back';
  if (leaves && !sections.focusTabBar() && action === 'back') exit.backToExit();
  return true;
};

const numberEntry: KeyRule = (_, { action, detail, top }) => {
  if (action === 'number') hideNumberEntry(); // and on to the view, which tunes it
  if (action !== 'number_input') return false;
  if (top.takesNumbers) showNumberEntry(detail?.digits ?? '');
  return true;
};

/** A channel plays before the others are there, to which its keys lead. */
const firstChannel: KeyRule = ({ loader }, { action, detail }) => loader.holdKey(action, detail);

/** Red opens the guide and blue the settings, where the view has no other use for them. */
const colourKeys: KeyRule = ({ views, screens }, { action, top }) => {
  const wanted = views.all.find(({ colourKey }) => colourKey === action);
  if (!wanted || wanted === top || top.view.ownsColourKeys) return false;
  screens.sidebar.hide();
  screens.menu.hide();
  screens.stopPreview();
  if (wanted.tab) screens.tabBar.setActive(wanted.tab.id); // the search box may be open
  wanted.open?.();
  return true;
};

const topView: KeyRule = ({ sections }, { action, detail, top }) => {
  if (action === 'back' && top.back) top.back();
  else if (top.view.handleAction(action, detail) === false && action === 'up') sections.focusTabBar();
  return true;
};

const RULES: readonly KeyRule[] = [
  numberGivenUp,
  trailer,
  sleepWarning,
  questions,
  overlays,
  viewPrompts,
  tabBar,
  loading,
  numberEntry,
  firstChannel,
  colourKeys,
  topView,
];

export class KeyDispatch {
  constructor(private readonly context: KeyContext) {}

  readonly handleKey = (action: KeyAction, detail?: KeyDetail): void => {
    const { context } = this;
    const press: KeyPress = { action, detail, top: context.views.shown };
    logger.debug(
      'Key routed',
      'event=key.action',
      `action=${action}`,
      `view=${context.views.top}`,
      `consumer=${keyConsumer(context)}`,
      `number=${detail?.number ?? 'none'}`,
    );
    RULES.some((rule) => rule(context, press));
  };
}

/** Some questions lie over whatever view is on top, others within their own. */
function askingView(views: readonly ViewEntry[], top: ViewEntry): ViewEntry | undefined {
  return views.find((entry) => entry.view.isPromptVisible && (entry.promptName || entry === top));
}

/** Who is in front, for the log. */
function keyConsumer({ screens, exit, views }: KeyContext): string {
  const inFront: readonly [string | undefined, boolean | undefined][] = [
    ['trailer', screens.trailer.visible],
    ['reminder_prompt', screens.reminderPrompt.visible],
    ['exit_prompt', exit.guard.visible],
    ['first_run_setup', screens.firstRunSetup.visible],
    ['welcome', screens.welcome.visible],
    [askingView(views.all, views.shown)?.promptName, true],
    ['tab_bar', screens.tabBar.focused],
    ['subtitle_offset', screens.player.subtitleOffsetOpen],
  ];
  return inFront.find(([name, isInFront]) => name && isInFront)?.[0] ?? `view_${views.top}`;
}
