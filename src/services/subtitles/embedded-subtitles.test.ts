/*
 * Exercises the choice of a track, the key under which a subtitle is stored and a whole extraction
 * against the test provider. The first two are pure functions, run through tables of cases. The
 * last test is one sequence: the extraction writes to the cache under the title's key, and the
 * reads after it rely on that entry.
 */
import { expect, test } from 'vitest';
import { provider, readLog } from '../../../tests/provider/in-pages';
import type { MatroskaSubtitleTrack } from '../media/matroska';
import {
  type EmbeddedSubtitleProgress,
  embeddedSubtitleKey,
  extractEmbeddedSubtitle,
  pickEmbeddedTrack,
  readCachedEmbeddedSubtitle,
} from './embedded-subtitles';

/**
 * The cast lets a case name just the fields that the choice reads. Languages come in several
 * spellings, such as ger, de and de-DE, since they have to meet as one code.
 */
const track = (trackNumber: number, language: string, more = {}) =>
  ({ trackNumber, language, extractable: true, isForced: false, ...more }) as MatroskaSubtitleTrack;

test.each([
  ['the best language', ['de-DE', 'en'], [track(1, 'eng'), track(2, 'ger')], 2],
  ['a full track before a forced one', ['de'], [track(1, 'ger', { isForced: true }), track(2, 'de')], 2],
  [
    'the better language, though forced',
    ['de', 'en'],
    [track(1, 'eng'), track(2, 'ger', { isForced: true })],
    2,
  ],
  ['no pictures of texts', ['de'], [track(1, 'ger', { extractable: false })], undefined],
  ['no other language', ['de'], [track(1, 'fre')], undefined],
])('of the tracks in a film: %s', (_case, languages, tracks, number) => {
  expect(pickEmbeddedTrack(tracks, languages)?.track.trackNumber).toBe(number);
});

// A season without an episode number can't name one episode, so the key falls back to the item;
// under the bare film key, other episodes would share its subtitle.
test.each([
  [603, undefined, 'mkv:tmdb:603'],
  [603, { season: 1, episode: 2 }, 'mkv:tmdb:603:s1e2'],
  [603, { season: 1 }, 'mkv:item:a:7'],
  [undefined, { season: 1, episode: 2 }, 'mkv:item:a:7'],
])('title %s, episode %o is stored as %s', (tmdbId, episode, key) => {
  expect(embeddedSubtitleKey(tmdbId, 'a', '7', episode)).toBe(key);
});

test('the first copy with the best language gives its subtitle, which every copy can show later', async () => {
  const copy = (name: string) => ({ url: `${provider}/movie/alice/s3cret/${name}`, label: name });
  const copies = ['1.mp4', 'gone/2001.mkv', '2001.MKV', '2001.mkv?copy=1', '2001.mkv?copy=2'].map(copy);
  const told: EmbeddedSubtitleProgress[] = [];
  const onProgress = (progress: EmbeddedSubtitleProgress) => told.push(progress);
  const subtitle = await extractEmbeddedSubtitle('mkv:test', copies, ['de-DE', 'en'], { onProgress });
  expect(subtitle).toMatchObject({ lang: 'de', format: 'srt', source: '2001.mkv?copy=1' });
  expect(told.at(-1)).toMatchObject({ stage: 'reading', lang: 'de' });
  expect(told.at(-1)?.done).toBe(told.at(-1)?.total);
  // A full track in the first language has rank 0, the best possible by default, so the search
  // returns before the last copy is probed.
  expect((await readLog(provider)).entries.filter(({ path }) => path.includes('copy=2'))).toEqual([]);
  // Stored under de, yet found by ger: both sides of the cache go through the same language codes.
  expect(await readCachedEmbeddedSubtitle('mkv:test', ['fr', 'ger'])).toEqual(subtitle);
  expect(await readCachedEmbeddedSubtitle('mkv:test', ['fr'])).toBeNull();
  expect(await extractEmbeddedSubtitle('mkv:test', copies, ['fr'])).toBeNull();
  expect(
    await extractEmbeddedSubtitle('mkv:test', copies, ['de'], { signal: AbortSignal.abort() }),
  ).toBeNull();
});
