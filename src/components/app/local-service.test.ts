/*
 * Runs `LocalService` against a fake Luna bus and handlers that only note their names. The tests
 * compare two records: the methods called on the bus, and the steps taken in the application.
 * Answers given in advance come at once; the others are held back until a test sends them, which
 * lets it hide or show the document while a start is pending. The address of the service tells
 * whether its port is in use.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { LunaReply } from '../../platform/luna-bridge';
import { startFakeBus } from '../../platform/luna-bridge.fixture';
import { serviceBaseUrl, setServicePort } from '../../services/companion/service-address';
import { reminderStore } from '../../services/reminders/reminder-store';
import { StorageService } from '../../services/storage/storage-service';
import { LocalService } from './local-service';

const RUNNING = 'http://127.0.0.1:4711';

beforeEach(() => {
  // Must come before `startApp`: the service looks for stored playlists when it is constructed, to
  // know whether the first source is still to come.
  localStorage.clear();
  vi.useFakeTimers();
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('not asked for here'));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  // The developer mode and the port live in shared modules, so they would outlast the test that
  // set them.
  reminderStore.devMode = false;
  setServicePort(null);
});

/**
 * Changes what `document.hidden` reads before it sends the event, because the listener compares
 * that value with the one it saw last.
 */
function setHidden(isHidden: boolean): void {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden);
  document.dispatchEvent(new Event('visibilitychange'));
}

/** The service answers at once what `answers` holds; the test answers the rest. */
function startApp(answers: Record<string, LunaReply> = {}) {
  // A method without an entry gets undefined here and stays open until the test calls its
  // `answer`.
  const calls = startFakeBus(({ method }) => answers[method]);
  const steps: string[] = [];
  // Makes a handler that notes its name and resolves. The one for `queueDeviceSetupSync` doesn't
  // run the changes passed to it, so 'sync' means queued, not applied.
  const step = (name: string) => async () => void steps.push(name);
  const service = new LocalService({
    flushUserData: (reason) => steps.push(`flush ${reason}`),
    queueDeviceSetupSync: step('sync'),
    refreshSetupInfo: step('info'),
    refreshUploads: step('uploads'),
    loadData: step('load'),
  });
  // The service keeps its listener to itself, so the spy catches it for removal. Left on the
  // document, it would react to `setHidden` in later tests.
  const listen = vi.spyOn(document, 'addEventListener');
  service.bindBundledServiceLifecycle();
  const [name, listener] = listen.mock.lastCall!;
  onTestFinished(() => document.removeEventListener(name, listener));
  return {
    service,
    steps,
    methods: () => calls.map(({ method }) => method),
    last: (method: string) => calls.findLast((call) => call.method === method)!,
  };
}

const ANSWERS = { start: { port: 4711 }, getDevMode: { devmode: true }, stop: {} };

test('once started, the service is listened to, and the first source to arrive is loaded once', async () => {
  const { service, steps, methods, last } = startApp(ANSWERS);
  await service.run();
  expect([serviceBaseUrl(), reminderStore.devMode]).toEqual([RUNNING, true]);
  expect(methods()).toEqual(['start', 'serviceEvents', 'getDevMode']);
  expect(steps.splice(0)).toEqual(['sync', 'info', 'uploads']);

  const { answer } = last('serviceEvents');
  // This reply only confirms the subscription and causes no step; the pushes after it do.
  answer({ subscribed: true });
  answer({ event: 'setup-changed' });
  expect(steps.splice(0)).toEqual(['sync']);
  // No playlist was stored at construction, so this first one makes the next upload event load the
  // channels. The event after that refreshes the uploads alone.
  StorageService.setPlaylists([{ id: 'a', url: 'http://tv.example/uploads/a.m3u', source: 'upload' }]);
  answer({ event: 'uploaded' });
  await vi.waitFor(() => expect(steps).toEqual(['uploads', 'load']));
  answer({});
  await vi.waitFor(() => expect(steps).toEqual(['uploads', 'load', 'uploads']));
});

test('files that only the service has are loaded once it runs, when the start had to do without them', async () => {
  // Stored before the service is constructed, so this isn't a first source. Its fail streak of 1
  // marks an upload that couldn't be loaded, which adds the fourth step, a second 'sync'. The next
  // run leaves that step out, as missed uploads are looked for once.
  StorageService.setPlaylists([{ id: 'a', url: `${RUNNING}/uploads/a.m3u`, source: 'upload' }]);
  StorageService.setPlaylistFailStreaks({ a: 1 });
  const { service, steps } = startApp(ANSWERS);
  await service.run();
  expect(steps.splice(0)).toEqual(['sync', 'info', 'uploads', 'sync']);
  await service.run();
  expect(steps).toEqual(['sync', 'info', 'uploads']);
});

test('a service that answers late is taken into use then, once', async () => {
  const { service, steps, methods, last } = startApp({ getDevMode: {} });
  const running = service.run();
  // At 3000 ms the start counts as unanswered and `run` ends without a port or a step. The answer
  // sent afterwards still goes through the whole setup, by way of `onLate`.
  await vi.advanceTimersByTimeAsync(3000);
  await running;
  expect([serviceBaseUrl(), steps]).toEqual([null, []]);
  last('start').answer({ port: 4711 });
  await vi.waitFor(() => expect(steps).toEqual(['sync', 'info', 'uploads']));
  expect([serviceBaseUrl(), methods()]).toEqual([RUNNING, ['start', 'serviceEvents', 'getDevMode']]);
});

test('the service stops with the application hidden, and nobody asks it from that moment', async () => {
  const { service, steps, methods, last } = startApp(ANSWERS);
  await service.run();
  const events = last('serviceEvents');
  steps.length = 0;
  // Everything expected below happens within the event itself, without waiting: the flush, the end
  // of the subscription, the loss of the port and the call to stop.
  setHidden(true);
  expect([serviceBaseUrl(), events.isOpen, methods().at(-1), steps]).toEqual([
    ...[null, false, 'stop'],
    ['flush background'],
  ]);
  setHidden(false);
  await vi.waitFor(() => expect(steps.at(-1)).toBe('uploads'));
  expect(serviceBaseUrl()).toBe(RUNNING);
  expect(methods().slice(-2)).toEqual(['start', 'serviceEvents']); // its mode is known
});

test('hidden while the service starts, it is stopped when it answers', async () => {
  const { service, steps, methods, last } = startApp();
  const running = service.run();
  setHidden(true);
  // The first 'stop' came from hiding. The answer finds the document still hidden, so it causes
  // the second one, and the port isn't taken.
  last('start').answer({ port: 4711 });
  await running;
  expect([serviceBaseUrl(), methods(), steps]).toEqual([
    null,
    ['start', 'stop', 'stop'],
    ['flush background'],
  ]);
});

test('hidden and shown again while the service starts, it is started once more: it was told to stop', async () => {
  const { service, steps, methods, last } = startApp({ getDevMode: {} });
  void service.run();
  setHidden(true);
  setHidden(false);
  expect(methods()).toEqual(['start', 'stop']);
  // Showing the application sent no new start, since one was pending. This answer belongs to a
  // start that was followed by a stop, so port 1 is dropped and a second start goes out at once;
  // its answer brings the port that counts.
  last('start').answer({ port: 1 });
  expect([serviceBaseUrl(), methods()]).toEqual([null, ['start', 'stop', 'start']]);
  last('start').answer({ port: 4711 });
  await vi.waitFor(() => expect(steps.at(-1)).toBe('uploads'));
  expect([serviceBaseUrl(), methods().filter((method) => method === 'start')]).toEqual([
    RUNNING,
    ['start', 'start'],
  ]);
});
