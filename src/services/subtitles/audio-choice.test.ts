/*
 * Pins which language is expected to be heard: the film's original, then the viewer's, then the
 * first track's.
 */
import { afterEach, expect, test } from 'vitest';
import { StorageService } from '../storage/storage-service';
import { expectedAudioLanguage } from './audio-choice';

afterEach(() => localStorage.clear());

// "ger" and "fre" match neither wanted language, so the first track wins, as "de".
test.each([
  [['eng', 'ger', 'nor'], 'no', 'no'],
  [['ger', 'eng'], 'no', 'en'], // the viewer's own
  [['ger', 'fre'], 'en', 'de'],
  [['und'], 'en', 'en'],
  [[], 'en', 'en'],
  [['eng'], undefined, 'en'],
] as const)('of a film with %j, originally %s, %s is heard', (languages, original, heard) => {
  StorageService.setSubtitleLanguagePriority(['en']);
  expect(expectedAudioLanguage(languages, original)).toBe(heard);
});
