/*
 * Checks how near titles are to one another by genres, keywords, votes, language and
 * recommendations, and then the personal rows that are built from these scores. The builders below
 * make titles that are alike unless a test says otherwise, so each expected number or order comes
 * from the facts that a test changes. A title's id is also its version's id and its database
 * number, which lets history entries, resume points and recommendations all refer to it by one
 * string.
 */
import { expect, test } from 'vitest';
import type { ResumePoint, WatchHistoryEntry } from '../../storage/user-data-records';
import { runGeneratorSync } from '../../timing/page-turns';
import type { CatalogIndexEntry } from '../catalog-entry';
import type { TitleGroup } from '../title-group';
import {
  becauseYouWatchedRows as becauseSteps,
  continueWatchingRow,
  pickedForYouRow as pickedSteps,
} from './personal-rows';
import {
  affinitiesTo,
  type RecommendationContext,
  similarTitles as similarSteps,
  tasteSources,
} from './recommendations';

/**
 * The real functions are generators that yield between batches; these wrappers run them to their
 * end and hand back the result.
 */
const similarTitles = (...args: Parameters<typeof similarSteps>) => runGeneratorSync(similarSteps(...args));
const pickedForYouRow = (...args: Parameters<typeof pickedSteps>) => runGeneratorSync(pickedSteps(...args));
const becauseYouWatchedRows = (...args: Parameters<typeof becauseSteps>) =>
  runGeneratorSync(becauseSteps(...args));

const context = (more: Partial<RecommendationContext> = {}): RecommendationContext => ({
  ...{ recommended: new Map(), opinions: {}, languages: ['en'], otherKind: [] },
  ...more,
});

/**
 * The average of 6.5 equals the usual rating that `weightedRating` mixes in, so the number of
 * votes doesn't shift the result once there are enough: (6.5 × 100 + 6.5 × 250) / 350 is 6.5
 * again.
 */
const title = (id: string, more: Partial<TitleGroup> = {}): TitleGroup => ({
  ...{ key: `tmdb:${id}`, tmdbId: id, displayName: id, canonicalName: id, genres: [18], keywords: ['sea'] },
  ...{ backdrop: '', poster: '', overview: '', popularity: 0, voteAverage: 6.5, voteCount: 100, year: 2020 },
  ...{ releaseDate: 0, originalLanguage: 'en', addedAt: 0 },
  versions: [{ id, name: id } as CatalogIndexEntry],
  ...more,
});

const watched = (itemId: string, watchedAt = 1): WatchHistoryEntry => ({
  ...{ accountId: 'a', kind: 'movies', itemId, name: itemId, progress: 1, plays: 1, watchedAt },
});

/**
 * The padded numbers make the order of the keys that of the shelf. Titles of equal score are
 * sorted by key, so `sea03` comes before `sea10`.
 */
const shelf = (name: string, count: number, more: Partial<TitleGroup> = {}) =>
  Array.from({ length: count }, (_, index) => title(`${name}${String(index).padStart(2, '0')}`, more));

// A rating of 6.5 adds 1.3 to whatever has something in common: 3 for the genres, 6 for the keywords.
test.each<[string, Partial<TitleGroup>, number]>([
  ['all in common', {}, 10.3],
  ['one of two genres, no keyword', { genres: [18, 35], keywords: [] }, 1.5 + 1.3],
  ['nothing in common', { genres: [35], keywords: ['space'] }, 0],
  ['hardly any votes', { voteCount: 49 }, 0],
  ['a documentary', { genres: [18, 99] }, 0],
  ['a language that the viewer knows', { originalLanguage: 'de' }, 10.3],
  ['a language that the viewer does not know', { originalLanguage: 'fr' }, 10.3 * 0.4],
])('how near a title is to another: %s', (_case, facts, expected) => {
  // One of two genres shared gives 1 / (1 + 2 − 1) = 0.5 of the 3 points. The source is English,
  // so a French title is cut to 0.4 unless the viewer knows French; a documentary counts only for
  // a source that is one too.
  const affinity = affinitiesTo([title('source')], context({ languages: ['en', 'de'] }));
  expect(affinity(title('other', facts))[0]).toBeCloseTo(expected);
});

test('what the film database recommends first counts most', () => {
  const ids = Array.from({ length: 20 }, (_, index) => `r${index}`);
  const affinity = affinitiesTo([title('source')], context({ recommended: new Map([['source', ids]]) }));
  // Without genres and keywords nothing can be shared, so only the recommendation and the rating
  // are left to count.
  const other = { genres: [], keywords: [], voteCount: 50 };
  expect(affinity(title('r0', other))[0]).toBeCloseTo(12 + 1.3);
  // The last place would still be worth over half: the tenth after the first of 20 loses 10 / (2 ×
  // 20) = 0.25 of the 12 points.
  expect(affinity(title('r10', other))[0]).toBeCloseTo(12 * 0.75 + 1.3);
});

