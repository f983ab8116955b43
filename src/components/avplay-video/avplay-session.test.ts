/*
 * Leads one session through opening, playing, seeking, waiting for data, hiding and release, and
 * checks that the element answers and fires events as if it played the film itself. The events go
 * into heard, and news() hands them over as one string and empties the list, so an expectation
 * covers what came since the last one. FakeAvplay finishes nothing by itself: answer() ends a
 * prepare, seek or restore, and other reports are made through player.listener. Events and calls
 * of the player are mostly queued, so tests await settled() before they look.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { attachAvplay } from './attach-avplay';
import { FakeAvplay, settled } from './avplay-player.fixture';
import type { AvplaySession } from './avplay-session';

/**
 * Only these names are noted; any other event would pass unseen. 'avplaytracks' and
 * 'avplaybuffering' are the session's own, no media element fires them.
 */
const EVENTS = [
  ...['loadstart', 'durationchange', 'resize', 'seeking', 'loadedmetadata', 'loadeddata', 'canplay'],
  ...['play', 'playing', 'avplaytracks', 'pause', 'timeupdate', 'seeked', 'waiting', 'avplaybuffering'],
  ...['ended', 'error', 'emptied'],
];

let session: AvplaySession;
let video: HTMLVideoElement;
let player: FakeAvplay;
let heard: string[];

/** What has been heard since it was last asked. */
const news = () => heard.splice(0).join(' ');

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  video = document.createElement('video');
  video.autoplay = true;
  document.body.append(video);
  player = new FakeAvplay();
  heard = [];
  // The listeners have to be there before the film is attached, since opening it already fires
  // 'loadstart'.
  for (const name of EVENTS) video.addEventListener(name, () => heard.push(name));
  session = attachAvplay(video, 'http://tv.example/movie/me/secret/1.mkv', player);
});
afterEach(() => {
  session.release();
  video.remove();
  vi.useRealTimers();
});

/**
 * With autoplay set, the answer to "prepare" leads right up to playing. Events and calls until
 * then are dropped.
 */
async function startPlaying(): Promise<void> {
  await player.answer();
  heard.length = 0;
  player.calls.length = 0;
}

test('a film starts with the events of a media element', async () => {
  await settled();
  expect([news(), video.readyState, video.duration]).toEqual(['loadstart', 0, Number.NaN]);
  await player.answer();
  // No 'play' is among them: the wish to play was there from the start, and only a change of it is
  // told.
  expect(news()).toBe('durationchange resize loadedmetadata loadeddata canplay playing avplaytracks');
  expect([video.duration, video.videoWidth, video.videoHeight, video.readyState]).toEqual([
    ...[120, 1280],
    ...[720, 4],
  ]);
  expect([video.seekable.length, video.seekable.end(0), video.buffered.length]).toEqual([1, 120, 0]);

  // The position is read on a tick, every 250 ms, so moving the fake's position alone would show
  // nothing.
  player.positionMs = 250;
  vi.advanceTimersByTime(250);
  await settled();
  expect([news(), video.currentTime]).toEqual(['timeupdate', 0.25]);
});

test('the place to go on from, set as soon as the length is known, is reached before the film plays', async () => {
  video.addEventListener('loadedmetadata', () => {
    video.currentTime = 60;
    heard.push('(asked)');
  });
  await player.answer();
  expect(news()).toBe('loadstart durationchange resize loadedmetadata (asked) seeking');
  // 'play' is missing from the calls because a waiting seek goes first. The position already shows
  // the target, though the player has not arrived.
  expect([player.calls, video.currentTime]).toEqual([['open', 'prepare', 'seek 60000'], 60]);
  await player.answer();
  expect(news()).toBe('timeupdate seeked loadeddata canplay playing avplaytracks');
});

test('a call returns before anything is heard of it, and playing is a wish until the player obeys', async () => {
  await startPlaying();
  // The film is wanted already, so this changes nothing; only the pause after it counts.
  void video.play();
  video.pause();
  expect([video.paused, news(), player.calls]).toEqual([true, '', []]);
  await settled();
  expect([news(), player.calls]).toEqual(['pause timeupdate', ['pause']]);
  // Already paused, so nothing is told. Of the two plays that follow only the first changes the
  // wish, hence a single 'play'.
  video.pause();
  void video.play();
  void video.play();
  await settled();
  expect(news()).toBe('play playing');
});

test('a held key costs one seek on its way and one that waits', async () => {
  await startPlaying();
  // 10 is sent at once. 20 and 30 are overwritten while it is on its way, so 40 is all that is
  // left to send.
  for (const seconds of [10, 20, 30, 40]) {
    video.currentTime = seconds;
    await settled();
  }
  expect([player.calls, video.currentTime, video.seeking]).toEqual([['seek 10000'], 40, true]);
  news();
  await player.answer();
  // Arriving at 10 is kept quiet, because another seek still waits.
  expect([player.calls, news()]).toEqual([['seek 10000', 'seek 40000'], '']);
  await player.answer();
  expect([news(), video.seeking]).toEqual(['timeupdate seeked playing', false]);
});

