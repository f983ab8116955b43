/*
 * Plays films and a live channel with subtitles and checks which lines the viewer gets, and when.
 * Text lines are read from the video element's own text tracks, while ASS subtitles are judged by
 * the pixels of their overlay. Films are paused at a fixed second so that the same line stays up.
 * Live lines keep moving, so there each check waits for a new line and compares its time with that
 * of earlier ones.
 */
import { expect, test } from 'vitest';
import { type App, openApp, withPlaylist } from './app.ts';
import { findPart } from './part.ts';
import { sampleProvider } from './sample.ts';
import { playTitle } from './shortcuts.ts';

/** Lines on the screen, with the second at which the first of them began. */
const shownLines = ({ page }: App) =>
  page.evaluate(() => {
    // Only tracks in mode `showing` count, as a hidden track has active cues too. With no line on
    // the screen `start` is -1, which no real line has.
    const video = document.querySelector('video')!;
    const cues = [...video.textTracks].flatMap((track) =>
      track.mode === 'showing' ? [...(track.activeCues ?? [])] : [],
    );
    return { texts: cues.map((cue) => (cue as VTTCue).text), start: cues[0]?.startTime ?? -1 };
  });

/** In the middle of a line: however long the film has played until the key comes, it may be between two. */
async function pauseAt(app: App, seconds: number): Promise<void> {
  // The key has to pause the film, so it must already be playing. The jump comes last, since
  // playback would otherwise carry the film on from that place.
  await app.playing('full screen');
  await app.press('play');
  await app.page.evaluate((place) => {
    document.querySelector('video')!.currentTime = place;
  }, seconds);
}

const LANGUAGES = { subtitle_lang_priority: ['de', 'en'] };

test('a film shows German by itself; the viewer moves the lines, and "Off" is remembered for that film', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(provider.playlistUrl, LANGUAGES));
  const file = (id: string, lang: string, name: string) => {
    return { id, name: '', lang, url: `${provider.url}/subtitles/${name}` };
  };
  const subtitles = [
    file('1', 'en', 'english.srt'),
    file('2', 'de', 'german.srt'),
    file('3', 'de', 'damaged.srt'),
  ];
  // Used before and after the restart, so that both runs have the same film, files and place.
  const play = async () => {
    await playTitle(app, provider, { originalLanguage: 'en', subtitles, resumeSecs: 33 });
    await pauseAt(app, 33);
  };
  await play();
  await expect.poll(async () => (await shownLines(app)).texts).toHaveLength(1);
  const before = await shownLines(app);
  expect(before.texts[0]).toMatch(/Flut|Mal|hör|Hörst/);

  const menuFocus = () => app.page.locator('#player-menu .focused').innerText();
  const openSubtitles = async () => {
    await app.press('down');
    // Goes on until the button has the focus. If its label changes, the loop finds no end and the
    // test runs into its time limit.
    while (!(await app.focused()).endsWith('Subtitles')) await app.press('left');
    await app.press('ok');
    // The focus in the menu can be read only once the menu is there with its chosen entry.
    await app.see('#player-menu .is-chosen');
  };
  await openSubtitles();
  expect(await menuFocus()).toContain('Deutsch');
  while (!(await menuFocus()).startsWith('Subtitle Sync')) await app.press('down');
  // The first key enters the row, and each of the other two adds 0.25 s, which makes +0.50 s.
  await app.press('ok', 'right', 'right');
  await app.see('+0.50 s');
  // The offset is written into the cues themselves: the ninth line begins at 32 s in its file and
  // at 32.5 s after the move.
  const moved = await app.page.evaluate(
    () => document.querySelector('video')?.textTracks[0]?.cues?.[8]?.startTime,
  );
  expect(moved).toBe(32.5);
  await app.press('back');

  await openSubtitles();
  // The menu opens on the language in use, and "Off" lies above it.
  while (!(await menuFocus()).endsWith('Off')) await app.press('up');
  await app.press('ok');
  await expect.poll(async () => (await shownLines(app)).texts).toEqual([]);
  await app.restart();
  await play();
  await openSubtitles();
  expect(await menuFocus()).toContain('Off');
  expect((await shownLines(app)).texts).toEqual([]);
  expect(app.errors()).toEqual([]);
});

