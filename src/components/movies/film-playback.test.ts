/*
 * Checks how a film becomes a playback request, which films follow it from the watchlist, and
 * where it resumes. The tests go through the real `StorageService`, so what one stores would be
 * seen by the next; the hook after each test clears both lists. One film, copy "2" of account "a",
 * serves as the subject throughout, and the other ids stand for neighbours on the list or further
 * copies.
 */
import { afterEach, expect, test } from 'vitest';
import { StorageService } from '../../services/storage/storage-service';
import type { ResumePoint } from '../../services/storage/user-data-records';
import { listPlayedCopy } from '../catalog/watchlist';
import { filmPlayback, filmResumePoint } from './film-playback';
import { filmOf } from './films';

const account = {
  id: 'a',
  url: 'http://tv',
  source: 'xtream',
  xtream: { username: 'u', password: 'p' },
} as const;

/**
 * The "EN - " prefix lets the tests see the name split into title and version tag. No file
 * extension is given, yet the expected address ends in ".mp4".
 */
const listed = (itemId: string, addedAt: number) => ({
  ...({ accountId: 'a', kind: 'vod', itemId, name: `EN - Film ${itemId}`, poster: '', rating: '' } as const),
  ...{ categoryId: '', addedAt },
});
const film = filmOf(listed('2', 2));
const asked = {
  ...{ account, film, info: null, title: 'Film', tmdbId: '603', originalLanguage: 'en' },
  ...{ resumeSecs: 754, isFromWatchlist: false },
};

afterEach(() => {
  StorageService.clearWatchlist('a');
  StorageService.clearResumeList('a', 'vod');
});

test('a film is asked for with its address, its place and what is known of it', () => {
  expect(filmPlayback(asked)).toEqual({
    ...{
      url: 'http://tv/movie/u/p/2.mp4',
      title: 'Film',
      poster: '',
      accountId: 'a',
      itemId: '2',
      kind: 'vod',
    },
    ...{
      resumeSecs: 754,
      subtitles: [],
      searchMeta: { tmdbId: 603 },
      versionTag: 'EN',
      originalLanguage: 'en',
    },
  });
});

// Films 1 to 4 are added in turn and listed latest first, as 4, 3, 2, 1, so only 1 follows 2.
test('from the watchlist the films added before it follow; none when it is no longer listed', () => {
  for (const [place, id] of ['1', '2', '3', '4'].entries()) StorageService.toggleWatchlist(listed(id, place));
  const queue = () => filmPlayback({ ...asked, isFromWatchlist: true }).watchlistQueue;
  expect(queue()).toMatchObject([{ itemId: '1', title: 'Film 1', versionTag: 'EN', subtitles: [] }]);
  StorageService.removeWatchlist('a', 'vod', '2');
  expect(queue()).toEqual([]);
  // Copy 2 takes the place of copy 3 in 4, 3, 1, despite its later `addedAt`, and film 1 follows
  // it again.
  listPlayedCopy(listed('2', 9), [{ id: '3' }, { id: '2' }]); // another copy was on the list
  expect(StorageService.getWatchlist('a', 'vod').map(({ itemId }) => itemId)).toEqual(['4', '2', '1']);
  expect(queue()).toHaveLength(1);
});

test('a film goes on where it was left last, in whichever copy', () => {
  const point = { accountId: 'a', kind: 'vod', itemId: '9', name: 'Film', poster: '', ext: 'mp4' } as const;
  const left: ResumePoint = { ...point, position: 754, duration: 6000, updatedAt: 1 };
  StorageService.setResume(left);
  expect(filmResumePoint(film, [{ id: '2' }, { id: '9' }])?.position).toBe(754);
  expect(filmResumePoint(film, [{ id: '2' }])).toBeNull();
  // This point for copy 2 is older than the one for copy 9. With both copies given the newer wins,
  // at 754 seconds; with no others given only copy 2's own counts, at 60.
  StorageService.setResume({ ...left, itemId: '2', position: 60, updatedAt: 0 });
  expect(filmResumePoint(film, [{ id: '2' }, { id: '9' }])?.position).toBe(754);
  expect(filmResumePoint(film)?.position).toBe(60);
});
