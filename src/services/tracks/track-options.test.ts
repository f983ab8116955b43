/*
 * Checks how a track is picked from saved choices, defaults and languages, and how options are
 * built from the media element and the manifest. The pickers return an option's index, with -1 for
 * none, so the lists below number their options by position.
 */
import { expect, test } from 'vitest';
import {
  mergeManifestAudioNames,
  pickAudioOption,
  pickSubtitleOption,
  type SavedSubtitle,
  type TrackOption,
  textTrackOptions,
} from './track-options';

function option(index: number, name: string, lang: string, flags: Partial<TrackOption> = {}): TrackOption {
  return { index, name, lang, isDefault: false, active: false, ...flags };
}

const AUDIO = [
  option(0, 'Commentary', 'de'),
  option(1, '', 'en'),
  option(2, 'Main', 'fr', { isDefault: true }),
];

/**
 * Two tracks share a name and two share a language, so neither is enough to tell them apart.
 */
const STEREO = [option(0, 'Stereo', 'en'), option(1, 'Stereo', 'de'), option(2, '', 'de')];

// For "Stereo" in "de", the name alone would give 0, so the pair is tried first. With an empty
// name, the language alone would give 1, but the exact pair gives 2.
test.each([
  ['the default', AUDIO, null, 2],
  ['the first without a default', AUDIO.slice(0, 2), null, 0],
  ['the saved name before the saved language', AUDIO, { name: 'commentary', lang: 'en' }, 0],
  ['the saved language in any case', AUDIO, { name: 'gone', lang: 'EN' }, 1],
  ['the saved language of a name that several have', STEREO, { name: 'Stereo', lang: 'de' }, 1],
  ['the saved track without a name', STEREO, { name: '', lang: 'de' }, 2],
  ['nothing', [], null, -1],
])('audio: %s', (_name, options, saved, index) => {
  expect(pickAudioOption(options, saved)).toBe(index);
});

const SUBTITLES = [
  option(0, 'Forced', 'en', { isForced: true }),
  option(1, 'English', 'eng'),
  option(2, 'Deutsch', 'de'),
];

// In the second row "fr" has no track, so "de" decides, although "en" has two. In the last, the
// saved language beats the viewer's list.
test.each<[name: string, saved: SavedSubtitle | null, languages: string[], index: number]>([
  ['a full track before a forced one', null, ['eng'], 1],
  ['the first language that has any', null, ['fr', 'de', 'en'], 2],
  ['a forced one when no language matches', null, ['fr'], 0],
  ['off, as saved', { off: true, lang: 'de' }, ['en'], -1],
  ['the saved language', { lang: 'de' }, ['en'], 2],
])('subtitles: %s', (_name, saved, languages, index) => {
  expect(pickSubtitleOption(SUBTITLES, saved, languages)).toBe(index);
});

// The metadata and chapters tracks are left out but still take up positions 0 and 2, so the others
// keep 1 and 3. The language "und" becomes empty.
test('tracks of the element keep their place in its whole list', () => {
  const video = document.createElement('video');
  video.addTextTrack('metadata');
  video.addTextTrack('subtitles', 'English', 'en').mode = 'showing';
  video.addTextTrack('chapters');
  video.addTextTrack('captions', '', 'und');
  expect(textTrackOptions(video.textTracks)).toMatchObject([
    { index: 1, name: 'English', lang: 'en', active: true },
    { index: 3, name: '', lang: '', active: false },
  ]);
});

test('the manifest names the tracks only when it lists as many', () => {
  const names = [{ name: 'Deutsch', lang: '', isDefault: false }];
  expect(mergeManifestAudioNames([option(0, '', 'ger')], names)).toMatchObject([
    { name: 'Deutsch', lang: 'ger' },
  ]);
  // One name for three tracks can't be matched up, so the very same array comes back.
  expect(mergeManifestAudioNames(AUDIO, names)).toBe(AUDIO);
});
