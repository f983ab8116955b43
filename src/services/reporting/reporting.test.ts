/*
 * Checks what leaves the application: usage events in batches, and crash reports as envelopes.
 * Both classes get their permission and their sending from the test, so nothing goes over the
 * network and the tests read what the send function was given. Fake timers let a minute pass at
 * once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CONFIG } from '../../config/config';
import { ErrorReporter, parseReportAddress, stackFrames } from './error-reporting';
import { type UsageEvent, UsageEvents } from './usage-events';

beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  // Also gives document.hidden its own getter back.
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('usage events go out in batches of fifty at most', () => {
  const batches: number[] = [];
  const events = new UsageEvents({
    isAllowed: () => true,
    send: (batch) => batches.push(batch.length),
  });
  for (let index = 0; index < 51; index++) events.track('section_open', 'live');
  vi.advanceTimersByTime(60_000);
  events.track('app_start');
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  // Mocking the getter fires nothing by itself, so the event is dispatched by hand.
  document.dispatchEvent(new Event('visibilitychange'));
  vi.advanceTimersByTime(60_000);
  expect(batches).toEqual([50, 1]);
});

test('usage events are dropped when the viewer turns them off', () => {
  let allowed = true;
  const send = vi.fn<(events: readonly UsageEvent[]) => void>();
  const events = new UsageEvents({ isAllowed: () => allowed, send });
  events.track('app_start');
  allowed = false;
  events.track('play_start', 'live');
  events.flush();
  allowed = true;
  // Permission is back for this second flush, which shows that the events were discarded and not
  // merely held back.
  events.flush();
  expect(send).not.toHaveBeenCalled();
});

const ADDRESS = parseReportAddress('https://publickey@reports.example/42');

test('a crash report names the failure and no account', () => {
  const send = vi.fn<(url: string, envelope: string) => void>();
  const reporter = new ErrorReporter(ADDRESS, { isAllowed: () => true, send });
  // Carries an account in its path. The report must keep the host and the file name, but replace
  // the two parts between them.
  const message = 'Failed to load http://tv.example:8080/alice/s3cret/101.ts';
  reporter.report(
    'TypeError',
    message,
    `TypeError: ${message}\n    at play (http://tv.example/player.js:1:2)`,
  );
  // The defaults satisfy the types; if nothing was sent, the check of the address fails first.
  const [url, envelope = ''] = send.mock.calls[0] ?? [];
  expect(url).toBe('https://reports.example/api/42/envelope/?sentry_key=publickey&sentry_version=7');
  const [header, item, event] = envelope.split('\n').map((line) => JSON.parse(line));
  expect(item).toEqual({ type: 'event' });
  expect(header.event_id).toMatch(/^[0-9a-f]{32}$/);
  expect(event).toMatchObject({
    event_id: header.event_id,
    release: `orvu-iptv@${CONFIG.VERSION}`,
    tags: { platform: 'desktop' },
    exception: {
      values: [
        {
          type: 'TypeError',
          value: 'Failed to load http://tv.example:8080/…/…/101.ts',
          stacktrace: { frames: [{ function: 'play', lineno: 1, colno: 2, in_app: false }] },
        },
      ],
    },
  });
  // Looks through the whole text, as the stack repeats the message.
  expect(envelope).not.toContain('s3cret');
});

test('every failure is reported once, and ten in a run', () => {
  const send = vi.fn();
  const reporter = new ErrorReporter(ADDRESS, { isAllowed: () => true, send });
  // Twelve calls with eleven different messages: the second 1 is a repetition, and 11 comes when
  // ten are already remembered.
  for (const index of [1, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11])
    reporter.report('Error', `failure ${index}`, '');
  expect(send).toHaveBeenCalledTimes(10);
});

// Among these, one lacks scheme and key, one only the key, and one has a project that isn't a
// number.
test.each(['', 'reports.example/42', 'https://reports.example/42', 'https://key@reports.example/project'])(
  'the report address "%s" turns reports off',
  (address) => {
    expect(parseReportAddress(address)).toBeNull();
  },
);

test('frames are listed from the outermost call, own scripts by their place in the application', () => {
  const stack = [
    'Error: no answer',
    '    at Player.start (http://orvu.localhost/assets/index-a1.js?v=2:10:5)',
    '    at <anonymous>',
    '    at async Promise.all (index 0)',
    '    at http://orvu.localhost/index.html:3:7',
  ].join('\n');
  // Lines without a line and column number are skipped, which leaves two of the five, in reverse
  // order. The own script is named from its folder on, without the query; the page lies outside
  // that folder and keeps its address, and its unnamed function becomes "?".
  expect(stackFrames(stack, 'http://orvu.localhost/assets/')).toEqual([
    { function: '?', filename: 'http://orvu.localhost/index.html', lineno: 3, colno: 7, in_app: false },
    { function: 'Player.start', filename: 'app:///assets/index-a1.js', lineno: 10, colno: 5, in_app: true },
  ]);
});