// The film lasts 120 s. The session keeps the target between 0 and 119, while the player is never
// asked for less than 1000 ms. The element shows the target, so 0.4 stays 0.4 even after arriving.
test.each([
  [0.4, 'seek 1000', 0.4],
  [-5, 'seek 1000', 0],
  [500, 'seek 119000', 119],
])('a seek to %s s asks for "%s"', async (target, asked, shown) => {
  await startPlaying();
  video.currentTime = target;
  await settled();
  expect([player.calls, video.currentTime]).toEqual([[asked], shown]);
  await player.answer();
  expect(video.currentTime).toBe(shown);
});

// Code 2 is MEDIA_ERR_NETWORK, which errorCode() picks for any reason with SEEK in it. An error
// without such a name gets PLAYER_ERROR_SEEK_FAILED put before it.
test.each([
  ['PLAYER_ERROR_SEEK_BUSY', 2, 'PLAYER_ERROR_SEEK_BUSY'],
  [{ name: 'Odd', message: 'state' }, 2, 'PLAYER_ERROR_SEEK_FAILED Odd: state'],
])(
  'a seek that fails is tried once more after a second, then the film has failed: %j',
  async (error, code, text) => {
    await startPlaying();
    video.currentTime = 10;
    await settled();
    await player.answer('failed', error);
    expect(player.calls).toEqual(['seek 10000']);
    vi.advanceTimersByTime(1000);
    expect(player.calls).toEqual(['seek 10000', 'seek 10000']);
    await player.answer('failed', error);
    expect([news(), video.error]).toEqual(['seeking error', { code, message: text }]);
    // A failed session takes no more seeks, so the calls stay at two.
    video.currentTime = 20;
    await settled();
    expect(player.calls).toHaveLength(2);
  },
);

test('waiting for data, and the end of the film', async () => {
  await startPlaying();
  player.listener.onbufferingstart();
  // Both values become 40. From the start of the wait to its end 'avplaybuffering' is heard just
  // twice.
  player.listener.onbufferingprogress(40.2);
  player.listener.onbufferingprogress(40.4);
  expect([session.bufferingPercent, video.readyState]).toEqual([40, 2]);
  player.listener.onbufferingcomplete();
  await settled();
  expect([news(), session.bufferingPercent]).toEqual([
    'waiting avplaybuffering avplaybuffering playing',
    null,
  ]);
  // The fake's position is still 0, so the 120 expected below comes from the film's length.
  player.listener.onstreamcompleted();
  await settled();
  expect([news(), video.paused, video.ended, video.currentTime]).toEqual([
    'timeupdate pause ended',
    ...[true, true, 120],
  ]);
});

test('sent back from its end and played on at once, the film moves on', async () => {
  await startPlaying();
  player.listener.onstreamcompleted();
  await settled();
  video.currentTime = 60;
  void video.play();
  await settled();
  // The answer to the seek. No new 'play' is needed, but the clock that stopped at the end must
  // run again, which the tick below proves.
  await player.answer();
  news();
  player.positionMs = 60_250;
  vi.advanceTimersByTime(250);
  await settled();
  expect([news(), video.currentTime, video.ended]).toEqual(['timeupdate', 60.25, false]);
});

test('a film that was paused during a seek does not say that it plays', async () => {
  await startPlaying();
  video.currentTime = 10;
  // The seek is sent first and the pause has to wait for its answer. The second 'timeupdate' below
  // belongs to the pause.
  video.pause();
  await settled();
  news();
  await player.answer();
  expect([news(), player.calls]).toEqual(['timeupdate seeked timeupdate', ['seek 10000', 'pause']]);
});

test('hidden, the player lets go of the screen, and plays on when it has it back', async () => {
  await startPlaying();
  session.suspend();
  session.restore();
  expect(player.calls).toEqual(['suspend', 'restore']);
  // The position moved while the player was away; it is read again before 'playing' is heard.
  player.positionMs = 5000;
  await player.answer();
  expect([news(), video.currentTime]).toEqual(['playing', 5]);
});

test('after a short trip to the background during a seek the position goes on', async () => {
  await startPlaying();
  video.currentTime = 10;
  await settled();
  session.suspend(); // the player is busy: it isn't told
  session.restore();
  await player.answer();
  news();
  player.positionMs = 10_250;
  vi.advanceTimersByTime(250);
  await settled();
  expect([player.calls, news(), video.currentTime]).toEqual([['seek 10000'], 'timeupdate', 10.25]);
});

test('a released session is silent, whatever the player still says', async () => {
  await startPlaying();
  video.currentTime = 10;
  await settled();
  news();
  session.release();
  expect([news(), player.calls]).toEqual(['emptied', ['seek 10000', 'stop', 'close']]);
  // From here on the player reports and answers as if the film were still open. The extra second
  // would bring out a seek tried again.
  player.listener.onerror('PLAYER_ERROR_CONNECTION_FAILED');
  player.listener.onstreamcompleted();
  await player.answer();
  vi.advanceTimersByTime(1000);
  await settled();
  expect([news(), video.error, video.ended, video.currentTime]).toEqual(['', null, false, 0]);
});
