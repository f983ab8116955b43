/*
 * Checks the settings from the accessors down to the JSON text in `localStorage`, with a real
 * `SettingsStore` and only the eviction of derived data replaced by a mock. Tests either put raw
 * text into `localStorage` and read it through an accessor, or save through a setter and look at
 * what was stored. All share one store and one settings object, which works because nothing is
 * cached between reads; emptying `localStorage` before each test is enough to start anew.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { setLocale } from '../../../i18n/translate';
import { createLogger } from '../../log/logger';
import type { PlaylistSource } from '../../sources/playlist-source';
import { keyValueStore } from '../key-value-store';
import { SettingsStore, WriteFailureNotice } from '../settings-store';
import { titleChoices } from './catalog-settings';
import { preferredVersions } from './live-settings';
import { settingAccess } from './setting';
import { SETTINGS } from './settings';
import { sourceList } from './source-settings';

const evictDerivedCaches = vi.fn();
const store = new SettingsStore({
  store: keyValueStore,
  evictDerivedCaches,
  // Changes are reported to nobody here, so no copy in the database is involved.
  onChange: () => {},
  notice: new WriteFailureNotice(),
  log: createLogger('StorageService'),
});
const settings = {
  ...settingAccess(store, SETTINGS),
  ...sourceList(store),
  ...preferredVersions(store),
  ...titleChoices(store),
};

beforeEach(() => {
  localStorage.clear();
  // Forgets the calls of earlier tests, on which the check that nothing was evicted would
  // otherwise fail.
  evictDerivedCaches.mockClear();
});

// Each row holds a key without its prefix, the stored value, a reader and the expected result. The
// reader is a function because it may run only after the value is stored. In the last row 5.6 is
// rounded to 6, 900 is cut to 720, and zero and text are dropped.
test.each([
  ['theme', 'plum-night', () => settings.getTheme(), 'amethyst-oled'],
  ['theme', 7, () => settings.getTheme(), 'amethyst-oled'],
  ['text_size', '105', () => settings.getTextSize(), '100'],
  ['glass_effects', null, () => settings.getGlassEffects(), true],
  ['locale', 'xx', () => settings.getLocalePreference(), 'system'],
  ['seek_step', 20, () => settings.getSeekStep(), 10],
  ['player_volume', 'loud', () => settings.getPlayerVolume(), 1],
  ['startup_section', 'search', () => settings.getStartupSection(), 'live'],
  ['live_countries', [], () => settings.getLiveCountries(), null],
  ['audio_languages', ['', 3, 'de'], () => settings.getAudioLanguages(), ['de']],
  ['catalog_resolution_filter', '4k-original', () => settings.getCatalogResolutionFilter(), '4k'],
  ['catalog_languages', ['de'], () => settings.getCatalogLanguages(), { only: ['de'] }],
  [
    'catalog_languages',
    { only: [], except: ['fr'] },
    () => settings.getCatalogLanguages(),
    { except: ['fr'] },
  ],
  [
    'title_opinions',
    { 'a|movies': { x: 1, y: 5 } },
    () => settings.getTitleOpinions('a', 'movies'),
    { x: 1 },
  ],
  ['playlists', 'broken', () => settings.getPlaylists(), []],
  ['epg_offsets', { a: 5.6, b: 0, c: 900, d: 'late' }, () => settings.getEpgOffsets(), { a: 6, c: 720 }],
])('%s stored as %j reads as what it may be', (key, stored, read, value) => {
  // Goes past the setters, which would refuse or correct many of these values.
  localStorage.setItem(`iptv_${key}`, JSON.stringify(stored));
  expect(read()).toEqual(value);
});

test('text that is no JSON reads as the default', () => {
  // Without quotes this is no JSON: parsing fails, `get` returns its null fallback, and the
  // theme's `read` turns that into the default.
  localStorage.setItem('iptv_theme', 'midnight');
  expect(settings.getTheme()).toBe('amethyst-oled');
});

test('values out of range are refused or bounded', () => {
  settings.setSeekStep(30);
  // 20 is not among the offered steps, so `choice` finds nothing, the write is skipped and the 30
  // from before stays.
  settings.setSeekStep(20);
  expect(settings.getSeekStep()).toBe(30);
  // 1.5 is bounded to 1 and stored; NaN is not finite, so it is refused and the 1 remains.
  expect(settings.setPlayerVolume(1.5)).toBe(true);
  expect(settings.setPlayerVolume(Number.NaN)).toBe(false);
  expect(settings.getPlayerVolume()).toBe(1);
  settings.setCatalogLanguages({ only: [] });
  // A filter without languages means all languages and is stored as null, not as an empty list.
  expect(localStorage.getItem('iptv_catalog_languages')).toBe('null');
});

test('version tags are kept once an account, in capitals', () => {
  // Both spellings become 'HDR' before the duplicates go, and the empty tag is filtered out.
  settings.setHiddenVersionTags('a', ['hdr', 'HDR', '']);
  expect(settings.getHiddenVersionTags('a')).toEqual(['HDR']);
  settings.setHiddenVersionTags('a', []);
  // An empty list removes the account's entry instead of keeping an empty one.
  expect(localStorage.getItem('iptv_hidden_version_tags')).toBe('{}');
});

test('names from outside are good keys, whatever they are', () => {
  // Every object inherits `constructor`, and assigning to `__proto__` makes no entry; both must
  // behave like ordinary station keys.
  expect(settings.getPreferredLiveVersion('constructor')).toBeNull();
  settings.setPreferredLiveVersion('__proto__', 'a1');
  expect(settings.getPreferredLiveVersion('__proto__')).toBe('a1');
});

test('subtitles come in the language of the interface until the viewer says otherwise', async () => {
  await setLocale('de');
  // Nothing is stored yet, and the default is a getter, so it follows each change of locale.
  expect(settings.getSubtitleLanguagePriority()).toEqual(['de', 'en']);
  await setLocale('zh-CN');
  expect(settings.getSubtitleLanguagePriority()).toEqual(['zh-CN', 'en']);
  await setLocale('en');
  expect(settings.getSubtitleLanguagePriority()).toEqual(['en']);
  settings.setSubtitleLanguagePriority([]);
  // An empty list is a stored choice, not a missing one, so the default doesn't replace it.
  expect(settings.getSubtitleLanguagePriority()).toEqual([]);
});

test('only a changed source list is written, and then what was made of the old one goes', () => {
  localStorage.setItem('iptv_playlists', '[{"name":"TV","url":"http://tv.example"}]');
  const sources = settings.getPlaylists(); // gives the source an id
  expect(settings.getPlaylists()).toEqual(sources);
  // Watches only from here on, after the reads above, so that a write made while giving the id
  // isn't counted. The methods of `localStorage` live on the prototype, hence the spy there.
  const write = vi.spyOn(Storage.prototype, 'setItem');
  expect(settings.setPlaylists(sources)).toBe(true);
  expect(write).not.toHaveBeenCalled();
  expect(evictDerivedCaches).not.toHaveBeenCalled();

  // Same sources with one field changed, which is enough to count as another list.
  const off: PlaylistSource[] = sources.map((source) => ({ ...source, enabled: false }));
  expect(settings.setPlaylists(off)).toBe(true);
  expect(evictDerivedCaches).toHaveBeenCalledWith('playlist_change');
});
