/**
 * The audio and subtitle choices of what plays: one list of each, the choice made when a stream's tracks become
 * known, and the viewer's own, which is remembered for the channel or the title.
 *
 * Offers the tracks of the playback engine and of the media element. Sidecar files, online search and subtitles
 * drawn by the application itself aren't there yet: their questions are answered as for a title without any.
 */

import { translate } from '../../i18n/translate';
import type { VodPlayback } from '../catalog/vod-playback';
import { toIso6391 } from '../languages/iso-639';
import type { Channel } from '../playlist/channel';
import { streamKey, urlKey } from '../sources/stream-keys';
import type { SubtitleSize, SubtitleStyle } from '../storage/settings/player-settings';
import { StorageService } from '../storage/storage-service';
import type { ManifestTracks } from '../tracks/manifest-tracks';
import { audioTrackLabel, subtitleTrackName } from '../tracks/stream-labels';
import {
  type ElementAudioTrack,
  matchesTrackChoice,
  nativeAudioOptions,
  pickAudioOption,
  pickByLanguagePriority,
  pickSubtitleOption,
  type TrackOption,
  textTrackOptions,
} from '../tracks/track-options';
import { formatSubtitleOffset } from './subtitle-offset';

declare global {
  interface HTMLMediaElement {
    /** Only where the host tells a file's sound tracks apart. */
    readonly audioTracks?: EventTarget & ArrayLike<ElementAudioTrack>;
  }
}

/** What the stream loader answers about the tracks of the engine in use. */
export interface EngineTracks {
  isMseActive(): boolean;
  mseAudioOptions(): TrackOption[];
  setMseAudioTrack(index: number): boolean;
  mseSubtitleOptions(): TrackOption[];
  setMseSubtitleTrack(index: number): boolean;
}

/** What plays now. */
export interface PlayedItem {
  getVideoElement(): HTMLVideoElement | null;
  getChannel(): Channel | null;
  getVod(): VodPlayback | null;
}

/** One row of the audio or subtitle menu. */
export interface TrackMenuEntry {
  /** Subtitles: the stream's tracks from 0. The menu draws its own row for "off", which is -1. */
  index: number;
  label: string;
  lang: string;
  active: boolean;
  /** False for a track that the stream names but can't play. */
  available: boolean;
  /** A result of the online search. */
  online?: boolean;
  /** Shows more results of its language. */
  more?: boolean;
}

const SUBTITLES_OFF = -1;
/** What programs that write files call a track nobody named: "SoundHandler". */
const MUXER_NAME = /^.*handler$/i;
const SIZES: readonly SubtitleSize[] = ['small', 'medium', 'large', 'xlarge', 'xxlarge'];
const STYLES: readonly SubtitleStyle[] = ['default', 'black', 'yellow'];

export class TrackController {
  constructor(
    private readonly pipeline: EngineTracks,
    private readonly played: PlayedItem,
    private readonly notify: (text: string) => void,
  ) {}

  /** Before every load. */
  resetForLoad(): void {
    this.applySubtitleAppearance();
  }

  /** After the load of a film or an episode has started. */
  attachVod(_item: VodPlayback): void {}

  /** The loader has read a manifest itself, which only televisions need. */
  applyManifest(_tracks: ManifestTracks): void {}

  suspend(): void {}

  stop(): void {}

  getAudioTracks(): TrackMenuEntry[] {
    return this.audioOptions().map((option) => menuEntry(option, audioTrackLabel(option)));
  }

  selectAudioTrack(index: number): void {
    const option = this.audioOptions().find((candidate) => candidate.index === index);
    if (!option || !this.playAudio(index)) return;
    const key = this.preferenceKey();
    if (key) StorageService.setAudioPref(key, { name: option.name, lang: option.lang });
    this.notify(translate('player.switchingAudio', { name: audioTrackLabel(option) }));
  }

  applyNativeAudioSelection(): void {
    if (!this.pipeline.isMseActive()) this.applyAudioDefault();
  }

  applyHlsAudioSelection(): void {
    if (this.pipeline.isMseActive()) this.applyAudioDefault();
  }

  getSubtitleTracks(): TrackMenuEntry[] {
    return this.subtitleOptions().map((option) => menuEntry(option, subtitleTrackName(option)));
  }

  /** True when the menu stays open, because the choice only listed more results. */
  selectSubtitleTrack(index: number): boolean {
    const option = this.subtitleOptions().find((candidate) => candidate.index === index);
    if (!option && index !== SUBTITLES_OFF) return false;
    this.showSubtitles(index);
    const key = this.preferenceKey();
    const choice = { off: !option, name: option?.name ?? '', lang: option?.lang ?? '' };
    if (key) StorageService.setSubtitlePref(key, choice);
    this.notify(
      option
        ? translate('player.subtitlesTrack', { name: subtitleTrackName(option) })
        : translate('player.subtitlesOff'),
    );
    return false;
  }

  /** A film's own tracks; live streams have theirs in the engine. */
  applyNativeSubtitleSelection(): void {
    const item = this.played.getVod();
    if (!item || this.pipeline.isMseActive()) return;
    this.applySubtitleDefault(this.wantedSubtitleLanguages(item));
  }

  applyHlsSubtitleSelection(): void {
    if (this.pipeline.isMseActive()) this.applySubtitleDefault([]);
  }

  /** Televisions forget their own captions with every load. */
  reapplyNativeSubtitleCompositor(): void {}

  /** True when the search found subtitles that the list didn't hold. */
  async loadOnlineChoices(): Promise<boolean> {
    return false;
  }

