/** The parts of the application that its views and overlays call on. */

import type { SettingsResult } from '../settings/settings-result';
import type { GuideUpdates } from './guide-updates';
import type { KeyDispatch } from './key-dispatch';
import type { AppExit } from './leave-app';
import type { ChannelPlayback } from './play-channel';
import type { Sections } from './sections';
import type { SetupReload } from './setup-reload';
import type { ViewStack } from './view-stack';
import type { WelcomeFlow } from './welcome-flow';

export interface AppParts {
  readonly views: ViewStack;
  readonly sections: Sections;
  readonly playback: ChannelPlayback;
  readonly guide: GuideUpdates;
  readonly welcomeFlow: WelcomeFlow;
  readonly setupReload: SetupReload;
  readonly keys: KeyDispatch;
  readonly exit: AppExit;
  /** Asks the sources for their channels of today. */
  refreshChannels(): Promise<void>;
  onSettingsSaved(result: SettingsResult): Promise<void>;
}
