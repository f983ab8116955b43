/*
 * Runs the guide store against guides that a fixture serves, and checks what is on now for a
 * channel together with how many requests that took. The first tests cover loading: cache,
 * renewal, failures, broken-off answers, changed channels and operations that overlap. The later
 * ones cover which guide channel a channel gets, time corrections and the picker. Every test
 * starts with a new store, no viewer customizations and empty caches, so a second store made
 * within a test finds just what that test has cached. Mocks are undone after each test, which also
 * sets the clock right again.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { clearAllCaches } from '../cache/cache-storage';
import { channelCustomization } from '../channels/channel-customization';
import type { Channel, EpgSource } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import { EpgStore } from './epg-store';
import { channel, channelXml, programmeXml, sendGuide } from './guide.fixture';
import { guideChannelId } from './guide-channel-id';
import { GUIDE_LIMITS } from './guide-loader';

const HOUR = 3_600_000;

let store: EpgStore;

beforeAll(() => StorageService.init());
beforeEach(async () => {
  store = new EpgStore();
  channelCustomization.reset();
  await clearAllCaches();
});
afterEach(() => {
  vi.restoreAllMocks();
});

const from = (url: string, details: Partial<EpgSource> = {}): EpgSource => ({
  url,
  kind: 'm3u',
  playlistIds: ['a'],
  ...details,
});

/**
 * Undefined both when the channel has no guide channel and when nothing is on there now. The
 * default store is looked up at each call, so it is the one of the running test.
 */
function titleOn(channel: Channel, of = store): string | undefined {
  const id = of.findChannelId(channel);
  return (id && of.getNowPlaying(id)?.title) || undefined;
}

/** The application's clock goes on, the provider's stays. */
function later(hours: number): void {
  // Read before the mock is in place. From then on the clock stands still at that moment.
  const now = Date.now() + hours * HOUR;
  vi.spyOn(Date, 'now').mockReturnValue(now);
}

const NEWS = channel('News', { id: 'news' });

test('a guide is fetched once, shown after a restart without a request, and renewed when it is old', async () => {
  const guide = await sendGuide(channelXml('news', 'News'), programmeXml('news', 'Today', 0, 600));
  await store.load([from(guide.url)], [NEWS]);
  expect(titleOn(NEWS)).toBe('Today');

  // A second store shares no memory with the first, so what it shows can only come from the cache.
  const restarted = new EpgStore();
  await restarted.restoreCached([from(guide.url)], [NEWS]);
  expect(await restarted.refresh()).toBe(false);
  expect([titleOn(NEWS, restarted), await guide.requests()]).toEqual(['Today', 1]);

  // Seven hours have to exceed the refresh interval, or the refresh below would return false. The
  // programmes are long enough to be still on by then.
  later(7);
  await guide.send(programmeXml('news', 'Tonight', 0, 600));
  expect(await restarted.refresh()).toBe(true);
  expect([titleOn(NEWS, restarted), await guide.requests()]).toEqual(['Tonight', 2]);
});

test('a viewer who reloads everything gets a new guide, however young the old one is', async () => {
  const guide = await sendGuide(programmeXml('news', 'Wrong', 0, 600));
  await store.load([from(guide.url)], [NEWS]);
  const body = `<tv>${programmeXml('news', 'Right', 0, 600)}</tv>`;
  // The delay keeps the new guide on its way while the settings are saved below.
  await guide.answer({ status: 200, body, delayMs: 500 });
  store.expire();
  // Expiring deletes nothing: the old programme can still be restored and shown until the new
  // guide is in.
  await store.restoreCached([from(guide.url)], [NEWS]);
  expect(titleOn(NEWS)).toBe('Wrong');
  void store.refresh();
  // Waits until the request has reached the provider, so that the next restore really falls into a
  // running refresh.
  await expect.poll(() => guide.requests()).toBe(2);
  await store.restoreCached([from(guide.url)], [NEWS]); // the viewer saves other settings meanwhile
  await store.refresh();
  expect(titleOn(NEWS)).toBe('Right');
  // The new guide has used up the expiry, so this refresh sends no third request.
  await store.refresh();
  expect(await guide.requests()).toBe(2);
});

