/** In which languages a film or a series gets subtitles by itself. */

import type { VodPlayback } from '../catalog/vod-playback';
import { entriesOf, isText } from '../json-values';
import { toIso6391 } from '../languages/iso-639';
import { StorageService } from '../storage/storage-service';
import { embeddedSubtitleKey } from './embedded-subtitles';

const CHOSEN_LANGUAGES = 'title_subtitle_language';
const MAX_TITLES = 300;

/** All episodes of a series share a key. A film's is its `embeddedSubtitleKey`. */
export function subtitleTitleKey(
  accountId: string,
  tmdbId: number | undefined,
  seriesItemId: string,
): string {
  return tmdbId ? `show:tmdb:${tmdbId}` : `show:${accountId}:${seriesItemId}`;
}

/** The key of the film, or of the episode's series. */
export function titleKeyOf({ kind, accountId, itemId, searchMeta, watchlistOwner }: VodPlayback): string {
  return kind === 'episode'
    ? subtitleTitleKey(accountId, searchMeta?.tmdbId, watchlistOwner?.itemId ?? itemId)
    : embeddedSubtitleKey(searchMeta?.tmdbId, accountId, itemId);
}

/** The language that the viewer chose for this title, or ''. */
export function titleSubtitleLanguage(titleKey: string): string {
  return chosenLanguages().get(titleKey) ?? '';
}

/** A language that isn't one forgets the choice. */
export function rememberTitleSubtitleLanguage(titleKey: string, language: string): void {
  const chosen = chosenLanguages();
  chosen.delete(titleKey);
  const code = toIso6391(language);
  const kept = code ? [...chosen].slice(1 - MAX_TITLES).concat([[titleKey, code]]) : chosen;
  StorageService.set(CHOSEN_LANGUAGES, Object.fromEntries(kept));
}

/** The title is spoken in the language that the viewer reads first, and they want no subtitles then. */
export function audioCoversSubtitles(titleKey: string, audioLanguage: string): boolean {
  if (StorageService.getSubtitlesInAudioLanguage() || titleSubtitleLanguage(titleKey)) return false;
  const first = toIso6391(StorageService.getSubtitleLanguagePriority()[0] ?? '');
  return first !== '' && first === toIso6391(audioLanguage);
}

/** Most wanted first; empty when the title needs none. */
export function subtitleLanguagesFor(titleKey: string, audioLanguage: string): string[] {
  if (audioCoversSubtitles(titleKey, audioLanguage)) return [];
  const languages = StorageService.getSubtitleLanguagePriority();
  const chosen = titleSubtitleLanguage(titleKey);
  return chosen ? [chosen, ...languages.filter((language) => toIso6391(language) !== chosen)] : languages;
}

function chosenLanguages(): Map<string, string> {
  return new Map(Object.entries(entriesOf(StorageService.get<unknown>(CHOSEN_LANGUAGES, {}), isText)));
}
