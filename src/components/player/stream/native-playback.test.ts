import { expect, test, vi } from 'vitest';
import { provider, setAnswer } from '../../../../tests/provider/in-pages';
import type { ManifestTracks } from '../../../services/tracks/manifest-tracks';
import { NativePlayback } from './native-playback';
import type { EngineLoad } from './playback-engine';

const MASTER = `#EXTM3U
#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="s",NAME="Deutsch",LANGUAGE="de",URI="subs/de.m3u8"
#EXT-X-STREAM-INF:BANDWIDTH=1,RESOLUTION=1280x720,SUBTITLES="s"
hd.m3u8`;

const WIDEVINE = 'urn:uuid:edef8ba9-79d6-4ace-a3c8-27dcd51d21ed';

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
  return { done, element, manifests, withDash, fail, source: () => element.querySelector('source')?.type };
}

test('a television plays HLS itself; its tracks come from the manifest', async () => {
  await setAnswer('/native/master.m3u8', { body: MASTER });
  const { done, manifests, source } = playNatively('/native/master.m3u8');
  await done;
  expect(source()).toBe('application/vnd.apple.mpegurl');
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

  const unknown = playNatively('/native/widevine.mpd', { drm_type: 'fairplay' });
  await unknown.done;
  expect(unknown.fail).toHaveBeenCalledOnce();
});

test('a film names its container to the television', async () => {
  const { done, source } = playNatively('/media/film.mp4', null, true);
  await done;
  expect(source()).toBe('video/mp4');
});
