/*
 * Builds preview strips in a browser from films of the test provider, and checks the pure parts,
 * slot order, nearest picture and choice of copy, on small made-up data. Strips, aliases and
 * failed keys live in module state for the whole run, so each build here has a key of its own.
 * Builds go on in the background, so the tests poll the strip or wait for a callback before they
 * judge the outcome.
 */
import { expect, test, vi } from 'vitest';
import { provider, readLog } from '../../../tests/provider/in-pages';
import { mkvKeyframeIndex } from './keyframe-index';
import { waitForMediaReadsIdle } from './media-reads';
import { choosePreviewVersion, type PreviewCandidate } from './preview-choice';
import {
  aliasPreviewStrip,
  getPreviewStrip,
  PreviewStripStore,
  previewFrameOrder,
  startPreviewStrip,
} from './preview-strips';
import { createRangeReader } from './range-reader';
import { ThumbnailDecoder } from './thumbnail-decoder';

const FILM = `${provider}/movie/alice/s3cret/2002.mkv`;

/** How much two pictures differ, from 0 to 255 for each colour of each point. */
async function difference(...urls: (string | undefined)[]): Promise<number> {
  const [a, b] = await Promise.all(
    urls.map(async (src) => {
      const image = Object.assign(new Image(), { src });
      await image.decode();
      const context = new OffscreenCanvas(320, 180).getContext('2d')!;
      context.drawImage(image, 0, 0);
      return context.getImageData(0, 0, 320, 180).data;
    }),
  );
  return a!.reduce((sum, value, at) => sum + Math.abs(value - b![at]!), 0) / a!.length;
}

test('a film gets a picture for every place, and another copy can show them', async () => {
  const build = startPreviewStrip('film', FILM, 200);
  expect(build?.active).toBe(true);
  await expect.poll(() => getPreviewStrip('film')?.complete, { timeout: 120_000 }).toBe(true);
  const strip = getPreviewStrip('film')!;
  expect(strip.count).toBe(24);
  for (const seconds of [3, 130, 355]) {
    expect(Math.abs(strip.nearest(seconds)!.seconds - seconds)).toBeLessThan(16);
  }
  // Without this, a decoder that gave the same picture for every place would pass.
  expect(await difference(strip.nearest(5)?.url, strip.nearest(200)?.url)).toBeGreaterThan(1);
  expect(startPreviewStrip('film', FILM)).toBeNull();
  aliasPreviewStrip('4K copy', 'film');
  expect(getPreviewStrip('4K copy')).toBe(strip);
});

test('a stopped build reads nothing more, and the next one goes on where it ended', async () => {
  const path = '/movie/alice/s3cret/2905.mkv';
  const build = startPreviewStrip('stopped', provider + path);
  await expect.poll(() => getPreviewStrip('stopped')?.count).toBeGreaterThan(2);
  await build?.stop();
  await waitForMediaReadsIdle();
  expect(build?.active).toBe(false);
  const requests = async () =>
    (await readLog(provider)).entries.filter((entry) => entry.path === path).length;
  // Counted only once the media queue is idle: a request still under way would otherwise change
  // the number later.
  const before = await requests();
  const strip = getPreviewStrip('stopped')!;
  const have = strip.count;
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([await requests(), strip.count]).toEqual([before, have]);
  // The new build takes up the store kept under this key and skips its finished slots, so the
  // strip held since before the stop is the one that completes.
  startPreviewStrip('stopped', provider + path);
  await expect.poll(() => strip.complete, { timeout: 120_000 }).toBe(true);
  expect(getPreviewStrip('stopped')).toBe(strip);
});

test('who can stop a build of hundreds of pictures holds on to none of them', async () => {
  const index = await mkvKeyframeIndex(createRangeReader(FILM));
  const { signal } = new AbortController();
  const [added, removed] = [vi.spyOn(signal, 'addEventListener'), vi.spyOn(signal, 'removeEventListener')];
  await new ThumbnailDecoder().decode(await index.getFrame(0), { signal });
  expect(added).toHaveBeenCalledOnce();
  // A listener is removed only by the very function that was added, so the second arguments must
  // be identical; one left behind for each picture would pile up on the build's single signal.
  expect(removed.mock.calls[0]?.[1]).toBe(added.mock.calls[0]?.[1]);
});

