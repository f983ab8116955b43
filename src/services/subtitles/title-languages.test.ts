/*
 * Checks when a title gets subtitles by itself, and in which order of languages, against the real
 * storage service, which is emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { StorageService } from '../storage/storage-service';
import {
  rememberTitleSubtitleLanguage,
  subtitleLanguagesFor,
  titleSubtitleLanguage,
} from './title-languages';

beforeEach(() => {
  vi.restoreAllMocks();
  StorageService.clearAll();
  StorageService.setSubtitleLanguagePriority(['en', 'de']);
});

test('a title in the language that the viewer reads first gets subtitles only when they ask for them', () => {
  expect(subtitleLanguagesFor('film', 'eng')).toEqual([]);
  expect(subtitleLanguagesFor('film', 'fr')).toEqual(['en', 'de']);
  rememberTitleSubtitleLanguage('film', 'ger');
  // A choice for the title outweighs the language of its sound, and "ger" is stored as "de", which
  // moves to the front without appearing twice.
  expect(subtitleLanguagesFor('film', 'eng')).toEqual(['de', 'en']);
  expect(subtitleLanguagesFor('another', 'eng')).toEqual([]);
  StorageService.setSubtitlesInAudioLanguage(true);
  expect(subtitleLanguagesFor('another', 'eng')).toEqual(['en', 'de']);
});

test('the languages of the last 300 titles are kept', () => {
  for (let title = 0; title <= 300; title++) rememberTitleSubtitleLanguage(`film ${title}`, 'de');
  // The loop stores 301 titles, so the first, "film 0", drops out.
  expect([0, 1, 300].map((title) => titleSubtitleLanguage(`film ${title}`))).toEqual(['', 'de', 'de']);
});
