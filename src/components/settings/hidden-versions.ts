/** The versions of films and series that the viewer doesn't want to see; choosing one shows it again at once. */

import { translate } from '../../i18n/translate';
import { type PlaylistSource, sourceDisplayName } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import { query } from '../toolkit/elements';
import { controlButtonMarkup } from '../toolkit/form-controls';
import { html, type SafeMarkup } from '../toolkit/html';
import type { SpatialNavigator } from '../toolkit/spatial-navigator';
import { showToast } from '../toolkit/toast';
import { rowMarkup } from './setting-row';

/**
 * The outer element from `markup` stays in the page, and `activate` replaces just what is inside
 * it, so it can be found again after each press.
 */
export class HiddenVersions {
  constructor(private readonly nav: SpatialNavigator) {}

  markup(): SafeMarkup {
    return html`<div id="hidden-versions">${hiddenVersionsRow()}</div>`;
  }

  activate({ dataset }: HTMLElement): boolean {
    if (dataset.unhideVersion === undefined) return false;
    // The key is account, bar, tag, cut at the last bar: "a|b|4K" gives account "a|b" and tag
    // "4K". An account id may therefore hold a bar, but a tag must not.
    const end = dataset.unhideVersion.lastIndexOf('|');
    const account = dataset.unhideVersion.slice(0, end);
    const tag = dataset.unhideVersion.slice(end + 1);
    const others = StorageService.getHiddenVersionTags(account).filter((hidden) => hidden !== tag);
    StorageService.setHiddenVersionTags(account, others);
    const row = query('#hidden-versions', this.nav.container)!;
    // This removes the chip that was pressed, and the focus with it. The next line therefore moves
    // the focus to the first chip left, or to the catalog's home setting when none is.
    row.innerHTML = hiddenVersionsRow().value;
    this.nav.focus(query('[data-unhide-version]', row) ?? query('#catalog-home [data-focusable]'));
    showToast(translate('settings.versionShownAgain', { tag }));
    return true;
  }
}

function hiddenVersionsRow(): SafeMarkup {
  // Tags are kept per account, so the same tag hidden in two accounts gives two chips. With
  // several accounts each chip also bears its account's name, to tell them apart.
  const accounts = StorageService.getPlaylists().filter(({ source }) => source === 'xtream');
  const chips = accounts.flatMap((account) =>
    StorageService.getHiddenVersionTags(account.id).map((tag) => chip(account, tag, accounts.length > 1)),
  );
  const hint = translate(chips.length > 0 ? 'settings.hiddenVersionsHint' : 'settings.hiddenVersionsNone');
  return rowMarkup({ title: translate('settings.hiddenVersions'), hint }, html`${chips}`);
}

function chip(account: PlaylistSource, tag: string, isNamed: boolean): SafeMarkup {
  const key = `${account.id}|${tag}`;
  const label = `${tag}${isNamed ? ` · ${sourceDisplayName(account)}` : ''} ✕`;
  return controlButtonMarkup(html`data-key="unhide:${key}" data-unhide-version="${key}"`, label);
}
