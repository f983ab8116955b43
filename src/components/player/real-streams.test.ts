/** The whole player over real streams of the sample provider. */

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { provider, setAnswer } from '../../../tests/provider/in-pages';
import { channelHealth } from '../../services/health/channel-health';
import { channel, film, openPage, showChannels, video } from './player.fixture';
import { PlayerController } from './player-controller';

/**
 * Polls every 20 ms for up to 30 s, as real media starts in its own time. Tests that wait this way
 * several times in a row carry a longer limit of their own.
 */
const PATIENCE = { timeout: 30_000, interval: 20 };

// The returned function runs after each test and also takes back the spies that showChannels puts
// on the channel store. Errors still reach the console.
beforeEach(() => {
  for (const level of ['log', 'info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  return () => vi.restoreAllMocks();
});

/**
 * Each path becomes the channel at its own position, so play(0) opens the first. Nothing loads
 * until the test asks for it, and without paths the list is empty, which is enough for films.
 */
function play(...paths: string[]) {
  const view = openPage();
  showChannels(paths.map((path) => channel(path, { url: provider + path })));
  const player = new PlayerController(view, { onBack() {} });
  player.init(video());
  onTestFinished(() => player.stop());
  return player;
}

/**
 * Looks the element up anew at each poll, because the player may have put another in its place.
 */
const plays = () =>
  vi.waitFor(() => expect(video().currentTime > 0 && video().readyState > 2).toBe(true), PATIENCE);

test('a channel left just as it attaches leaves no failure to the next one', async () => {
  const failure = vi.spyOn(channelHealth, 'recordPlaybackFailure');
  const player = play('/live/alice/s3cret/101.m3u8', '/live/alice/s3cret/102.ts');
  for (let turn = 0; turn < 4; turn++) {
    player.play(0);
    // Without a pause between polls, the switch comes as soon as the address is set, while the
    // first channel is still attaching.
    await vi.waitFor(() => expect(video().hasAttribute('src')).toBe(true), { ...PATIENCE, interval: 0 });
    player.play(1);
    await plays();
  }
  expect(failure).not.toHaveBeenCalled();
});

test('a live playlist of three segments plays on from where it starts', async () => {
  const player = play('/live/alice/s3cret/101.m3u8?window=18&seconds=6');
  player.play(0);
  await plays();
  const { currentTime: start } = video();
  await vi.waitFor(() => expect(video().currentTime).toBeGreaterThan(start + 12), PATIENCE);
  // A jump over a gap or a restart would split what was played into a second range.
  const { played } = video();
  const ranges = Array.from({ length: played.length }, (_, i) => [played.start(i), played.end(i)]);
  expect(ranges).toHaveLength(1);
});

test.each([
  ['is refused', { status: 403 }, 'error 403'],
  ['holds no picture', { body: 'nothing' }, 'Playback error'],
])('a channel whose playlist is there, but each segment %s, says so', async (_, answer, reason) => {
  await setAnswer('/hls/103/*.ts', answer);
  const player = play('/live/alice/s3cret/103.m3u8');
  player.play(0);
  await vi.waitFor(() => expect(player.getMessage()).toContain(reason), PATIENCE);
});

test('a film whose connection breaks goes on at its place, playing', async () => {
  const path = '/movie/alice/s3cret/2001.mp4';
  // At this rate about 120,000 bytes arrive before the connection drops.
  await setAnswer(path, { bytesPerSecond: 30_000, chunkBytes: 8192, dropAfterMs: 4000 });
  const player = play();
  player.playVod(film('a', { url: provider + path }));
  await plays();
  const broken = video();
  const { currentTime: place } = broken;
  // Until it is mended, a new request for the film gets a 503.
  await setAnswer(path, { status: 503 });
  // The provider is back before the player has heard of the error.
  const mend = () => {
    // The request is synchronous: the page stands still until the provider has taken the change.
    const request = new XMLHttpRequest();
    request.open('PUT', `${provider}/control/answers`, false);
    request.send(JSON.stringify({ pattern: path, answer: null }));
  };
  // Media errors don't bubble, but a capturing listener on the document still gets them, and
  // before those on the element.
  document.addEventListener('error', mend, { capture: true, once: true });
  await vi.waitFor(() => expect(video()).not.toBe(broken), PATIENCE);
  await plays();
  expect(video().paused).toBe(false);
  expect(video().currentTime).toBeGreaterThan(place);
}, 90_000);

test('a film whose connection falls silent goes on over another one, where the viewer has asked to be', async () => {
  const path = '/movie/alice/s3cret/2002.mp4';
  // Only the first answer falls silent, so a second connection gets the whole film.
  await setAnswer(path, { silentAfterBytes: 260_000, times: 1 });
  const player = play();
  player.playVod(film('a', { url: provider + path }));
  await plays();
  const silent = video();
  player.seeking.seekTo(120); // so near that the browser waits for it at the same connection
  await vi.waitFor(() => expect(video()).not.toBe(silent), PATIENCE);
  await plays();
  // Leaves a second for a seek that lands slightly before 120.
  expect(video().currentTime).toBeGreaterThan(119);
}, 90_000);
