/** Real streams of the sample provider on a real element. */

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { provider, readLog, setAnswer, strictProvider } from '../../../../tests/provider/in-pages';
import { loadDashEngine } from './dash-engine';
import { PlaybackPipeline } from './playback-pipeline';

/**
 * Polls every 50 ms for up to 30 seconds, as real streams need time to start. The test limit of 60
 * seconds is shared by all the waits of one test.
 */
const PATIENCE = { timeout: 30_000, interval: 50 };
/**
 * The first half of the ClearKey licence, which is written as key id, colon, key.
 */
const KEY_ID = '0f1e2d3c4b5a69788796a5b4c3d2e1f0';

vi.setConfig({ testTimeout: 60_000 });

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'info').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

/** A loader over an element on the page, as the player uses it. */
function openPlayer() {
  const onError = vi.fn();
  const onSoundMissing = vi.fn();
  const newElement = () => {
    const video = document.createElement('video');
    // Browsers let a muted video start without a click, which no test makes.
    video.muted = true;
    return video;
  };
  let video = newElement();
  document.body.append(video);
  const pipeline = new PlaybackPipeline({
    playbackLabel: (token) => `load=${token}`,
    mediaState: () => '',
    isCatchup: () => false,
    onError,
    onSoundMissing,
    onAudioTracksUpdated() {},
    onSubtitleTracksUpdated() {},
    onManifest() {},
    // The new element takes the old one's place on the page before the pipeline gets it. `video`
    // is reassigned as well, so `video()` and `plays()` follow the replacement; a test that keeps
    // an element in a constant doesn't.
    replaceElement() {
      const fresh = newElement();
      video.replaceWith(fresh);
      video = fresh;
      pipeline.setVideoElement(fresh);
    },
  });
  pipeline.setVideoElement(video);
  onTestFinished(() => {
    pipeline.destroy();
    video.remove();
  });
  return {
    pipeline,
    onError,
    onSoundMissing,
    video: () => video,
    // A position above 0 shows that playback has moved, and a `readyState` of 3 or more that there
    // is data to go on with.
    plays: () =>
      vi.waitFor(() => expect(video.currentTime > 0 && video.readyState >= 3).toBe(true), PATIENCE),
  };
}

test('a live HLS channel never ends and can be rewound', async () => {
  const { pipeline, video, plays } = openPlayer();
  pipeline.load(`${provider}/live/alice/s3cret/101.m3u8?window=60`, null);
  await plays();
  const { duration, seekable } = video();
  expect(duration).toBe(Number.POSITIVE_INFINITY);
  // The address asks for a window of 60; the limit of 50 leaves some slack at the edges.
  expect(seekable.end(0) - seekable.start(0)).toBeGreaterThan(50);
  expect(pipeline.streamInfo()).toMatchObject({ videoCodec: expect.stringMatching(/^avc1/) });
});

test('zapping on an account that allows one stream: each plays, and only the newest stays open', async () => {
  const { pipeline, onError, plays } = openPlayer();
  for (const channel of [101, 102, 103]) {
    pipeline.load(`${strictProvider}/live/alice/s3cret/${channel}.ts`, null);
    await plays();
  }
  // Nothing is awaited between these loads, so 104 and 105 are superseded while they are still
  // starting. Afterwards only 106 may be open at the provider.
  for (const channel of [104, 105, 106])
    pipeline.load(`${strictProvider}/live/alice/s3cret/${channel}.ts`, null);
  await plays();
  await vi.waitFor(
    async () => expect((await readLog(strictProvider)).openStreams).toEqual(['106']),
    PATIENCE,
  );
  expect(onError).not.toHaveBeenCalled();
});

test('a channel that is refused only until the one before it is let go plays', async () => {
  const { pipeline, onError, video, plays } = openPlayer();
  pipeline.load(`${provider}/live/alice/s3cret/101.ts`, null);
  await plays();
  // Three refusals are set, so the channel plays only if the pipeline tries again instead of
  // reporting the first 403.
  await setAnswer('/live/alice/s3cret/108.ts', { status: 403, times: 3 });
  pipeline.load(`${provider}/live/alice/s3cret/108.ts`, null);
  // The old picture could satisfy `plays()` at once. Waiting for an empty element first makes sure
  // that the next check sees the new channel.
  await vi.waitFor(() => expect(video().readyState).toBe(0), PATIENCE);
  await plays();
  expect(onError).not.toHaveBeenCalled();
});

// Both rows use the same stream and key id, so the key alone decides between a picture and an
// error.
test.each([
  ['right', '00112233445566778899aabbccddeeff', true],
  ['wrong', 'ffeeddccbbaa99887766554433221100', false],
])('a protected DASH channel with the %s key', async (_name, key, isPlaying) => {
  const { pipeline, video, onError, plays } = openPlayer();
  video().addEventListener('error', onError); // the player listens to both
  pipeline.load(`${provider}/dash/protected/live.mpd`, {
    'inputstream.adaptive.license_type': 'clearkey',
    'inputstream.adaptive.license_key': `${KEY_ID}:${key}`,
  });
  if (isPlaying) {
    await plays();
    expect(pipeline.drmLabel()).toBe('ClearKey');
  } else {
    await vi.waitFor(() => expect(onError).toHaveBeenCalled(), PATIENCE);
  }
});

