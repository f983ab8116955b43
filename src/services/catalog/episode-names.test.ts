/*
 * Checks how the code and the title are read from an episode's name, and when a title is dropped
 * because it merely repeats the episode's number.
 */
import { expect, test } from 'vitest';
import { episodeBadge, episodeTitleAfterCode, isGenericEpisodeTitle } from './episode-names';

test.each([
  ['Show · S01E03 · Episode 3', 'S01 · E03', ''],
  ['Show · S01E03 · S01E03 - The Pilot', 'S01 · E03', 'The Pilot'],
  ['Show — S2E10 — Part 3', 'S2 · E10', 'Part 3'],
  ['S02E05', 'S02 · E05', ''],
])('%s', (name, code, title) => {
  expect(episodeBadge({ kind: 'episode', name })).toEqual({ code, title });
});

test('no episode without a code, and none of a film', () => {
  expect(episodeBadge({ kind: 'episode', name: 'Show · S01 E03' })).toBeNull();
  expect(episodeBadge({ kind: 'vod', name: 'Show · S01E03' })).toBeNull();
});

test('the title is what follows the last code', () => {
  // The match is greedy: it runs past s01e02 to the last code and takes the colon after it along.
  expect(episodeTitleAfterCode('EN - Show s01e02 – S01E03: The End ')).toBe('The End');
  expect(episodeTitleAfterCode(' - The End ')).toBe('- The End');
});

test('a title that only counts is none', () => {
  expect(isGenericEpisodeTitle('Episode 5', 5)).toBe(true);
  expect(isGenericEpisodeTitle('Episode 5', 6)).toBe(false);
  // The number agrees, but four words are one too many for a generic title.
  expect(isGenericEpisodeTitle('The Night of 5', 5)).toBe(false);
});
