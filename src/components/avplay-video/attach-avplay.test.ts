/*
 * Puts films in the place of what a video element plays, and checks how tracks, subtitles and the
 * picture's place then follow that element. The element is a real one in the document, while
 * FakeAvplay notes the calls it gets and leaves prepare, seek and restore open until a test calls
 * answer(). A test changes the element, lets queued events run with settled(), and compares the
 * noted calls or the drawn lines. attachAvplay keeps one session for the page, so each test has to
 * leave none behind.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { tizenPlatform } from '../../platform/profiles';
import { StorageService } from '../../services/storage/storage-service';
import { attachAvplay } from './attach-avplay';
import { FakeAvplay, settled } from './avplay-player.fixture';
import { avplayAvailable, avplaySessionOf, avplayTracksPending } from './avplay-video';

/**
 * The index is the player's own number and comes back in calls such as "AUDIO 2". The second entry
 * is not JSON on purpose: extraInfo() then gives an empty object, and the language is expected to
 * be ''.
 */
const TRACKS = [
  { index: 1, type: 'AUDIO', extra_info: '{"language":"en"}' },
  { index: 2, type: 'AUDIO', extra_info: 'broken' },
  { index: 3, type: 'TEXT', extra_info: '{"track_lang":"de"}' },
  { index: 4, type: 'TEXT', extra_info: '{"track_lang":"fr"}' },
];

let video: HTMLVideoElement;
let player: FakeAvplay;

beforeEach(() => {
  // Promises and the MessageChannel in settled() are not faked, so a test can await them while the
  // clock stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  video = addVideo();
  player = new FakeAvplay();
  player.tracks = TRACKS;
});
afterEach(() => {
  // Comes before the real timers return, because release() stops a clock that runs on the faked
  // ones.
  avplaySessionOf(video)?.release();
  vi.useRealTimers();
});

function addVideo(): HTMLVideoElement {
  const element = document.createElement('video');
  element.id = 'video-player';
  // The session takes its first wish to play from autoplay, so the film starts once it is
  // prepared, without a call of play().
  element.autoplay = true;
  document.body.append(element);
  onTestFinished(() => element.remove());
  return element;
}

/**
 * Answering "prepare" is enough to get the film playing and its tracks read. The calls up to there
 * are dropped, but player.rects is kept, which the test of the picture's place relies on.
 */
async function playFilm(): Promise<void> {
  attachAvplay(video, 'http://tv.example/film.mkv', player);
  await player.answer();
  player.calls.length = 0;
}

const lines = () => [...document.querySelectorAll('.avplay-cue')].map((cue) => cue.textContent);

test('the viewer can have films played the older way', () => {
  // Registered before the first expectation, so that the global and the stored setting go back
  // even when one fails.
  onTestFinished(() => {
    StorageService.setTvWebPlayer(false);
    globalThis.webapis = undefined;
  });
  expect(avplayAvailable(tizenPlatform.media)).toBe(false);
  globalThis.webapis = { avplay: player };
  expect([avplayAvailable(), avplayAvailable(tizenPlatform.media)]).toEqual([false, true]);
  StorageService.setTvWebPlayer(true);
  expect(avplayAvailable(tizenPlatform.media)).toBe(false);
});

test('there is one session in the page, and an element without one plays for itself', async () => {
  video.src = 'data:,none';
  attachAvplay(video, 'http://tv.example/1.mkv', player);
  expect([video.hasAttribute('src'), video.currentSrc]).toEqual([false, 'http://tv.example/1.mkv']);

  const other = addVideo();
  // The second film gets its own FakeAvplay, so 'stop' and 'close' at the end of the first one's
  // calls can only come from the first session being released.
  attachAvplay(other, 'http://tv.example/2.mkv', new FakeAvplay());
  expect([avplaySessionOf(video), player.calls.slice(-2)]).toEqual([null, ['stop', 'close']]);
  expect([video.currentSrc, video.paused, video.duration, video.textTracks]).toEqual([
    ...['', true, Number.NaN],
    expect.any(TextTrackList),
  ]);
  // Neither line may reach the session that now belongs to the other element, whose position has
  // to stay 0.
  video.pause();
  video.currentTime = 3;
  expect(other.currentTime).toBe(0);
  // afterEach releases only the session of the first element.
  avplaySessionOf(other)?.release();
});

test('what the element played before is not heard of any more once a film opens in its place', async () => {
  const source = document.createElement('source');
  source.src = 'data:video/mp4,none';
  video.append(source);
  video.load();
  const heard: string[] = [];
  for (const name of ['loadstart', 'emptied']) video.addEventListener(name, () => heard.push(name));
  // The event passes the document in the capture phase before it reaches the element, where it is
  // stopped. A listener on the element would wait in vain.
  const isOver = new Promise((resolve) =>
    document.addEventListener('emptied', resolve, { capture: true, once: true }),
  );
  attachAvplay(video, 'http://tv.example/film.mkv', player);
  await isOver;
  await settled();
  expect(heard).toEqual(['loadstart']);
  // Only one 'emptied' was silenced, that of the old stream. The one for the released film comes
  // through, and before release() returns.
  avplaySessionOf(video)?.release();
  expect(heard).toEqual(['loadstart', 'emptied']);
});

