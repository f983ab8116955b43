import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type StallReport, StallWatchdog, StartupWatchdog } from './watchdogs';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

interface StartupCase {
  name: string;
  /** Ready and network state at a moment. */
  states: (elapsedMs: number) => [readyState: number, networkState: number];
  extendAt?: number;
  /** How long whoever is told goes on waiting. */
  patienceMs?: number;
  report: [reason: string, elapsedMs: number] | null;
}

test.each<StartupCase>([
  { name: 'a picture in time', states: (ms) => [ms >= 14_000 ? 2 : 0, 2], report: null },
  { name: 'no usable source', states: () => [0, 3], report: ['unsupported', 500] },
  { name: 'a picture though the source is gone', states: () => [2, 3], report: null },
  { name: 'nothing', states: () => [1, 2], report: ['timeout', 15_000] },
  {
    name: 'nothing for a patient viewer',
    states: () => [1, 2],
    patienceMs: 40_000,
    report: ['timeout', 45_000],
  },
  { name: 'nothing after a resume seek', states: () => [1, 2], extendAt: 3000, report: ['timeout', 48_000] },
])('a start with $name', ({ states, extendAt, patienceMs = 0, report }) => {
  const onFailure = vi.fn((_reason, _probe, elapsedMs: number) => elapsedMs < patienceMs);
  let now = 0;
  const probe = () => {
    now += 500;
    const [readyState, networkState] = states(now);
    return { readyState, networkState };
  };
  const watchdog = new StartupWatchdog({ probe, onFailure, pollMs: 500, timeoutMs: 15_000 });
  watchdog.extend(45_000); // not running yet: no effect
  watchdog.start();
  if (extendAt) {
    vi.advanceTimersByTime(extendAt);
    watchdog.extend(45_000);
  }
  vi.advanceTimersByTime(120_000);
  const reports = onFailure.mock.calls.map(([reason, , elapsed]) => [reason, elapsed]);
  expect(reports.filter(([, elapsed]) => elapsed >= patienceMs)).toEqual(report ? [report] : []);
});

test('a frozen picture is reloaded twice, then given up; steady progress starts the count anew', () => {
  const reports: string[] = [];
  const element = {
    currentTime: 10,
    readyState: 4,
    networkState: 2,
    paused: false,
    seeking: false,
    starting: false,
  };
  const report = (kind: string) => (stall: StallReport) => reports.push(`${kind} ${stall.reloadCount}`);
  const watchdog = new StallWatchdog({
    probe: () => ({ ...element }),
    onReload: report('reload'),
    onEscalate: report('give up'),
    pollMs: 2000,
    freezeTicks: 5,
    maxReloads: 2,
  });
  const ticks = (count: number) => vi.advanceTimersByTime(count * 2000);
  watchdog.start();
  ticks(5);
  expect(reports).toEqual([]); // the first look only remembers the position
  ticks(1);
  expect(reports).toEqual(['reload 1']);
  element.currentTime = 10.2;
  ticks(1);
  element.paused = true;
  ticks(50);
  expect(reports).toEqual(['reload 1']);
  element.paused = false;
  for (let tick = 0; tick < 6; tick++) {
    element.currentTime += 2;
    ticks(1);
  }
  ticks(5);
  element.starting = true; // which may take longer
  ticks(20);
  element.starting = false;
  ticks(100);
  expect(reports).toEqual(['reload 1', 'reload 1', 'reload 2', 'give up 2']);
});
