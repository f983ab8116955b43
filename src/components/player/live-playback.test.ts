/*
 * Drives a whole player through failures, retries, hidden windows and archives, with a video
 * element that really plays. Timers and the clock are faked, so waits of seconds or minutes are
 * skipped by advancing them, while media events still arrive in real time and are awaited with
 * `eventually`. Each test says through `served` what an address yields, and through `fetch` what
 * the provider answers when asked directly. The list in `loader.loads` then shows which addresses
 * were opened, in which order and how often.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { channelStore } from '../../services/channels/channel-store';
import { channelHealth } from '../../services/health/channel-health';
import { versionIndexes } from '../../services/stations/stations';
import { StorageService } from '../../services/storage/storage-service';
import { PlayerOsd } from './osd/player-osd';
import { channel, eventually, setUpPlayer, showChannels, shownText, video } from './player.fixture';

// Spying keeps the real functions in place, so only tests that set versionIndexes decide which
// channels are versions of one station.
vi.mock(import('../../services/stations/stations'), { spy: true });

beforeEach(() => {
  // Only these are faked. Animation frames and microtasks stay real, as the video element needs
  // real time to play.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  // Unless a test says otherwise, the provider refuses every request, which is where "error 403"
  // in the messages comes from.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response(null, { status: 403 }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  // Drops the versions that a test has set, so that they do not reach the next one.
  vi.mocked(versionIndexes).mockReset();
});

/**
 * Being unpaused is not enough: the playhead must also have left zero.
 */
const playing = () => eventually(() => expect(video().paused || video().currentTime === 0).toBe(false));

test('a refused channel says why, and its other version plays two seconds later where the first was', async () => {
  // Channels 0 and 2 are one station. Channel 1 lies between them and must be skipped.
  vi.mocked(versionIndexes).mockReturnValue([0, 2]);
  const failure = vi.spyOn(channelHealth, 'recordPlaybackFailure');
  const { player, loader } = setUpPlayer({
    channels: [channel('a-hd'), channel('b'), channel('a-sd')],
    // Either 'broken' or the length in seconds of what is served.
    served: (url) => (url.endsWith('a-hd') ? 'broken' : 60),
  });
  player.play(0, undefined, null, 'mini');
  await eventually(() => expect(player.getMessage()).toContain('refused this channel (error 403)'));
  loader.fail(); // a second error changes nothing
  expect(failure).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(2000);
  expect(loader.loads.map(({ url }) => url.split('/').at(-1))).toEqual(['a-hd', 'a-sd']);
  expect([player.getCurrentIndex(), player.isMini()]).toEqual([2, true]);
});

test('two dead versions are tried once each; the viewer can ask again', async () => {
  vi.mocked(versionIndexes).mockReturnValue([0, 1]);
  const { player, loader } = setUpPlayer({
    channels: [channel('hd'), channel('sd')],
    served: () => 'broken',
  });
  player.play(0);
  // Long enough for the switch to the second version and for a third attempt, which must not come.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(loader.loads).toHaveLength(2);
  // Asking again loads at once and makes the other version available once more: the third load is
  // this one, the fourth follows by itself when it fails.
  player.enterFullscreen();
  expect(loader.loads).toHaveLength(3);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(loader.loads).toHaveLength(4);
  player.handleAction('select');
  expect(loader.loads).toHaveLength(5);
});

test('the list of channels leaves on the screen why there is no picture', async () => {
  const { player } = setUpPlayer({ channels: [channel('refused')], served: () => 'broken' });
  player.play(0);
  await eventually(() => expect(player.getMessage()).toContain('error 403'));
  player.osd.press('channels');
  expect(player.osd.isVisible()).toBe(true);
  expect(shownText('#player-osd')).toContain('error 403');
});

test('what is wrong with a channel in the preview stays there until something plays', async () => {
  const { player } = setUpPlayer({
    channels: [channel('refused'), channel('b')],
    served: (url) => (url.endsWith('refused') ? 'broken' : 60),
  });
  const onLateStart = vi.spyOn(player.recovery, 'onStartupFailure');
  player.play(0, undefined, null, 'mini');
  // Started by hand to show that a watchdog still running after the failure does not report a late
  // start on top of it. The 100 seconds leave it ample time.
  player.startupWatchdog.start();
  await vi.advanceTimersByTimeAsync(100_000);
  expect(player.getMessage()).toContain('error 403');
  expect(onLateStart).not.toHaveBeenCalled();
  player.play(1, undefined, null, 'mini');
  await playing();
  expect(player.getMessage()).toBe('');
});

