/*
 * Plays films and episodes through a whole player built by the fixture, and checks positions,
 * loads and messages from outside. The served function decides for a URL how many seconds of video
 * there are, or that it is broken; the loader counts loads and can fail the current one. Timers
 * and the date are faked while the media element is real, so tests wait for the picture with
 * eventually() and move countdowns and retries by hand. A test that mixes both has to let the
 * picture arrive before it advances the clock, unless the missing picture is its subject.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import { StorageService } from '../../services/storage/storage-service';
import { eventually, film, setUpPlayer, shownText, video } from './player.fixture';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  // Requests get a 404, which is also where the message about a video the provider no longer has
  // comes from.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response(null, { status: 404 }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Waits for a picture that can play on, with no seek under way, less than 8 seconds from the place
 * asked for.
 */
const playsAt = (seconds: number) =>
  eventually(() => {
    expect(video().readyState).toBeGreaterThan(2);
    expect(video().seeking).toBe(false);
    expect(Math.abs(video().currentTime - seconds)).toBeLessThan(8); // it plays on while we look
  });

test('a film starts where it was left, and key presses add up while the picture is still on its way', async () => {
  const { player } = setUpPlayer({ served: () => 600 });
  player.playVod(film('a', { resumeSecs: 60 }));
  expect(shownText('#player-osd')).toContain('1:00');
  await playsAt(60);
  // The presses come 300 ms apart, without waiting for the picture. For a target of 90 the
  // tolerance accepts 82 to 98, so presses that replaced one another instead of adding up to 30
  // seconds would not pass.
  for (let press = 0; press < 3; press++) {
    player.handleAction('right');
    vi.advanceTimersByTime(300);
  }
  await playsAt(90);
});

test('OK pressed twice on Play plays', async () => {
  const { player } = setUpPlayer({ served: () => 600 });
  // The second press arrives from within the play event itself, caught in the capture phase and
  // once only. Were it taken as a pause, the film would stand still at the check below.
  const onPlay = vi.fn(() => player.handleAction('select'));
  document.addEventListener('play', onPlay, { capture: true, once: true });
  player.playVod(film('a'));
  await playsAt(0);
  expect(onPlay).toHaveBeenCalled();
  expect(video().paused).toBe(false);
  player.handleAction('select');
  expect(video().paused).toBe(true);
});

test('a film that breaks is opened again at its place, once; then the viewer is told', async () => {
  const onBack = vi.fn();
  const { player, loader } = setUpPlayer({ served: () => 600 });
  player.playVod(film('a', { resumeSecs: 200, onBack }));
  await playsAt(200);
  // Paused before the failure, so the reopened film has to come back paused too, at the same
  // place.
  player.handleAction('select');
  loader.fail();
  await playsAt(200);
  expect(video().paused).toBe(true);
  expect(loader.loads).toHaveLength(2);
  // The second failure comes within the minimum interval and without a seek by the viewer in
  // between, so the film is left instead of loaded a third time.
  loader.fail();
  expect(onBack).toHaveBeenCalledTimes(1);
  expect(player.isVod()).toBe(false);
  await eventually(() => expect(shownText('.toast')).toContain('no longer has this video'));
  player.playVod(film('a'));
  expect(document.querySelector('.toast.visible')).toBeNull();
});

test('a film that stands still is opened again at its place once nothing more comes', async () => {
  const { player, loader } = setUpPlayer({ served: () => 600 });
  player.playVod(film('a', { resumeSecs: 200 }));
  await playsAt(200);
  // A rate of 0 holds the position while the element still counts as playing. Progress events
  // every 4 seconds show that data arrives, so 40 seconds pass without a reload; once they stop,
  // 12 seconds are enough for one.
  video().playbackRate = 0;
  for (let seconds = 0; seconds < 40; seconds += 4) {
    await vi.advanceTimersByTimeAsync(4000);
    video().dispatchEvent(new Event('progress'));
  }
  expect(loader.loads).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(12_000);
  expect(loader.loads).toHaveLength(2);
  await playsAt(200);
});

