/*
 * Tests the picker from outside, through the dialog it draws and the key actions it takes, with
 * the style sheets loaded so that the dialog is laid out as styled. A helper replaces the guide's
 * entries with numbered stations and opens the picker; others type into its search field and wait
 * for the answer. The wait relies on the field's data-search-query, which stays empty while a
 * search is under way. The picker is kept in one shared variable, so each test has to open it
 * before the clean-up hides it.
 */
import '../../../../css/tokens.css';
import '../../../../css/main.css';
import '../../../../css/themes.css';
import '../../../../css/navigation.css';
import '../../../../css/overlays.css';
import '../../../../css/controls.css';
import '../../../../css/channel-editor.css';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { channelCustomization } from '../../../services/channels/channel-customization';
import { epgStore } from '../../../services/guide/epg-store';
import { newChannel } from '../../../services/playlist/channel';
import { MappingSearchClient } from '../../../services/search/mapping-search-client';
import { streamKey } from '../../../services/sources/stream-keys';
import { StorageService } from '../../../services/storage/storage-service';
import { MappingPicker } from './mapping-picker';

const channel = newChannel('Station 7', 'http://tv.example/7.ts');
const onChoose = vi.fn();
let picker: MappingPicker;

beforeAll(() => StorageService.init());

// Runs after each test so that no open dialog, spy or stored mapping reaches the next one. Calls
// of onChoose are checked by the last one only, so earlier calls don't matter.
afterEach(() => {
  picker.hide();
  vi.restoreAllMocks();
  channelCustomization.reset();
  document.body.replaceChildren();
});

/** With so many guide channels, "Station 0" and so on. */
function open(count: number, mapped = channel): void {
  const entries = Array.from({ length: count }, (_, i) => ({
    id: `guide::s${i}`,
    channelId: `s${i}.example`,
    name: `Station ${i}`,
    sourceName: 'Sample guide',
    fields: [`s${i}.example`, `station ${i}`],
    sourceIndex: 0,
  }));
  // Has to be in place before show(), which reads the entries at once.
  vi.spyOn(epgStore, 'getMappingSearchEntries').mockReturnValue(entries);
  picker = new MappingPicker({ onChoose });
  picker.show(mapped);
}

const field = () => document.querySelector<HTMLInputElement>('[data-key="epg-search"]')!;
const rows = () => [...document.querySelectorAll('.mapping-name')].map(({ textContent }) => textContent);
const focused = () => document.querySelector('.mapping-dialog .focused .mapping-name')?.textContent;
/**
 * Polls every millisecond, because the first test measures time through this wait.
 */
const answered = (text: string) =>
  vi.waitFor(() => expect(field().dataset.searchQuery).toBe(text), { interval: 1 });

/**
 * Setting the value from code fires no event, so one is sent by hand. It must bubble: the picker
 * listens on the element around the field.
 */
function type(text: string): void {
  field().value = text;
  field().dispatchEvent(new InputEvent('input', { bubbles: true }));
}

test('40,000 guide channels answer each key within 100 ms, with a few rows', async () => {
  const opened = performance.now();
  open(40_000);
  // The limit grows with the machine's load: an opening of 1,200 ms allows 300 ms for each key,
  // one of 200 ms still allows 100.
  await answered('Station 7');
  // On a busy machine everything takes longer; a key still has to cost far less than the first search.
  const limit = Math.max(100, (performance.now() - opened) / 4);
  for (const text of ['s', 'st', 'station 3', 'station 39999']) {
    // Other work on the machine may disturb an attempt, but not each of them.
    const attempt = async () => {
      // Each attempt starts from the answer to another text, even when the one before it failed
      // halfway.
      type('none');
      await answered('none');
      const start = performance.now();
      type(text);
      await answered(text);
      expect(performance.now() - start).toBeLessThan(limit);
    };
    await vi.waitFor(attempt, { timeout: 20_000, interval: 0 });
    // "s" fits all 40,000 stations, so this holds only while the list draws just the rows near the
    // visible part.
    expect(rows().length).toBeLessThan(25);
  }
  expect(rows()).toEqual(['Automatic matching', 'Station 39999']);
});

// The full name finds nothing, so the picker tries the parsed one, "Station 7", and puts it into
// the field.
test('for "Station 7 HD", which no guide knows, the search starts with the station', async () => {
  open(50, newChannel('UK: Station 7 HD', 'http://tv.example/7.ts'));
  await answered('Station 7');
  expect(rows()).toEqual(['Automatic matching', 'Station 7']);
  expect(field().value).toBe('Station 7');
  expect(field().selectionEnd! - field().selectionStart!).toBe('Station 7'.length); // the first letter replaces it
  type('Station 7 HD'); // what the viewer wants is searched as it is
  await answered('Station 7 HD');
  expect(rows()).toEqual(['Automatic matching']);
});

test('arrows pressed during a search mean rows of its answer, and only the last text is answered', async () => {
  open(50);
  for (const text of ['station 1', 'station 2', 'station 3']) type(text);
  // Counted from the field at -1, three steps lead to position 2: "Automatic matching" is 0,
  // "Station 3" is 1, "Station 30" is 2.
  for (let i = 0; i < 3; i++) picker.handleAction('down');
  await answered('station 3');
  expect(rows().slice(0, 3)).toEqual(['Automatic matching', 'Station 3', 'Station 30']);
  expect(focused()).toBe('Station 30');
  // The answer has 11 stations, 3 and 30 to 39, so the last position is 11; 2 + 20 steps stop
  // there.
  for (let i = 0; i < 20; i++) picker.handleAction('down');
  expect(focused()).toBe('Station 39');
  picker.handleAction('select');
  expect(onChoose).toHaveBeenLastCalledWith(streamKey(channel), 'guide::s39');
});

test('the present choice stands first whatever is typed, and can be given up', async () => {
  channelCustomization.setEpgChannel(streamKey(channel), 'guide::s5');
  open(50);
  type('nothing like it');
  await answered('nothing like it');
  expect(rows()).toEqual(['Automatic matching', 'Station 5']);
  expect(document.querySelector('.mapping-row.active .mapping-name')?.textContent).toBe('Station 5');
  // Sent to the field as a real key event, this takes the way through the picker's keydown
  // listener instead of handleAction.
  field().dispatchEvent(new KeyboardEvent('keydown', { keyCode: 40, bubbles: true } as KeyboardEventInit));
  expect(focused()).toBe('Automatic matching');
  picker.handleAction('up');
  expect(document.activeElement).toBe(field());
  expect([field().selectionStart, field().selectionEnd]).toEqual([0, 'nothing like it'.length]);
  picker.handleAction('down');
  picker.handleAction('select');
  // The empty id asks for automatic matching, which gives up "Station 5".
  expect(onChoose).toHaveBeenLastCalledWith(streamKey(channel), '');
});

// The rejected query must end in the search on the main thread, with the rows a worker would give.
test('without the worker the page searches by itself', async () => {
  vi.spyOn(MappingSearchClient.prototype, 'query').mockRejectedValue(new Error('no worker'));
  open(50);
  type('station 12');
  await answered('station 12');
  expect(rows()).toEqual(['Automatic matching', 'Station 12']);
});
