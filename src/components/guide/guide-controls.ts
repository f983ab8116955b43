/** The controls that stand above both layouts: sources, groups, search, days, reminders, and the layout itself. */

import { colon } from '../../i18n/punctuation';
import { translate } from '../../i18n/translate';
import { epgStore } from '../../services/guide/epg-store';
import {
  formatClock,
  formatIsoDay,
  formatWeekdayDate,
  startOfGuideDay,
} from '../../services/guide/guide-clock';
import type { EpgLayout } from '../../services/storage/settings/appearance-settings';
import { sourceTabs } from '../channels/source-tabs';
import { bellIcon, CHEVRON_LEFT_ICON, SEARCH_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import type { GroupMenu } from './group-menu';
import type { GuideModel } from './guide-model';

/**
 * Position 0 is a tab of its own, so -1 says that no tab has the focus.
 */
export function playlistTabsMarkup(model: GuideModel): SafeMarkup | null {
  return sourceTabs(
    model.selection.source,
    (id, position) => html`data-playlist="${id}" data-playlist-index="${position}"`,
    model.hasFocus('playlists') ? model.playlistFocusIdx : -1,
    html`id="epg-playlists"`,
  );
}

/**
 * The menu's markup sits between the group button and the search field, and is null while the menu
 * is closed. The button shows the selected group's name either way.
 */
export function filterBarMarkup(model: GuideModel, menu: GroupMenu): SafeMarkup {
  const { selection, filterFocus } = model;
  // Gives a class name, not a boolean. An open menu has the focus for itself, so neither control
  // is marked meanwhile, although `filterFocus` keeps its value.
  const hasFocus = (control: GuideModel['filterFocus']) =>
    model.hasFocus('filters') && filterFocus === control && !menu.isOpen ? 'focused' : '';
  // The first option counts as the unfiltered state; with another group selected the button is
  // shown as active. It is compared by id, so the order of `menu.options` matters here.
  const states = [hasFocus('group'), selection.group === menu.options[0]?.id ? '' : 'active'];
  return html`<div class="epg-filters" data-key="epg-filters">
    <button type="button" tabindex="-1" class="epg-control epg-group-button ${states.join(' ')}"
      data-epg-group-toggle aria-expanded="${menu.isOpen}"><span class="epg-control-hint">${translate('common.groups')}${colon()}</span>
      <span class="epg-control-value" dir="auto">${menu.label}</span>${raw(CHEVRON_LEFT_ICON)}</button>
    ${menu.markup()}
    <label class="epg-control epg-search-wrap ${hasFocus('search')}">${raw(SEARCH_ICON)}<input type="text"
      class="epg-search-input" dir="auto" autocomplete="off" spellcheck="false" value="${selection.text}"
      aria-label="${translate('search.ariaChannels')}" placeholder="${translate('common.search')}"></label>
  </div>`;
}

/** Days, reminders, and the switch between the layouts. */
export function dayBarMarkup(model: GuideModel, layout: EpgLayout): SafeMarkup {
  return html`${dateListMarkup(model)}${reminderEntryMarkup(model)}${layoutToggleMarkup(model, layout)}`;
}

function dateListMarkup(model: GuideModel): SafeMarkup {
  const { days, selectedDay } = model;
  // Comparing with `===` below works because the days are starts of guide days too, reckoned in
  // the same zone.
  const today = startOfGuideDay(Date.now());
  const hasFocus = model.hasFocus('dates');
  const items = days.map((day, position) => {
    const { weekday, date } = formatWeekdayDate(day);
    // With the 9th, 10th and 11th listed and the 10th being today, they get `day-past`, `today`
    // and `day-future`. Where the guide doesn't reach today, no day gets `today`. Selection is
    // separate from this, and the focus can only be on the selected day.
    const states = [
      day === today ? 'today' : day < today ? 'day-past' : 'day-future',
      position === selectedDay ? 'selected' : '',
      position === selectedDay && hasFocus ? 'focused' : '',
    ];
    // The key is the date, which stays with a day when earlier ones are added in front of it;
    // `data-day-index` shifts then and is good for the current drawing only.
    return html`<div class="epg-day ${states.join(' ')}" data-key="${formatIsoDay(day)}"
      data-day-index="${position}"><span class="epg-day-name">${weekday}</span> ${date}</div>`;
  });
  return html`<div class="epg-days ${hasFocus ? 'pane-focused' : ''}" id="epg-dates" data-key="epg-dates">${items}</div>`;
}

function reminderEntryMarkup(model: GuideModel): SafeMarkup {
  return html`<button type="button" tabindex="-1" class="epg-control ${model.hasFocus('legend') ? 'focused' : ''}"
    data-epg-reminders aria-label="${translate('reminderManager.title')}">${raw(bellIcon(true))}
    <span>${translate('epg.reminder')}</span></button>`;
}

/**
 * Both names stand in a single button and carry no attributes of their own: the target is the
 * switch as a whole, not one of the layouts.
 */
function layoutToggleMarkup(model: GuideModel, layout: EpgLayout): SafeMarkup {
  // Marks the layout that is drawn now, which the caller passes in, not the one that a press would
  // lead to.
  const choice = (name: EpgLayout, text: string) =>
    html`<span class="epg-layout-choice ${name === layout ? 'active' : ''}">${text}</span>`;
  return html`<button type="button" tabindex="-1" class="epg-control epg-layout ${model.hasFocus('layout') ? 'focused' : ''}"
    data-epg-layout aria-label="${translate('epg.layout')}">${choice('timeline', translate('epg.layoutGrid'))}${choice(
      'list',
      translate('epg.layoutList'),
    )}</button>`;
}

/** How old the guide is, when it couldn't be renewed. */
export function outdatedMarkup(): SafeMarkup | null {
  // Null means that there is nothing to tell, and the line is left out. Otherwise day and time are
  // joined before translating, so that each language can place them as one piece.
  const since = epgStore.getOutdatedSince();
  if (since === null) return null;
  const { weekday, date } = formatWeekdayDate(since);
  const when = `${weekday} ${date} ${formatClock(since)}`;
  return html`<p class="epg-outdated" data-key="epg-outdated">${translate('epg.outdated', { when })}</p>`;
}
