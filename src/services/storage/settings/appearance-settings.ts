/** Language and look of the interface, and the viewer's consents. */

import {
  DEFAULT_OVERLAY_STYLE,
  DEFAULT_TEXT_SIZE,
  DEFAULT_THEME,
  isOverlayStyle,
  isTextSize,
  type OverlayStyle,
  type TextSize,
  THEME_ALIASES,
} from '../../../config/appearance';
import { isLocalePreference, type LocalePreference } from '../../../i18n/locales';
import type { SettingsStore } from '../settings-store';
import { asText } from './stored-values';

export type EpgLayout = 'timeline' | 'list';

export function appearanceSettings(store: SettingsStore) {
  return {
    getLocalePreference(): LocalePreference {
      const preference = store.get<unknown>('locale', 'system');
      return isLocalePreference(preference) ? preference : 'system';
    },
    setLocalePreference(preference: LocalePreference): void {
      store.set('locale', preference);
    },

    /** A theme id, possibly one that no longer exists. */
    getTheme(): string {
      const theme = asText(store.get('theme', DEFAULT_THEME)) || DEFAULT_THEME;
      return Object.hasOwn(THEME_ALIASES, theme) ? THEME_ALIASES[theme]! : theme;
    },
    setTheme(theme: string): void {
      store.set('theme', theme);
    },

    getTextSize(): TextSize {
      const size = store.get<unknown>('text_size', DEFAULT_TEXT_SIZE);
      return isTextSize(size) ? size : DEFAULT_TEXT_SIZE;
    },
    setTextSize(size: TextSize): void {
      store.set('text_size', size);
    },

    getOverlayStyle(): OverlayStyle {
      const style = store.get<unknown>('overlay_style', DEFAULT_OVERLAY_STYLE);
      return isOverlayStyle(style) ? style : DEFAULT_OVERLAY_STYLE;
    },
    setOverlayStyle(style: OverlayStyle): void {
      store.set('overlay_style', style);
    },

    getGlassEffects: (): boolean => store.get<unknown>('glass_effects', true) !== false,
    setGlassEffects(on: boolean): void {
      store.set('glass_effects', on);
    },

    getEpgLayout: (): EpgLayout =>
      store.get<unknown>('epg_layout', 'timeline') === 'list' ? 'list' : 'timeline',
    setEpgLayout(layout: EpgLayout): void {
      store.set('epg_layout', layout);
    },

    /** Whether usage statistics may be sent. */
    getUsageStats: (): boolean => store.get<unknown>('usage_stats', true) !== false,
    setUsageStats(allowed: boolean): void {
      store.set('usage_stats', allowed);
    },

    getFirstRunSetupDone: (): boolean => store.get<unknown>('first_run_setup_done', false) === true,
    setFirstRunSetupDone(done: boolean): void {
      store.set('first_run_setup_done', done);
    },
  };
}