test('the word about a film that breaks after a jump stays until there is a picture again', async () => {
  const { player, loader } = setUpPlayer({ served: () => 600 });
  player.playVod(film('a'));
  await playsAt(0);
  player.handleAction('right');
  loader.fail();
  expect(shownText('#player-osd')).toContain('Reconnecting');
  vi.advanceTimersByTime(2000); // the picture of the place sought would go now
  expect(shownText('#player-osd')).toContain('Reconnecting');
});

test('a film whose provider refuses a jump within the file, as with one connection, is opened again a few times', () => {
  const onBack = vi.fn();
  const { player, loader } = setUpPlayer({ served: () => 600 });
  player.playVod(film('a', { onBack }));
  // The picture is never awaited, so the film counts as not started and the read error as a
  // refused jump. video() is asked anew because reopening renews the element. Four refusals make 1
  // + 4 = 5 loads, and the fifth ends the film.
  const refuseJump = () => {
    const error = { code: 4, message: 'PipelineStatus::PIPELINE_ERROR_READ: data source error' };
    Object.defineProperty(video(), 'error', { value: error });
    loader.fail();
  };
  for (let jump = 0; jump < 4; jump++) refuseJump();
  expect(loader.loads).toHaveLength(5);
  expect(onBack).not.toHaveBeenCalled();
  refuseJump();
  expect(onBack).toHaveBeenCalledTimes(1);
});

test('an episode that is refused only until the one before it is let go plays', async () => {
  const onBack = vi.fn();
  let isCounted = true;
  const { player, loader } = setUpPlayer({
    // The next episode is broken for as long as the first one is still counted, as with a provider
    // that allows one connection.
    served: (url) => (url.includes('next') && isCounted ? 'broken' : 600),
  });
  player.playVod(film('first'));
  await playsAt(0);
  player.playVod(film('next', { resumeSecs: 100, onBack }));
  await vi.advanceTimersByTimeAsync(1000);
  isCounted = false;
  await vi.advanceTimersByTimeAsync(400);
  await playsAt(100);
  // The retries are spaced out: about 1.4 seconds of refusal may not cost 8 loads.
  expect(loader.loads.length).toBeLessThan(8);

  player.playVod(film('next', { onBack }));
  // This time the refusal doesn't end, so the retries have to run out and leave the film, calling
  // onBack once.
  isCounted = true;
  loader.fail();
  await vi.advanceTimersByTimeAsync(3000);
  expect(onBack).toHaveBeenCalledTimes(1);
});

test('what the player said of a film goes with it', async () => {
  const { player } = setUpPlayer({ served: () => 600 });
  player.playVod(film('a'));
  await player.tracks.chooseSubtitles(null);
  const notice = () => document.querySelector('.toast.visible')?.textContent;
  expect(notice()).toBe('Subtitles off');
  player.onDemand.exitVod();
  expect(notice()).toBeUndefined();
});

test('watching counts as one play and keeps the place', async () => {
  const history = vi.spyOn(StorageService, 'recordWatchHistory');
  const resume = vi.spyOn(StorageService, 'setResume');
  const { player } = setUpPlayer({ served: () => 600 });
  player.playVod(film('a', { resumeSecs: 50 }));
  await playsAt(50);
  player.handleAction('select');
  await eventually(() => expect(resume).toHaveBeenCalledTimes(1));
  // A tenth of 600 seconds is 60: the place 50 lies below it, and the jump to about 62 passes it.
  expect(history).not.toHaveBeenCalled(); // not yet a tenth
  player.handleAction('right');
  await playsAt(62);
  player.handleAction('play');
  player.handleAction('pause');
  await eventually(() => expect(history).toHaveBeenCalledTimes(1));
  player.stop();
  // The first save counts the play, and the one at stopping adds none. closeTo with -1 digits
  // allows a difference below 5, so 59 to 69 passes.
  expect(history.mock.calls.map(([{ plays }]) => plays)).toEqual([1, 0]);
  expect(resume.mock.lastCall?.[0]).toMatchObject({ itemId: 'a', position: expect.closeTo(64, -1) });
});

