/*
 * Builds small libraries of titles by hand and checks which collections are found in them, which
 * are pruned, and which the home picks. The place of a title in the list becomes its id and name,
 * so the expected values can be read as indexes. Facts about series, dates and keywords are laid
 * over each title after grouping.
 */
import { expect, test } from 'vitest';
import type { WatchHistoryEntry } from '../../storage/user-data-records';
import { groupTitlesSync, type TitleGroup } from '../title-group';
import {
  buildCollections,
  collectionsContaining,
  pickCollectionRows,
  prunedCollections,
} from './collections';

/** Titles named by their place, from 0. */
const library = (titles: Partial<TitleGroup>[]): TitleGroup[] =>
  titles.map((facts, index) => {
    const id = String(index);
    const [title] = groupTitlesSync([
      ...[{ id, name: id, dedupKey: '', categoryId: '', tmdbId: '', icon: '', ext: '', addedAt: 0 }],
    ]);
    return Object.assign(title!, facts);
  });
const part = (collection: number, popularity = 1) => ({
  ...{ collection, collectionName: `Series ${collection}`, popularity },
});
/**
 * Picking reads nothing of a history entry but `itemId`, so the cast leaves out the rest.
 */
const watched = (itemId: string) => ({ itemId }) as WatchHistoryEntry;

test('titles of one series or universe belong together, the oldest first', () => {
  const mcu = ['marvel cinematic universe (mcu)'];
  // Series 6 is missing from the result, since its second part is unreleased and one title makes
  // no collection. The bare keyword "universe" names none either.
  const groups = library([
    { ...part(5), releaseDate: 20100101, keywords: mcu },
    { ...part(5), year: 2004 },
    { ...part(5), keywords: ['dc extended universe (dceu)'] },
    { ...part(6), keywords: [...mcu, 'monsterverse', 'universe'] },
    { keywords: ['monsterverse', 'dc extended universe (dceu)'], popularity: 9 },
    { ...part(6), unreleased: true },
  ]);
  // Popularity adds up the three most popular titles: both 1 + 9 = 10 at the top, where the key
  // decides, then 3 for Series 5 and 2 for the last. A title without a date stands behind the
  // dated ones.
  expect(
    buildCollections(groups).map(({ name, titles }) => [name, titles.map((t) => t.displayName)]),
  ).toEqual([
    ['DC Extended Universe', ['2', '4']],
    ['Monsterverse', ['3', '4']],
    ['Series 5', ['1', '0', '2']],
    ['Marvel Cinematic Universe', ['0', '3']],
  ]);
  expect(collectionsContaining(groups[2]!, groups).map(({ name }) => name)).toEqual([
    'Series 5',
    'DC Extended Universe',
  ]);
});

test('a series that a universe holds nearly whole is no collection of its own', () => {
  const keywords = ['monsterverse'];
  const groups = library([
    ...[{ ...part(1), keywords }, { ...part(1), keywords }, { ...part(1), keywords }, { keywords }],
    ...[part(2), part(2), { ...part(2), keywords }],
  ]);
  // Series 1 goes because all 3 of its titles are in the larger Monsterverse, and 3 reaches 80% of
  // 3, which is 2.4. Series 2 shares only one and stays.
  expect(prunedCollections(groups, 3).map(({ name }) => name)).toEqual(['Series 2', 'Monsterverse']);
});

test('the home shows what was watched last, then popular ones in turn', () => {
  const groups = library(
    [9, 8, 7, 6].flatMap((series) => Array.from({ length: 4 }, () => part(series, series))),
  );
  const names = (history: string[], day: number) =>
    pickCollectionRows(groups, history.map(watched), day).map(({ name }) => name);
  expect(names([], 0)).toEqual(['Series 9', 'Series 8']);
  // Four collections take turns, so day 3 starts at 3 % 4 = 3, the last one, and wraps round to
  // the first.
  expect(names([], 3)).toEqual(['Series 6', 'Series 9']);
  // Title 15 brings Series 6, 14 adds nothing new, and "gone" is in no title. Three others remain,
  // and 1 % 3 starts at the second of them, Series 8.
  expect(names(['15', '14', 'gone'], 1)).toEqual(['Series 6', 'Series 8']);
  expect(names(['4', '0', '8'], 0)).toEqual(['Series 8', 'Series 9']);
  expect(pickCollectionRows([], [], 5)).toEqual([]);
});