test('back leads out of a channel without a picture at once', async () => {
  const { player, onBack } = setUpPlayer({ channels: [channel('refused')], served: () => 'broken' });
  player.play(0);
  await eventually(() => expect(shownText('#player-osd')).toContain('error 403'));
  player.handleAction('back');
  expect(onBack).toHaveBeenCalledTimes(1);
});

test('a channel that breaks off comes back with its provider', async () => {
  // This is how fetch fails when the server cannot be reached at all, unlike a refusal, which is
  // an answer.
  vi.mocked(fetch).mockRejectedValue(new TypeError('Failed to fetch'));
  let isAway = false;
  const [own, other] = [channel('a'), channel('b')];
  const { player, loader } = setUpPlayer({ channels: [own], served: () => (isAway ? 'broken' : 60) });
  player.play(0);
  await eventually(() => expect(player.state.playback.isHealthNoted).toBe(true)); // the player has heard of it
  isAway = true;
  loader.fail();
  // The first load and one retry, which fails because the provider is still away.
  await vi.advanceTimersByTimeAsync(18_000);
  expect(loader.loads).toHaveLength(2);
  isAway = false;
  await vi.advanceTimersByTimeAsync(4000);
  showChannels([other, own]); // while it waits, the channel gets another place
  player.syncCurrentIndex();
  await vi.advanceTimersByTimeAsync(14_000);
  // The third load is still the channel's own address, although index 0 now belongs to the other
  // channel.
  expect(loader.loads.map(({ url }) => url)).toEqual([own.url, own.url, own.url]);
  await playing();
});

// In all three cases the provider answers but gives no stream.
test.each([
  ['was refused', () => new Response(null, { status: 403 }), 'error 403'],
  ['gave a page', () => new Response('', { headers: { 'Content-Type': 'text/html' } }), 'Playback error'],
  ['gave nothing', () => new Response(''), 'Playback error'],
])(
  'a channel that %s plays once its provider serves it; until then the reason stays',
  async (_, refuse, reason) => {
    // Read by both the fetch mock and `served`, so the provider's answer and the stream change
    // together.
    let isRefused = true;
    vi.mocked(fetch).mockImplementation(async () =>
      isRefused ? refuse() : new Response(null, { status: 206 }),
    );
    const { player, loader } = setUpPlayer({
      channels: [channel('a')],
      served: () => (isRefused ? 'broken' : 60),
    });
    player.play(0);
    // More than six minutes of refusal bring no second load, and the message stays.
    await vi.advanceTimersByTimeAsync(400_000);
    expect([loader.loads.length, player.getMessage()]).toEqual([1, expect.stringContaining(reason)]);
    isRefused = false;
    // No further: the real picture would seem to stand still.
    for (let seconds = 0; seconds < 60 && loader.loads.length < 2; seconds++) {
      await vi.advanceTimersByTimeAsync(1000);
    }
    expect(loader.loads).toHaveLength(2);
    await playing();
  },
);

test('a channel whose address has run out plays at the one that a renewed list has for it', async () => {
  const [old, renewed] = ['1', '2'].map((token) =>
    channel('a', { url: `http://provider.test/a?token=${token}` }),
  );
  // Only the renewed address is accepted; the old one stays refused, so waiting for it would not
  // help.
  vi.mocked(fetch).mockImplementation(
    async (url) => new Response(null, { status: url === renewed!.url ? 206 : 403 }),
  );
  const { player, loader } = setUpPlayer({
    channels: [old!],
    served: (url) => (url === renewed!.url ? 60 : 'broken'),
  });
  player.play(0);
  await vi.advanceTimersByTimeAsync(5000);
  showChannels([channel('b'), renewed!]);
  // Makes the lookup by key find the renewed entry at index 1, although its address differs from
  // the one being played.
  vi.spyOn(channelStore, 'indexOfKey').mockReturnValue(1);
  player.syncCurrentIndex();
  expect(player.getCurrentChannel()).toBe(renewed); // channel up and down go on from there
  await vi.advanceTimersByTimeAsync(15_000);
  expect(loader.loads.map(({ url }) => url)).toEqual([old!.url, renewed!.url]);
});

test('a connection that the provider closes is opened again, but not for ever', async () => {
  const say = vi.spyOn(PlayerOsd.prototype, 'updateMessage');
  // One second of stream, after which the connection ends.
  const { player, loader } = setUpPlayer({ channels: [channel('a')], served: () => 1 });
  loader.isMpegts = true;
  player.play(0);
  await eventually(() => expect(shownText('#player-osd')).toContain('error 403'));
  // The first connection and two reconnects, matching the two "Reconnecting…" messages before the
  // error.
  expect(loader.loads).toHaveLength(3);
  expect(say.mock.calls.slice(0, 3).flat()).toEqual(['Reconnecting…', 'Reconnecting…', 'Playback error.']);
});

