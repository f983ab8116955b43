/** Asks which kinds of copies, told by the codes in their names, the viewer never wants to see. */

import { listed } from '../../../i18n/punctuation';
import { translate } from '../../../i18n/translate';
import type { CatalogIndexEntry } from '../../../services/catalog/catalog-entry';
import { getCatalogIndex } from '../../../services/catalog/catalog-index';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { versionTag } from '../../../services/catalog/title-names';
import { hiddenVersionEntries } from '../../../services/catalog/visible-index';
import { createLogger } from '../../../services/log/logger';
import type { PlaylistSource } from '../../../services/sources/playlist-source';
import { StorageService } from '../../../services/storage/storage-service';
import { ChecklistPicker } from '../../toolkit/checklist-picker';
import { showToast } from '../../toolkit/toast';
import type { CatalogHost } from '../catalog-host';

const log = createLogger('Catalog');

export class HiddenVersionsPicker {
  readonly overlay = new ChecklistPicker();

  /** `onChanged` gets all copies of the title that may still be seen; there may be none. */
  constructor(
    private readonly host: CatalogHost,
    private readonly handlers: {
      onChanged(group: TitleGroup, versions: CatalogIndexEntry[]): void;
    },
  ) {}

  async open(): Promise<void> {
    const { account, container, currentGroup: group } = this.host;
    if (!account || !group) return;
    const hidden = await this.hiddenCopies(account, group);
    // Reading the index takes time, in which the viewer may have gone to another title or account;
    // the picker would then ask about the wrong one.
    if (this.host.currentGroup !== group || this.host.account !== account) return;
    if (!container.checkVisibility()) return; // the player or the search took its place
    const ticked = versionTags(hidden);
    // Kinds in sight come first and hidden ones after them, each once. With 4K and HD shown and
    // CAM hidden, the list is 4K, HD, CAM, and only CAM is ticked.
    const offered = [...new Set([...versionTags(group.versions), ...ticked])];
    this.overlay.show({
      title: translate('catalog.hideVersionsTitle'),
      hint: translate('catalog.hideVersionsHint'),
      options: offered.map((tag) => ({ value: tag, label: tag })),
      chosen: ticked,
      doneLabel: translate('liveCountries.done'),
      onDone: (selection, isChanged) => {
        // The account is compared once more, because it may change while the picker is open, and
        // the tags belong to the one it was opened for.
        if (!isChanged || this.host.account !== account) return;
        const nowHidden = selection ?? [];
        storeHiddenTags(account.id, offered, ticked, nowHidden);
        // Keyed by id, so a copy that stands in both lists counts once. The hidden copies take
        // part because unticking their kind brings them back.
        const copies = new Map([...group.versions, ...hidden].map((copy) => [copy.id, copy]));
        // A copy without a tag has no kind that could be ticked, so it stays in sight.
        const shown = [...copies.values()].filter(({ name }) => !nowHidden.includes(versionTag(name)));
        this.handlers.onChanged(group, shown);
      },
    });
  }

  /** Without the index the title's own kinds can still be hidden. */
  private async hiddenCopies(account: PlaylistSource, group: TitleGroup): Promise<CatalogIndexEntry[]> {
    try {
      const index = await getCatalogIndex(account, this.host.kind.catalogKind);
      return hiddenVersionEntries(index, account.id, group);
    } catch (error) {
      log.warn('Hidden copies not read', 'event=catalog.versions.hidden_read_failed', error);
      return [];
    }
  }
}

/** Each once, in the order of the copies. */
export function versionTags(copies: readonly CatalogIndexEntry[]): string[] {
  // Names without a tag drop out here, so the picker offers no blank choice.
  return [...new Set(copies.map(({ name }) => versionTag(name)).filter(Boolean))];
}

/** Kinds that this title doesn't have stay as they were. */
function storeHiddenTags(
  accountId: string,
  offered: readonly string[],
  before: readonly string[],
  now: readonly string[],
): void {
  // With CAM and TS stored, 4K and CAM offered and only 4K ticked, TS stays because it wasn't
  // offered, CAM goes, and 4K is added below.
  const kept = StorageService.getHiddenVersionTags(accountId).filter(
    (tag) => now.includes(tag) || !offered.includes(tag),
  );
  StorageService.setHiddenVersionTags(accountId, [...kept, ...now]);
  const hidden = now.filter((tag) => !before.includes(tag));
  const shown = before.filter((tag) => !now.includes(tag));
  log.info(
    'Version kinds changed',
    'event=catalog.versions.hidden',
    `hidden=${hidden.join(',')}`,
    `shown=${shown.join(',')}`,
  );
  // When some kinds were hidden and others shown again at once, the message names only the hidden
  // ones; the log has both.
  showToast(
    hidden.length > 0
      ? translate('catalog.versionsHidden', { tags: listed(hidden) })
      : translate('settings.versionShownAgain', { tag: listed(shown) }),
  );
}
