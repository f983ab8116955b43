import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FetchTextError } from './bounded-request';
import { HostGate, type HostGateOptions } from './host-gate';

const OPTIONS: HostGateOptions = { concurrency: 3, gapMs: 120, cooldownMs: 30_000, maxCooldownMs: 300_000 };

const refuse = (): Promise<never> => Promise.reject(new FetchTextError('http', 'HTTP 429: Slow down', 429));

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
});

afterEach(() => {
  vi.useRealTimers();
});

test('requests to one host start a gap apart, whatever other hosts do', async () => {
  const gate = new HostGate(OPTIONS);
  const starts: string[] = [];
  const start = (host: string) => gate.run(host, async () => void starts.push(`${host} ${Date.now()}`));
  const runs = [start('a'), start('a'), start('b'), start('a')];
  await vi.runAllTimersAsync();
  await Promise.all(runs);
  expect(starts).toEqual(['a 0', 'b 0', 'a 120', 'a 240']);
});

test('refusals pause the host for longer each time, until it answers again', async () => {
  const gate = new HostGate({ ...OPTIONS, gapMs: 0 });
  for (const pause of [30_000, 60_000, 120_000, 240_000, 300_000, 300_000]) {
    await expect(gate.run('a', refuse)).rejects.toMatchObject({
      name: 'ProviderRefusedError',
      status: 429,
      retryInMs: pause,
    });
    vi.advanceTimersByTime(1000);
    const operation = vi.fn();
    await expect(gate.run('a', operation)).rejects.toMatchObject({ status: 429, retryInMs: pause - 1000 });
    expect(operation).not.toHaveBeenCalled();
    vi.advanceTimersByTime(pause - 1000);
  }
  await gate.run('a', async () => {});
  await expect(gate.run('a', refuse)).rejects.toMatchObject({ retryInMs: 30_000 });
  gate.resume('a');
  expect(await gate.run('a', async () => 'something else')).toBe('something else');
});

test('requests that are refused together pause the host as long as one', async () => {
  const gate = new HostGate({ ...OPTIONS, gapMs: 10 });
  const refuseLater = () => new Promise<void>((resolve) => setTimeout(resolve, 1000)).then(refuse);
  const runs = Promise.allSettled([1, 2, 3].map(() => gate.run('a', refuseLater)));
  await vi.runAllTimersAsync();
  expect(await runs).toMatchObject([30_000, 29_990, 29_980].map((retryInMs) => ({ reason: { retryInMs } })));
});

test('the gap widens with every refusal, to eight times at most, and stays so', async () => {
  const gate = new HostGate({ ...OPTIONS, cooldownMs: 0 });
  const gaps: number[] = [];
  for (let refusals = 0; refusals < 5; refusals++) {
    const refused = expect(gate.run('a', refuse)).rejects.toThrow('refused');
    await vi.runAllTimersAsync();
    await refused;
    const starts: number[] = [];
    const runs = [0, 1].map(() => gate.run('a', async () => void starts.push(Date.now())));
    await vi.runAllTimersAsync();
    await Promise.all(runs);
    gaps.push(starts[1]! - starts[0]!);
  }
  expect(gaps).toEqual([240, 480, 960, 960, 960]);
});

test('a run that is cancelled while it waits takes no slot', async () => {
  const gate = new HostGate({ ...OPTIONS, concurrency: 1, gapMs: 0 });
  let finish = (): void => {};
  const first = gate.run('a', () => new Promise<void>((resolve) => (finish = resolve)));
  const caller = new AbortController();
  const second = gate.run('a', async () => 'second', caller.signal);
  const third = gate.run('a', async () => 'third');
  await vi.advanceTimersByTimeAsync(0);
  caller.abort();
  await expect(second).rejects.toMatchObject({ code: 'aborted' });
  finish();
  await first;
  expect(await third).toBe('third');
  expect(await gate.run('a', async () => 'fourth')).toBe('fourth');
});

test('runs that are cancelled before their turn delay nobody', async () => {
  const gate = new HostGate(OPTIONS);
  const send = async () => Date.now();
  await gate.run('a', send);
  for (let changes = 0; changes < 20; changes++) {
    const caller = new AbortController();
    const cancelled = expect(gate.run('a', send, caller.signal)).rejects.toMatchObject({ code: 'aborted' });
    await vi.advanceTimersByTimeAsync(1);
    caller.abort();
    await cancelled;
  }
  const last = gate.run('a', send);
  await vi.runAllTimersAsync();
  expect(await last).toBe(120);
});