// A guide without programmes counts as a failure just like an error status; otherwise it would
// wipe out what the viewer has.
test.each([
  ['down', (guide: Awaited<ReturnType<typeof sendGuide>>) => guide.answer({ status: 503 })],
  ['empty', (guide: Awaited<ReturnType<typeof sendGuide>>) => guide.send()],
])('while the provider is %s the old programmes stay, and the store tells their age', async (_, fail) => {
  const guide = await sendGuide(programmeXml('news', 'Today', 0, 2000));
  // The exact moment of loading isn't known here, so it is enclosed between two readings of the
  // clock.
  const before = Date.now();
  await store.load([from(guide.url)], [NEWS]);
  const loadedAt = Date.now();
  expect(store.getOutdatedSince()).toBeNull();
  later(24);
  await fail(guide);
  const onChange = vi.fn();
  store.onChange(onChange);
  expect(await store.refresh()).toBe(false);
  // Listeners are told although no programme has changed, because the age of the guide is now
  // something to show.
  expect(onChange).toHaveBeenCalledOnce();
  expect(titleOn(NEWS)).toBe('Today');
  expect(store.getOutdatedSince()).toBeGreaterThanOrEqual(before);
  expect(store.getOutdatedSince()).toBeLessThanOrEqual(loadedAt);
  await guide.send(programmeXml('news', 'New', 0, 2000));
  await store.refresh();
  expect([titleOn(NEWS), store.getOutdatedSince()]).toEqual(['New', null]);
});

test('programmes are awaited until the first guide has come or failed, and whoever shows that hears of it', async () => {
  const guide = await sendGuide();
  // Without the delay the download could be over before the poll sees the store waiting.
  await guide.answer({ status: 503, delayMs: 300 });
  const load = store.load([from(guide.url)], [NEWS]);
  await expect.poll(() => store.isAwaited).toBe(true);
  const said: boolean[] = [];
  store.onChange(() => said.push(store.isAwaited));
  await load;
  // The last notice has to come after the download has ended. If it came earlier, a view that
  // shows the waiting would never learn that it is over.
  expect(said.at(-1)).toBe(false);
});

test('of a guide that breaks off each time the viewer has what came, until there is a whole one', async () => {
  const guide = await sendGuide();
  // The News programme stands first, so it is in the part that arrives; the repeated Sport
  // programmes make the guide long enough to break off.
  const body = `<tv>${programmeXml('news', 'Today', 0, 600)}${programmeXml('sport', 'Match').repeat(2000)}</tv>`;
  await guide.answer({ status: 200, body, chunkBytes: 20_000, silentAfterBytes: 150_000, dropAfterMs: 900 });
  await store.load([from(guide.url)], [NEWS, channel('Sport', { id: 'sport' })]);
  expect([titleOn(NEWS), store.isIncomplete]).toEqual(['Today', true]);
  // The second attempt breaks off as well and must not take away what the first one brought.
  await store.refresh();
  expect(titleOn(NEWS)).toBe('Today');
  await guide.send(programmeXml('news', 'Tonight', 0, 600));
  await store.refresh();
  expect([titleOn(NEWS), store.isIncomplete]).toEqual(['Tonight', false]);
});

test('a guide that is larger than what is kept of it is loaded once, and anew for fewer channels', async () => {
  const { maxProgrammes } = GUIDE_LIMITS;
  // With room for two programmes, the two of Sport fill the guide and the third, that of News, is
  // left out. The limits are shared by the whole module, hence the restoring in the finally block.
  GUIDE_LIMITS.maxProgrammes = 2;
  try {
    const sport = channel('Sport', { id: 'sport' });
    const guide = await sendGuide(
      ...[programmeXml('sport', 'Match', 0, 600), programmeXml('sport', 'Interview', 600, 600)],
      programmeXml('news', 'Today', 0, 600),
    );
    await store.load([from(guide.url)], [sport, NEWS]);
    const restarted = new EpgStore();
    await restarted.restoreCached([from(guide.url)], [sport, NEWS]);
    // A guide that was cut at the limit counts as complete. Otherwise each refresh would load it
    // again with the same result.
    expect(await restarted.refresh()).toBe(false);
    expect([titleOn(sport, restarted), titleOn(NEWS, restarted)]).toEqual(['Match', undefined]);
    expect(await guide.requests()).toBe(1);
    // Now that Sport isn't wanted, its programmes take up no room and that of News fits.
    await restarted.load([from(guide.url)], [NEWS]);
    expect(titleOn(NEWS, restarted)).toBe('Today');
  } finally {
    GUIDE_LIMITS.maxProgrammes = maxProgrammes;
  }
});