test('a copy that can serve no pictures is not chosen again', async () => {
  const copy: PreviewCandidate = { key: 'gone', url: `${provider}/gone.mkv`, facts: null };
  // With no facts known, the current copy is judged by its address and past failures alone.
  expect(choosePreviewVersion(copy, [copy])).toBe(copy);
  const onUnavailable = vi.fn();
  startPreviewStrip(copy.key, copy.url, 0, onUnavailable);
  // The key is marked as failed before this callback runs, so the next choice already sees it.
  await vi.waitFor(() => expect(onUnavailable).toHaveBeenCalledOnce());
  expect(choosePreviewVersion(copy, [copy])).toBeNull();
  expect(startPreviewStrip('other container', `${provider}/film.mp4`)).toBeNull();
});

test('pictures come over the whole film first, then around the place where the viewer goes on', () => {
  expect(previewFrameOrder(1)).toEqual([0]);
  // Three bits give eight steps, reversed to 0, 4, 2, 6, 1, 5, 3, 7; scaled to five slots they
  // become 0, 2, 1, 3, 0, 3, 1, 4, and repeats drop out.
  expect(previewFrameOrder(5)).toEqual([0, 2, 1, 3, 4]);
  expect(previewFrameOrder(8)).toEqual([0, 4, 2, 6, 1, 5, 3, 7]);
  // A slot behind the resume point weighs three times its distance: 39 weighs 3 like 43, and the
  // later slot wins the tie. Slot 45 is missing from the second row because the coarse pass has
  // it.
  const order = previewFrameOrder(120, { index: 40, before: 8, after: 32 });
  expect(order.slice(0, 20)).toEqual([
    ...[0, 60, 30, 90, 15, 75, 45, 105],
    ...[40, 41, 42, 43, 39, 44, 46, 38, 47, 48, 49, 37],
  ]);
  expect(new Set(order).size).toBe(120);
  expect(order).toHaveLength(120);
});

test('a picture from far away is not shown', () => {
  const strip = new PreviewStripStore();
  expect(strip.nearest(0)).toBeNull();
  strip.add({ seconds: 100, url: 'b' });
  strip.add({ seconds: 0, url: 'a' });
  // A known span limits the distance to 60 seconds: 160 is just near enough to 100, 161 is not. At
  // 50 both pictures are equally far, and the earlier one stays.
  strip.span = 400;
  expect([50, 51, 160, 161].map((seconds) => strip.nearest(seconds)?.url)).toEqual([
    'a',
    'b',
    'b',
    undefined,
  ]);
});

test('the smallest clear copy of the same length makes the pictures', () => {
  const copy = (
    key: string,
    width: number,
    height: number,
    durationSeconds = 5400,
    videoCodec = 'V_MPEG4/ISO/AVC',
  ) => ({
    ...{ key, url: `http://tv.example/${key}.mkv?token=1` },
    facts: { videoCodec, durationSeconds, width, height },
  });
  const current = copy('full', 1920, 1080);
  const all = [
    current,
    copy('half', 1280, 720, 5420),
    copy('tiny', 640, 352),
    copy('other cut', 960, 540, 5500),
    copy('4K', 960, 540, 5400, 'V_MPEGH/ISO/HEVC'),
  ];
  // The tolerance is 0.5% of 5400, or 27 seconds: "half" is off by 20 and fits, "other cut" by 100
  // and doesn't. "tiny" is smaller but under 360 lines high.
  expect(choosePreviewVersion(current, all)?.key).toBe('half');
  expect(choosePreviewVersion(current, all, 'full')?.key).toBe('full');
  // The current copy is HEVC and can't serve itself, and no clear copy is left, so the coarse one
  // is taken after all.
  expect(choosePreviewVersion(all[4]!, [all[2]!, all[4]!])?.key).toBe('tiny');
});
