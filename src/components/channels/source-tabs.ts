/** The tabs of the sources, which narrow a list of channels to those of one. */

import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { html, type SafeMarkup } from '../toolkit/html';

/**
 * Nothing while there is but one source.
 * @param selected the id of a source; '' for all
 * @param attributes of a tab's element: what a click on it means
 * @param focused position of the tab that has the focus, in a view that marks it by itself
 * @param row attributes of the element around the tabs
 */
export function sourceTabs(
  selected: string,
  attributes: (id: string, position: number) => SafeMarkup,
  focused = -1,
  row: SafeMarkup | null = null,
): SafeMarkup | null {
  const { playlistTabs } = channelStore;
  if (playlistTabs.length < 2) return null;
  const tabs = [{ id: '', name: translate('common.all') }, ...playlistTabs].map(({ id, name }, position) => {
    const marks = `${id === selected ? 'active' : ''} ${position === focused ? 'focused' : ''}`;
    return html`<button type="button" class="source-tab ${marks}" data-key="tab:${id}" dir="auto" tabindex="-1"
      ${attributes(id, position)}>${name}</button>`;
  });
  return html`<div class="source-tabs" data-key="source-tabs" ${row}>${tabs}</div>`;
}