test('a connection that lasts a few seconds each time is opened again as long as somebody watches', async () => {
  const { player, loader } = setUpPlayer({ channels: [channel('a')], served: () => 1 });
  const fewSeconds = { length: 1, start: () => 0, end: () => 4 };
  // Pretends that four seconds were played each time. More than four loads then go past the three
  // at which the test before gives up.
  vi.spyOn(HTMLMediaElement.prototype, 'played', 'get').mockReturnValue(fewSeconds);
  loader.isMpegts = true;
  player.play(0);
  await eventually(() => expect(loader.loads.length).toBeGreaterThan(4));
  expect(player.state.playback.failure).toBe('none');
});

test('a hidden window takes a channel down and brings it back, unless it was stopped meanwhile', async () => {
  const { player, loader } = setUpPlayer({ channels: [channel('a')] });
  player.play(0, undefined, null, 'mini');
  await playing();
  player.suspend();
  // A second call must change nothing; the load count after resume would show it.
  player.suspend();
  expect(video().hasAttribute('src')).toBe(false);
  player.resume();
  expect(loader.loads).toHaveLength(2);
  expect(player.isMini()).toBe(true);
  await playing();
  player.suspend();
  player.stop();
  // The stop has cancelled what resume would bring back, so the count stays at two.
  player.resume();
  expect(loader.loads).toHaveLength(2);
});

test('nothing begins to play behind a hidden window: no other version, and no channel that still starts', async () => {
  vi.mocked(versionIndexes).mockReturnValue([0, 1]);
  const { player, loader } = setUpPlayer({
    channels: [channel('hd'), channel('sd')],
    served: (url) => (url.endsWith('hd') ? 'broken' : 60),
  });
  player.play(0);
  await vi.advanceTimersByTimeAsync(1000);
  // The first version has failed and the switch is due two seconds after that. Hiding the window
  // must hold it back, so the next five seconds bring no load.
  player.suspend();
  await vi.advanceTimersByTimeAsync(5000);
  expect(loader.loads).toHaveLength(1);
  player.resume();
  await vi.advanceTimersByTimeAsync(3000);
  // Resume starts with the same version again, and only its new failure leads to the other one.
  expect(loader.loads.map(({ url }) => url.split('/').at(-1))).toEqual(['hd', 'hd', 'sd']);
  // Hidden again while the second version may still be starting: its source must go too.
  player.suspend();
  expect(video().hasAttribute('src')).toBe(false);
});

test('an archive that can only be opened at its beginning waits for the window instead', async () => {
  const { player, loader } = setUpPlayer({
    channels: [channel('a', { catchupSource: 'http://provider.test/archive' })],
  });
  loader.isMpegts = true;
  player.play(0, { start: 1_700_000_000, end: 1_700_003_600, title: 'Film', description: '', icon: '' });
  await playing();
  // Loading anew would start the recording from its beginning, so it is paused and kept. The
  // single load at the end proves it.
  player.suspend();
  player.suspend();
  expect(video().paused).toBe(true);
  player.resume();
  await playing();
  expect(loader.loads).toHaveLength(1);
});

test('the ring turns while the next channel keeps its viewer waiting', async () => {
  const { player, loader } = setUpPlayer({ channels: [channel('a'), channel('slow')] });
  player.play(0);
  await playing();
  // Takes the old source away and gives no new one, so the element is emptied and gets no data.
  vi.spyOn(loader, 'load').mockImplementation(() => {
    video().removeAttribute('src');
    video().load();
  });
  player.play(1);
  // A real media event, which advancing the fake timers would not bring about.
  await new Promise((resolve) => video().addEventListener('emptied', resolve, { once: true }));
  await vi.advanceTimersByTimeAsync(500);
  expect(player.buffering.visible).toBe(true);
});

test('a channel is remembered after five seconds without a break', async () => {
  const remember = vi.spyOn(StorageService, 'touchRecentlyWatchedLive');
  const { player } = setUpPlayer({ channels: [channel('a'), channel('b')] });
  player.play(0);
  await playing();
  await vi.advanceTimersByTimeAsync(4000);
  player.play(1);
  await playing();
  // Some 8.5 seconds have been watched in all, but 4 on one channel and 4.5 on the other, so
  // neither counts. One more second takes the second channel past five.
  await vi.advanceTimersByTimeAsync(4500);
  expect(remember).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(remember).toHaveBeenCalledTimes(1);
});

