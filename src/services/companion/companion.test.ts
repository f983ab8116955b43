/*
 * Runs the upload and setup clients against a faked `fetch`, with the real storage and catalogue
 * cache beneath them. A test usually starts the service with its answers by route, stores some
 * sources, calls a client, and then compares the stored sources or the order of the requests. The
 * port of the service and the stored data outlive a single test, so both are reset around each
 * one. Sources have to be stored before the client is called, since it compares them with what the
 * service says.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { listCatalogCacheKeys, writeCatalogCache } from '../cache/category-caches';
import type { PlaylistSource } from '../sources/playlist-source';
import { StorageService } from '../storage/storage-service';
import { setServicePort } from './service-address';
import { setupClient } from './setup-client';
import { uploadClient, uploadIdFromUrl } from './upload-client';

/**
 * Has to agree with the configured service host and the port set in `startService`. Otherwise the
 * address isn't cut from the requests and no route finds its answer.
 */
const BASE = 'http://127.0.0.1:4711';
const LINK: PlaylistSource = { id: 'link', name: 'Link', url: 'http://tv.example/a.m3u', source: 'url' };
const ACCOUNT: PlaylistSource = {
  ...{ id: 'account', name: 'Account', url: 'http://tv.example', source: 'xtream' },
  xtream: { username: 'me', password: 'secret', liveOutput: 'ts' },
};
/**
 * The source's id `up1` differs on purpose from the upload's id `a b`, which is read from the
 * address. This shows which of the two a client uses.
 */
const UPLOAD: PlaylistSource = {
  ...{ id: 'up1', name: 'Mine', url: `${BASE}/uploads/a%20b.m3u`, source: 'upload', count: 3 },
  enabled: false,
};

// Restoring the mocks keeps one test's `fetch` or failing storage from answering in the next.
beforeEach(() => {
  localStorage.clear();
  vi.restoreAllMocks();
});

/** The service's answers by route; a route without one is refused. */
function startService(answers: Record<string, unknown> = {}) {
  // Registered before the port is set, so it is forgotten even when the test fails. The first test
  // relies on no port being known.
  onTestFinished(() => setServicePort(null));
  setServicePort(4711);
  const requests: { route: string; body: string }[] = [];
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    const route = `${init?.method ?? 'GET'} ${String(url).replace(BASE, '')}`;
    // Recorded before the answer is chosen, so refused requests show up in the routes too.
    requests.push({ route, body: String(init?.body ?? '') });
    // Asks whether the route is listed, not what it holds: `{}` is a success, while an unlisted
    // route gets a 404, which the clients treat as a failure.
    return route in answers ? Response.json(answers[route]) : new Response('', { status: 404 });
  });
  return { requests, routes: () => requests.map(({ route }) => route) };
}

test('without a known service nothing is asked', async () => {
  const ask = vi.spyOn(globalThis, 'fetch');
  StorageService.setPlaylists([UPLOAD]);
  await uploadClient.reconcile();
  const answers = [
    await uploadClient.list(),
    await uploadClient.remove('a'),
    await setupClient.getInfo(),
    await setupClient.publishState(),
    await setupClient.applyPendingActions(),
  ];
  // In the order of the calls above: null for what would be read, false for what would be changed.
  expect(answers).toEqual([null, false, null, false, false]);
  expect(StorageService.getPlaylists()).toEqual([UPLOAD]);
  expect(ask).not.toHaveBeenCalled();
});

// The ending counts in either case and is cut off once. A further slash, a broken escape or
// another folder gives no id.
test.each([
  ['http://tv/uploads/a%20b.M3U', 'a b'],
  ['http://tv/uploads/list.m3u.m3u', 'list.m3u'],
  ['http://tv/uploads/a/b.m3u', ''],
  ['http://tv/uploads/50%.m3u', ''],
  ['http://tv/list.m3u', ''],
])('the upload behind %s', (url, id) => {
  expect(uploadIdFromUrl(url)).toBe(id);
});

// An empty list is a real answer and removes the upload. A refusal or an answer that is no list
// leaves the stored sources alone.
test.each([
  ['the service has other files', { 'GET /uploads': [] }, [LINK]],
  ['it is silent', {}, [UPLOAD, LINK]],
  ['it answers with something else', { 'GET /uploads': { error: 'busy' } }, [UPLOAD, LINK]],
])('stored uploads when %s', async (_when, answers, stored) => {
  startService(answers);
  StorageService.setPlaylists([UPLOAD, LINK]);
  await uploadClient.reconcile();
  expect(StorageService.getPlaylists()).toEqual(stored);
});

test('a file that was sent again keeps its id and stays off, and the same files in another order change nothing', async () => {
  startService({
    'GET /uploads': [
      { id: 'new', name: 'New', count: 1 },
      { id: 'a b', name: 'Renamed', count: 4 },
    ],
  });
  StorageService.setPlaylists([UPLOAD, LINK]);
  await uploadClient.reconcile();
  const [first, added, kept] = StorageService.getPlaylists();
  // The kept upload was stored first but now stands last: other sources come first, then the
  // uploads in the service's order.
  expect(first).toEqual(LINK);
  expect(added).toMatchObject({ name: 'New', url: `${BASE}/uploads/new.m3u`, source: 'upload', count: 1 });
  // Matched by the upload's id `a b`, so id, address and the off state stay, while name and count
  // come from the service.
  expect(kept).toEqual({ ...UPLOAD, name: 'Renamed', count: 4 });

  // Stored in an order unlike the service's, to show that the viewer's order stands when the files
  // are the same.
  StorageService.setPlaylists([kept!, LINK, added!]);
  await uploadClient.reconcile();
  expect(StorageService.getPlaylists()).toEqual([kept, LINK, added]);
});