test('an episode offers the next one at its end, over the last picture', async () => {
  const forget = vi.spyOn(StorageService, 'removeWatchlist');
  const onBack = vi.fn();
  const series = { kind: 'series', itemId: 's' } as const;
  const episode = (name: string, episodeQueue: VodPlayback[]) =>
    film(name, { kind: 'episode', episodeQueue, watchlistOwner: series, onBack });
  const second = episode('two', []);
  const { player, loader } = setUpPlayer({ served: () => 20 });
  // With 20 seconds of video the prompt is due in the last tenth, from second 18 on, which is
  // where this starts.
  player.playVod({ ...episode('one', [second]), resumeSecs: 18 });
  await eventually(() => expect(player.isEpisodePromptVisible).toBe(true));
  await eventually(() => expect(video().ended).toBe(true));
  expect(onBack).not.toHaveBeenCalled();
  player.offsetOverlay.open();
  expect(player.offsetOverlay.visible).toBe(true);
  // The keys have to reach the prompt although the offset overlay was opened over it.
  player.handleAction('left');
  player.handleAction('select');
  await eventually(() => expect(loader.loads.at(-1)?.url).toBe(second.url));
  expect(player.offsetOverlay.visible).toBe(false); // it was about the last one's subtitles
  expect(forget).not.toHaveBeenCalled();

  await playsAt(0);
  // Episode two has an empty queue and so ends the series: the watchlist entry of its owner goes,
  // where the end of episode one left it alone.
  video().currentTime = 19.9;
  await eventually(() => expect(onBack).toHaveBeenCalledTimes(1));
  expect(forget).toHaveBeenCalledWith('pl1', 'series', 's');
});

test('who looks for an episode when one ends is asked about the next one after that', async () => {
  const { player } = setUpPlayer({ served: () => 20 });
  const [one, two] = ['one', 'two'].map((name) => film(name, { kind: 'episode' })) as [
    VodPlayback,
    VodPlayback,
  ];
  // 17.5 is just before the prompt's threshold of 18, which leaves time to open the panel first.
  // The open panel then holds the prompt back, and picking the ended episode closes it and brings
  // the prompt.
  player.playVod({ ...one, episodeQueue: [two], seriesEpisodes: [one, two], resumeSecs: 17.5 });
  player.onDemand.openEpisodePanel();
  await eventually(() => expect(video().ended).toBe(true));
  expect(player.isEpisodePromptVisible).toBe(false);
  player.handleAction('select'); // the one that has just ended
  expect(player.episodePanel.visible).toBe(false);
  expect(player.isEpisodePromptVisible).toBe(true);
});

test('the next film of the watchlist starts after ten seconds, unless something else is played', async () => {
  const { player, loader } = setUpPlayer({ served: () => 1 });
  player.playVod(film('a', { watchlistQueue: [film('Second film')] }));
  await eventually(() => expect(shownText('#player-osd')).toContain('Second film'));
  // Nine ticks only count down; the tenth loads the film.
  vi.advanceTimersByTime(9000);
  expect(loader.loads).toHaveLength(1);
  vi.advanceTimersByTime(1000);
  expect(loader.loads.at(-1)?.url).toBe(film('Second film').url);
  player.stop();
  player.playVod(film('a', { watchlistQueue: [film('Second film')] }));
  await eventually(() => expect(shownText('#player-osd')).toContain('Second film'));
  // Another title started during the countdown has to end it, or the second film would replace it
  // within these 20 seconds.
  player.playVod(film('c'));
  vi.advanceTimersByTime(20_000);
  expect(loader.loads.at(-1)?.url).toBe(film('c').url);
});