test('other channels: what the guide has is kept and cut, what it lacks is fetched', async () => {
  const guide = await sendGuide(programmeXml('news', 'Today'), programmeXml('sport', 'Match'));
  const sport = channel('Sport', { id: 'sport' });
  const sources = [from(guide.url)];
  await store.load(sources, [NEWS, sport]);

  await store.load(sources, [NEWS]);
  expect([titleOn(NEWS), titleOn(sport), await guide.requests()]).toEqual(['Today', undefined, 1]);
  // Sport was cut from what is shown, not from the cache, so it returns while the count stays at
  // one request.
  await store.load(sources, [sport]);
  expect([titleOn(NEWS), titleOn(sport), await guide.requests()]).toEqual([undefined, 'Match', 1]);

  const onChange = vi.fn();
  store.onChange(onChange);
  // A copy with the same content is no other channel, so nobody is told.
  await store.load(sources, [{ ...sport }]);
  expect(onChange).not.toHaveBeenCalled();

  const weather = channel('Weather', { id: 'weather' });
  await guide.send(programmeXml('weather', 'Rain'));
  // Weather is missing from the guide at hand, which leads to the second request. The new guide
  // replaces the old one as a whole, so Sport is gone with it.
  await store.load(sources, [sport, weather]);
  expect([titleOn(weather), titleOn(sport), await guide.requests()]).toEqual(['Rain', undefined, 2]);
  // An empty list wants no channel at all, unlike null, which stands for all.
  await store.load(sources, []);
  expect(Object.keys(store.programmes)).toEqual([]);
});

test('a guide serves the channels of a source that has taken the place of another', async () => {
  const guide = await sendGuide(programmeXml('news', 'Today'));
  await store.load([from(guide.url)], [NEWS]);
  const added = { ...NEWS, playlistIds: ['b'] };
  // The address is the same and just the playlist differs, so the guide at hand is used without a
  // second request.
  await store.load([from(guide.url, { playlistIds: ['b'] })], [added]);
  expect([titleOn(added), await guide.requests()]).toEqual(['Today', 1]);
});

test('while the provider is down, channels that come back bring their old programmes', async () => {
  const guide = await sendGuide(programmeXml('news', 'Today'), programmeXml('sport', 'Match'));
  const sport = channel('Sport', { id: 'sport' });
  const sources = [from(guide.url)];
  await store.load(sources, [NEWS, sport]);
  await guide.answer({ status: 503 });
  // Weather forces a fetch, which fails. Sport still shows its old programme, and the stored guide
  // must stay whole for News to return below.
  await store.load(sources, [sport, channel('Weather', { id: 'weather' })]);
  expect([titleOn(NEWS), titleOn(sport)]).toEqual([undefined, 'Match']);
  await store.load(sources, [NEWS, sport]);
  expect([titleOn(NEWS), titleOn(sport)]).toEqual(['Today', 'Match']);
});

test("refreshes that are asked for while one runs don't wait in a row", async () => {
  const guide = await sendGuide();
  await guide.answer({ status: 503 });
  await store.restoreCached([from(guide.url)], [NEWS]);
  // Three calls share one request. The call after them sends another, since the guide is still
  // missing.
  await Promise.all([store.refresh(), store.refresh(), store.refresh()]);
  expect(await guide.requests()).toBe(1);
  await store.refresh();
  expect(await guide.requests()).toBe(2);
});

test("other sources don't wait for the guide of a provider that hangs", async () => {
  const hanging = await sendGuide();
  await hanging.answer({ stall: 'headers' });
  void store.load([from(hanging.url)], [NEWS]);
  await expect.poll(hanging.requests).toBe(1);

  const guide = await sendGuide(programmeXml('news', 'Today'));
  // The guide that hangs is still wanted here, along with one that answers.
  await store.restoreCached([from(hanging.url), from(guide.url)], [NEWS]);
  void store.refresh();
  await expect.poll(() => titleOn(NEWS)).toBe('Today');
  // The request that is under way is not sent a second time.
  expect(await hanging.requests()).toBe(1);
});

test('a reset drops what is on its way', async () => {
  const guide = await sendGuide(programmeXml('news', 'Today'));
  // Neither load is awaited, so the reset meets one that has begun and one behind it. Both
  // promises must still settle.
  const loads = [store.load([from(guide.url)], [NEWS]), store.load([from(guide.url)], null)];
  store.reset();
  await Promise.all(loads);
  expect(Object.keys(store.programmes)).toEqual([]);
});

// The guide channel of a channel

