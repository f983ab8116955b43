/*
 * Drives the settings page as a viewer would, by clicks, typing and key actions, and checks what
 * is stored, what the page reports and where the focus stands. Each test begins with one account
 * and one playlist link in storage and a freshly drawn page. Edits live only in the page until the
 * save button is pressed; then the result goes to `results` and the values to StorageService.
 * Tests that alter storage directly play the part of a phone or of the setup. The checks of
 * sources ask a test provider whose answers can be replaced.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { provider, setAnswer } from '../../../tests/provider/in-pages';
import { channelStore } from '../../services/channels/channel-store';
import type { EpgSource } from '../../services/playlist/channel';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import type { KeyAction } from '../toolkit/key-action';
import { openSettings } from './settings-page.fixture';
import type { SettingsResult, SettingsView } from './settings-view';

/**
 * The spaces around the password are deliberate data: saving an unchanged page must give them back
 * untouched, so a field that trims would fail the first case below.
 */
const ACCOUNT: PlaylistSource = {
  id: 'a',
  name: 'tv.example:8080', // as the Welcome screen names it
  url: 'http://tv.example:8080',
  source: 'xtream',
  xtream: { username: 'ann', password: ' s ' },
};
/**
 * The address carries a password in its query, which the tests on masking rely on.
 */
const LINK: PlaylistSource = {
  id: 'l',
  name: 'Links',
  url: 'http://x.example/a.m3u?password=top',
  source: 'url',
};
/**
 * The same user and host as ACCOUNT, but without the port and with another password. Saving still
 * has to recognise the account that is already there.
 */
const ACCOUNT_LINK = 'http://tv.example/get.php?username=ann&password=1&output=m3u8';

let page: HTMLElement;
let view: SettingsView;
/**
 * Collects what the page hands to `onSave`; it stays empty when a save fails.
 */
let results: SettingsResult[];

beforeAll(() => StorageService.init());

// The sources are stored before the drawing, since the cards are made from storage.
beforeEach(() => {
  StorageService.clearAll();
  StorageService.setPlaylists([ACCOUNT, LINK]);
  results = [];
  ({ view, page } = openSettings({ onSave: (result) => results.push(result) }));
  view.render();
});

// The spies sit on the shared StorageService, and the guides in the shared channel store. Left in
// place, both would reach into the next test.
afterEach(() => {
  vi.restoreAllMocks();
  page.remove();
  channelStore.epgSources = [];
});

/**
 * The assertion only quiets the compiler: when the selector finds nothing, the test fails at the
 * first use of the result.
 */
function find<T extends HTMLElement = HTMLElement>(selector: string): T {
  return page.querySelector<T>(selector)!;
}

function click(selector: string): void {
  find(selector).click();
}

/**
 * Follows the order of real typing. Focus comes first because an address field shows its true text
 * only while it has it, and `input` is sent by hand because setting `value` from a script fires no
 * event.
 */
function type(selector: string, text: string): void {
  const field = find<HTMLInputElement>(selector);
  field.focus();
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  field.blur();
}

/**
 * Returns where the focus stands after the last action, so one line can check a whole path.
 */
function press(...actions: KeyAction[]): string {
  for (const action of actions) view.handleAction(action);
  return focused();
}

/**
 * Names the focused element by the first thing it has: its id, its field name or its text. A
 * toggle button therefore reads 'OFF' and the name field of a source 'name'.
 */
function focused(): string {
  const { id, textContent, dataset } = view.nav.focused!;
  return id || dataset.field || textContent!.trim();
}

/**
 * Cards are addressed by the id of their source, so the selectors don't depend on the order of the
 * cards.
 */
const FIRST_ACCOUNT = '[data-id="a"]';
const FIRST_LINK = '[data-id="l"]';

// Each case gives an edit, the expected result and the sources stored afterwards. A theme needs
// only 'apply', a difference in the sources 'reload'. An account without a password is dropped,
// and a blank name becomes 'Playlist 1'. The link for 'ann' stays a link because that account
// exists, while the same link for 'ben' turns into an account.
test.each<[string, () => void, SettingsResult, PlaylistSource[]]>([
  ['nothing changed', () => {}, 'apply', [ACCOUNT, LINK]],
  ['another theme', () => click('[data-theme-id="ember"]'), 'apply', [ACCOUNT, LINK]],
  [
    'a source that is off',
    () => click(`${FIRST_LINK} [data-enabled]`),
    'reload',
    [ACCOUNT, { ...LINK, enabled: false }],
  ],
  ['a password that was emptied', () => type(`${FIRST_ACCOUNT} [data-field=password]`, ''), 'reload', [LINK]],
  [
    'the link of an account that is there',
    () => type(`${FIRST_LINK} [data-field=url]`, ACCOUNT_LINK),
    'reload',
    [ACCOUNT, { ...LINK, url: ACCOUNT_LINK }],
  ],
  [
    'the link of another account',
    () => type(`${FIRST_LINK} [data-field=url]`, ACCOUNT_LINK.replace('ann', 'ben')),
    'reload',
    [
      ACCOUNT,
      {
        id: 'l',
        name: 'Links',
        url: 'http://tv.example',
        source: 'xtream',
        xtream: { username: 'ben', password: '1', liveOutput: 'm3u8' },
      },
    ],
  ],
  [
    'no name',
    () => type(`${FIRST_LINK} [data-field=name]`, ' '),
    'reload',
    [ACCOUNT, { ...LINK, name: 'Playlist 1' }],
  ],
])('saving with %s', (_, change, result, sources) => {
  change();
  click('#save-settings');
  // Comparing the whole list also shows that the page reported exactly once.
  expect(results).toEqual([result]);
  expect(StorageService.getPlaylists()).toEqual(sources);
});

