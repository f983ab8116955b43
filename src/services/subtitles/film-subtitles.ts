/** The subtitles of a film or an episode: the tracks that the element found in the file, and the files beside it. */

import { translate } from '../../i18n/translate';
import { type TrackOption, textTrackOptions } from '../tracks/track-options';
import { AssSubs } from './ass-subs';
import type { SubtitleSidecar } from './sidecar';
import { isAssFormat, isAssSubtitleUrl, type SubtitleCue } from './subtitle-text';
import { VodSubs } from './vod-subs';

/** ASS files are numbered from here, text files from the next; the element's own tracks from 0. */
const ASS_SIDECAR_BASE = 1000;
const TEXT_SIDECAR_BASE = 2000;

export class FilmSubtitles {
  private readonly vodSubs = new VodSubs();
  private readonly assSubs = new AssSubs();
  private sidecars = new Map<number, SubtitleSidecar>();
  /** Tracks of earlier streams: an element keeps those that a script gave it. */
  private earlierTracks = new WeakSet<TextTrack>();

  /** Before every load. */
  clear(video: HTMLVideoElement | null): void {
    this.attach([]);
    const earlier = Array.from(video?.textTracks ?? []);
    for (const track of earlier) track.mode = 'disabled';
    this.earlierTracks = new WeakSet(earlier);
  }

  attach(sidecars: readonly SubtitleSidecar[]): void {
    const isAss = ({ url }: SubtitleSidecar) => isAssSubtitleUrl(url);
    const assFiles = sidecars.filter(isAss);
    const textFiles = sidecars.filter((sidecar) => !isAss(sidecar));
    this.vodSubs.attach(textFiles);
    this.assSubs.attach(assFiles);
    this.sidecars = new Map([
      ...textFiles.map((sidecar, index) => [TEXT_SIDECAR_BASE + index, sidecar] as const),
      ...assFiles.map((sidecar, index) => [ASS_SIDECAR_BASE + index, sidecar] as const),
    ]);
  }

  /** The new file's index. */
  add(sidecar: SubtitleSidecar, format: string): number {
    const index = isAssFormat(format)
      ? ASS_SIDECAR_BASE + this.assSubs.add(sidecar)
      : TEXT_SIDECAR_BASE + this.vodSubs.add(sidecar);
    this.sidecars.set(index, sidecar);
    return index;
  }

  /** By index, without those that couldn't be had. */
  get files(): ReadonlyMap<number, SubtitleSidecar> {
    return this.sidecars;
  }

  options(video: HTMLVideoElement): TrackOption[] {
    const own = this.ownTracks(video).map(([option]) => option);
    const files = Array.from(this.sidecars, ([index, { name, lang }]) => ({
      ...{ index, name: name || (lang ? '' : translate('player.subtitles')), lang },
      ...{ isDefault: false, isForced: false, active: index === this.activeFile },
    }));
    return [...own, ...files];
  }

  /** The index of the file that shows or is being loaded; -1 for none. */
  get activeFile(): number {
    if (this.vodSubs.activeIndex >= 0) return TEXT_SIDECAR_BASE + this.vodSubs.activeIndex;
    return this.assSubs.activeIndex >= 0 ? ASS_SIDECAR_BASE + this.assSubs.activeIndex : -1;
  }

  /** Lines of the text file that shows, in its own time. */
  get activeCues(): readonly SubtitleCue[] {
    return this.vodSubs.activeCues;
  }

  /** Any other index than those of the options shows none. False when the file can't be had; it is offered no longer. */
  async show(index: number, video: HTMLVideoElement): Promise<boolean> {
    const isText = index >= TEXT_SIDECAR_BASE;
    const isAss = !isText && index >= ASS_SIDECAR_BASE;
    if (!isText) this.vodSubs.hide();
    if (!isAss) this.assSubs.hide();
    for (const [option, track] of this.ownTracks(video)) {
      track.mode = option.index === index ? 'showing' : 'disabled';
    }
    if (!isText && !isAss) return true;
    const isShown = isText
      ? await this.vodSubs.show(index - TEXT_SIDECAR_BASE, video)
      : await this.assSubs.show(index - ASS_SIDECAR_BASE, video);
    if (!isShown) this.sidecars.delete(index);
    return isShown;
  }

  setOffset(seconds: number): void {
    this.vodSubs.setOffset(seconds);
    this.assSubs.setOffset(seconds);
  }

  owns(track: TextTrack): boolean {
    return this.vodSubs.owns(track);
  }

  private ownTracks(video: HTMLVideoElement): [TrackOption, TextTrack][] {
    return textTrackOptions(video.textTracks)
      .map((option): [TrackOption, TextTrack] => [option, video.textTracks[option.index]!])
      .filter(([, track]) => !this.vodSubs.owns(track) && !this.earlierTracks.has(track));
  }
}