test.each(['101.ts', '101.m3u8'])('a refused stream fails once: %s', async (name) => {
  const { pipeline, onError } = openPlayer();
  // `wrong` stands where the other tests have the password, so the provider refuses the stream in
  // either form.
  pipeline.load(`${provider}/live/alice/wrong/${name}`, null);
  await vi.waitFor(() => expect(onError).toHaveBeenCalled(), PATIENCE);
  expect(onError).toHaveBeenCalledOnce();
});

test('an engine that never lets go costs its element, not the next channel', async () => {
  const { pipeline, video, onError, plays } = openPlayer();
  // The spy below works on the prototype, so it also reaches the player that the pipeline creates
  // itself.
  const { Player } = await loadDashEngine();
  pipeline.load(`${provider}/dash/clear/live.mpd`, null);
  await plays();
  const first = video();
  // Only the first call rejects; later ones run the real `destroy`, so the cleanup at the end of
  // the test still works.
  const destroy = vi.spyOn(Player.prototype, 'destroy').mockRejectedValueOnce(new Error('stuck'));
  onTestFinished(() => destroy.mockRestore());
  // Two loads in a row while the old engine is stuck: 101 is superseded at once, and only 102 may
  // be open in the end.
  pipeline.load(`${provider}/live/alice/s3cret/101.ts`, null);
  pipeline.load(`${provider}/live/alice/s3cret/102.ts`, null);
  // A different element is the sign that the pipeline called `replaceElement` instead of waiting
  // for the stuck engine.
  await vi.waitFor(() => expect(video()).not.toBe(first), PATIENCE);
  await plays();
  await vi.waitFor(async () => expect((await readLog(provider)).openStreams).toEqual(['102']));
  expect(onError).not.toHaveBeenCalled();
});

test('a film goes to the element at once, without a look at its type', async () => {
  const { pipeline, video, plays } = openPlayer();
  const path = '/media/film.mp4';
  pipeline.load(provider + path, null, { direct: true });
  await plays();
  const requests = (await readLog(provider)).entries.filter((entry) => entry.path === path);
  // Browsers send `empty` as the destination of a script's `fetch` and `video` for a video
  // element. Without an `empty` entry, no script has probed the address.
  expect(requests.map(({ headers }) => headers['sec-fetch-dest'])).not.toContain('empty');

  pipeline.load(provider + path, null, { direct: true, paused: true });
  // `plays()` would never pass here, since a paused film stays where it is. A `readyState` of 2
  // means that the current frame is there.
  await vi.waitFor(() => expect(video().readyState).toBeGreaterThanOrEqual(2), PATIENCE);
  expect(video().paused).toBe(true);
});

test('an HLS channel plays whatever its provider calls the codecs', async () => {
  const path = '/live/alice/s3cret/103.m3u8';
  const playlist = await (await fetch(provider + path)).text();
  // `h264,aac` aren't codec strings that a browser knows, so the channel plays only if the
  // playlist's claim isn't taken at its word. Every `CODECS` entry is replaced, which leaves no
  // variant with a proper one.
  await setAnswer(path, { body: playlist.replace(/CODECS="[^"]*"/g, 'CODECS="h264,aac"') });
  const { pipeline, onError, onSoundMissing, plays } = openPlayer();
  pipeline.load(provider + path, null);
  await plays();
  expect(onError).not.toHaveBeenCalled();
  expect(onSoundMissing).not.toHaveBeenCalled();
});

test.each(['MPEG-TS', 'HLS'])(
  'sound that the browser can’t decode doesn’t cost the picture: %s',
  async (form) => {
    let path = '/live/alice/s3cret/101.ts?sound=ac3';
    if (form === 'HLS') {
      path = '/live/alice/s3cret/101.m3u8';
      // The segment list of one variant is served at the channel's address, with each segment
      // asking for the other sound: `a.ts` becomes `a.ts?sound=ac3`.
      const segments = await (await fetch(`${provider}/hls/101/hd.m3u8`)).text();
      await setAnswer(path, { body: segments.replaceAll('.ts', '.ts?sound=ac3') });
    }
    const { pipeline, video, onError, onSoundMissing, plays } = openPlayer();
    pipeline.load(provider + path, null);
    await plays();
    // The position could also advance with sound alone; a width proves that there is a picture.
    expect(video().videoWidth).toBeGreaterThan(0);
    expect(onSoundMissing).toHaveBeenCalledOnce();
    expect(onError).not.toHaveBeenCalled();
  },
);

// The delay of 6000 ms lies well within the 30 seconds of `plays()`. Header values can't hold
// Cyrillic letters, so passing that user agent on as it is would make the request throw.
test.each([
  ['an address that tells nothing and takes six seconds', '/alice/s3cret/104', 6000, {}],
  ['a user agent that no header can carry', '/live/alice/s3cret/104.m3u8', 0, { 'http-user-agent': 'Плеер' }],
])('%s', async (_name, path, delayMs, extras) => {
  // `text/html` names no stream type, so the answer's header is no help in choosing the way to
  // play.
  await setAnswer(path, { delayMs, headers: { 'Content-Type': 'text/html' } });
  window.parent.orvuHost = {};
  // The parent window outlives the test, so the property is removed again for the tests that
  // follow.
  onTestFinished(() => {
    delete window.parent.orvuHost;
  });
  const { pipeline, onError, plays } = openPlayer();
  pipeline.load(provider + path, extras);
  await plays();
  expect(onError).not.toHaveBeenCalled();
});