test("the setup page learns of the sources, but no account's password", async () => {
  const { requests } = startService({ 'PUT /setup-state': {} });
  StorageService.setPlaylists([LINK, ACCOUNT, UPLOAD]);
  expect(await setupClient.publishState()).toBe(true);
  // The whole body is compared, so an added field such as a password would fail here. `enabled`
  // appears only for the source that is off.
  expect(JSON.parse(requests[0]!.body)).toEqual({
    playlists: [{ id: 'link', name: 'Link', url: LINK.url }],
    xtreamAccounts: [{ id: 'account', name: 'Account', serverUrl: ACCOUNT.url, username: 'me' }],
    uploadedPlaylists: [{ id: 'up1', uploadId: 'a b', enabled: false }],
    epgUrl: '',
  });
});

/**
 * Mixes good and bad entries. Null and the text id '7' have no usable id, 2 names no address, and
 * 3 has a text where a boolean is needed. 4 is valid but changes nothing, as an upload can't be
 * removed this way.
 */
const ACTIONS = [
  { id: 1, type: 'epg', url: 'http://tv.example/guide.xml' },
  null,
  { id: '7', type: 'remove-source', sourceId: 'link' },
  { id: 2, type: 'playlist', url: 'no address', name: '' },
  { id: 3, type: 'set-source-enabled', sourceId: 'link', enabled: 'yes' },
  { id: 4, type: 'remove-source', sourceId: 'up1' },
  { id: 5, type: 'online-subtitles' },
  { id: 6, type: 'set-source-enabled', sourceId: 'link', enabled: false },
  { id: 8, type: 'xtream', serverUrl: 'http://tv.example/', username: 'me', password: 'new' },
];

test('changes are stored, published, and only then forgotten by the service, one after another', async () => {
  // Not the order of the list: changes to sources are settled first (4, 6, 8), then the guide (1),
  // then what the service settles itself (5).
  const settled = [4, 6, 8, 1, 5].map((id) => `DELETE /setup-actions/${id}`);
  const { requests, routes } = startService({
    ...{ 'GET /setup-actions': ACTIONS, 'PUT /setup-state': {} },
    ...Object.fromEntries(settled.map((route) => [route, {}])),
  });
  StorageService.setPlaylists([LINK, ACCOUNT, UPLOAD]);
  expect(await setupClient.applyPendingActions()).toBe(true);
  expect(StorageService.getPlaylists()).toEqual([
    { ...LINK, enabled: false },
    { ...ACCOUNT, xtream: { ...ACCOUNT.xtream, password: 'new' } },
    UPLOAD,
  ]);
  expect(StorageService.getEpgUrl()).toBe('http://tv.example/guide.xml');
  // The single PUT stands before the first DELETE, so the service forgets an action only after
  // taking the new state. The bad entries get no DELETE.
  expect(routes()).toEqual(['GET /setup-actions', 'PUT /setup-state', ...settled]);
  // Shows that the published state is read after the new guide was stored.
  expect(requests[1]?.body).toContain('guide.xml');

  expect(await setupClient.applyPendingActions()).toBe(false); // offered again, they change nothing
});

test('films of an account that was removed there are not taken for those of the next one', async () => {
  startService({ 'GET /setup-actions': [{ id: 1, type: 'remove-source', sourceId: 'account' }] });
  StorageService.setPlaylists([LINK, ACCOUNT]);
  // The key begins with the id of the source that is about to be removed, which is how its entries
  // are found.
  await writeCatalogCache('account|vod_categories', []);
  await setupClient.applyPendingActions();
  // Polled, because the catalogues are forgotten in the background and `applyPendingActions`
  // doesn't wait for that.
  await vi.waitFor(async () => expect(await listCatalogCacheKeys('account|')).toEqual([]));
});

// In the first case only action 5 is settled, as it needs no storing. In the second the changes
// are stored, but the refused PUT keeps every DELETE from being sent.
test.each([
  ["the changes can't be stored", { 'PUT /setup-state': {} }, false, 'DELETE /setup-actions/5'],
  ["the service doesn't take the new state", {}, true, 'PUT /setup-state'],
])('when %s, the service goes on offering them', async (_when, answers, isStored, last) => {
  // The last three actions are 5, 6 and 8: one that the service settles itself and two that change
  // sources.
  const { routes } = startService({ 'GET /setup-actions': ACTIONS.slice(-3), ...answers });
  StorageService.setPlaylists([LINK]);
  // Replaced only after the sources above were stored, or the test would start with an empty list.
  if (!isStored) vi.spyOn(StorageService, 'setPlaylists').mockReturnValue(false);
  expect(await setupClient.applyPendingActions()).toBe(isStored);
  expect(routes().at(-1)).toBe(last);
  expect(routes()).not.toContain('DELETE /setup-actions/6');
});