test('copies of one title are one source, the newest first, without what the viewer dislikes', () => {
  const copies = [{ id: 'en' }, { id: 'de' }] as CatalogIndexEntry[];
  const groups = [
    title('twice', { versions: copies }),
    title('b'),
    title('bad'),
    title('soon', { unreleased: true }),
  ];
  // Oldest first on purpose, as `tasteSources` has to sort by time itself. It then passes over
  // `soon` and `bad`, takes `de` for the title with two copies, then `b`, and skips `en` because
  // its title is there already.
  const history = [
    watched('en', 1),
    watched('b', 2),
    watched('de', 3),
    watched('bad', 4),
    watched('soon', 5),
  ];
  const sources = tasteSources(history, groups, { 'tmdb:bad': -1 });
  expect(sources.map(({ entry }) => entry.itemId)).toEqual(['de', 'b']);
});

test('a disliked title is in no row, and what resembles it comes later', () => {
  const about = (id: string, keywords: string[], genres = [18]) => title(id, { keywords, genres });
  const [source, ship, sea, bad] = [
    about('source', ['sea', 'ship']),
    about('a-ship', ['ship']),
    about('b-sea', ['sea']),
    about('bad', ['ship'], [35]),
  ];
  const groups = [source, ship, sea, bad];
  // `ship` and `sea` both score 3 + 6 × 0.5 + 1.3 = 7.3, so the key decides; `bad` shares no genre
  // and gets 4.3.
  expect(similarTitles(source, groups, context())).toEqual([ship, sea, bad]);
  const opinions = { [bad.key]: -1 } as const;
  // `ship` has its only keyword in common with `bad`, an affinity of 6 + 1.3 = 7.3, and loses 0.6
  // of that: 2.92 remain. `sea` shares nothing with it and keeps 7.3.
  expect(similarTitles(source, groups, context({ opinions }))).toEqual([sea, ship]);

  // The shelf brings enough titles for a row, since rows with too few are dropped.
  const more = [...groups, ...shelf('sea', 20)];
  const rows = [
    pickedForYouRow(
      ['source', 'a-ship', 'sea00'].map((id) => watched(id)),
      more,
      context({ opinions }),
    ),
    ...becauseYouWatchedRows([watched('source')], more, new Set(), context({ opinions })),
  ];
  expect(rows.map((row) => row?.name)).toEqual(['Picked for you', 'Because you watched source']);
  for (const row of rows) expect(row?.titles).not.toContain(bad);
});

test('titles that the film database recommends join the similar ones once they are known', () => {
  // `far` has nothing in common with the source, so it can get in by recommendation alone.
  const groups = [title('source'), title('near'), title('far', { genres: [], keywords: [] })];
  const former = similarTitles(groups[0]!, groups, context());
  const recommended = new Map([['source', ['far']]]);
  // Given the former answer, only its titles and the recommended ones are scored. `far` gets 12 +
  // 1.3 = 13.3 and passes `near` with 10.3.
  const similar = similarTitles(groups[0]!, groups, context({ recommended }), former);
  expect([former, similar].map((titles) => titles.map(({ tmdbId }) => tmdbId))).toEqual([
    ['near'],
    ['far', 'near'],
  ]);
});

test('two rows say why, and share no title', () => {
  const groups = [...shelf('sea', 40), ...shelf('space', 40, { genres: [878], keywords: ['space'] })];
  // The newest source names the first row. `sea01` gets no row of its own, but like each source it
  // is kept out of the others' rows.
  const history = [watched('space00', 3), watched('sea00', 2), watched('sea01', 1)];
  const rows = becauseYouWatchedRows(history, groups, new Set(['tmdb:sea02']), context());
  expect(rows.map(({ id, name, titles }) => [id, name, titles.length])).toEqual([
    [-12, 'Because you watched space00', 30],
    [-15, 'Because you watched sea00', 30],
  ]);
  // `sea00` and `sea01` were watched and `sea02` is passed in as seen already, so the equal scores
  // start at `sea03`.
  expect(rows[1]!.titles[0]!.tmdbId).toBe('sea03');
});

test('what was begun stands once for each title, also when the catalogue lacks it', () => {
  const point = (itemId: string, name: string, seriesId?: string) =>
    ({
      ...{ accountId: 'a', kind: seriesId ? 'episode' : 'vod', itemId, name, poster: '/p.jpg', ext: 'mkv' },
      ...(seriesId && { watchlistOwner: { kind: 'series', itemId: seriesId } }),
    }) as ResumePoint;
  // Newest first, as `continueWatchingRow` expects. Only `s1` is in the catalogue; the others need
  // a title made from their own name, for an episode the part before the first dot.
  const points = [
    point('e2', 'Harbour · S01E02 · Storm', 's1'),
    point('gone', 'EN - Gone (2001)'),
    point('e1', 'Harbour · S01E01 · Calm', 's1'),
    point('x1', 'Elsewhere · S01E01', 's9'),
  ];
  const row = continueWatchingRow(points, [title('s1')], new Set())!;
  expect(row.titles.map(({ displayName }) => displayName)).toEqual(['s1', 'Gone', 'Elsewhere']);
  // The series stands where its newest episode put it, and the older one joins its entries instead
  // of adding a second title.
  expect(row.resumeEntries!.get('tmdb:s1')!.map(({ itemId }) => itemId)).toEqual(['e2', 'e1']);
  // Locked ids hold back only titles that the catalogue lacks, so `s1` remains.
  expect(continueWatchingRow(points, [title('s1')], new Set(['gone', 's9']))!.titles).toHaveLength(1);
  expect(continueWatchingRow(points.slice(1, 2), [], new Set(['gone']))).toBeNull();
});
