/*
 * Runs the first-run questions through the picker that they draw in the document, clicking rows by
 * their text as a viewer would. Answers go through the real StorageService into localStorage,
 * while the browser language and the channel store's regions and country setter are stubbed. Each
 * test calls start() with the regions and sections that decide how many questions there are, then
 * checks the titles, the rows and what was stored. The finished counter shows that the end was
 * reported once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setLocale } from '../../i18n/translate';
import { channelStore, type LiveRegion } from '../../services/channels/channel-store';
import type { StartupSection } from '../../services/storage/settings/live-settings';
import { StorageService } from '../../services/storage/storage-service';
import { FirstRunSetup } from './first-run-setup';

const ALL_SECTIONS: StartupSection[] = ['live', 'movies', 'series'];

let finished: number;
let setup: FirstRunSetup;

beforeEach(() => {
  localStorage.clear();
  finished = 0;
  // Austria becomes the home country and German the likely language; the expected preselections
  // and orders below rest on this.
  vi.spyOn(navigator, 'language', 'get').mockReturnValue('de-AT');
  vi.spyOn(channelStore, 'setLiveCountries').mockResolvedValue();
});

afterEach(() => {
  vi.restoreAllMocks();
  // labels() and choose() search the whole document, so a picker left by one test would be found
  // by the next.
  for (const element of document.querySelectorAll('.checklist-picker')) element.remove();
});

function region(id: string, country: string, channelCount: number): LiveRegion {
  return { id, label: id, depth: 0, members: [], region: id, country, channelCount };
}

/**
 * The regions are stubbed before setup.start(), which reads them at once to decide whether to ask
 * about countries.
 */
function start(regions: LiveRegion[], sections: StartupSection[]): void {
  vi.spyOn(channelStore, 'getLiveRegions').mockReturnValue(regions);
  setup = new FirstRunSetup({
    onFinished: () => finished++,
    startupSections: () => sections,
  });
  setup.start();
}

function title(): string | null | undefined {
  return document.querySelector('.checklist-picker:not(.hidden) .channel-version-title')?.textContent;
}

function labels(): (string | null)[] {
  return [...document.querySelectorAll('.channel-version-label')].map((label) => label.textContent);
}

/**
 * Matches the beginning, so "German" finds "German / Deutsch". The first match is clicked, and a
 * label that isn't there makes the test fail with an error.
 */
function choose(label: string): void {
  const rows = [...document.querySelectorAll('.channel-version-label')];
  (rows.find(({ textContent }) => textContent?.startsWith(label)) as HTMLElement).click();
}

test('the answers are stored one by one', () => {
  start([region('AT', 'AT', 3), region('FR', 'FR', 9)], ALL_SECTIONS);
  expect(title()).toBe('Step 1 of 4: Live TV countries');
  choose('France'); // beside the viewer's own country
  choose('Continue');
  expect(channelStore.setLiveCountries).toHaveBeenCalledWith(['AT', 'FR']);
  expect(labels().slice(2, 4)).toEqual(['German / Deutsch', 'English']); // the language of that country first
  // English is already chosen when the question opens, so this click takes it out and only "de"
  // gets stored.
  choose('English');
  choose('Continue');
  choose('French');
  choose('Continue');
  expect(title()).toBe('Step 4 of 4: Open on startup');
  // The last question needs no "Continue": picking a section answers it and ends the setup.
  choose('Movies');
  expect(StorageService.getSubtitleLanguagePriority()).toEqual(['de']);
  expect(StorageService.getAudioLanguages()).toEqual(['de', 'fr']);
  expect(StorageService.getStartupSection()).toBe('movies');
  expect(StorageService.getFirstRunSetupDone()).toBe(true);
  expect([setup.visible, finished]).toEqual([false, 1]);
});

test('without live regions and films there are two questions; no answer keeps subtitles and forgets audio', () => {
  StorageService.setSubtitleLanguagePriority(['de']);
  StorageService.setAudioLanguages(['de']);
  start([], []);
  expect(title()).toBe('Step 1 of 2: Subtitle languages');
  // The stored language opens as chosen, and this click clears it. An empty answer leaves the
  // stored subtitle languages alone, whereas the same steps for audio end in null.
  choose('German');
  choose('Continue');
  choose('German');
  choose('Continue');
  expect(StorageService.getSubtitleLanguagePriority()).toEqual(['de']);
  expect(StorageService.getAudioLanguages()).toBeNull();
  expect(setup.start()).toBe(false);
  // The setup is marked as done by now, so only a forced start shows the questions again.
  expect(setup.start(true)).toBe(true);
});

test('Back ends everything and stores nothing but that', () => {
  start([region('AT', 'AT', 3)], ALL_SECTIONS);
  setup.handleAction('back');
  expect([setup.visible, finished]).toEqual([false, 1]);
  // The revision key is left out of the comparison, so that only the done mark may remain.
  const stored = Object.keys(localStorage).filter((key) => key !== 'iptv_settings_revision');
  expect(stored).toEqual(['iptv_first_run_setup_done']);
  expect(channelStore.setLiveCountries).not.toHaveBeenCalled();
});

test('many countries: the likely ones come first, the others by size, then all by name', () => {
  const codes = ['PL', 'SE', 'FR', 'IT', 'ES', 'PT', 'NL', 'BE', 'DK', 'GR', 'RO'];
  // Sizes rise with the position, from 1 for PL to 11 for RO. Austria has a single channel and
  // still leads as the home country; then come RO with 11, GR with 10 and DK with 9. EXYU has no
  // country and stands last despite its 50 channels.
  const regions = codes.map((code, index) => region(code, code, index + 1));
  start([...regions, region('AT', 'AT', 1), region('EXYU', '', 50)], []);
  const names = labels().slice(3);
  expect(names.slice(0, 4)).toEqual(['Austria', 'Romania', 'Greece', 'Denmark']);
  // Ten popular countries take up indexes 0 to 9, so the list by name begins at 10 and repeats
  // Austria.
  expect(names.slice(10, 12)).toEqual(['Austria', 'Belgium']);
  expect(names.at(-1)).toBe('EXYU');
  const sections = [...document.querySelectorAll('.checklist-picker-section')].map((row) => row.textContent);
  expect(sections.slice(0, 3)).toEqual(['Popular countries', 'All countries (A-Z)', 'A']);
});

test.each([
  ['de', ['A', 'O', 'S']], // Ägypten, Oman, Österreich, Spanien
  ['fr', ['A', 'E', 'O']], // Autriche, Égypte, Espagne, Oman
  ['zh-CN', []],
] as const)('countries stand under their letter in "%s"', async (locale, letters) => {
  // Set before the start, because the names and their letters are made when the question is drawn.
  // Accented initials go under the plain letter, as Ä under A and É under E.
  await setLocale(locale);
  start(
    ['AT', 'EG', 'ES', 'OM'].map((code) => region(code, code, 1)),
    [],
  );
  const sections = [...document.querySelectorAll('.checklist-picker-section')].map((row) => row.textContent);
  expect(sections).toEqual(letters);
  // The locale outlives a single test, and the other tests expect English texts.
  await setLocale('en');
});
