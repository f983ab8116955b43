/*
 * Checks which way native playback takes for HLS, DASH and film files, judged mainly by the type
 * of the source child on a video element that is never attached to the page. The helper builds a
 * fresh player for each load, stubs its callbacks and collects what it reports. Manifest answers
 * have to be set on the sample provider before the helper is called, because the load starts at
 * once. The last test swaps in a fake AVPlay and follows its list of calls through load and
 * release.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { provider, setAnswer } from '../../../../tests/provider/in-pages';
import { platform } from '../../../platform/platform';
import type { ManifestTracks } from '../../../services/tracks/manifest-tracks';
import { FakeAvplay } from '../../avplay-video/avplay-player.fixture';
import { NativePlayback } from './native-playback';
import type { EngineLoad } from './playback-engine';

const MASTER = `#EXTM3U
#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="s",NAME="Deutsch",LANGUAGE="de",URI="subs/de.m3u8"
#EXT-X-STREAM-INF:BANDWIDTH=1,RESOLUTION=1280x720,SUBTITLES="s"
hd.m3u8`;

const WIDEVINE = 'urn:uuid:edef8ba9-79d6-4ace-a3c8-27dcd51d21ed';

/**
 * Hands back the unsettled promise as `done`, so a test awaits it before looking at the results.
 * `isCurrent` stays true, which leaves superseded loads out of these tests.
 */
function playNatively(path: string, extras: Record<string, string> | null = null, direct = false) {
  const element = document.createElement('video');
  const manifests: ManifestTracks[] = [];
  const withDash = vi.fn(async () => {});
  const fail = vi.fn();
  const native = new NativePlayback({
    onManifest: (tracks) => manifests.push(tracks),
    playWithDash: withDash,
    setDrm() {},
  });
  const load: EngineLoad = {
    url: provider + path,
    element,
    label: '',
    isCurrent: () => true,
    mediaState: () => '',
    start() {},
    playDirectly() {},
    fail,
    soundMissing() {},
    audioTracksUpdated() {},
    subtitleTracksUpdated() {},
  };
  const done = native.load(load, extras, direct, new AbortController().signal);
  return {
    done,
    native,
    element,
    manifests,
    withDash,
    fail,
    // Undefined while there is no source child, which is how a test sees that the element was
    // given nothing.
    source: () => element.querySelector('source')?.type,
  };
}

test('a television plays HLS itself; its tracks come from the manifest', async () => {
  await setAnswer('/native/master.m3u8', { body: MASTER });
  const { done, manifests, source } = playNatively('/native/master.m3u8');
  await done;
  expect(source()).toBe('application/vnd.apple.mpegurl');
  // The video variant is reported because the master has subtitles, and the relative addresses
  // come back resolved against the master's own.
  expect(manifests).toMatchObject([
    {
      audio: [],
      subtitles: [{ name: 'Deutsch', uri: `${provider}/native/subs/de.m3u8` }],
      variants: [{ width: 1280 }],
      masterUrl: `${provider}/native/master.m3u8`,
      videoVariantUrl: `${provider}/native/hd.m3u8`,
    },
  ]);
});

test('DASH goes where its protection is understood', async () => {
  const mpd = (inner: string) => `<MPD><Period>${inner}</Period></MPD>`;
  await setAnswer('/native/plain.mpd', { body: mpd('') });
  await setAnswer('/native/widevine.mpd', { body: mpd(`<ContentProtection schemeIdUri="${WIDEVINE}"/>`) });

  const plain = playNatively('/native/plain.mpd');
  await plain.done;
  expect(plain.source()).toBe(
    `video/mp4;mediaOption=${encodeURIComponent('{"mediaTransportType":"MPEG-DASH"}')}`,
  );

  const fromManifest = playNatively('/native/widevine.mpd');
  await fromManifest.done;
  expect(fromManifest.withDash).toHaveBeenCalledWith(
    expect.anything(),
    expect.objectContaining({ type: 'widevine' }),
  );

  // The playlist's word beats the manifest: this manifest names Widevine, yet `fairplay` from the
  // extras ends in `fail`.
  const unknown = playNatively('/native/widevine.mpd', { drm_type: 'fairplay' });
  await unknown.done;
  expect(unknown.fail).toHaveBeenCalledOnce();
});

test('a film names its container to the television', async () => {
  const { done, source } = playNatively('/media/film.mp4', null, true);
  await done;
  expect(source()).toBe('video/mp4');
});

test('a television with a film player of its own plays films with that, and nothing else', async () => {
  // `platform.media` and `globalThis` outlive a test, so both are put back even when an
  // expectation fails.
  onTestFinished(() => {
    Object.assign(platform.media, { avplay: false });
    globalThis.webapis = undefined;
  });
  Object.assign(platform.media, { avplay: true });
  const avplay = new FakeAvplay();
  globalThis.webapis = { avplay };
  const film = playNatively('/media/film.mp4', null, true);
  await film.done;
  expect([film.source(), avplay.calls]).toEqual([undefined, ['open', 'prepare']]);
  film.native.release();
  expect(avplay.calls.slice(2)).toEqual(['stop', 'close']);
  // Only films go to AVPlay: the DASH stream gets a source child, and the count stays at the four
  // calls `open`, `prepare`, `stop` and `close`. Nine characters are the type without its
  // `mediaOption`.
  const stream = playNatively('/native/plain.mpd');
  await stream.done;
  expect([stream.source()?.slice(0, 9), avplay.calls.length]).toEqual(['video/mp4', 4]);
});
