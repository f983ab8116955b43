/*
 * Tests the rating badge, the order by rating, the fallback for a broken picture and the
 * shortening of long text. Markup is drawn through morph into real elements and read back from
 * them. The picture and text cases attach theirs to the page, as they need its error events and
 * layout.
 */
import { afterEach, expect, test } from 'vitest';
import { groupTitlesSync, type TitleGroup } from '../../services/catalog/title-group';
import { clampTextToHeight } from '../toolkit/clamp-text';
import { html } from '../toolkit/html';
import { morph } from '../toolkit/morph';
import { sortByRating } from './home/title-grid';
import { ratingBadgeMarkup } from './rating-badge';
import { titleCard } from './title-card';

/**
 * The given facts are laid over a finished title, so nothing derived from the entry, such as its
 * key, is worked out again.
 */
const film = (facts: Partial<TitleGroup>): TitleGroup => {
  const entry = { id: '1', name: 'Dune', categoryId: '', tmdbId: '', dedupKey: '', ext: '', addedAt: 0 };
  return { ...groupTitlesSync([{ ...entry, icon: '' }])[0]!, ...facts };
};

afterEach(() => document.body.replaceChildren());

test.each([
  [7.25, '7.3'],
  [10, '10.0'],
  [0, ''],
  [10.5, ''],
  [Number.NaN, ''],
])('a rating of %d reads "%s"', (voteAverage, text) => {
  const badge = document.createElement('div');
  morph(badge, ratingBadgeMarkup({ voteAverage }));
  expect(badge.textContent).toBe(text);
});

test('by rating, then by votes, then by key; the list itself stays', () => {
  const films = [
    film({ key: 'b' }),
    film({ key: 'a' }),
    film({ key: 'few', voteAverage: 8.1, voteCount: 300 }),
    film({ key: 'many', voteAverage: 8.1, voteCount: 900 }),
  ];
  expect(sortByRating(films).map(({ key }) => key)).toEqual(['many', 'few', 'a', 'b']);
  expect(films[0]?.key).toBe('b');
});

test('a picture that is not there gives way to the first letter, and is not asked for again', async () => {
  const card = document.createElement('div');
  // The error listener sits on the document, so it hears only pictures that are attached to it.
  document.body.append(card);
  const { versions } = film({});
  const broken = film({ versions: [{ ...versions[0]!, icon: 'data:image/png,none' }] });
  const draw = () => morph(card, titleCard(broken, { attributes: html``, isNear: true }));
  draw();
  expect(card.querySelector('img')).not.toBeNull();
  // The error arrives some time after drawing, hence the polling.
  await expect.poll(() => card.querySelector('.poster-initial')?.textContent).toBe('D');
  draw();
  expect(card.querySelector('img')).toBeNull();
});

test('a long text is cut after a whole word, without the comma', () => {
  const box = document.createElement('p');
  // Lines hold 20 characters and are 30px high, so 60 allows two.
  box.style.cssText = 'width:20ch;font:20px/30px monospace;margin:0';
  document.body.append(box);
  expect(clampTextToHeight(box, 'It fits', 60)).toBe('It fits');
  const text = 'one two three, four five, six seven eight nine ten';
  // The second line, "five, six (...)", takes 15 characters; with "seven" it would take 21.
  expect(clampTextToHeight(box, text, 60)).toBe('one two three, four five, six (...)');
  expect(clampTextToHeight(box, text.replace('six', 'unbelievable'), 60)).toBe(
    'one two three, four five (...)',
  );
  expect(box.textContent).toBe('one two three, four five (...)');
});
