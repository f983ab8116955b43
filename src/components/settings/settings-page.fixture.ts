/** The settings in a view as large as the application's. For tests. */

import '../../../css/tokens.css';
import '../../../css/main.css';
import '../../../css/controls.css';
import '../../../css/settings.css';
import { type SettingsHandlers, SettingsView } from './settings-view';

/** The test removes the page when it ends. */
export function openSettings(handlers: Partial<SettingsHandlers> = {}): {
  view: SettingsView;
  page: HTMLElement;
} {
  const page = document.createElement('div');
  page.id = 'view-settings';
  page.className = 'view';
  page.style.cssText = 'top: 96px; height: 984px';
  document.body.append(page);
  const view = new SettingsView(page, {
    onSave() {},
    onManageReminders() {},
    onRunSetup() {},
    onPhoneSource() {},
    isIdle: () => true,
    onPlayback: () => () => {},
    ...handlers,
  });
  return { view, page };
}
