/** The copies of a title: which one is best, which one shows, and which the viewer never wants to see. */

import type { CatalogIndexEntry } from '../../../services/catalog/catalog-entry';
import type { TitleGroup } from '../../../services/catalog/title-group';
import type { VersionProbeItem } from '../../../services/media/version-facts';
import type { SafeMarkup } from '../../toolkit/html';
import type { CatalogHost, Overlay, VersionsPart } from '../catalog-host';

export class VersionChoice implements VersionsPart {
  readonly overlay: Overlay = { visible: false, handleAction: () => false };

  constructor(private readonly host: CatalogHost) {}

  bestVersion(group: TitleGroup): CatalogIndexEntry | null {
    return group.versions[0] ?? null;
  }
  async openGroup(group: TitleGroup): Promise<void> {
    const { account, kind, page } = this.host;
    const best = this.bestVersion(group);
    if (!account || !best) return;
    this.host.currentGroup = group;
    await page.openDetail(kind.itemFromIndex(account.id, best));
  }
  async openVersion(_id: string): Promise<void> {}
  versionsBlock(_activeId: string): SafeMarkup | null {
    return null;
  }
  select(_element: HTMLElement): boolean {
    return false;
  }
  versionOrder(activeId: string): readonly string[] {
    return [activeId];
  }
  async probeCurrentGroupVersions(
    _group: TitleGroup,
    _signal: AbortSignal,
    onProbed: () => void,
  ): Promise<void> {
    onProbed();
  }
  async runVersionProbe(
    _group: TitleGroup,
    _items: readonly VersionProbeItem[],
    _signal: AbortSignal,
    onProbed: () => void,
  ): Promise<void> {
    onProbed();
  }
  markVersionsScanning(_group: TitleGroup | null, _isDrawn: boolean): void {}
}
