/** The sound tracks of what plays: their list, the one chosen by default, and the viewer's own choice. */

import { languageCodes, toIso6391 } from '../languages/iso-639';
import { viewerLanguages } from '../languages/viewer-languages';
import { StorageService } from '../storage/storage-service';
import type { ManifestAudio } from '../tracks/manifest-tracks';
import {
  type ElementAudioTrack,
  matchesTrackChoice,
  mergeManifestAudioNames,
  nativeAudioOptions,
  pickAudioOption,
  pickByLanguagePriority,
  type TrackOption,
} from '../tracks/track-options';
import { type PlayedItem, preferenceKey, trackChoiceKeys, widerChoiceKey } from './played-item';

declare global {
  interface HTMLMediaElement {
    /** Only where the host tells a file's sound tracks apart. */
    readonly audioTracks?: EventTarget & ArrayLike<ElementAudioTrack>;
  }
}

/** What the stream loader answers about the sound of the engine in use. */
export interface EngineAudio {
  isMseActive(): boolean;
  mseAudioOptions(): TrackOption[];
  setMseAudioTrack(index: number): boolean;
}

/** The languages in which a film is heard by default: its own, then those that the viewer understands. */
function wantedLanguages(originalLanguage = ''): string[] {
  return languageCodes([originalLanguage, ...viewerLanguages()]);
}

/**
 * What will be heard of a film before anybody chooses, for who must know it before it plays.
 * @param languages of its sound tracks; empty when nobody has looked
 */
export function expectedAudioLanguage(languages: readonly string[], originalLanguage = ''): string {
  const there = languages.map(toIso6391);
  const heard = wantedLanguages(originalLanguage).find((language) => there.includes(language));
  return heard ?? (there[0] || originalLanguage);
}

/** What programs that write files call a track nobody named: "SoundHandler". */
const MUXER_NAME = /^.*handler$/i;

export class AudioChoice {
  /** Sound tracks that a manifest names, where the host plays it itself. */
  manifestAudio: readonly ManifestAudio[] = [];

  constructor(
    private readonly engine: EngineAudio,
    private readonly played: PlayedItem,
  ) {}

  /** Those that can be played. */
  options(): TrackOption[] {
    if (this.engine.isMseActive()) return this.engine.mseAudioOptions();
    const options = nativeAudioOptions(this.played.getVideoElement()?.audioTracks ?? []);
    const named = options.map((option) => ({ ...option, name: option.name.replace(MUXER_NAME, '') }));
    return mergeManifestAudioNames(named, this.manifestAudio);
  }

  /** Those that can't be played stand in the list, too. */
  listed(): (TrackOption & { available: boolean })[] {
    const options = this.options();
    if (this.manifestAudio.length <= options.length) {
      return options.map((option) => ({ ...option, available: true }));
    }
    return this.manifestAudio.map((rendition, index) => ({
      ...{ ...rendition, index },
      ...{ active: options[index]?.active ?? false, available: index < options.length },
    }));
  }

  /** The language that is heard, as far as it is known. */
  language(): string {
    const heard = this.listed().find(({ active }) => active)?.lang;
    return heard || (this.played.getVod()?.originalLanguage ?? '');
  }

  applyDefault(): void {
    const options = this.options();
    if (options.length < 2) return;
    const choice = this.choose(options);
    if (!options.find((option) => option.index === choice)?.active) this.play(choice);
  }

  /** The track that plays now and is remembered; null when it can't be played. */
  select(index: number): TrackOption | null {
    const option = this.listed().find((candidate) => candidate.index === index);
    if (!option?.available || !this.play(index)) return null;
    for (const key of trackChoiceKeys(this.played)) {
      StorageService.setAudioPref(key, { name: option.name, lang: option.lang });
    }
    return option;
  }

  /** The remembered choice, a film's original language or one the viewer speaks, the stream's own default. */
  private choose(options: readonly TrackOption[]): number {
    const { played } = this;
    const saved = StorageService.getAudioPref(preferenceKey(played), widerChoiceKey(played));
    if (options.some((option) => matchesTrackChoice(option, saved))) return pickAudioOption(options, saved);
    const item = played.getVod();
    if (!item) return pickAudioOption(options);
    const inLanguage = pickByLanguagePriority(options, wantedLanguages(item.originalLanguage));
    return inLanguage >= 0 ? inLanguage : pickAudioOption(options);
  }

  /** False when the track can't be played. */
  private play(index: number): boolean {
    if (this.engine.isMseActive()) return this.engine.setMseAudioTrack(index);
    const tracks = Array.from(this.played.getVideoElement()?.audioTracks ?? []);
    if (!tracks[index]) return false;
    tracks[index].enabled = true; // before the others go off: a film without any sound track stops
    for (const [position, track] of tracks.entries()) track.enabled = position === index;
    return true;
  }
}
