/** Audio and subtitle choices: one record for every source they come from, and the rules that pick one. */

import { toIso6391 } from '../languages/iso-639';
import type { ManifestAudio, ManifestSubtitle } from './manifest-tracks';

/** The television's closed captions among the subtitles; -1 is none. What the online search offers stands below. */
export const CLOSED_CAPTIONS = -2;

export interface TrackOption {
  /** The position in the list the option was built from. */
  index: number;
  /** May be empty, like `lang`. */
  name: string;
  lang: string;
  isDefault: boolean;
  /** Subtitles only. */
  isForced?: boolean;
  active: boolean;
}

/** A choice the viewer made earlier. */
export interface SavedTrack {
  name?: string;
  lang?: string;
}

export interface SavedSubtitle extends SavedTrack {
  off?: boolean;
}

/** A track as a playback engine lists it. */
export interface EngineTrack {
  name?: string;
  lang?: string;
  default?: boolean;
  forced?: boolean;
}

/** A track of the media element's own audio track list. */
export interface ElementAudioTrack {
  label: string;
  language: string;
  enabled: boolean;
}

export function toTrackOptions(tracks: readonly EngineTrack[], activeIndex: number): TrackOption[] {
  return tracks.map((track, index) => ({
    ...engineOption(track, index, activeIndex),
    isForced: track.forced === true,
  }));
}

export function hlsAudioOptions(tracks: readonly EngineTrack[], activeIndex: number): TrackOption[] {
  return tracks.map((track, index) => engineOption(track, index, activeIndex));
}

export function markActiveTrack(subtitles: readonly ManifestSubtitle[], activeIndex: number): TrackOption[] {
  return subtitles.map(({ name, lang, isDefault, isForced }, index) => ({
    index,
    name,
    lang,
    isDefault,
    isForced,
    active: index === activeIndex,
  }));
}

/** Subtitle and caption tracks of the element, numbered as in its whole list. */
export function textTrackOptions(tracks: ArrayLike<TextTrack>): TrackOption[] {
  return Array.from(tracks).flatMap((track, index) =>
    track.kind === 'subtitles' || track.kind === 'captions'
      ? {
          index,
          name: track.label,
          lang: knownLanguage(track.language),
          isDefault: false,
          isForced: false,
          active: track.mode === 'showing',
        }
      : [],
  );
}

export function nativeAudioOptions(tracks: ArrayLike<ElementAudioTrack>): TrackOption[] {
  return Array.from(tracks, (track, index) => ({
    index,
    name: track.label,
    lang: knownLanguage(track.language),
    isDefault: track.enabled,
    active: track.enabled,
  }));
}

/** Names the element's audio tracks after the manifest's, where the two lists match in length. */
export function mergeManifestAudioNames(
  options: TrackOption[],
  renditions: readonly ManifestAudio[],
): TrackOption[] {
  if (renditions.length === 0 || renditions.length !== options.length) return options;
  return options.map((option, position) => {
    const { name, lang } = renditions[position]!;
    return { ...option, name: name || option.name, lang: lang || option.lang };
  });
}

/** The saved choice, else the default, else the first; -1 without options. */
export function pickAudioOption(options: readonly TrackOption[], saved?: SavedTrack | null): number {
  const choice = findSaved(options, saved) ?? options.find((option) => option.isDefault) ?? options[0];
  return choice?.index ?? -1;
}

/** The first option in the viewer's order of languages, or -1. */
export function pickByLanguagePriority(
  options: readonly TrackOption[],
  languages: readonly string[],
): number {
  for (const wanted of inLanguages(options, languages)) return wanted[0]!.index;
  return -1;
}

/** The saved choice, else a full track in a wanted language, else a forced one; -1 for no subtitles. */
export function pickSubtitleOption(
  options: readonly TrackOption[],
  saved?: SavedSubtitle | null,
  languages: readonly string[] = [],
): number {
  if (saved?.off) return -1;
  const choice = findSaved(options, saved);
  if (choice) return choice.index;
  for (const wanted of inLanguages(options, languages)) {
    return (wanted.find((option) => !option.isForced) ?? wanted[0]!).index;
  }
  return options.find((option) => option.isForced)?.index ?? -1;
}

export function matchesTrackChoice(option?: TrackOption | null, saved?: SavedTrack | null): boolean {
  return !!option && !!saved && (sameText(saved.name, option.name) || sameText(saved.lang, option.lang));
}

export function matchesSubtitleChoice(option?: TrackOption | null, saved?: SavedSubtitle | null): boolean {
  return !saved?.off && matchesTrackChoice(option, saved);
}

function engineOption(track: EngineTrack, index: number, activeIndex: number): TrackOption {
  return {
    index,
    name: track.name ?? '',
    lang: track.lang ?? '',
    isDefault: track.default === true,
    active: index === activeIndex,
  };
}

/** The very track, as names like "Stereo" stand in several languages; else by name, then by language. */
export function findSaved<T extends Pick<TrackOption, 'name' | 'lang'>>(
  options: readonly T[],
  saved?: SavedTrack | null,
): T | undefined {
  const name = saved?.name?.toLowerCase() ?? '';
  return (
    options.find((option) => sameText(saved?.lang, option.lang) && option.name.toLowerCase() === name) ??
    options.find((option) => sameText(saved?.name, option.name)) ??
    options.find((option) => sameText(saved?.lang, option.lang))
  );
}

/** The options of each wanted language that has any, in the viewer's order. */
function* inLanguages(
  options: readonly TrackOption[],
  languages: readonly string[],
): Generator<TrackOption[]> {
  for (const language of languages) {
    const code = toIso6391(language);
    const matching = code ? options.filter((option) => toIso6391(option.lang) === code) : [];
    if (matching.length > 0) yield matching;
  }
}

function sameText(wanted: string | undefined, text: string): boolean {
  return !!wanted && wanted.toLowerCase() === text.toLowerCase();
}

function knownLanguage(language: string): string {
  return language === 'und' ? '' : language;
}
