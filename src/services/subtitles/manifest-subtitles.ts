/**
 * The subtitles of live streams that a television plays itself, as the manifest names them: the application draws
 * those in WebVTT, the television its own. Televisions only.
 */

import type { ManifestSubtitle, ManifestTracks } from '../tracks/manifest-tracks';
import { markActiveTrack, type TrackOption } from '../tracks/track-options';
import { DashSubs } from './dash-subs';
import { HlsSubs } from './hls-subs';

export class ManifestSubtitles {
  private readonly hlsSubs = new HlsSubs();
  private readonly dashSubs = new DashSubs();
  private manifest: ManifestTracks | null = null;
  /** -1 for none. */
  private shown = -1;

  /** Before every load. */
  clear(): void {
    this.stop();
    this.manifest = null;
  }

  apply(manifest: ManifestTracks): void {
    this.manifest = manifest;
  }

  /** The television draws its own tracks all at once, so one stands for them. */
  options(): TrackOption[] {
    const subtitles = this.manifest?.subtitles ?? [];
    const drawnByHost = subtitles.filter(isDrawnByHost);
    const listed =
      drawnByHost.find(({ isForced }) => isForced) ??
      drawnByHost.find(({ isDefault }) => isDefault) ??
      drawnByHost[0];
    return markActiveTrack(subtitles, this.shown).filter(({ index }) => {
      const subtitle = subtitles[index]!;
      return subtitle === listed || !isDrawnByHost(subtitle);
    });
  }

  show(index: number, video: HTMLVideoElement): void {
    this.stop();
    const { subtitles = [], masterUrl, videoVariantUrl } = this.manifest ?? {};
    const subtitle = subtitles[index];
    if (!subtitle || !masterUrl) return;
    this.shown = index;
    const { name, lang, uri, dash } = subtitle;
    if (dash?.kind === 'webvtt') void this.dashSubs.start(video, masterUrl, { name, lang });
    else if (!dash) {
      const hint = uri ? { subtitleUrl: uri, videoVariantUrl, lang } : undefined;
      void this.hlsSubs.start(video, masterUrl, { name, lang }, hint);
    }
  }

  /** Also while the page is hidden. */
  stop(): void {
    this.hlsSubs.stop();
    this.dashSubs.stop();
    this.shown = -1;
  }

  owns(track: TextTrack): boolean {
    return this.hlsSubs.owns(track) || this.dashSubs.owns(track);
  }

  setOffset(seconds: number): void {
    this.hlsSubs.setOffset(seconds);
    this.dashSubs.setOffset(seconds);
  }
}

function isDrawnByHost({ dash }: ManifestSubtitle): boolean {
  return dash?.kind === 'native';
}