test('a source that a phone sent meanwhile, or sent anew, outlives the save', () => {
  const anew = { ...ACCOUNT, xtream: { username: 'ann', password: 'new' } };
  const sent: PlaylistSource = { id: 'p', name: 'Phone', url: 'http://p.example/p.m3u', source: 'url' };
  // Written to storage while the page still shows the older cards. The save must apply only what
  // was edited in the page: the new password and the added source stay, and the link gets its new
  // name.
  StorageService.setPlaylists([anew, LINK, sent]);
  type(`${FIRST_LINK} [data-field=name]`, 'Mine');
  click('#save-settings');
  expect(StorageService.getPlaylists()).toEqual([anew, { ...LINK, name: 'Mine' }, sent]);
});

test('every setting of the page is stored', () => {
  click('#usage-stats [data-value=off]');
  click('#seek-step [data-value="30"]');
  click('#startup-section .dropdown-trigger');
  click('#startup-section [data-dropdown-value=movies]');
  click('#sub-lang-1 [data-dropdown-value=de]');
  // Both places name the same language, and the stored list must hold it once.
  click('#sub-lang-2 [data-dropdown-value=de]');
  click('#save-settings');
  expect(StorageService.getUsageStats()).toBe(false);
  expect(StorageService.getSeekStep()).toBe(30);
  expect(StorageService.getStartupSection()).toBe('movies');
  expect(StorageService.getSubtitleLanguagePriority()).toEqual(['de']);
});

test('a save that cannot store the sources leaves the old ones and everything that was typed', () => {
  StorageService.setEpgUrl('http://old.example/g.xml');
  view.render();
  click('[data-theme-id="ember"]');
  type('#epg-url', 'http://new.example/g.xml');
  type(`${FIRST_ACCOUNT} [data-field=url]`, 'http://other.example');
  // Replaced only after the edits, so that nothing but the save meets the failure. The guide
  // address and the sources are stored before the other settings; when the sources fail, the
  // address is taken back and the theme is never written.
  vi.spyOn(StorageService, 'setPlaylists').mockReturnValue(false);
  click('#save-settings');
  expect(results).toEqual([]);
  expect(document.querySelector('.toast')?.textContent).toBe('Unable to save changes. Please try again.');
  expect(StorageService.getEpgUrl()).toBe('http://old.example/g.xml');
  // The theme that holds after the clearing in `beforeEach`, so the clicked 'ember' wasn't stored.
  expect(StorageService.getTheme()).toBe('amethyst-oled');
  expect(find<HTMLInputElement>(`${FIRST_ACCOUNT} [data-field=url]`).value).toBe('http://other.example');
});

test('guide corrections stay within their limits, and go with the address that they were for', () => {
  const own = 'http://own.example/g.xml';
  const guide: EpgSource = { url: 'http://x.example/g.xml', playlistIds: ['l'], kind: 'm3u' };
  channelStore.epgSources = [guide];
  StorageService.setEpgUrl(own);
  // 705 minutes are 11 h 45 min, one step of 15 below the limit.
  StorageService.setEpgOffsets({ [own]: 705, [guide.url]: -60 });
  // The spy only records: without a replacement the real method still runs.
  const migrate = vi.spyOn(StorageService, 'migrateCatchupEpgOffsets');
  view.render();
  // Three steps would lead to 750 minutes, but the first reaches 720 and the others change
  // nothing. Twelve hours after 20:00 is 08:00, as the example shows.
  for (let i = 0; i < 3; i++) click('[data-offset-delta="15"]');
  expect(find('[data-offset-reset]').textContent).toBe('+12 h');
  expect(find('.offset-example').textContent).toBe('Example: 20:00 -> 08:00');

  // The correction was made for the former address. The choice of guides follows what is typed
  // here, before anything is saved.
  type('#epg-url', 'http://next.example/g.xml');
  expect(find('#epg-offset-source').dataset.value).toBe('http://next.example/g.xml');
  click('#save-settings');
  expect(results).toEqual(['reload']);
  // The stored progress moves by the full change from 705 to 720, still under the former address.
  // Only afterwards is that entry dropped, because neither the setting nor a source uses the
  // address any more.
  expect(migrate.mock.lastCall?.slice(0, 2)).toEqual([
    { [own]: 705, [guide.url]: -60 },
    { [own]: 720, [guide.url]: -60 },
  ]);
  expect(StorageService.getEpgOffsets()).toEqual({ [guide.url]: -60 });
});

