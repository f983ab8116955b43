/*
 * Runs the real settings page with a `LocalSetup` on it against a faked `fetch`, and follows what
 * a press changes on the page, in storage and at the service. Each test starts from one stored
 * upload, and the fake notes every request in `asked`, which the tests read to learn that the
 * service was called. Drawing starts requests that nobody awaits, so the tests wait for a request
 * or an element before they check what follows from it.
 */
import '../../../css/pairing.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setServicePort } from '../../services/companion/service-address';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import { LocalSetup } from './local-setup';
import { openSettings } from './settings-page.fixture';

const UPLOAD: PlaylistSource = {
  ...{ id: 'up', name: 'From the phone', url: 'http://127.0.0.1:4711/uploads/a.m3u' },
  ...{ source: 'upload', count: 3 },
};
const INFO = {
  ...{ setupUrl: 'http://192.168.0.9:4711/setup?x=1', manualUrl: '192.168.0.9:4711' },
  pairingCode: '1234',
};

let page: HTMLElement;
/**
 * Method and path of each request in order, such as "GET /uploads".
 */
let asked: string[];

beforeEach(() => {
  StorageService.clearAll();
  StorageService.setPlaylists([UPLOAD]);
  setServicePort(4711);
  asked = [];
  // The service knows the file as "a", the name in its address, while the stored playlist has the
  // id "up". Removal has to get from one to the other by the address.
  const { id, name, count } = { ...UPLOAD, id: 'a' };
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    asked.push(`${init?.method ?? 'GET'} ${new URL(String(url)).pathname}`);
    // The request is noted first, so from the DELETE on the list is empty, as it would be at a
    // service that had dropped the file.
    const isRemoved = asked.includes('DELETE /uploads/a');
    return Response.json(String(url).endsWith('/info') ? INFO : isRemoved ? [] : [{ id, name, count }]);
  });
  const { view, ...opened } = openSettings();
  page = opened.page;
  // It has to be in place before `render`, which draws its parts.
  view.localSetup = new LocalSetup(view);
  view.render();
});
afterEach(() => {
  vi.restoreAllMocks();
  setServicePort(null);
  page.remove();
});

const click = (selector: string) => page.querySelector<HTMLElement>(selector)!.click();
const entry = () => page.querySelector<HTMLElement>('[data-source-entry="upload"]');

test('a sent playlist is switched off by Save, and removed at once, from the service too', async () => {
  expect(entry()?.textContent).toContain('From the phone · 3 channels');
  click('[data-source-entry="upload"] [data-source-action="switch"]');
  await vi.waitFor(() => expect(asked).toContain('GET /uploads'));
  expect(entry()?.classList.contains('is-off')).toBe(true); // also when the list is drawn again
  // The switch alone changes nothing in storage; Save does that below.
  expect(StorageService.getPlaylists()).toEqual([UPLOAD]);
  click('#save-settings');
  expect(StorageService.getPlaylists()).toEqual([{ ...UPLOAD, enabled: false }]);

  click('[data-upload-url]');
  await vi.waitFor(() => expect(entry()).toBeNull());
  expect([asked.includes('DELETE /uploads/a'), StorageService.getPlaylists()]).toEqual([true, []]);
});

test('the setup page is found by its code, its address and its pairing code', async () => {
  click('#lan-setup');
  await vi.waitFor(() => expect(page.querySelector('#setup-info img')).not.toBeNull());
  const texts = ['.pair-site', '.pair-code'].map((part) => page.querySelector(part)!.textContent);
  expect(texts).toEqual([INFO.manualUrl, INFO.pairingCode]);
  expect(page.querySelector<HTMLImageElement>('#setup-info img')!.alt).toContain(INFO.setupUrl);
});
