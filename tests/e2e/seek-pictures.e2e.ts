/*
 * Plays an episode up to its end, starts the next one and seeks in it, then reads the provider's
 * log to see who asked for the file and when. The pictures are prepared while the prompt for the
 * next episode stands, and the log must show no such reads after playback has begun.
 */
import { expect, test } from 'vitest';
import type { VodPlayback } from '../../src/services/catalog/vod-playback.ts';
import { openApp, withPlaylist } from './app.ts';
import { sampleProvider } from './sample.ts';
import { playTitle } from './shortcuts.ts';

test('seeking shows the picture of that minute, and nothing is read for it once the episode plays', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(provider.playlistUrl));
  const episode = (itemId: string, title: string, size = ''): VodPlayback => ({
    ...{ url: `${provider.url}/series/alice/s3cret/${itemId}.mkv${size}`, title, poster: '' },
    ...{ accountId: 'pltest', itemId, kind: 'episode', subtitles: [], versionTag: '' },
  });
  const next = episode('40012', 'Harbour Street - S01E02', '?megabytes=75');
  const first = episode('40011', 'Harbour Street - S01E01');
  // Resuming at 355 seconds brings the end, and with it the prompt, within a short wait.
  await playTitle(app, provider, { ...first, resumeSecs: 355, episodeQueue: [next] });
  await app.see('.episode-next-prompt');
  await app.waitFor('the end of the episode', () => document.querySelector('video')?.ended);
  await expect.poll(() => app.console.join('\n')).toContain('event=preview.strip.ready');

  await app.press('left', 'ok');
  await app.playing('full screen');
  await app.press('right', 'right', 'right', 'right', 'right', 'right', 'right', 'right');
  await app.see('.osd-scrub img');
  const requests = provider.log.to(new URL(next.url).pathname);
  // True stands for a read by a script, false for one by the video element. The first false
  // therefore marks the start of playback, and its index is the number of reads before it.
  const reads = requests.map(({ headers }) => headers['sec-fetch-dest'] !== 'video');
  expect(reads.indexOf(false)).toBeGreaterThan(24); // an index and 24 pictures
  expect(reads.slice(reads.indexOf(false))).not.toContain(true);
});
