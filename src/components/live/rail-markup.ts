/** The group rail: how many channels there are, the sources' tabs, and the groups. */

import { translate, translatePlural } from '../../i18n/translate';
import { groupIconMarkup } from '../../services/channels/group-icons';
import type { PlaylistTab } from '../../services/playlist/channel';
import { SIMPLE_GROUP_PREFIX, SOURCE_GROUP_PREFIX } from '../../services/playlist/channel';
import { CHECK_ICON, CHEVRON_LEFT_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import type { ListEditor } from './list-editor';
import { type GroupEntry, VIEW_TOGGLE_ID } from './rail-entries';
import { classNames } from './row-markup';

/**
 * Builds the rail from two sides: `renderEntry` makes the row of a single entry, and `railMarkup`
 * sets rows that were made beforehand under the count, the tabs and the region header. How a row
 * looks depends on `EntryMarks`, whose editor tells which groups are hidden, grabbed or being
 * renamed. No state is held here, so a change in the editor shows only once the rows are made
 * again.
 */
export interface RailView {
  channelCount: number;
  tabs: readonly PlaylistTab[];
  playlist: string;
  /** The region that the topmost entries belong to. */
  regionHeader: string;
  rows: SafeMarkup;
}

/** What the entries show besides their names. */
export interface EntryMarks {
  /** The group that is shown. */
  group: string;
  isSimple: boolean;
  editor: ListEditor;
  /**
   * `renderGroup` takes this out of the object and calls it bare, so an implementation can't rely
   * on `this`.
   */
  countOf(entry: GroupEntry): number;
}

/**
 * Tabs need at least two sources. With one, both the tabs and `has-tabs` are left out; with two
 * there are three tabs, as `tabsMarkup` puts the one for all in front.
 */
export function railMarkup(view: RailView): SafeMarkup {
  const { tabs, regionHeader } = view;
  return html`<div class="group-rail ${tabs.length > 1 ? 'has-tabs' : ''}" data-key="group-rail" data-nav-container>
    <div class="group-rail-count">${translatePlural('channel.count', view.channelCount)}</div>
    ${tabs.length > 1 ? tabsMarkup(tabs, view.playlist) : null}
    <div class="group-rail-window">
      <div class="region-header" data-key="region-header" dir="auto" aria-hidden="true">${regionHeader}</div>
      <div class="group-list" data-key="group-list">${view.rows}</div>
    </div>
  </div>`;
}

function tabsMarkup(tabs: readonly PlaylistTab[], selected: string): SafeMarkup {
  const all = { id: '', name: translate('common.all') };
  return html`<div class="source-tabs" data-key="source-tabs">${[all, ...tabs].map(
    ({ id, name }) => html`<button type="button" class="source-tab ${id === selected ? 'active' : ''}"
      data-key="tab:${id}" data-focusable data-playlist="${id}" dir="auto" tabindex="-1">${name}</button>`,
  )}</div>`;
}

/**
 * `place` lands inside the row's opening tag, so it has to consist of attributes. The view toggle
 * is told apart by its id before anything else, because its row carries `data-live-view-toggle`
 * instead of `data-group` and mustn't pass for a group.
 */
export function renderEntry(entry: GroupEntry, place: SafeMarkup, marks: EntryMarks): SafeMarkup {
  return entry.id === VIEW_TOGGLE_ID
    ? toggleRow(entry, place, marks.isSimple)
    : renderGroup(entry, place, marks);
}

function toggleRow({ id, label }: GroupEntry, place: SafeMarkup, isOn: boolean): SafeMarkup {
  return html`<div class="group-row view-toggle ${isOn ? 'is-on' : ''}" data-key="g:${id}" data-focusable
    data-live-view-toggle role="checkbox" aria-checked="${isOn}" ${place}>
    <span class="view-toggle-mark">${raw(CHECK_ICON)}</span>
    <span class="group-name" dir="auto">${label}</span>
  </div>`;
}

function renderGroup(
  entry: GroupEntry,
  place: SafeMarkup,
  { group, editor, countOf }: EntryMarks,
): SafeMarkup {
  const { id, label, depth = 0, expandable, expanded } = entry;
  const isProviderGroup = id.startsWith(SOURCE_GROUP_PREFIX);
  // The editor knows a source's group by a key, looked up from what follows the prefix in the id;
  // other entries go by their whole id.
  const key = isProviderGroup ? editor.groupKeyForDisplay(id.slice(SOURCE_GROUP_PREFIX.length)) : '';
  // The nesting classes add up: depth 1 gets `group-nested`, depth 2 gets that and
  // `group-nested-2`, and a depth of 3 would get only the first again.
  const states = classNames({
    active: id === group,
    'hidden-entry': isHidden(id, key, editor),
    grabbed: isProviderGroup ? editor.isGroupGrabbed(key) : editor.isSimpleGrabbed(id),
    'group-nested': depth > 0,
    'group-nested-2': depth === 2,
  });
  return html`<div class="group-row ${states}" data-key="g:${id}" data-focusable data-group="${id}"
    ${place}>
    <span class="group-icon">${raw(groupIconMarkup(label, entry.events ? 'events' : entry.builtin))}</span>
    ${
      isProviderGroup && editor.isGroupRenaming(key)
        ? html`<input class="group-name-field" type="text" value="${label}">`
        : html`<span class="group-name" dir="auto">${label}</span>`
    }
    ${expandable ? html`<span class="group-caret ${expanded ? 'is-open' : ''}">${raw(CHEVRON_LEFT_ICON)}</span>` : null}
    <span class="group-count">${countOf(entry)}</span>
  </div>`;
}

function isHidden(id: string, key: string, editor: ListEditor): boolean {
  // A key settles it, whether or not the list is being edited. Without one, only ids with the
  // simple prefix can be marked hidden, and only during channel editing.
  if (key) return editor.isGroupHidden(key);
  return editor.isChannelEditing && id.startsWith(SIMPLE_GROUP_PREFIX) && editor.isSimpleHidden(id);
}