test('by guide id in any guide first, then by name; without programmes neither counts', async () => {
  // Channel 1 bears the name Alpha but has no programmes, so it doesn't count. Channel 2 would
  // suit ALPHA by name, yet the id in the second guide goes first. For an id that is in both
  // guides, the earlier guide wins.
  const first = await sendGuide(
    channelXml('1', 'Empty', 'Alpha'),
    channelXml('2', 'alpha', 'Renamed'),
    channelXml('both', 'Both'),
    programmeXml('2', 'first by name'),
    programmeXml('both', 'first by id'),
  );
  const second = await sendGuide(
    programmeXml('alpha.id', 'second by id'),
    programmeXml('both', 'second by id'),
  );
  const alpha = channel('ALPHA', { id: 'alpha.id' });
  const channels = {
    'second by id': alpha,
    'first by id': channel('Both', { id: 'both' }),
    'first by name': channel('My own name', { sourceName: 'Renamed' }),
  };
  // Same name and id as ALPHA, but from playlist b, which neither guide serves.
  const foreign = channel('Alpha', { id: 'alpha.id', playlistIds: ['b'] });
  const sources = [from(first.url), from(second.url)];
  await store.load(sources, [...Object.values(channels), foreign]);
  for (const [title, channel] of Object.entries(channels)) expect(titleOn(channel)).toBe(title);
  expect(titleOn(foreign)).toBeUndefined();
  expect(store.getSourceUrl(alpha)).toBe(second.url);

  // The viewer's own choice holds even for a guide that doesn't serve the playlist and a guide
  // channel without programmes.
  channelCustomization.setEpgChannel(streamKey(foreign), guideChannelId(first.url, '1'));
  expect(store.findChannelId(foreign)).toBe(guideChannelId(first.url, '1'));
  // A choice that the guide no longer has is passed over, and the search by id applies again.
  channelCustomization.setEpgChannel(streamKey(alpha), guideChannelId(first.url, 'gone'));
  expect(titleOn(alpha)).toBe('second by id');
});

test('the corrections of a guide and of a channel add up; the guide itself stays as it is', async () => {
  const guide = await sendGuide(programmeXml('news', 'Today', 0));
  await store.load([from(guide.url, { offsetMinutes: -60 })], [NEWS]);
  const baseId = store.findChannelId(NEWS)!;
  // This start already includes the guide's -60 minutes, so the channel's 30 must show up as half
  // an hour on top.
  const start = store.programmes[baseId]![0]!.start;
  const revision = store.programmesRevision;

  channelCustomization.setEpgOffsetDelta(streamKey(NEWS), 30);
  const id = store.findChannelId(NEWS)!;
  expect(store.programmes[id]![0]!.start - start).toBe(HOUR / 2);
  expect(store.programmes[baseId]![0]!.start).toBe(start);
  // Asking again gives the same corrected copy: two calls since the correction, but the revision
  // has risen by one.
  expect([store.findChannelId(NEWS), store.programmesRevision]).toEqual([id, revision + 1]);
  expect([store.getSourceOffsetMinutes(NEWS), store.getSourceUrl(NEWS)]).toEqual([-60, guide.url]);

  channelCustomization.setEpgOffsetDelta(streamKey(NEWS), 0);
  // Without a correction the channel is back on the guide's own list. The copy is removed, which
  // raises the revision once more.
  expect(store.findChannelId(NEWS)).toBe(baseId);
  expect(store.programmes[id]).toBeUndefined();
  expect(store.programmesRevision).toBe(revision + 2);
});

test('the picker gets every guide channel of the guides that serve the channel', async () => {
  const named = await sendGuide(
    channelXml('1', 'Zebra', 'Sport'),
    channelXml('2', 'Sport'),
    programmeXml('1', 'x'),
  );
  const other = await sendGuide(channelXml('3', 'Sports'), programmeXml('3', 'x'));
  // The first entry serves only playlist b and is left out, so it takes no number. The manual
  // guide comes before that of the playlist, though it is listed later, and becomes EPG 1.
  const sources = [
    from(other.url, { playlistIds: ['b'] }),
    from(named.url),
    from(other.url, { kind: 'manual' }),
  ];
  await store.load(sources, [NEWS, channel('Sport')]);
  expect(store.getMappingSearchEntries(NEWS).map(({ name, sourceName }) => [name, sourceName])).toEqual([
    ['Sports', 'EPG 1'],
    ['Zebra', 'EPG 2'],
    ['Sport', 'EPG 2'],
  ]);
  // The limit cuts the ranked result: here Sports from the first guide stands before the exact
  // Sport from the second.
  const found = store.getLocalMappingCandidates(NEWS, 'sport', 2);
  expect(found.map(({ channelId }) => channelId)).toEqual(['3', '2']);
});