test('channel up goes on from where a vanished channel stood', () => {
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map((name) => channel(name));
  const { player } = setUpPlayer({ channels: [a!, b!, c!, d!] });
  // Reads the index during the callback, so the test sees what a listener would see at that
  // moment.
  const onChange = vi.fn(() => player.getCurrentIndex());
  player.play(1);
  player.onChange(onChange);
  showChannels([a!, c!, d!]);
  player.syncCurrentIndex();
  expect(onChange).toHaveLastReturnedWith(-1);
  // The vanished channel stood at index 1, where "c" is now, so up leads there. Down then goes to
  // "a" at 0, and once more wraps round to "d" at the end.
  player.handleAction('channel_up');
  expect(player.getCurrentChannel()?.name).toBe('c');
  player.handleAction('channel_down');
  player.handleAction('channel_down');
  expect(player.getCurrentChannel()?.name).toBe('d');
});

test('back hides the display, then shrinks the running picture into the preview', async () => {
  const { player, loader, onBack } = setUpPlayer({ channels: [channel('a')] });
  player.play(0);
  player.handleAction('back');
  expect(onBack).not.toHaveBeenCalled();
  // The first press only hid the display; this one leaves the full screen.
  player.handleAction('back');
  expect(onBack).toHaveBeenCalledTimes(1);
  player.applyPresentation();
  await vi.advanceTimersByTimeAsync(320);
  const { left, top, width } = video().getBoundingClientRect();
  expect([left, top, width]).toEqual([1200, 200, 640]);
  player.enterFullscreen();
  // Shrinking and growing keep the running stream, so there is still one load.
  expect(loader.loads).toHaveLength(1);
});

test('a paused channel says so and plays on, with OK or in the preview', async () => {
  const { player } = setUpPlayer({ channels: [channel('a')] });
  player.play(0);
  await playing();
  player.handleAction('pause');
  await eventually(() => expect(shownText('#player-osd')).toContain('Pause'));
  player.handleAction('select');
  expect(video().paused).toBe(false);

  player.handleAction('pause');
  player.handleAction('back');
  // The second press brings the preview, where a paused channel plays on by itself.
  player.handleAction('back');
  expect([player.isMini(), video().paused]).toEqual([true, false]);
});

test('a channel that is paused before its first picture says so when that comes', async () => {
  const { player } = setUpPlayer({ channels: [channel('a')] });
  player.play(0);
  player.handleAction('pause');
  // Above 1 means that the element has data for the current position, so a picture can be shown.
  await eventually(() => expect(video().readyState).toBeGreaterThan(1));
  await eventually(() => expect(shownText('#player-osd')).toContain('Pause'));
});

test('an archive that breaks off keeps its place and is not counted as seen', async () => {
  const save = vi.spyOn(StorageService, 'setCatchupProgress');
  const archived = channel('a', { catchupSource: 'http://provider.test/archive' });
  const { player, loader } = setUpPlayer({
    channels: [archived],
    served: (url) => (url.endsWith('archive') ? 100 : 60),
  });
  const start = 1_700_000_000;
  // The programme lasts an hour but the archive serves 100 seconds. Resumed at 98, it ends after
  // about two, far from the programme's end.
  const programme = { start, end: start + 3600, title: 'Film', description: '', icon: '', resumeSecs: 98 };
  player.play(0, programme, undefined, 'mini');
  // Asked for in the preview, an archive programme still opens in full screen.
  expect(player.isFullscreenLive()).toBe(true);
  await eventually(() => expect(loader.loads.at(-1)?.url).toBe(archived.url)); // the channel goes on live
  const saved = save.mock.calls.map(([{ completed, position }]) => [completed, Math.round(position)]);
  expect(saved.at(-1)).toEqual([false, 100]);
  expect(saved.some(([completed]) => completed)).toBe(false);
});

test('an archive programme that failed goes on where it was when the viewer asks again', async () => {
  const archived = channel('a', { catchupSource: 'http://provider.test/archive' });
  const { player, loader } = setUpPlayer({ channels: [archived], served: () => 100 });
  const start = 1_700_000_000;
  player.play(0, { start, end: start + 3600, title: 'Film', description: '', icon: '' });
  await playing();
  video().currentTime = 60;
  // The seek must be done before the failure, or the place to return to might not be 60 yet.
  await eventually(() => expect(video().seeking).toBe(false));
  loader.fail();
  await vi.advanceTimersByTimeAsync(2000);
  player.handleAction('select');
  expect(loader.loads).toHaveLength(2);
  // A fresh start would be near 0, so a position above 59 shows that the place was kept across the
  // new load.
  await eventually(() => expect(video().currentTime).toBeGreaterThan(59));
});
