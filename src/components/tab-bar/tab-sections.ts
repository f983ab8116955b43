/** The sections that the tab bar offers, and the view that each opens. */

import type { MessageKey } from '../../i18n/messages/en';
import type { ViewName } from '../app/app-view';

export type SectionId = 'live' | 'epg' | 'movies' | 'series' | 'search' | 'settings';

export interface TabSection {
  readonly id: SectionId;
  readonly labelKey: MessageKey;
  readonly view: ViewName;
  /** Needs an account with films and series. */
  readonly xtreamOnly: boolean;
}

export const TAB_SECTIONS: readonly TabSection[] = [
  { id: 'live', labelKey: 'nav.live', view: 'channels', xtreamOnly: false },
  { id: 'epg', labelKey: 'nav.epg', view: 'epg', xtreamOnly: false },
  { id: 'movies', labelKey: 'nav.movies', view: 'movies', xtreamOnly: true },
  { id: 'series', labelKey: 'nav.series', view: 'series', xtreamOnly: true },
  { id: 'search', labelKey: 'nav.search', view: 'search', xtreamOnly: false },
  { id: 'settings', labelKey: 'nav.settings', view: 'settings', xtreamOnly: false },
];

export const BASIC_TAB_SECTIONS: readonly TabSection[] = TAB_SECTIONS.filter(({ xtreamOnly }) => !xtreamOnly);

/** Null for views that fill the whole page; the tab bar is hidden over them. */
export function sectionForView(view: ViewName): SectionId | null {
  return TAB_SECTIONS.find((section) => section.view === view)?.id ?? null;
}
