/** Every setting of the viewer that can be described in one entry. */

import { APPEARANCE_SETTINGS } from './appearance-settings';
import { CATALOG_SETTINGS } from './catalog-settings';
import { LIVE_SETTINGS } from './live-settings';
import { PLAYER_SETTINGS } from './player-settings';
import type { SettingTable } from './setting';
import { SOURCE_SETTINGS } from './source-settings';

/** In the order in which the settings page shows them. */
export const SETTINGS = {
  ...APPEARANCE_SETTINGS,
  ...SOURCE_SETTINGS,
  ...LIVE_SETTINGS,
  ...PLAYER_SETTINGS,
  ...CATALOG_SETTINGS,
} satisfies SettingTable;