test('the focus moves within the categories, the column and the row, and from there to its neighbours', () => {
  expect(focused()).toBe('General');
  // False tells the caller that the page had no use for the key: above the first category there is
  // nothing to go to.
  expect(view.handleAction('up')).toBe(false);
  // Down goes to 'Sources' in the rail, and Right enters that category at its first field.
  expect(press('down', 'right')).toBe('name');
  expect(press('right')).toBe('save-settings');
  // Left from the save button returns to the field that the focus came from, and a second Left
  // leads back to the category in the rail.
  expect(press('left')).toBe('name');
  expect(press('left')).toBe('Sources');
  // Three categories further down is 'Playback'; Right enters it and Down takes the next row,
  // where the focus lands on the value that is set.
  expect(press('down', 'down', 'down', 'right', 'down')).toBe('OFF'); // auto-play, as it is set
  expect(press('left')).toBe('ON');
  expect(press('right')).toBe('OFF');
  expect(press('left', 'left')).toBe('Playback');
});

test('Down and Up take the next row, however far to the side its buttons stand', () => {
  // These buttons stand at different places across the page, so a search for what lies straight
  // below would miss some of them.
  view.nav.focus(find('#add-service'));
  expect(press('down')).toBe('check-channel-health');
  expect(press('down')).toBe('live-countries');
  expect(press('up', 'up')).toBe('add-service');
});

test.each([
  ['run-setup', Number.MAX_SAFE_INTEGER],
  ['reset-app', 0],
])('an arrow brings back the focus from %s, which the wheel has left far behind', (control, top) => {
  // Each control is paired with the far end of the column: the huge number is cut to the greatest
  // scroll position, and 0 is the top.
  const column = find('.settings-column');
  for (const key of ['up', 'down'] as const) {
    view.nav.focus(find(`#${control}`));
    // An animated scroll would still be under way when the key is pressed, so the column has to
    // jump.
    column.scrollTo({ top, behavior: 'instant' });
    press(key);
    const { top: start, bottom: end } = column.getBoundingClientRect();
    const place = view.nav.focused!.getBoundingClientRect();
    // Wherever the arrow leads, the focused element must lie wholly inside the visible part of the
    // column.
    expect([place.top >= start, place.bottom <= end]).toEqual([true, true]);
  }
});

test('an open dropdown keeps the focus until something is chosen or it is left', () => {
  press('right', 'select');
  expect(focused()).toBe('System');
  // 'System' is the first entry, and Up doesn't leave the open list.
  expect(press('up', 'up')).toBe('System');
  // The focus is put outside while the list is open. The next key must bring it back into the list
  // and not press this button.
  view.nav.focus(find('#run-setup'));
  expect(press('select')).toBe('System');
  expect(press('down', 'select')).toBe('English');
  expect(find('#app-language').dataset.value).toBe('en');
  press('select');
  expect(view.dismissDropdown()).toBe(true);
  // The answer tells whether a dropdown was open to be closed, so the second call has nothing left
  // to do.
  expect(view.dismissDropdown()).toBe(false);
});

test('the setup, run again, shows its answers and leaves what else was changed', () => {
  type('#epg-url', 'http://x.example/guide.xml');
  click('#auto-play [data-value="on"]');
  click('#run-setup');
  // Stands in for the answers of the setup, which go straight to storage while the page holds
  // unsaved edits.
  StorageService.setSubtitleLanguagePriority(['fr', 'it', 'de']);
  StorageService.setStartupSection('series');
  // The page has to take over the stored answers here. If its controls kept the older values, the
  // save below would write those over the answers.
  view.onSetupFinished();
  expect(focused()).toBe('run-setup');
  click('#save-settings');
  expect(StorageService.getEpgUrl()).toBe('http://x.example/guide.xml');
  expect(StorageService.getAutoPlay()).toBe(true);
  expect(StorageService.getSubtitleLanguagePriority()).toEqual(['fr', 'it', 'de']);
  expect(StorageService.getStartupSection()).toBe('series');
});

test('a press on a heading in an open dropdown leaves it open', () => {
  click('#sub-lang-1 .dropdown-trigger');
  click('#sub-lang-1 .dropdown-section');
  // True proves that the list was still open after the press on the heading.
  expect(view.dismissDropdown()).toBe(true);
});

