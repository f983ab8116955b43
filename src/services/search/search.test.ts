/*
 * Pins down the matching rules beneath the search, without a worker or a session. The tests go
 * from folding text and splitting a query, through comparing single words, to the order in which
 * whole names and records with several fields are returned. Most of them fix an order or a score,
 * so a change to the ranking shows up here first.
 */
import { expect, test } from 'vitest';
import { buildFieldDocuments, searchChannelsLocally, searchFieldIndex } from './field-search';
import { buildNameIndex, buildNameIndexSlices, searchNameIndex } from './name-search';
import { foldText, stripAllMarks } from './text-fold';
import { isOneEditApart, queryTokens, tokenMatchScore, withSynonyms } from './token-match';

const names = (texts: string[]) => buildNameIndex(texts.map((name) => ({ name })));
const found = (texts: string[], query: string, limit = 10) =>
  searchNameIndex(names(texts), query, limit).items.map(({ name }) => name);

test('folding drops Latin accents and case, and nothing else', () => {
  expect(foldText('CAFÉ Straße')).toBe('cafe straße');
  // The word carries an Arabic vowel mark: folding must keep it, while `stripAllMarks` takes it
  // off.
  const vowelled = 'كِتاب';
  expect(foldText(vowelled)).toBe(vowelled);
  expect(stripAllMarks(vowelled)).toBe('كتاب');
});

test('a query of stop words only looks for all of them', () => {
  // Both words are stop words, and dropping them would leave nothing to look for. In the next
  // query one other word remains, so the stop words go.
  expect(queryTokens('Show channels')).toEqual(['show', 'channels']);
  expect(queryTokens('show me football')).toEqual(['football']);
});

test.each([
  ['abcd', 'abcd', true],
  ['abcd', 'abdc', true], // neighbours swapped
  ['abcd', 'abc', true],
  ['abcd', 'xabcd', true],
  ['abcd', 'abxd', true],
  ['abcd', 'axcx', false],
  ['abcd', 'ab', false],
])('%s and %s are one edit apart: %s', (a, b, expected) => {
  expect(isOneEditApart(a, b)).toBe(expected);
  // The relation must hold both ways: a letter missing from one word is a letter too many in the
  // other.
  expect(isOneEditApart(b, a)).toBe(expected);
});

// A beginning (1) beats a slip (2), though "footbal" is also just one letter short. "kids" reaches
// "cartoon" as a synonym, and a word that merely begins with the synonym scores one worse.
test.each([
  ['footbal', 'football', 1],
  ['fotball', 'football', 2],
  ['kids', 'cartoon', 4],
  ['kids', 'cartoonish', 5],
  ['sky', 'ski', 255], // too short for a slip
])('%s finds %s with score %i', (token, word, score) => {
  expect(tokenMatchScore(withSynonyms(token), word)).toBe(score);
});

test('names: whole, start, start of a word, inside a word, then single words', () => {
  // Acorn comes before both Unicorns despite its later place in the list. Those two are equally
  // long with the match at the same position, so they keep the list order. "A Crn" lacks the query
  // and is found only as a slip, after all that contain it.
  const list = ['The Unicorn', 'One Unicorn', 'Cornflakes', 'Corn', 'Pop Corn', 'Acorn', 'A Crn'];
  expect(found(list, 'corn')).toEqual([
    'Corn',
    'Cornflakes',
    'Pop Corn',
    'Acorn',
    'The Unicorn',
    'One Unicorn',
    'A Crn',
  ]);
});

test('each of several names joined in a title counts like a title of its own', () => {
  // The second part is the whole query, which beats a longer name that merely starts with it.
  expect(found(['The Movie Maker', 'Le Film / The Movie'], 'the movie')[0]).toBe('Le Film / The Movie');
  expect(found(['BBC One HD', 'BBC One / BBC 1'], 'bbc one')[0]).toBe('BBC One / BBC 1');
});

test('popularity decides between equally good names, and an alias finds its title', async () => {
  // The three lists are names, aliases and popularity. "Cold" matches by its alias alone, yet
  // comes first because 9 beats 5 and 1: an alias counts as much as a name here.
  const index = await buildNameIndexSlices(['Heat', 'Heat', 'Cold'], ['', '', 'Heat'], [1, 5, 9]);
  expect(searchNameIndex(index, 'heat', 10).items).toEqual([2, 1, 0]);
});

test('fields: an earlier field wins, and ties keep the list order', () => {
  const channels = [
    { name: 'Alpha', group: 'Sport' },
    { name: 'Sport', group: 'News' },
    { name: 'Beta', group: 'Sport' },
    { name: 'Gamma', group: 'Kids', sourceName: 'Sport' },
    { name: 'Football', group: '' },
  ];
  const order = searchChannelsLocally(channels, 'sport').map(({ name }) => name);
  // Football doesn't contain the query, so it comes after every record that does, even those with
  // the hit in a later field.
  expect(order).toEqual(['Sport', 'Alpha', 'Beta', 'Gamma', 'Football']);
});

test('says that there may be more once the limit is reached', () => {
  const items = Array.from({ length: 50 }, (_, i) => (i < 10 ? `match ${i}` : `other ${i}`));
  const documents = buildFieldDocuments(items, (item) => [item]);
  // Exactly ten match and the limit is ten. With single words allowed, the other 40 might still
  // match, so the answer is true; without them, 10 > 10 is false. A limit of five leaves known
  // matches out, which makes it true either way.
  expect(searchFieldIndex(documents, 'match', 10).hasMore).toBe(true);
  expect(searchFieldIndex(documents, 'match', 10, false).hasMore).toBe(false);
  expect(searchFieldIndex(documents, 'match', 5, false)).toEqual({ items: items.slice(0, 5), hasMore: true });
  expect(searchFieldIndex(documents, '  ', 10)).toEqual({ items: [], hasMore: false });
});
