/*
 * Runs the track controller against a small fake engine that notes which track it was told to
 * play. The first tests cover streams whose tracks the engine lists: what is picked by itself,
 * what is remembered, and when listeners are told. The episode and offset tests use the real
 * storage, so what one selection saves is what the next one reads. The last two play a film
 * through a video element, with subtitles from a file and from the cache.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { provider } from '../../../tests/provider/in-pages';
import { writeSubtitleCache } from '../cache/category-caches';
import type { VodPlayback } from '../catalog/vod-playback';
import { newChannel } from '../playlist/channel';
import { urlKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import type { TrackOption } from '../tracks/track-options';
import { TrackController } from './track-controller';

afterEach(() => vi.restoreAllMocks());

const option = (index: number, lang: string, more: Partial<TrackOption> = {}): TrackOption => ({
  index,
  name: '',
  lang,
  isDefault: false,
  active: false,
  ...more,
});

const CHANNEL = newChannel('One', 'http://provider.test/play?id=1');
const german: Partial<VodPlayback> = { accountId: 'a', kind: 'vod', itemId: '1', originalLanguage: 'de' };

function controller(audio: TrackOption[], subtitles: TrackOption[], vod: Partial<VodPlayback> | null = null) {
  // -9 means that the engine was never told anything, which must differ from -1, the index for
  // subtitles switched off.
  const chosen = { audio: -9, subtitle: -9 };
  const engine = {
    isMseActive: () => true,
    mseAudioOptions: () => audio,
    mseSubtitleOptions: () => subtitles,
    areTracksPending: () => false,
    setMseAudioTrack: (index: number) => {
      chosen.audio = index;
      return true;
    },
    setMseSubtitleTrack: (index: number) => {
      chosen.subtitle = index;
      return true;
    },
  };
  const sources = {
    getVideoElement: () => null,
    // A channel is given even beside a film; the film comes first when the storage key is made.
    getChannel: () => CHANNEL,
    getVod: () => vod as VodPlayback | null,
  };
  const onChange = vi.fn();
  return { tracks: new TrackController(engine, sources, { onMessage() {}, onChange }), chosen, onChange };
}

const english = option(0, 'en', { isDefault: true });

test.each([
  ['the stream’s default', null, null, -9], // it already plays
  ['the remembered language', { name: '', lang: 'DE' }, null, 1],
  ['a remembered language that is not there', { name: '', lang: 'fr' }, null, -9],
  ['a film’s original language', null, german, 1],
  ['the remembered language of a film', { name: '', lang: 'en' }, german, -9],
])('sound: %s', (_case, saved, vod, index) => {
  vi.spyOn(StorageService, 'getAudioPref').mockReturnValue(saved);
  const { tracks, chosen } = controller([{ ...english, active: true }, option(1, 'de')], [], vod);
  tracks.applyHlsAudioSelection();
  expect(chosen.audio).toBe(index);
});

test('subtitles of a channel: what was remembered, else forced ones only', () => {
  const remembered = vi.spyOn(StorageService, 'getSubtitlePref').mockReturnValue(null);
  const { tracks, chosen } = controller([], [option(0, 'en'), option(1, 'en', { isForced: true })]);
  tracks.applyHlsSubtitleSelection();
  // Nothing is remembered, so the plain English track is passed over for the forced one.
  expect(chosen.subtitle).toBe(1);
  remembered.mockReturnValue({ off: true, name: '', lang: '' });
  tracks.applyHlsSubtitleSelection();
  // Remembering "off" isn't the same as remembering nothing: it keeps forced subtitles away too.
  expect(chosen.subtitle).toBe(-1);
});

test('the viewer’s choice is remembered, a choice that is not there is not', () => {
  const save = vi.spyOn(StorageService, 'setSubtitlePref').mockReturnValue();
  const { tracks, chosen } = controller([], [option(0, 'de')]);
  // No track has index 3, so saving it would store a choice that nobody could have made.
  tracks.selectSubtitleTrack(3);
  expect(save).not.toHaveBeenCalled();
  tracks.selectSubtitleTrack(0);
  tracks.selectSubtitleTrack(-1);
  // A channel belongs to no series and so has a single key: two valid choices make two saves.
  expect(save.mock.calls.map(([, choice]) => choice)).toEqual([
    { off: false, name: '', lang: 'de' },
    { off: true, name: '', lang: '' },
  ]);
  expect(chosen.subtitle).toBe(-1);
});

test('who shows the tracks hears of a choice once it is made', () => {
  const { tracks, chosen, onChange } = controller([english, option(1, 'de')], [english, option(1, 'de')]);
  const heard: number[][] = [];
  // Notes the engine's state at the moment of each call; a call made before the switch would
  // record -9 for the new sound.
  onChange.mockImplementation(() => heard.push([chosen.audio, chosen.subtitle]));
  tracks.selectAudioTrack(1);
  tracks.selectSubtitleTrack(0);
  expect(heard).toEqual([
    [1, -9],
    [1, 0],
  ]);
});

test('what was chosen for one episode holds for the next, until something else is chosen there', () => {
  // Each call makes a new controller, so a choice can pass from one episode to another only
  // through the storage.
  const play = (itemId: string) => {
    const series = { kind: 'series', itemId: 's' } as const;
    const subtitles = [option(0, 'en'), option(1, 'fr')];
    const episode = { ...german, kind: 'episode', itemId, watchlistOwner: series } as const;
    const { tracks, chosen } = controller(
      [{ ...english, active: true }, option(1, 'fr')],
      subtitles,
      episode,
    );
    tracks.applyHlsAudioSelection();
    tracks.applyHlsSubtitleSelection();
    return { tracks, chosen };
  };
  const first = play('1');
  first.tracks.selectAudioTrack(1);
  first.tracks.selectSubtitleTrack(1);
  const second = play('2');
  // Episode 2 has no choice of its own yet and takes the one stored for the series.
  expect(second.chosen).toEqual({ audio: 1, subtitle: 1 });
  second.tracks.selectSubtitleTrack(-1);
  // Switching off in episode 2 replaced the series' subtitle choice but not its sound, so episode
  // 3 gets French sound and no subtitles.
  expect(play('3').chosen).toEqual({ audio: 1, subtitle: -1 });
  // Episode 1 still has its own entry, which is asked before the series' newer one.
  expect(play('1').chosen).toEqual({ audio: 1, subtitle: 1 });
});

test('an offset that an earlier version stored is gone once the viewer sets none', () => {
  const { tracks } = controller([], [option(0, 'en')]);
  // Stored under the address key, which is only read now; a channel has no series, so this is
  // where the controller looks next.
  StorageService.setSubtitleOffset(urlKey(CHANNEL), 2);
  tracks.applyHlsSubtitleSelection();
  expect(tracks.subtitleOffset).toBe(2);
  tracks.setSubtitleOffset(0);
  tracks.applyHlsSubtitleSelection();
  // Zero has to hold as a choice. If it counted as nothing stored, the old 2 would come back here.
  expect(tracks.subtitleOffset).toBe(0);
});

/** A film with a file of its own, for which German subtitles were read out of a copy earlier. */
async function filmReadEarlier() {
  vi.spyOn(StorageService, 'getSubtitlePref').mockReturnValue(null);
  vi.spyOn(StorageService, 'getSubtitleLanguagePriority').mockReturnValue(['de']);
  const text = '1\n00:00:01,000 --> 00:00:02,000\nHallo';
  const stored = { text, format: 'srt', lang: 'de', name: 'de', source: 'Copy 2' };
  // The key holds the film's number and the language, so it must agree with the tmdbId below for
  // the lookup to find it.
  await writeSubtitleCache('mkv:tmdb:603:de', JSON.stringify(stored));
  // Its language isn't among the wanted ones, so this file shows only when it is picked.
  const file = { id: '1', name: 'Mine', lang: 'fr', url: `${provider}/subtitles/english.srt` };
  const item = {
    ...german,
    originalLanguage: 'en',
    searchMeta: { tmdbId: 603 },
    subtitles: [file],
  } as VodPlayback;
  const video = document.createElement('video');
  const played = { getVideoElement: () => video, getChannel: () => null, getVod: () => item };
  const idle = {
    // Without the engine's own playback, the controller has to work with the video element.
    isMseActive: () => false,
    areTracksPending: () => false,
    mseAudioOptions: () => [],
    mseSubtitleOptions: () => [],
  };
  const engine = { ...idle, setMseAudioTrack: () => false, setMseSubtitleTrack: () => false };
  const tracks = new TrackController(engine, played, { onMessage() {}, onChange() {} });
  const listed = () => tracks.getSubtitleTracks().map(({ lang, active }) => [lang, active]);
  return { tracks, item, video, listed };
}

