/**
 * The subtitles of live streams that a television plays itself, as the manifest names them: the application draws
 * those in WebVTT, the television its own. Televisions only.
 */

import { platform } from '../../platform/platform';
import type { ManifestSubtitle, ManifestTracks } from '../tracks/manifest-tracks';
import { closedCaptionsLabel } from '../tracks/stream-labels';
import { CLOSED_CAPTIONS, markActiveTrack, type TrackOption } from '../tracks/track-options';
import { DashSubs } from './dash-subs';
import { HlsSubs } from './hls-subs';
import type { TelevisionCaptions } from './television-captions';

export class ManifestSubtitles {
  private readonly hlsSubs = new HlsSubs();
  private readonly dashSubs = new DashSubs();
  private manifest: ManifestTracks | null = null;
  /** -1 for none. */
  private shown = -1;
  /**
   * Kept as a promise, so that the module is asked for once and a call made while it loads waits
   * for it. Null until captions are first needed.
   */
  private captions: Promise<TelevisionCaptions> | null = null;

  constructor(private readonly hasCaptions = platform.media.closedCaptionsViaTv) {}

  /** Before every load. */
  clear(): void {
    this.stop();
    this.manifest = null;
    // Nothing to reset if the module was never asked for. Otherwise this runs after the calls that
    // already wait on the same promise.
    void this.captions?.then((captions) => captions.reset());
  }

  apply(manifest: ManifestTracks): void {
    this.manifest = manifest;
  }

  /** The television draws its own tracks all at once, so one stands for them. */
  options(): TrackOption[] {
    const subtitles = this.manifest?.subtitles ?? [];
    const drawnByHost = subtitles.filter(isDrawnByHost);
    // A forced track comes first, then the default, then the first in the manifest. With native
    // tracks at 0 and 2, of which 2 is the default and none is forced, 2 is listed.
    const listed =
      drawnByHost.find(({ isForced }) => isForced) ??
      drawnByHost.find(({ isDefault }) => isDefault) ??
      drawnByHost[0];
    // Filtered after the marking, so that an option keeps its position in the manifest, which
    // `show` takes as its index.
    const options = markActiveTrack(subtitles, this.shown).filter(({ index }) => {
      const subtitle = subtitles[index]!;
      return subtitle === listed || !isDrawnByHost(subtitle);
    });
    const closedCaptions = this.manifest?.closedCaptions ?? [];
    if (!this.hasCaptions || closedCaptions.length === 0) return options;
    const captions = { index: CLOSED_CAPTIONS, name: closedCaptionsLabel(closedCaptions), lang: '' };
    return [{ ...captions, isDefault: false, active: this.shown === CLOSED_CAPTIONS }, ...options];
  }

  show(index: number, video: HTMLVideoElement): void {
    this.stop();
    const { subtitles = [], masterUrl, videoVariantUrl } = this.manifest ?? {};
    const subtitle = subtitles[index];
    // Any other index leaves the -1 that `stop` has just set.
    if (index === CLOSED_CAPTIONS || (subtitle && masterUrl)) this.shown = index;
    // Before the return below, so that choosing nothing, or a WebVTT track, also switches off what
    // the television draws.
    this.switchCaptions(video);
    if (!subtitle || !masterUrl) return;
    const { name, lang, uri, dash } = subtitle;
    // A native DASH track starts neither of the two helpers: the television was told of it by
    // `switchCaptions`.
    if (dash?.kind === 'webvtt') void this.dashSubs.start(video, masterUrl, { name, lang });
    else if (!dash) {
      // Without an address of its own in the manifest, the subtitle is left to `HlsSubs` with just
      // the master playlist to go by.
      const hint = uri ? { subtitleUrl: uri, videoVariantUrl, lang } : undefined;
      void this.hlsSubs.start(video, masterUrl, { name, lang }, hint);
    }
  }

  /** To be called again when the stream plays: before, the television may not know it yet. */
  switchCaptions(video: HTMLVideoElement): void {
    if (!this.hasCaptions || !this.manifest) return;
    const subtitle = this.manifest.subtitles[this.shown];
    // With -1 the lookup gives undefined, which means off.
    const isOn = this.shown === CLOSED_CAPTIONS || (subtitle !== undefined && isDrawnByHost(subtitle));
    this.captions ??= import('./television-captions').then((module) => new module.TelevisionCaptions());
    void this.captions.then((captions) => captions.set(video, isOn));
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