  /** True while the results of the online search show and take the keys. */
  handleAction(_action: string): boolean {
    return false;
  }

  closeSubtitleSearch(): void {}

  subtitleOffsetState(): { available: boolean; label: string } {
    return { available: false, label: formatSubtitleOffset(0) };
  }

  setSubtitleOffset(_seconds: number): void {}

  openSubtitleOffset(): void {}

  get subtitleOffsetOpen(): boolean {
    return false;
  }

  handleSubtitleOffsetAction(_action: string): void {}

  closeSubtitleOffset(): void {}

  subtitleAppearanceState(): { size: SubtitleSize; style: SubtitleStyle } {
    return { size: StorageService.getSubtitleSize(), style: StorageService.getSubtitleStyle() };
  }

  cycleSubtitleSize(): void {
    StorageService.setSubtitleSize(after(SIZES, StorageService.getSubtitleSize()));
    this.applySubtitleAppearance();
  }

  cycleSubtitleStyle(): void {
    StorageService.setSubtitleStyle(after(STYLES, StorageService.getSubtitleStyle()));
    this.applySubtitleAppearance();
  }

  private audioOptions(): TrackOption[] {
    if (this.pipeline.isMseActive()) return this.pipeline.mseAudioOptions();
    const options = nativeAudioOptions(this.played.getVideoElement()?.audioTracks ?? []);
    return options.map((option) => ({ ...option, name: option.name.replace(MUXER_NAME, '') }));
  }

  private subtitleOptions(): TrackOption[] {
    if (this.pipeline.isMseActive()) return this.pipeline.mseSubtitleOptions();
    const video = this.played.getVideoElement();
    return video && this.played.getVod() ? textTrackOptions(video.textTracks) : [];
  }

  private applyAudioDefault(): void {
    const options = this.audioOptions();
    if (options.length < 2) return;
    const choice = this.chooseAudio(options);
    if (!options.find((option) => option.index === choice)?.active) this.playAudio(choice);
  }

  /** The remembered choice, a film's original language or one the viewer speaks, the stream's own default. */
  private chooseAudio(options: readonly TrackOption[]): number {
    const saved = StorageService.getAudioPref(this.preferenceKey(), this.legacyPreferenceKey());
    if (options.some((option) => matchesTrackChoice(option, saved))) return pickAudioOption(options, saved);
    const item = this.played.getVod();
    if (!item) return pickAudioOption(options);
    const spoken = StorageService.getAudioLanguages() ?? StorageService.getSubtitleLanguagePriority();
    const inLanguage = pickByLanguagePriority(options, [item.originalLanguage ?? '', ...spoken]);
    return inLanguage >= 0 ? inLanguage : pickAudioOption(options);
  }

  /** False when the track can't be played. */
  private playAudio(index: number): boolean {
    if (this.pipeline.isMseActive()) return this.pipeline.setMseAudioTrack(index);
    const tracks = Array.from(this.played.getVideoElement()?.audioTracks ?? []);
    if (!tracks[index]) return false;
    tracks[index].enabled = true; // before the others go off: a film without any sound track stops
    for (const [position, track] of tracks.entries()) track.enabled = position === index;
    return true;
  }

  private applySubtitleDefault(languages: readonly string[]): void {
    const options = this.subtitleOptions();
    if (options.length === 0) return;
    const saved = StorageService.getSubtitlePref(this.preferenceKey(), this.legacyPreferenceKey());
    this.showSubtitles(pickSubtitleOption(options, saved, languages));
  }

  private showSubtitles(index: number): void {
    if (this.pipeline.isMseActive()) {
      this.pipeline.setMseSubtitleTrack(index);
      return;
    }
    const tracks = this.played.getVideoElement()?.textTracks;
    if (!tracks) return;
    for (const { index: position } of textTrackOptions(tracks)) {
      tracks[position]!.mode = position === index ? 'showing' : 'disabled';
    }
  }

  /** None for a film that is spoken in the language the viewer reads first, unless they ask for them. */
  private wantedSubtitleLanguages(item: VodPlayback): string[] {
    const languages = StorageService.getSubtitleLanguagePriority();
    if (StorageService.getSubtitlesInAudioLanguage()) return languages;
    const spoken = this.audioOptions().find((option) => option.active)?.lang || item.originalLanguage || '';
    const first = toIso6391(languages[0] ?? '');
    return first && first === toIso6391(spoken) ? [] : languages;
  }

  /** Choices are kept for a channel or for one title. */
  private preferenceKey(): string {
    const item = this.played.getVod();
    if (item) return `vod:${item.accountId}:${item.kind}:${item.itemId}`;
    const channel = this.played.getChannel();
    return channel ? streamKey(channel) : '';
  }

  private legacyPreferenceKey(): string {
    const channel = this.played.getVod() ? null : this.played.getChannel();
    return channel ? urlKey(channel) : '';
  }

  private applySubtitleAppearance(): void {
    const marks = this.played.getVideoElement()?.classList;
    if (!marks) return;
    const { size, style } = this.subtitleAppearanceState();
    for (const name of SIZES) marks.toggle(`subtitle-size-${name}`, name === size);
    for (const name of STYLES) marks.toggle(`subtitle-style-${name}`, name === style);
  }
}

function menuEntry({ index, lang, active }: TrackOption, label: string): TrackMenuEntry {
  return { index, label, lang, active, available: true };
}

function after<T>(choices: readonly T[], current: T): T {
  return choices[(choices.indexOf(current) + 1) % choices.length]!;
}