test("the player's tracks look like the element's own, which follow", async () => {
  const file = video.addTextTrack('subtitles', 'A file', 'it');
  attachAvplay(video, 'http://tv.example/film.mkv', player);
  expect(avplayTracksPending(video)).toBe(true);
  await player.answer();
  expect(avplayTracksPending(video)).toBe(false);
  expect(Array.from(video.audioTracks!, (track) => [track.language, track.enabled])).toEqual([
    ['en', true],
    ['', false],
  ]);
  // The film's tracks come first and the element's own after them, with its mode untouched.
  expect(Array.from(video.textTracks, ({ language, mode }) => [language, mode])).toEqual([
    ['de', 'disabled'],
    ['fr', 'disabled'],
    ['it', file.mode],
  ]);
});

test('sound chosen during a seek is chosen at once, and heard when the film goes on', async () => {
  await playFilm();
  video.currentTime = 10;
  await settled();
  const [, second] = Array.from(video.audioTracks!);
  // The player is busy with the seek, so the choice shows on the element at once but is held back.
  // 'AUDIO 2' goes out with the first pump after the seek has arrived.
  second!.enabled = true;
  expect([second!.enabled, player.calls]).toEqual([true, ['seek 10000']]);
  await player.answer();
  expect(player.calls).toEqual(['seek 10000', 'AUDIO 2']);
});

test('of two sound tracks chosen during and right after a seek the later one is heard', async () => {
  await playFilm();
  const [first, second] = Array.from(video.audioTracks!);
  // 'seeked' is heard before the held choice has gone out. Only the last call is checked, so it is
  // left open whether track 2 was sent first.
  video.addEventListener('seeked', () => {
    first!.enabled = true;
  });
  video.currentTime = 10;
  await settled();
  second!.enabled = true;
  await player.answer();
  expect([first!.enabled, player.calls.at(-1)]).toEqual([true, 'AUDIO 1']);
});

test('in a paused film the old line goes with its subtitles', async () => {
  await playFilm();
  const [german, french] = Array.from(video.textTracks);
  const file = video.addTextTrack('subtitles', 'A file', 'it');
  // The fake's position stays at 0, which lies in this cue, so the line can show as soon as its
  // track does.
  file.addCue(new VTTCue(0, 12, 'Ciao'));
  french!.mode = 'showing';
  player.listener.onsubtitlechange(9000, 'Salut');
  video.pause();
  await settled();
  expect(lines()).toEqual(['Salut']);
  // The pause has stopped the clock, so no tick would clear the French line. The change of track
  // has to do it before the assignment returns.
  german!.mode = 'showing';
  expect(lines()).toEqual([]);
  for (const [mode, shown] of [
    ['showing', ['Ciao']],
    ['disabled', []],
  ] as const) {
    file.mode = mode;
    await vi.waitFor(() => expect(lines()).toEqual(shown));
  }
});

test('subtitles of the film and of a file beside it are drawn over the picture', async () => {
  video.className = 'active subtitle-size-large';
  await playFilm();
  const [german, french] = Array.from(video.textTracks);
  german!.mode = 'showing';
  french!.mode = 'disabled'; // wasn't on
  expect(player.calls).toEqual(['TEXT 3', 'subtitles on']);
  // A length that is not a number counts as four seconds: the line is still there after 3750 ms
  // and gone after 250 more.
  player.listener.onsubtitlechange(Number.NaN, '<i>Hallo</i>\nWelt');
  expect([lines(), document.getElementById('avplay-cues')?.className]).toEqual([
    ['Hallo\nWelt'],
    'subtitle-size-large',
  ]);
  vi.advanceTimersByTime(3750);
  expect(lines()).toHaveLength(1);
  vi.advanceTimersByTime(250);
  expect(lines()).toEqual([]);

  player.listener.onsubtitlechange(9000, 'Noch da');
  german!.mode = 'disabled';
  expect([player.calls.at(-1), lines()]).toEqual(['subtitles off', []]);

  const file = video.addTextTrack('subtitles', 'A file', 'it');
  file.mode = 'showing';
  // The start belongs to the cue and the end does not: 'Ciao' shows at 10 000 ms and is gone at 12
  // 000.
  file.addCue(new VTTCue(10, 12, '<c.cyan>Ciao</c>'));
  for (const [ms, shown] of [
    [9_900, []],
    [10_000, ['Ciao']],
    [12_000, []],
  ] as const) {
    player.positionMs = ms;
    // One tick of the clock, which reads the new position and redraws the lines.
    vi.advanceTimersByTime(250);
    expect(lines()).toEqual(shown);
  }
});

test('the picture follows the element, from the whole screen into a preview', async () => {
  const { classList, clientWidth } = document.documentElement;
  // The player reckons on a screen 1920 wide, whatever the page's width. On a page 960 wide the
  // scale is 2, and 300 px become 600.
  const scale = 1920 / clientWidth;
  video.style.cssText = `position: fixed; left: 0; top: 0; width: ${clientWidth}px; height: 300px`;
  await playFilm();
  // splice(0) also empties the list, so the later expectation sees only the rectangle of the move.
  expect([player.rects.splice(0), classList.contains('avplay-fullscreen')]).toEqual([
    [`0,0,1920,${Math.round(300 * scale)}`],
    true,
  ]);
  const plane = document.getElementById('avplay-plane')!;
  expect(plane.nextElementSibling).toBe(video);

  video.style.left = '20px';
  video.style.width = '100px';
  await settled();
  vi.advanceTimersByTime(0);
  expect([player.rects, classList.contains('avplay-fullscreen'), plane.style.left]).toEqual([
    [[20, 0, 100, 300].map((side) => Math.round(side * scale)).join()],
    ...[false, '20px'],
  ]);
  avplaySessionOf(video)?.release();
  expect([plane.hidden, video.classList.contains('avplay-host')]).toEqual([true, false]);
});
