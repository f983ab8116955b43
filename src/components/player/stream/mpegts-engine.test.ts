/*
 * Runs the loader class from pacedLoader against a test server, without a player around it.
 * openLoader feeds the byte count back as the buffered end of a made-up film, so reading moves the
 * buffer and the tests move only the picture.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { provider, setAnswer } from '../../../../tests/provider/in-pages';
import { loadMpegtsLibrary, pacedLoader } from './mpegts-engine';
import { StreamConnection } from './stream-probe';

vi.setConfig({ testTimeout: 50_000 });

/** A loader whose film has 50 kB a second and is buffered the moment it arrives. */
async function openLoader(path: string) {
  const film = { currentTime: 0, buffered: { length: 1, end: () => received / 50_000 } };
  let received = 0;
  const connection = new StreamConnection(provider + path);
  const Loader = pacedLoader(await loadMpegtsLibrary(), film as unknown as HTMLVideoElement, connection);
  const loader = new Loader(undefined as never, {});
  loader.onDataArrival = (chunk) => {
    received += chunk.byteLength;
  };
  loader.onComplete = vi.fn();
  loader.onError = vi.fn();
  onTestFinished(() => loader.destroy());
  // The loader ignores this empty address and takes its own from the connection.
  loader.open({ url: '', duration: 0 }, { from: 0, to: -1 });
  return { film, loader, secondsRead: () => received / 50_000 };
}

test('reads two minutes ahead of the picture, however fast the server is', async () => {
  await setAnswer('/paced/film', { body: 'x'.repeat(100_000), endless: true });
  const { film, secondsRead } = await openLoader('/paced/film');
  const settlesAt = async (seconds: number) => {
    await vi.waitFor(() => expect(secondsRead()).toBeGreaterThanOrEqual(seconds), { timeout: 20_000 });
    // Longer than two of the loader's 250 ms waits, so one that hadn't stopped would read on and
    // break the upper bound.
    await new Promise((resolve) => setTimeout(resolve, 600));
    expect(secondsRead()).toBeLessThan(seconds + 10);
  };
  // 120 seconds are 6 MB here, far below the 64 MB limit, so it is the time limit that holds the
  // loader.
  await settlesAt(120);
  film.currentTime = 30;
  await settlesAt(150);
});

test.each([
  [
    'a connection that breaks ends the stream',
    { body: 'x'.repeat(100_000), endless: true, dropAfterBytes: 3_000_000 },
    'onComplete',
  ],
  ['a refused one is an error', { status: 403 }, 'onError'],
] as const)('%s', async (_name, answer, outcome) => {
  // The break comes after 60 seconds of film, before pacing would hold the loader.
  await setAnswer('/paced/broken', answer);
  const { loader } = await openLoader('/paced/broken');
  await vi.waitFor(() => expect(loader[outcome]).toHaveBeenCalledOnce(), { timeout: 20_000 });
  expect(loader[outcome === 'onError' ? 'onComplete' : 'onError']).not.toHaveBeenCalled();
});
