/** Makes the pictures that show where the viewer is seeking to, while a title's page is looked at. */

import { choosePreviewVersion, type PreviewCandidate } from '../../../services/media/preview-choice';
import {
  aliasPreviewStrip,
  type PreviewStripHandle,
  startPreviewStrip,
} from '../../../services/media/preview-strips';

export class PreviewPrefetch {
  private build: { key: string; handle: PreviewStripHandle | null } | null = null;

  get active(): boolean {
    return this.build?.handle?.active ?? false;
  }

  /**
   * Any copy of the same length will do; the one that plays finds the pictures under its own key. A build that still
   * fits goes on.
   * @param own the copy that plays
   * @param copies with that one
   * @param onUnavailable this file gives no pictures: another may
   * @returns the copy whose pictures are being made from now on; null when nothing new began
   */
  start(
    own: PreviewCandidate,
    copies: readonly PreviewCandidate[],
    resumeSecs: number,
    onUnavailable: () => void,
  ): PreviewCandidate | null {
    const running = this.active ? this.build!.key : '';
    const chosen = choosePreviewVersion(own, copies, running);
    if (!chosen) {
      void this.stop();
      return null;
    }
    aliasPreviewStrip(own.key, chosen.key);
    if (running === chosen.key) return null;
    void this.stop();
    const build = { key: chosen.key, handle: null as PreviewStripHandle | null };
    this.build = build;
    build.handle = startPreviewStrip(chosen.key, chosen.url, resumeSecs, () => {
      if (this.build === build) onUnavailable();
    });
    return build.handle && chosen;
  }

  /** Completes when nothing is read any more. */
  async stop(): Promise<void> {
    const { build } = this;
    this.build = null;
    await build?.handle?.stop();
  }
}