test('a guide whose source has no name is not called by the address with the password in it', () => {
  // Without a name the label comes from the host: 'x.example' gives 'X', and nothing of the query
  // appears.
  StorageService.setPlaylists([{ id: 'l', url: LINK.url }]);
  channelStore.epgSources = [{ url: 'http://x.example/g.xml', playlistIds: ['l'], kind: 'm3u' }];
  view.render();
  expect(find('#epg-offset-source .dropdown-label').textContent).toBe('X');
});

test.each([`${FIRST_LINK} [data-field=url]`, '#epg-url'])(
  'a password in an address shows only while the viewer writes there: %s',
  (selector) => {
    // The guide gets the same address as the link, so one set of expectations fits both fields.
    StorageService.setEpgUrl(LINK.url);
    view.render();
    const field = find<HTMLInputElement>(selector);
    expect(field.value).toBe('http://x.example/a.m3u?password=••••••');
    field.focus();
    expect(field.value).toBe(LINK.url);
    field.blur();
    expect(field.value).toBe('http://x.example/a.m3u?password=••••••');
    // Saved while the dots are on the screen: the stored address must be the true one and not the
    // masked text.
    click('#save-settings');
    expect(StorageService.getEpgUrl()).toBe(LINK.url);
  },
);

test('new links are numbered on', () => {
  const add = () => {
    click('#add-service');
    click('#add-playlist');
    // A new card is put at the end of the list, so the last child is the one just added.
    return find<HTMLInputElement>('#playlist-entries > :last-child [data-field=name]').value;
  };
  expect(add()).toBe('Playlist 2');
  type('#playlist-entries > :last-child [data-field=name]', 'Playlist 7');
  // By the number of cards this would be 'Playlist 3'; the highest number already in use counts
  // instead.
  expect(add()).toBe('Playlist 8');
});

test.each<[string, Record<string, unknown> | null, string, boolean]>([
  ['a playlist', { body: '\ufeff#EXTM3U\n' }, 'The playlist loads.', true],
  ['a long playlist', { body: `#EXTM3U\n${'#\n'.repeat(40_000)}` }, 'The playlist loads.', true],
  ['a page', { body: '<html></html>' }, "This address doesn't give a playlist.", false],
  ['an error', { status: 404 }, 'The server answered 404.', false],
  ['half an answer', { body: '#EXTM3U', dropAfterBytes: 1 }, "Couldn't reach the server.", false],
])('checking a link that gives %s', async (_, answer, text, isGood) => {
  // The answer must be in place before the click, as the check asks the server at once.
  await setAnswer('/check.m3u', answer);
  type(`${FIRST_LINK} [data-field=url]`, `${provider}/check.m3u`);
  click(`${FIRST_LINK} [data-source-action=check]`);
  const status = find(`${FIRST_LINK} .source-status`);
  // The reply comes over the network, so the text is awaited; the look is set together with it and
  // can be read directly afterwards.
  await expect.poll(() => status.textContent).toBe(text);
  expect(status.classList.contains(isGood ? 'is-ok' : 'is-err')).toBe(true);
});

// A null answer leaves the provider its own reply, which judges the login; the others are replaced
// by the given body or status. The patterns leave the date and the number of connections open
// where the provider decides them. An expired account is marked as an error although its login is
// accepted.
test.each<[string, string, Record<string, unknown> | null, RegExp, string]>([
  ['a good login', 's3cret', null, /^Active · expires \d{4}-\d\d-\d\d · 0\/\d connections$/, 'is-ok'],
  ['a wrong password', 'wrong', null, /^Login failed/, 'is-err'],
  ['no password', '', null, /^Enter the server URL/, 'is-err'],
  [
    'an account that has expired',
    's3cret',
    { body: '{"user_info":{"auth":1,"status":"Expired","exp_date":"1700000000","max_connections":"1"}}' },
    /^Expired · expires 2023-11-14/,
    'is-err',
  ],
  ['no account interface', 's3cret', { status: 500 }, /^Unable to connect/, 'is-err'],
])('checking %s', async (_, password, answer, text, look) => {
  await setAnswer('/player_api.php', answer);
  // The check works on what is typed in the card: nothing is saved in this test, and storage still
  // holds the other account.
  type(`${FIRST_ACCOUNT} [data-field=url]`, provider);
  type(`${FIRST_ACCOUNT} [data-field=username]`, 'alice');
  type(`${FIRST_ACCOUNT} [data-field=password]`, password);
  click(`${FIRST_ACCOUNT} [data-source-action=check]`);
  const status = find(`${FIRST_ACCOUNT} .source-status`);
  await expect.poll(() => status.textContent).toMatch(text);
  expect(status.classList.contains(look)).toBe(true);
  // Gives the provider its own reply back, since other tests ask the same path.
  await setAnswer('/player_api.php', null);
});
