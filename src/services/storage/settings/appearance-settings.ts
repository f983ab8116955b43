/** Language and look of the interface, and the viewer's consents. */

import {
  DEFAULT_OVERLAY_STYLE,
  DEFAULT_TEXT_SIZE,
  DEFAULT_THEME,
  OVERLAY_STYLES,
  TEXT_SIZES,
  THEME_ALIASES,
  THEMES,
} from '../../../config/appearance';
import { type LocalePreference, localeOptions } from '../../../i18n/locales';
import { percentage } from '../../../i18n/punctuation';
import { translate } from '../../../i18n/translate';
import { isText } from '../../json-values';
import { choice, type Setting, toggle } from './setting';

/**
 * Has no row below, so the settings page doesn't offer it; both values are still checked on
 * reading and saving.
 */
export type EpgLayout = 'timeline' | 'list';

/**
 * Built once at load, it gives both the allowed locales and their labels, in the order of
 * `localeOptions()`.
 */
const locales = new Map<LocalePreference, string>(localeOptions().map(({ value, label }) => [value, label]));

/** A theme id, possibly one that no longer exists. */
const theme: Setting<string> = {
  key: 'theme',
  default: DEFAULT_THEME,
  // A non-text gives undefined and so the default theme. `hasOwn` keeps an id such as
  // 'constructor' from matching an inherited property. An id without an alias comes through
  // unchanged, even when `THEMES` doesn't list it.
  read: (id) => (isText(id) ? (Object.hasOwn(THEME_ALIASES, id) ? THEME_ALIASES[id] : id) : undefined),
  choices: THEMES.map(({ id }) => id),
  row: { category: 'appearance', control: 'theme', label: 'settings.theme', look: 'swatches' },
};

/**
 * The property names become the accessors, `TextSize` giving `getTextSize` and `setTextSize`,
 * while the key names the stored text. Changing a key makes the values saved under the old one
 * unreachable.
 */
export const APPEARANCE_SETTINGS = {
  LocalePreference: choice<LocalePreference>('locale', ['system', ...locales.keys()], 'system', {
    category: 'general',
    control: 'app-language',
    label: 'settings.language',
    hint: 'settings.languageHint',
    look: 'dropdown',
    // 'system' has no entry in `locales` and gets its label from `translate` at each call.
    choiceLabel: (locale) => locales.get(locale) ?? translate('settings.languageSystem'),
  }),
  /** Whether usage statistics may be sent. */
  UsageStats: toggle('usage_stats', true, {
    category: 'general',
    control: 'usage-stats',
    label: 'settings.usageStats',
    hint: 'settings.usageStatsHint',
    follows: 'usage',
  }),
  FirstRunSetupDone: toggle('first_run_setup_done', false),

  Theme: theme,
  GlassEffects: toggle('glass_effects', true, {
    category: 'appearance',
    control: 'glass-effects',
    label: 'settings.glassEffects',
    hint: 'settings.glassEffectsHint',
  }),
  OverlayStyle: choice(
    'overlay_style',
    OVERLAY_STYLES.map(({ id }) => id),
    DEFAULT_OVERLAY_STYLE,
    {
      category: 'appearance',
      control: 'overlay-style',
      label: 'settings.overlayGlass',
      hint: 'settings.overlayHint',
      // Every style but 'frosted' gets the dark label, so a further entry in `OVERLAY_STYLES`
      // needs its own case here.
      choiceLabel: (style) =>
        translate(style === 'frosted' ? 'settings.overlayFrosted' : 'settings.overlayDark'),
    },
  ),
  TextSize: choice('text_size', TEXT_SIZES, DEFAULT_TEXT_SIZE, {
    category: 'appearance',
    control: 'text-size',
    label: 'settings.textSize',
    look: 'dropdown',
    // Sizes are texts such as '100', hence the conversion before `percentage`; the default goes
    // into its message as it is.
    choiceLabel: (size) =>
      size === DEFAULT_TEXT_SIZE
        ? translate('settings.textSizeDefault', { percent: size })
        : percentage(Number(size)),
  }),
  EpgLayout: choice<EpgLayout>('epg_layout', ['timeline', 'list'], 'timeline'),
};
