/** Brings every key action to exactly one receiver: the first rule that applies takes it. */

import { createLogger } from '../../services/log/logger';
import type { TrailerPlayer } from '../catalog/trailer-player';
import type { FirstRunSetup } from '../onboarding/first-run-setup';
import type { WelcomeScreen } from '../onboarding/welcome-screen';
import type { PlayerController } from '../player/player-controller';
import type { SleepTimer } from '../player/sleep-timer';
import type { ReminderPrompt } from '../reminders/reminder-prompt';
import { hideNumberEntry, showNumberEntry } from '../tab-bar/number-entry';
import type { TabBar } from '../tab-bar/tab-bar';
import type { ExitGuard } from '../toolkit/exit-guard';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import type { AppView, ViewName } from './app-view';
import { type KeyPress, type KeyRule, takeKey } from './key-press';
import { backInView, colourKeys, topView, type ViewKeysContext } from './view-keys';

const logger = createLogger('App');

type PromptView = Pick<AppView, 'isPromptVisible' | 'handleAction'>;

export interface KeyScreens {
  readonly trailer: Pick<TrailerPlayer, 'handleAction'>;
  readonly reminderPrompt: Pick<ReminderPrompt, 'visible' | 'handleAction'>;
  readonly firstRunSetup: Pick<FirstRunSetup, 'visible' | 'handleAction'>;
  readonly welcome: Pick<WelcomeScreen, 'visible' | 'handleAction'>;
  readonly epgGrid: PromptView;
  readonly settings: PromptView;
  readonly reminderManager: PromptView;
  readonly movies: PromptView;
  readonly series: PromptView;
  readonly tabBar: Pick<TabBar, 'focused' | 'backExits' | 'handleAction'>;
  readonly player: Pick<
    PlayerController,
    'isEpisodePromptVisible' | 'handleAction' | 'subtitleOffsetOpen' | 'handleSubtitleOffsetAction'
  >;
}

export interface KeyContext extends ViewKeysContext {
  readonly screens: KeyScreens & ViewKeysContext['screens'];
  readonly sleepTimer: Pick<SleepTimer, 'noteInput'>;
  readonly exitGuard: Pick<ExitGuard, 'visible' | 'handleAction'>;
}

type Rule = KeyRule<KeyContext>;

const numberGivenUp: Rule = (_, { action }) => {
  if (action !== 'number_cancel') return false;
  hideNumberEntry();
  return true;
};

const trailer: Rule = ({ screens }, { action }) => screens.trailer.handleAction(action);

/** Any key in the timer's last minute keeps the picture. */
const sleepWarning: Rule = ({ sleepTimer }) => sleepTimer.noteInput();

const dueReminder: Rule = ({ screens: { reminderPrompt } }, { action }) => {
  if (!reminderPrompt.visible) return false;
  reminderPrompt.handleAction(action);
  return true;
};

const fullPageOverlays: Rule = ({ exitGuard, screens }, { action }) =>
  [exitGuard, screens.firstRunSetup, screens.welcome].some((overlay) => overlay.handleAction(action));

/** Questions of a view come first. Those of guide, settings and reminders may lie over another view. */
const viewPrompts: Rule = ({ screens }, { action, detail, top }) => {
  const views: PromptView[] = [screens.epgGrid, screens.settings, screens.reminderManager];
  if (top === 'movies' || top === 'series') views.push(screens[top]);
  const asking = views.find((view) => view.isPromptVisible);
  asking?.handleAction(action, detail);
  return asking !== undefined;
};

const nextEpisode: Rule = ({ screens: { player } }, { action, detail, top }) => {
  if (top !== 'player' || !player.isEpisodePromptVisible) return false;
  player.handleAction(action, detail);
  return true;
};

const tabBar: Rule = ({ screens, backToExit }, { action }) => {
  if (!screens.tabBar.focused) return false;
  if (action === 'back' && screens.tabBar.backExits) backToExit();
  else screens.tabBar.handleAction(action);
  return true;
};

const subtitleOffset: Rule = ({ screens: { player } }, { action, top }) => {
  if (top !== 'player' || !player.subtitleOffsetOpen) return false;
  player.handleSubtitleOffsetAction(action);
  return true;
};

/** Channels are tuned by number from the live list and from the picture. */
const numberEntry: Rule = (_, { action, detail, top }) => {
  if (action === 'number') hideNumberEntry(); // and on to the view, which tunes it
  if (action !== 'number_input') return false;
  if (top === 'channels' || top === 'player') showNumberEntry(detail?.digits ?? '');
  return true;
};

const RULES: readonly Rule[] = [
  numberGivenUp,
  trailer,
  sleepWarning,
  dueReminder,
  fullPageOverlays,
  viewPrompts,
  nextEpisode,
  tabBar,
  subtitleOffset,
  numberEntry,
  colourKeys,
  backInView,
  topView,
];

export class KeyDispatch {
  constructor(private readonly context: KeyContext) {}

  readonly handleKey = (action: KeyAction, detail?: KeyDetail): void => {
    const press: KeyPress = { action, detail, top: this.context.views.top };
    logger.debug(
      'Key routed',
      'event=key.action',
      `action=${action}`,
      `view=${press.top}`,
      `consumer=${keyConsumer(this.context, press.top)}`,
      `number=${detail?.number ?? 'none'}`,
    );
    takeKey(RULES, this.context, press);
  };
}

/** Who is in front, for the log. */
function keyConsumer({ screens, exitGuard }: KeyContext, top: ViewName): string {
  const inFront: readonly [string, boolean | undefined][] = [
    ['reminder_prompt', screens.reminderPrompt.visible],
    ['exit_prompt', exitGuard.visible],
    ['first_run_setup', screens.firstRunSetup.visible],
    ['welcome', screens.welcome.visible],
    ['epg_prompt', screens.epgGrid.isPromptVisible],
    ['settings_prompt', screens.settings.isPromptVisible],
    ['reminder_manager_prompt', screens.reminderManager.isPromptVisible],
    ['tab_bar', screens.tabBar.focused],
    ['subtitle_offset', top === 'player' && screens.player.subtitleOffsetOpen],
  ];
  return inFront.find(([, isInFront]) => isInFront)?.[0] ?? `view_${top}`;
}
