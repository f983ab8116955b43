/** The buttons at the left edge of the live list. */

import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import {
  EDIT_ICON,
  FULLSCREEN_ICON,
  GLOBE_OUTLINE_ICON,
  HEART_PLUS_ICON,
  RESTART_ICON,
  STAR_ICON,
} from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import type { ColourKey } from '../toolkit/key-action';

export type LiveActionId = 'favorites' | 'favorite-mode' | 'edit' | 'fullscreen' | 'countries' | 'reload';

export interface LiveAction {
  id: LiveActionId;
  /** Trusted markup. */
  icon: string;
  label: string;
  /** Shown as switched on. */
  on?: boolean;
  /** The colour key that runs it. */
  key?: ColourKey;
}

/**
 * What decides which buttons there are and which look switched on; the caller works it out anew
 * for each call of actionButtons.
 */
export interface ActionStates {
  favoriteMode: boolean;
  canEdit: boolean;
  isEditing: boolean;
  hasRegions: boolean;
}

/**
 * Message keys rather than texts, so that buttonMarkup translates them when it draws, in the
 * language of that moment.
 */
const COLOUR_KEY_HINTS = {
  red: 'live.redButton',
  green: 'live.greenButton',
  yellow: 'live.yellowButton',
  blue: 'live.blueButton',
} as const;

/** From top to bottom. */
export function actionButtons({ favoriteMode, canEdit, isEditing, hasRegions }: ActionStates): LiveAction[] {
  // An entry whose condition fails is false and keeps its place until the filter below drops it.
  // Four buttons are there in any case; editing and regions can make it six.
  const actions: (LiveAction | false)[] = [
    { id: 'favorites', icon: STAR_ICON, label: translate('live.actionFavorites'), key: 'red' },
    {
      id: 'favorite-mode',
      icon: HEART_PLUS_ICON,
      label: translate('live.actionFavoriteMode'),
      on: favoriteMode,
      key: 'green',
    },
    canEdit && {
      id: 'edit',
      icon: EDIT_ICON,
      label: translate(isEditing ? 'channel.editDone' : 'live.actionEdit'),
      on: isEditing,
      key: 'yellow',
    },
    { id: 'fullscreen', icon: FULLSCREEN_ICON, label: translate('live.actionFullscreen'), key: 'blue' },
    hasRegions && { id: 'countries', icon: GLOBE_OUTLINE_ICON, label: translate('live.countries') },
    { id: 'reload', icon: RESTART_ICON, label: translate('live.actionReload') },
  ];
  return actions.filter((action) => action !== false);
}

/**
 * Both flags concern looks alone: isOpen sets a class on the column, and isEditing decides which
 * colour hints remain.
 */
export function renderActionColumn(
  actions: readonly LiveAction[],
  { isOpen, isEditing }: { isOpen: boolean; isEditing: boolean },
): SafeMarkup {
  return html`<div class="live-side ${isOpen ? 'is-open' : ''}" data-key="live-side">
    <div class="live-actions" data-nav-container>${actions.map((action) => buttonMarkup(action, isEditing))}</div>
  </div>`;
}

function buttonMarkup({ id, icon, label, on, key }: LiveAction, isEditing: boolean): SafeMarkup {
  // A platform with a pointer shows no colour hints. During editing only the edit button keeps its
  // own, so yellow stays while red, green and blue disappear. The class and the hint text both
  // depend on this one value.
  const hinted = platform.pointer || (isEditing && id !== 'edit') ? undefined : key;
  // The data-key stays the same while label and state change, for example when "edit" becomes
  // "done". The negative tabindex keeps the button out of the browser's own Tab order.
  return html`<button type="button" class="live-action ${on ? 'is-on' : ''} ${hinted ? `remote-${hinted}` : ''}"
    data-key="action:${id}" data-focusable data-live-action="${id}" aria-label="${label}" tabindex="-1">
    <span class="live-action-icon">${raw(icon)}</span>
    <span class="live-action-label">${label}</span>
    ${hinted ? html`<span class="live-action-hint">${translate(COLOUR_KEY_HINTS[hinted])}</span>` : null}
  </button>`;
}
