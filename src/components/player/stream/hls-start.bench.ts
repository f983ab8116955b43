/*
 * Compares hls.js alone with PlaybackPipeline at bringing up the first picture of a live HLS
 * stream whose server is slow to answer. Both variants go through firstPicture, which gives each
 * run a fresh element, lets the variant start on it, waits for a frame and then calls the function
 * the variant returned to tear itself down.
 */
import Hls from 'hls.js';
import { test } from 'vitest';
import { compare } from '../../../../tests/bench/compare';
import { provider, setAnswer } from '../../../../tests/provider/in-pages';
import { PlaybackPipeline } from './playback-pipeline';

/** Plays a stream on an element of its own until the first picture is there. */
async function firstPicture(play: (video: HTMLVideoElement) => () => void): Promise<void> {
  const video = document.createElement('video');
  video.muted = true;
  document.body.append(video);
  // Requested before playback starts, so that the first frame can't slip by unnoticed.
  const shown = new Promise((resolve) => video.requestVideoFrameCallback(resolve));
  const end = play(video);
  await shown;
  end();
  video.remove();
}

test('the first picture over HLS from a server that needs 300 ms for each answer', async () => {
  // The playlist and what lies under /hls/ are held back alike, so requests made one after another
  // add up: three in a row cost at least 900 ms.
  await setAnswer('/live/alice/s3cret/101.m3u8', { delayMs: 300 });
  await setAnswer('/hls/*', { delayMs: 300 });
  const address = `${provider}/live/alice/s3cret/101.m3u8`;
  await compare(
    {
      'the bare engine': () =>
        firstPicture((video) => {
          const hls = new Hls({ enableWorker: false });
          hls.loadSource(address);
          hls.attachMedia(video);
          video.play().catch(() => {}); // given up when the picture is there
          return () => hls.destroy();
        }),
      'the player': () =>
        firstPicture((video) => {
          const pipeline = new PlaybackPipeline({
            playbackLabel: () => '',
            mediaState: () => '',
            isCatchup: () => false,
            onError() {},
            onSoundMissing() {},
            onAudioTracksUpdated() {},
            onSubtitleTracksUpdated() {},
            onManifest() {},
            replaceElement() {},
          });
          pipeline.setVideoElement(video);
          pipeline.load(address, null);
          return () => pipeline.destroy();
        }),
    },
    { atMost: { 'the player': 1.2 } },
  );
});
