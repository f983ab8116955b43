/** A film or episode whose subtitles are looked for: the languages that the viewer wants, and the files that have them. */

import { languageCodes } from '../../../services/languages/iso-639';
import { StorageService } from '../../../services/storage/storage-service';
import type { EmbeddedSubtitleCandidate } from '../../../services/subtitles/embedded-subtitles';
import { subtitleLanguagesFor, titleSubtitleLanguage } from '../../../services/subtitles/title-languages';

export interface SubtitleCopy extends EmbeddedSubtitleCandidate {
  /** Of the texts in the file; null while nobody has looked into it. */
  languages: readonly string[] | null;
}

/** The film or episode, as its page knows it at the moment. */
export interface SubtitledTitle {
  /** Where its texts are stored: its `embeddedSubtitleKey`. */
  key: string;
  /** Where the viewer's choice of a language is: a film's is the same, episodes have their series'. */
  languageKey: string;
  /** What the viewer will hear, as far as it is known. */
  heardLanguage: string;
  /** Its Matroska files; the one that plays comes first. */
  copies: readonly SubtitleCopy[];
  /** Before the line about the file: "S1E2: ". */
  lead?: string;
  /** Said when no file has a language of the viewer; without it nothing is said. */
  noneText?: string;
}

/** Only out of such a file texts are read. */
export function isMatroska({ containerExtension }: { containerExtension: string }): boolean {
  return containerExtension.toLowerCase() === 'mkv';
}

/** What a read looks for: the language chosen for this title and no other, else the viewer's languages. */
export function askedLanguages({ languageKey }: SubtitledTitle): string[] {
  const chosen = titleSubtitleLanguage(languageKey);
  return languageCodes(chosen ? [chosen] : StorageService.getSubtitleLanguagePriority());
}

/** None when the viewer understands the title. */
export function unaskedLanguages({ languageKey, heardLanguage }: SubtitledTitle): string[] {
  return languageCodes(subtitleLanguagesFor(languageKey, heardLanguage));
}

export function fileLanguages({ copies }: SubtitledTitle): string[] {
  return languageCodes(copies.flatMap(({ languages }) => languages ?? []));
}

/** Somebody has looked into every file. */
export function isComplete({ copies }: SubtitledTitle): boolean {
  return copies.every(({ languages }) => languages !== null);
}

export function languageChoices(title: SubtitledTitle): string[] {
  const there = fileLanguages(title);
  return languageCodes(StorageService.getSubtitleLanguagePriority()).filter((code) => there.includes(code));
}

/** The lowest place that one of the languages has among the wanted ones, or infinity. */
export function bestPlace(wanted: readonly string[], languages: readonly string[]): number {
  const there = languageCodes(languages);
  const place = wanted.findIndex((code) => there.includes(code));
  return place < 0 ? Infinity : place;
}

export function bestPossibleRank(title: SubtitledTitle, wanted: readonly string[]): number {
  const best = isComplete(title) ? bestPlace(wanted, fileLanguages(title)) : 0;
  return best === Infinity ? 0 : best;
}

/** The best language first, then files nobody has looked into; without those that can't help. */
export function byLanguage(copies: readonly SubtitleCopy[], wanted: readonly string[]): SubtitleCopy[] {
  if (wanted.length === 0) return [];
  return copies
    .map((copy) => ({
      copy,
      place: copy.languages ? bestPlace(wanted, copy.languages) : wanted.length,
    }))
    .filter(({ place }) => place < Infinity)
    .sort((a, b) => a.place - b.place)
    .map(({ copy }) => copy);
}