test('what was read out of a copy earlier shows by itself, unless the viewer has chosen another file', async () => {
  const { tracks, item, listed } = await filmReadEarlier();
  tracks.attachVod(item);
  // The cached text arrives later than the film's own file; selecting before the lookup ends would
  // miss it.
  expect(await tracks.embeddedLookup).toBe(true);
  tracks.applyNativeSubtitleSelection();
  expect(listed()).toEqual([
    ['fr', false],
    ['de', true],
  ]);
  tracks.resetForLoad();
  expect(listed()).toEqual([]);
  tracks.attachVod(item);
  // Picks the film's own file while the lookup is still running, so the German text that arrives
  // afterwards must not take its place.
  tracks.selectSubtitleTrack(2000);
  await tracks.embeddedLookup;
  tracks.applyNativeSubtitleSelection();
  expect(listed()).toEqual([
    ['fr', true],
    ['de', false],
  ]);
});

test('it doesn’t show by itself when the film then turns out to be spoken in that language', async () => {
  const { tracks, item, video, listed } = await filmReadEarlier();
  tracks.attachVod(item);
  await tracks.embeddedLookup;
  const sound = [{ label: '', language: 'de', enabled: true }];
  // The sound's language becomes known only after the lookup. It is the first one the viewer
  // reads, so the German subtitles stay in the list but aren't switched on.
  Object.defineProperty(video, 'audioTracks', { value: sound });
  tracks.applyNativeSubtitleSelection();
  expect(listed()).toEqual([
    ['fr', false],
    ['de', false],
  ]);
});
