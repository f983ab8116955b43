/** What the viewer can choose for the look: themes, overlay styles and text sizes. */

export interface Theme {
  readonly id: string;
  readonly name: string;
  readonly isLight: boolean;
}

/** In the order of the theme picker. */
export const THEMES: readonly Theme[] = [
  { id: 'amethyst-oled', name: 'Amethyst OLED', isLight: false },
  { id: 'midnight', name: 'Midnight', isLight: false },
  { id: 'ember', name: 'Ember', isLight: false },
  { id: 'emerald', name: 'Emerald', isLight: false },
  { id: 'amethyst', name: 'Amethyst', isLight: false },
  { id: 'daylight', name: 'Daylight', isLight: true },
  { id: 'arctic', name: 'Arctic', isLight: false },
  { id: 'ocean-dark', name: 'Ocean Dark', isLight: false },
  { id: 'vintage-amber', name: 'Vintage Amber', isLight: false },
  { id: 'pastel-mocha', name: 'Pastel Mocha', isLight: false },
  { id: 'neon-night', name: 'Neon Night', isLight: false },
  { id: 'pastel-latte', name: 'Pastel Latte', isLight: true },
  { id: 'paper-light', name: 'Paper Light', isLight: true },
  { id: 'burgundy', name: 'Burgundy', isLight: false },
  { id: 'cobalt-slate', name: 'Cobalt Slate', isLight: false },
];

/** The page names this one before any script runs. */
export const DEFAULT_THEME = 'amethyst-oled';

/** Ids that earlier versions stored, with their present ones. */
export const THEME_ALIASES: Readonly<Record<string, string>> = { 'plum-night': 'amethyst-oled' };

/**
 * A style added here needs an entry in `OVERLAY_STYLES` too: the compiler doesn't ask for one, and
 * `isOverlayStyle` refuses an id that has none.
 */
export type OverlayStyle = 'dark' | 'frosted';

export const OVERLAY_STYLES: readonly { readonly id: OverlayStyle; readonly label: string }[] = [
  { id: 'dark', label: 'Dark' },
  { id: 'frosted', label: 'Frosted' },
];
export const DEFAULT_OVERLAY_STYLE: OverlayStyle = 'dark';

/** Per cent. */
export const TEXT_SIZES = ['80', '90', '100', '110', '120', '130', '140', '150'] as const;
/**
 * Taken from the list, so a size added there joins the type by itself. Without `as const` on the
 * list this would widen to plain string.
 */
export type TextSize = (typeof TEXT_SIZES)[number];
export const DEFAULT_TEXT_SIZE: TextSize = '100';

/**
 * Narrows to string only, as the ids in `THEMES` are typed as plain strings. An old id such as
 * 'plum-night' gives false until it is mapped through `THEME_ALIASES`.
 */
export function isTheme(value: unknown): value is string {
  return THEMES.some((theme) => theme.id === value);
}

/**
 * Compares exactly with the listed ids: 'dark' passes, while the label 'Dark', null and undefined
 * give false.
 */
export function isOverlayStyle(value: unknown): value is OverlayStyle {
  return OVERLAY_STYLES.some((style) => style.id === value);
}

/**
 * Sizes are strings: '100' passes, but the number 100 doesn't, nor does '105', which lies between
 * two steps.
 */
export function isTextSize(value: unknown): value is TextSize {
  return TEXT_SIZES.some((size) => size === value);
}
