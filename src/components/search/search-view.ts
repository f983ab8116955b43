/** Results of the tab bar's search box: for now the channels, best first. */

import { translate } from '../../i18n/translate';
import type { TitleGroup } from '../../services/catalog/title-group';
import { channelStore } from '../../services/channels/channel-store';
import { groupDisplayName } from '../../services/channels/group-label';
import type { CatchupInfo } from '../../services/guide/guide-types';
import type { Channel } from '../../services/playlist/channel';
import { channelSearchFields, searchChannelsLocally } from '../../services/search/field-search';
import { ListSearchClient } from '../../services/search/list-search-client';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import type { AppView } from '../app/app-view';
import { SEARCH_ICON } from '../toolkit/glyphs';
import { html } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';
import { quietPage } from '../toolkit/quiet-page';
import { SpatialNavigator } from '../toolkit/spatial-navigator';

export interface SearchViewHandlers {
  onRevealTabBar(): void;
  tabBarFocused(): boolean;
  onBack(): void;
  onPlayChannel(index: number, catchup?: CatchupInfo): void;
  onOpenMovie(account: PlaylistSource, group: TitleGroup): void;
  onOpenSeries(account: PlaylistSource, group: TitleGroup): void;
}

/** The list follows this long after the last letter. */
const QUERY_DELAY_MS = 200;
const MAX_RESULTS = 60;

export class SearchView implements AppView {
  private active = false;
  private pending: ReturnType<typeof setTimeout> | undefined;
  /** The latest text; answers to an earlier one are late. */
  private query = '';
  private readonly client = new ListSearchClient<Channel>('search', 'fields', channelSearchFields);
  private readonly nav: SpatialNavigator;

  constructor(
    private readonly container: HTMLElement,
    private readonly handlers: SearchViewHandlers,
  ) {
    this.nav = new SpatialNavigator(container);
  }

  get isActive(): boolean {
    return this.active;
  }

  async open(_account: PlaylistSource | null): Promise<void> {
    this.active = true;
  }

  deactivate(): void {
    this.active = false;
    clearTimeout(this.pending);
    this.client.release();
  }

  scheduleQuery(text: string): void {
    clearTimeout(this.pending);
    this.pending = setTimeout(() => void this.setQuery(text), QUERY_DELAY_MS);
  }

  async setQuery(text: string): Promise<void> {
    clearTimeout(this.pending);
    const query = text.trim();
    this.query = query;
    const found = query ? await this.find(query) : [];
    if (query !== this.query) return;
    const rows = found.slice(0, MAX_RESULTS).map((channel) => {
      const index = channelStore.indexOf(channel);
      return html`<button type="button" class="plain-row" data-key="ch:${index}" data-focusable
        data-channel-index="${index}"><span class="plain-row-name">${channel.name}</span
        ><span class="plain-row-note">${groupDisplayName(channel.group)}</span></button>`;
    });
    const empty = quietPage(SEARCH_ICON, translate('nav.search'), query ? translate('search.empty') : '');
    const list = html`<div class="plain-page" data-nav-container><h1 class="plain-title">${translate(
      'common.channels',
    )}</h1>${rows}</div>`;
    morph(this.container, rows.length > 0 ? list : empty);
  }

  focusFirstResult(): void {
    if (!this.nav.focusFirst()) this.handlers.onRevealTabBar();
  }

  restoreFocusRing(): void {
    const { focused } = this.nav;
    if (focused && this.container.contains(focused)) this.nav.focus(focused);
    else this.focusFirstResult();
  }

  handleAction(action: KeyAction): void {
    switch (action) {
      case 'back':
        this.handlers.onBack();
        break;
      case 'select': {
        const index = this.nav.focused?.dataset.channelIndex;
        if (index !== undefined) this.handlers.onPlayChannel(Number(index));
        break;
      }
      case 'up':
      case 'down':
      case 'left':
      case 'right':
        if (!this.nav.move(action) && action === 'up') {
          this.nav.clearHighlight();
          this.handlers.onRevealTabBar();
        }
    }
  }

  /** In the background; when that fails, here. */
  private async find(query: string): Promise<Channel[]> {
    const { channels } = channelStore;
    try {
      return await this.client.query(channels, query);
    } catch {
      return query === this.query ? searchChannelsLocally(channels, query) : [];
    }
  }
}
