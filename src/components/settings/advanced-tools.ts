/** For whoever helps a viewer: the player's log, and what the index of films and series holds. */

import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import type { CatalogKind } from '../../services/catalog/catalog-index';
import { searchCatalogIndex } from '../../services/catalog/index-search';
import { recentLogLines } from '../../services/log/logger';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { activeXtreamAccount } from '../../services/sources/xtream-accounts';
import { StorageService } from '../../services/storage/storage-service';
import { query } from '../toolkit/elements';
import { textFieldMarkup } from '../toolkit/form-controls';
import { CHEVRON_LEFT_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import { buttonMarkup, rowMarkup } from './setting-row';
import type { SettingsView } from './settings-view';

/**
 * The most log lines asked for at one press of the button.
 */
const SHOWN_LOG_LINES = 50;

/**
 * The fields hold what the section shows, and `rows` builds the markup from them. So an action
 * changes its field, or the stored setting, first and calls `redraw` after; the other way round
 * the page would show the former state.
 */
export class AdvancedTools {
  private isOpen = false;
  private playerLog = '';
  /**
   * The text of the latest search. It refills the field when the rows are built anew, and tells
   * `searchIndex` whether its answer is still wanted.
   */
  private indexQuery = '';
  private indexResults = '';

  /**
   * Keyed by the id of the button, so an id here must match the one in `rows`, `indexSearch` or
   * `tvWebPlayerRow`.
   */
  private readonly actions: Readonly<Record<string, () => void>> = {
    'settings-advanced': () => {
      this.isOpen = !this.isOpen;
      this.redraw();
    },
    'player-log-show': () => {
      // Reversed, so the last of the lines returned stands on top. No lines join to an empty
      // string, which is falsy, and the message takes its place.
      this.playerLog =
        recentLogLines(SHOWN_LOG_LINES).reverse().join('\n') || translate('settings.playerLogEmpty');
      this.redraw();
    },
    'index-search': () => void this.searchIndex(),
    'tv-web-player': () => {
      // No field holds this setting: `tvWebPlayerRow` reads it back from storage during the
      // redraw.
      StorageService.setTvWebPlayer(!StorageService.getTvWebPlayer());
      this.redraw();
    },
  };

  constructor(private readonly view: SettingsView) {}

  markup(): SafeMarkup {
    return html`<div class="settings-group" id="advanced-tools">${this.rows()}</div>`;
  }

  /**
   * Runs the action of the element, if it has one, and tells the caller whether the element
   * belonged here. `Object.hasOwn` leaves out names that every object inherits, such as
   * `toString`.
   */
  activate({ id }: HTMLElement): boolean {
    this.actions[id]?.();
    return Object.hasOwn(this.actions, id);
  }

  private redraw(): void {
    this.view.redraw('#advanced-tools', this.rows());
  }

  private rows(): SafeMarkup {
    const toggle = html`<button type="button" class="disclosure" id="settings-advanced"
      data-key="settings-advanced" data-focusable aria-expanded="${this.isOpen}">${translate('settings.advanced')}${raw(
        CHEVRON_LEFT_ICON,
      )}</button>`;
    // The log and the search results stay in their fields while the section is closed, so they are
    // there again when it opens.
    if (!this.isOpen) return toggle;
    const showLog = buttonMarkup('player-log-show', translate('settings.playerLogShow'));
    return html`${toggle}${rowMarkup({ title: translate('settings.playerLog') }, showLog)}
      ${outputMarkup('player-log', this.playerLog)}
      ${tvWebPlayerRow()}
      ${activeXtreamAccount() && this.indexSearch()}`;
  }

  private indexSearch(): SafeMarkup {
    const title = translate('settings.indexSearch');
    const field = textFieldMarkup(html`id="index-query" data-key="index-query"`, {
      value: this.indexQuery,
      placeholder: translate('subtitle.searchTitle'),
      name: title,
    });
    return html`${rowMarkup(
      { title },
      html`${field}${buttonMarkup('index-search', translate('settings.indexSearchRun'))}`,
    )}
    ${outputMarkup('index-results', this.indexResults)}`;
  }

  /**
   * Searches films, then series, and shows both answers together. The account is asked for again
   * because it may have changed since the button was drawn.
   */
  private async searchIndex(): Promise<void> {
    const account = activeXtreamAccount();
    if (!account) return;
    const text = query<HTMLInputElement>('#index-query', this.view.container)?.value.trim() ?? '';
    // Stored before the first wait, so that a search started later can replace it and be noticed
    // below.
    this.indexQuery = text;
    const results = [await searchLines(account, 'movies', text), await searchLines(account, 'series', text)];
    // With "a" asked first and "ab" before its answer came, the first search finds "ab" here and
    // drops its results.
    if (text !== this.indexQuery) return; // asked again meanwhile
    this.indexResults = results.flat().join('\n');
    this.redraw();
  }
}

/** On televisions that play films by their own player. */
function tvWebPlayerRow(): SafeMarkup | null {
  if (!platform.media.avplay) return null;
  const state = translate(StorageService.getTvWebPlayer() ? 'settings.on' : 'settings.off');
  return rowMarkup(
    { title: translate('settings.tvWebPlayer'), hint: translate('settings.tvWebPlayerHint') },
    buttonMarkup('tv-web-player', state),
  );
}

function outputMarkup(id: string, text: string): SafeMarkup {
  return html`<output class="settings-output focus-ring-only" id="${id}" data-key="${id}" data-focusable
    aria-live="polite">${text}</output>`;
}

/** What the index of one kind holds of a text, one line for a title and one for what identifies it. */
async function searchLines(account: PlaylistSource, kind: CatalogKind, text: string): Promise<string[]> {
  const { indexed, totalEntries, totalMatches, matches } = await searchCatalogIndex(account, kind, text);
  if (!indexed) return [`${kind}: ${translate('settings.indexSearchEmpty')}`];
  // Counted from the matches returned; the other two numbers of the summary come from the search
  // itself.
  const visible = matches.filter((match) => match.visible).length;
  const head = translate('settings.indexSearchSummary', {
    matches: totalMatches,
    total: totalEntries,
    visible,
  });
  // An exclamation mark stands before a title that isn't visible, and a space before others keeps
  // the names aligned. A missing `tmdbId` shows as a hyphen.
  const lines = matches.flatMap(({ id, name, categoryName, tmdbId, visible: isVisible }) => [
    `  ${isVisible ? ' ' : '!'} ${name}`,
    `      cat=${categoryName} id=${id} tmdb=${tmdbId || '-'}`,
  ]);
  return [`${kind}: ${head}`, ...(totalMatches ? lines : ['  (no entry in the index contains that text)'])];
}
