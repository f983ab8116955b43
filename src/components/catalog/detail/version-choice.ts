/** The copies of a title: which one is best, which one shows, and which the viewer never wants to see. */

import { CONFIG } from '../../../config/config';
import { translate } from '../../../i18n/translate';
import type { CatalogCategory, CatalogIndexEntry } from '../../../services/catalog/catalog-entry';
import { distinctVersions, type TitleGroup } from '../../../services/catalog/title-group';
import { isUhdVersion, uhdCategoryIds } from '../../../services/catalog/version-filters';
import { hiddenVersionTest } from '../../../services/catalog/visible-index';
import { toIso6391 } from '../../../services/languages/iso-639';
import { viewerLanguages } from '../../../services/languages/viewer-languages';
import {
  isCurrentVersionFacts,
  probeVersionFacts,
  type VersionProbeItem,
} from '../../../services/media/version-facts';
import { usageEvents } from '../../../services/reporting/usage-events';
import { StorageService } from '../../../services/storage/storage-service';
import { EYE_OFF_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { CatalogHost, Overlay, VersionsPart } from '../catalog-host';
import { HiddenVersionsPicker, versionTags } from './hidden-versions-picker';
import { versionButton, versionsCollapsed } from './version-buttons';
import { inHeldOrder, rankVersions, type VersionInfo } from './version-ranking';

/** The title whose copies are being read. Meanwhile its buttons keep the places that they had at first. */
interface Scan {
  groupKey: string;
  /**
   * Null until inSteadyOrder first runs during the scan, which fills it with the ids as they rank
   * at that moment.
   */
  order: readonly string[] | null;
}

/**
 * Keeps two questions apart: ranked says which copy is best right now, inSteadyOrder says where
 * its button stands. Reading the files changes the facts with every result, so the buttons are
 * held in place until the scan ends. Then the page redraws in the new ranking and may move on to
 * the new best copy. The group itself lives in the host; the fields here hold the copy that shows,
 * what the viewer did and the running scan.
 */
export class VersionChoice implements VersionsPart {
  readonly overlay: Overlay;
  private readonly hiding: HiddenVersionsPicker;
  /** The copy whose page shows. */
  private activeId = '';
  /** What the viewer did on the page of the title with this key. */
  private viewer = { groupKey: '', hasPicked: false, hasExpanded: false };
  /**
   * Compared by identity: beginScan makes a new object each time, so a probe can tell at its end
   * whether the mark is still its own.
   */
  private scan: Scan | null = null;
  private uhdCategories: { of: readonly CatalogCategory[]; ids: ReadonlySet<string> } = {
    of: [],
    ids: new Set(),
  };

  constructor(private readonly host: CatalogHost) {
    this.hiding = new HiddenVersionsPicker(host, {
      onChanged: (group, versions) => void this.showOnly(group, versions),
    });
    this.overlay = this.hiding.overlay;
  }

  // Opening

  bestVersion(group: TitleGroup): CatalogIndexEntry | null {
    // Without an account nothing can be ranked, so the first copy listed stands in. Null is left
    // for a group with no copies.
    return this.ranked(group)[0]?.entry ?? group.versions[0] ?? null;
  }

  async openGroup(group: TitleGroup): Promise<void> {
    const { account, kind, page } = this.host;
    if (!account) return;
    usageEvents.track('title_open', kind.catalogKind);
    // Hidden copies leave the group before the ranking, so that neither the best copy nor the
    // buttons come from them. When all are hidden there is no best one, and the host keeps the
    // group it had.
    const isHidden = hiddenVersionTest(account.id);
    const versions = group.versions.filter((copy) => !isHidden(copy));
    const shown = versions.length < group.versions.length ? { ...group, versions } : group;
    const best = this.bestVersion(shown);
    if (!best) return;
    // Set before the page opens, because versionsBlock reads the group from the host.
    this.host.currentGroup = shown;
    this.activeId = best.id;
    // Opening the title anew lets a better copy take over once more. What was expanded stays so
    // while the key is the same.
    this.viewerOn(shown).hasPicked = false;
    await page.openDetail(kind.itemFromIndex(account.id, best));
  }

  /** @param isPicked by the viewer: no other copy takes its place then */
  private async openVersion(id: string, isPicked = true): Promise<void> {
    const { account, currentGroup: group, kind, page } = this.host;
    const version = group?.versions.find((copy) => copy.id === id);
    if (!account || !group || !version) return;
    if (isPicked) this.viewerOn(group).hasPicked = true;
    this.activeId = id;
    await page.openDetail(kind.itemFromIndex(account.id, version));
  }

  // The block on a title's page

  versionsBlock(activeId: string): SafeMarkup | null {
    this.activeId = activeId;
    const { currentGroup: group } = this.host;
    const versions = group ? this.inSteadyOrder(group) : [];
    if (!group || versions.length === 0) return null;
    const isCollapsed = versionsCollapsed(versions.length, this.viewerOn(group).hasExpanded);
    const shown = isCollapsed ? versions.slice(0, CONFIG.XTREAM.VERSIONS_COLLAPSED_COUNT) : versions;
    const languages = {
      viewerLanguages: viewerLanguages(),
      subtitleLanguages: StorageService.getSubtitleLanguagePriority().map(toIso6391),
    };
    // The first button carries the recommendation unless its copy is unavailable. As those rank
    // last, outside a scan that means that no copy is available and none is recommended.
    const buttons = shown.map((version, place) =>
      versionButton(version, {
        isActive: version.entry.id === activeId,
        isRecommended: place === 0 && !version.isUnavailable,
        ...languages,
      }),
    );
    const isScanned = this.scan?.groupKey === group.key;
    return html`<section class="detail-versions">
      <header class="detail-versions-head">
        <h2 class="detail-section-title">${translate('catalog.versions')}</h2>
        ${isScanned ? html`<span class="detail-versions-scanning">${translate('catalog.checkingVersions')}</span>` : null}
        ${
          versionTags(group.versions).length > 0
            ? html`<button type="button" class="control-button detail-versions-hide" data-key="ver-hide"
                data-action="hide-versions" data-focusable>${raw(EYE_OFF_ICON)}${translate('catalog.hideVersions')}</button>`
            : null
        }
      </header>
      <div class="detail-versions-list">${buttons}</div>
      ${
        isCollapsed
          ? html`<button type="button" class="control-button detail-versions-more" data-key="ver-more"
              data-action="versions-more" data-focusable>${translate('catalog.moreVersions', {
                count: versions.length - shown.length,
              })}</button>`
          : null
      }
    </section>`;
  }

  /**
   * A version id wins over an action. False tells the caller that the element is none of these;
   * true comes back at once, while the opening still goes on.
   */
  select({ dataset }: HTMLElement): boolean {
    if (dataset.versionId) void this.openVersion(dataset.versionId);
    else if (dataset.action === 'versions-more') this.expand();
    else if (dataset.action === 'hide-versions') void this.hiding.open();
    else return false;
    return true;
  }

  /**
   * The ids as the buttons stand, with those behind the collapsed part. Without a group or an
   * account the given id is the only entry, so the list is never empty.
   */
  versionOrder(activeId: string): readonly string[] {
    const { currentGroup: group } = this.host;
    const ids = group ? this.inSteadyOrder(group).map(({ entry }) => entry.id) : [];
    return ids.length > 0 ? ids : [activeId];
  }

  /** The focus goes to the first copy that wasn't there. */
  private expand(): void {
    const { container, currentGroup: group, nav, page } = this.host;
    if (group) this.viewerOn(group).hasExpanded = true;
    page.renderDetail();
    const buttons = container.querySelectorAll<HTMLElement>('[data-version-id]');
    // The page must be drawn whole before the query. Places count from 0, so the collapsed count
    // is itself the place of the first new button: if it were 5, the old ones would be 0 to 4.
    // With no button there, the focus stays where it is.
    nav.focus(buttons[CONFIG.XTREAM.VERSIONS_COLLAPSED_COUNT] ?? nav.focused);
  }

  /** After the viewer hid kinds of copies, or wants to see some again. */
  private async showOnly(group: TitleGroup, versions: CatalogIndexEntry[]): Promise<void> {
    const { host } = this;
    if (versions.length === 0) {
      host.onBack();
      return;
    }
    host.home.updateHomeVersions(group.key, versions);
    const changed = { ...group, versions };
    // The page stays when its copy is still among them. Otherwise openGroup chooses a new best one
    // and forgets the viewer's pick.
    if (versions.some(({ id }) => id === this.activeId)) {
      host.currentGroup = changed;
      host.page.renderDetail();
    } else await this.openGroup(changed);
  }

  // Reading the copies' files

  async probeCurrentGroupVersions(
    group: TitleGroup,
    signal: AbortSignal,
    onProbed: () => void,
  ): Promise<void> {
    // Copies with current facts aren't read again. With none left, onProbed runs at once, without
    // a scanning mark and without a change to another copy.
    const items = this.unprobedVersions(group);
    if (items.length > 0) await this.runVersionProbe(group, items, signal, onProbed);
    else onProbed();
  }

  async runVersionProbe(
    group: TitleGroup,
    items: readonly VersionProbeItem[],
    signal: AbortSignal,
    onProbed: () => void,
  ): Promise<void> {
    // Asked again after each wait, as the viewer may have left the page or opened another title
    // meanwhile. Keys are compared, not objects, because hiding copies replaces currentGroup with
    // a new object of the same key.
    const isShown = () =>
      !signal.aborted && this.host.mode === 'detail' && this.host.currentGroup?.key === group.key;
    if (items.length > 0) {
      const scan = this.beginScan(group);
      if (isShown()) this.host.page.renderDetail();
      try {
        await probeVersionFacts(items, signal, () => {
          if (!isShown()) return;
          this.host.page.renderDetail();
          onProbed();
        });
      } finally {
        // This runs after a failed probe too. A later scan may have taken the field, and its mark
        // must stay. The field is cleared before the redraw, so that the buttons then take their
        // final order.
        if (this.scan === scan) this.scan = null;
        if (isShown()) this.host.page.renderDetail();
      }
    }
    if (!isShown()) return;
    // Once more after the last result, and also when there was nothing to read. The better copy is
    // looked for last, when the new facts can count.
    onProbed();
    await this.showRecommended();
  }

  /**
   * Shows the scanning mark ahead of a probe, which then takes over the order held for the same
   * title. Null ends the mark, whichever title it belongs to.
   */
  markVersionsScanning(group: TitleGroup | null, isDrawn: boolean): void {
    if (!group && !this.scan) return;
    if (group) this.beginScan(group);
    else this.scan = null;
    if (isDrawn) this.host.page.renderDetail();
  }

  private beginScan({ key }: TitleGroup): Scan {
    // A second scan of the same title inherits the order, so the buttons don't jump between the
    // two. Another title starts without one.
    const scan = { groupKey: key, order: this.scan?.groupKey === key ? this.scan.order : null };
    this.scan = scan;
    return scan;
  }

  /** The copy whose page shows comes first: it is the one that may play next. */
  private unprobedVersions(group: TitleGroup): VersionProbeItem[] {
    const { account, kind } = this.host;
    if (!account) return [];
    const isActive = ({ id }: CatalogIndexEntry) => id === this.activeId;
    // The sort is stable: with c active, a, b, c becomes c, a, b, and the others keep their order.
    const copies = distinctVersions(group.versions).sort((a, b) => Number(isActive(b)) - Number(isActive(a)));
    return copies.flatMap((copy) => {
      const item = kind.itemFromIndex(account.id, copy);
      const url = kind.itemUrl(account, item);
      if (!url || isCurrentVersionFacts(kind.versionFactsForItem(item))) return [];
      return { accountId: account.id, kind: kind.resumeKind, itemId: copy.id, url, label: copy.name };
    });
  }

  private async showRecommended(): Promise<void> {
    const { currentGroup: group } = this.host;
    const best = group && this.bestVersion(group);
    // If copy 1 shows and copy 3 turns out better, copy 3 opens with isPicked false, so a later
    // scan may still change it again. Once the viewer has picked, the page stays with that copy.
    if (best && !this.viewerOn(group).hasPicked && best.id !== this.activeId)
      await this.openVersion(best.id, false);
  }

  private viewerOn({ key }: TitleGroup): VersionChoice['viewer'] {
    // Only one title is remembered, so coming back after another one starts afresh. Callers write
    // to the returned object, which therefore has to be the field itself and not a copy.
    if (this.viewer.groupKey !== key) {
      this.viewer = { groupKey: key, hasPicked: false, hasExpanded: false };
    }
    return this.viewer;
  }

  // Order

  private inSteadyOrder(group: TitleGroup): VersionInfo[] {
    const ranked = this.ranked(group);
    const { scan } = this;
    // Say a, b, c are held and c proves best: the buttons stay a, b, c during the scan, and the
    // first drawing after it gives c, a, b.
    if (scan?.groupKey !== group.key) return ranked;
    scan.order ??= ranked.map(({ entry }) => entry.id);
    return inHeldOrder(ranked, scan.order);
  }

  private ranked(group: TitleGroup): VersionInfo[] {
    const { account, kind, page } = this.host;
    if (!account) return [];
    // With any other filter isUhd is false for every copy, so it decides nothing in the ranking
    // and the category ids aren't looked up.
    const wantsUhd = StorageService.getCatalogResolutionFilter() === '4k';
    const versions = group.versions.map((entry): VersionInfo => {
      const item = kind.itemFromIndex(account.id, entry);
      const facts = kind.versionFactsForItem(item);
      return {
        ...{ entry, facts, resolution: kind.resolutionForItem(item) },
        seasons: page.versionExtent?.(entry.id)?.seasons ?? null,
        isUnavailable: kind.versionUnavailable(account, item),
        isUhd: wantsUhd && isUhdVersion(entry, this.uhdCategoryIds().has(entry.categoryId), facts),
      };
    });
    const { originalLanguage } = group;
    const ranked = rankVersions(versions, { originalLanguage, viewerLanguages: viewerLanguages() });
    // Listed in several categories, a copy counts for what the best of them makes of it.
    const ids = ranked.map(({ entry }) => entry.id);
    // Needs the ranked order, since the first of equal ids stays: of 5, 7, 5 the last goes,
    // because 5 is first found at place 0 and not at 2.
    return ranked.filter((_, place) => ids.indexOf(ids[place]!) === place);
  }

  /** Made once for each list of categories. */
  private uhdCategoryIds(): ReadonlySet<string> {
    const { categories } = this.host.home;
    // Compared by identity, so a list changed in place would keep the old ids. The empty list at
    // the start is an object of its own and matches no other, so the first call builds the set.
    if (this.uhdCategories.of !== categories)
      this.uhdCategories = { of: categories, ids: uhdCategoryIds(categories) };
    return this.uhdCategories.ids;
  }
}
