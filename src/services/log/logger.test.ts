/*
 * Checks which console channels a threshold lets through and what the kept player lines hold. The
 * logger reads its threshold once, while its module loads, so a test must store the level before
 * it calls `startLogging`. Console spies gather the calls of all three channels in `written`, in
 * order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

type LoggerModule = typeof import('./logger');

/** A logging module that starts now, with its own threshold and lines. */
let starts = 0;
/**
 * A new query makes the loader evaluate the module again; the same address would return the
 * earlier instance with its old threshold and ring.
 */
function startLogging(): Promise<LoggerModule> {
  starts += 1;
  return import(/* @vite-ignore */ `./logger.ts?start=${starts}`);
}

const written: unknown[][] = [];

beforeEach(() => {
  written.length = 0;
  for (const channel of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, channel).mockImplementation((...args) => void written.push([channel, ...args]));
  }
});

afterEach(() => {
  vi.restoreAllMocks();
  localStorage.removeItem('iptv_log_level');
});

test.each([
  ['silent', []],
  ['warn', ['warn', 'error']],
  ['"warn"', ['log', 'log', 'warn', 'error']], // JSON is no level name
])('the threshold %s', async (level, channels) => {
  localStorage.setItem('iptv_log_level', level);
  const { createLogger } = await startLogging();
  const logger = createLogger('App');
  logger.debug('one');
  logger.info('two');
  logger.warn('three');
  logger.error('four');
  expect(written.map(([channel]) => channel)).toEqual(channels);
});

test('keeps the last 200 lines of the player, without passwords', async () => {
  const { createLogger, recentLogLines } = await startLogging();
  const player = createLogger('Player');
  // With the warning below that makes 206 kept lines, so the six oldest fall out.
  for (let index = 0; index < 205; index++) player.info('line', index);
  player.warn('Refused', { url: 'http://tv.example/alice/s3cret/101.ts', note: 'x'.repeat(400) });
  createLogger('App').info('not kept');
  player.time('not kept either')();

  expect(recentLogLines(500)).toHaveLength(200);
  expect(recentLogLines(2)[0]).toMatch(/^\d\d:\d\d:\d\d\.\d{3} I \[Player\] line 204$/);
  const last = recentLogLines(1).join();
  expect(last).toContain('W [Player] Refused {"url":"http://tv.example/***/***/101.ts"');
  // The 300 characters limit the record's JSON alone; time, tag and sentence come on top.
  expect(last).toHaveLength('00:00:00.000 W [Player] Refused '.length + 300);
  expect(JSON.stringify(written)).not.toContain('s3cret');
});