test('the lines of a live channel stay two seconds late, also when the viewer returns', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(provider.playlistUrl, LANGUAGES));
  await app.see('[data-live-group-key]');
  const playback = await findPart(app, 'playChannel', 'stopPreview');
  const tracks = await findPart(app, 'selectSubtitleTrack', 'setSubtitleOffset');
  /** Each line names the time of day at which it was sent: what lies between that and its place in the stream? */
  const nextLine = async () => {
    const earlier = await shownLines(app);
    let line = earlier;
    await expect
      .poll(async () => {
        line = await shownLines(app);
        // A line with a new text is needed, or the one already on the screen would be measured
        // twice.
        return line.texts.length > 0 && line.texts[0] !== earlier.texts[0];
      })
      .toBe(true);
    const { texts, start } = line;
    // A text without a time of day leaves the parts undefined and the result NaN, which fails the
    // comparison.
    const [, hours, minutes, seconds] = /(\d+):(\d+):(\d+)/.exec(texts[0] ?? '') ?? [];
    return start - (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds));
  };
  await playback('playChannel', 10);
  await app.playing('full screen');
  await tracks('selectSubtitleTrack', 1);
  const onTime = await nextLine();
  await tracks('setSubtitleOffset', 2);
  // Eight lines in a row, because those that arrive after the offset was set must be moved as
  // well. The second argument allows a difference of less than 0.05 s.
  for (let line = 0; line < 8; line++) expect((await nextLine()) - onTime).toBeCloseTo(2, 1);

  await playback('playChannel', 0);
  await app.playing('full screen');
  expect((await shownLines(app)).texts).toEqual([]);
  await playback('playChannel', 10);
  await app.playing('full screen');
  expect(await tracks('subtitleOffsetState')).toEqual({ available: true, label: '+2.00 s' });
  await nextLine(); // may already show when it comes, and is moved a moment later
  const late = await nextLine();
  // The line on time is measured again within this visit, so the comparison doesn't depend on both
  // visits having the same timeline.
  await tracks('setSubtitleOffset', 0);
  await nextLine(); // may have begun before
  expect(late - (await nextLine())).toBeCloseTo(2, 1);
});

test('an ASS file stands on the picture as its author laid it out: a turned yellow sign above white speech', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(provider.playlistUrl, LANGUAGES));
  const subtitles = [{ id: '1', name: '', lang: 'en', url: `${provider.url}/subtitles/signs.ass` }];
  await playTitle(app, provider, { subtitles, resumeSecs: 33 });
  await pauseAt(app, 37);
  /** How many pixels of each colour the upper and the lower half have. */
  const colours = () =>
    app.page.evaluate(() => {
      const canvas = document.querySelector<HTMLCanvasElement>('#ass-overlay canvas');
      // The overlay is copied into a 2D canvas of known size, whose pixels can be read whatever
      // kind of context the overlay has. While there is no overlay the copy stays blank, all four
      // answers are false and the poll goes on.
      const copy = new OffscreenCanvas(1920, 1080).getContext('2d')!;
      if (canvas) copy.drawImage(canvas, 0, 0);
      const count = (top: number, [red, green, blue]: readonly number[]) => {
        const { data } = copy.getImageData(0, top, 1920, 540);
        let pixels = 0;
        for (let at = 0; at < data.length; at += 4) {
          // Only the exact, fully opaque colour counts, so the blended edges of letters are left
          // out. More than 1000 such pixels in a half of 1920 by 540 mean that the text is there.
          if (data[at] === red && data[at + 1] === green && data[at + 2] === blue && data[at + 3] === 255)
            pixels++;
        }
        return pixels > 1000;
      };
      const [yellow, white] = [
        [255, 215, 0],
        [255, 255, 255],
      ] as const;
      return { above: [count(0, yellow), count(0, white)], below: [count(540, yellow), count(540, white)] };
    });
  await expect.poll(colours).toEqual({ above: [true, false], below: [false, true] });
  expect(app.errors()).toEqual([]);
});
