/*
 * Follows closed captions from the manifest's list to the requests that reach a fake television
 * bus. A choice made before the stream has its mediaId is kept and sent later, and clearing makes
 * the next choice count as new.
 */
import { expect, test, vi } from 'vitest';
import { startFakeBus } from '../../platform/luna-bridge.fixture';
import type { ManifestTracks } from '../tracks/manifest-tracks';
import { CLOSED_CAPTIONS } from '../tracks/track-options';
import { ManifestSubtitles } from './manifest-subtitles';

const MANIFEST: ManifestTracks = {
  ...{ audio: [], subtitles: [], variants: [], masterUrl: '' },
  closedCaptions: [{ name: 'English', lang: 'en', instreamId: 'CC1', isDefault: false }],
};

test('closed captions are the television’s: it shows them once it knows the stream, and forgets them with it', async () => {
  const calls = startFakeBus(() => ({}));
  // Empties the list as it reads it, so each check sees only the requests since the last one.
  const news = () => calls.splice(0).map(({ request }) => request);
  const video: HTMLVideoElement & { mediaId?: string } = document.createElement('video');
  const subtitles = new ManifestSubtitles(true);
  subtitles.apply(MANIFEST);
  expect(subtitles.options()).toMatchObject([
    { index: CLOSED_CAPTIONS, name: 'English [CC]', active: false },
  ]);

  subtitles.show(CLOSED_CAPTIONS, video);
  // Without this wait the empty list below could just mean that it was read too soon.
  await vi.dynamicImportSettled();
  expect([news(), subtitles.options()[0]?.active]).toEqual([[], true]);
  Object.assign(video, { mediaId: 'stream1' });
  subtitles.switchCaptions(video);
  await vi.waitFor(() => expect(news()).toEqual([{ mediaId: 'stream1', enable: true }]));

  subtitles.clear();
  subtitles.apply(MANIFEST);
  subtitles.show(CLOSED_CAPTIONS, video);
  // The id is the same, yet the request comes again: a state still remembered as on would have
  // been skipped.
  await vi.waitFor(() => expect(news()).toEqual([{ mediaId: 'stream1', enable: true }]));
  subtitles.show(-1, video);
  await vi.waitFor(() => expect(news()).toEqual([{ mediaId: 'stream1', enable: false }]));
  expect(new ManifestSubtitles().options()).toEqual([]);
});
