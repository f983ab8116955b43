/*
 * Runs `callLuna` against a fake bus that each test answers by hand, and once without a bus. The
 * listener notes which callbacks ran and in what order, while `isOpen` tells whether the bridge
 * was cancelled. The fake has to be there before `callLuna`, which looks up the global bridge as
 * it sends.
 */
import { expect, test } from 'vitest';
import { callLuna, type LunaCallOptions, type LunaReply } from './luna-bridge';
import { startFakeBus } from './luna-bridge.fixture';

/** Callbacks that note what they were told. */
function listener() {
  const heard: [string, LunaReply][] = [];
  const note = (name: string) => (reply: LunaReply) => void heard.push([name, reply]);
  const callbacks: LunaCallOptions = {
    onSuccess: note('success'),
    onFailure: note('failure'),
    onComplete: note('complete'),
  };
  return { heard, callbacks, names: () => heard.map(([name]) => name).join(' ') };
}

test('without a bus a call has failed before its handle is there', () => {
  const { heard, callbacks } = listener();
  // Sending fails inside `callLuna`, so both callbacks have run before `cancel` is reached, which
  // adds nothing.
  callLuna('luna://some.service', callbacks).cancel();
  const reply = { returnValue: false, errorCode: -1, errorText: 'PalmServiceBridge unavailable' };
  expect(heard).toEqual([
    ['failure', reply],
    ['complete', reply],
  ]);
});

test('a plain call ends with its first answer, a subscription when it is cancelled', () => {
  const calls = startFakeBus();
  const plain = listener();
  // The slash at the end is dropped before the method is joined on, so the address has just one
  // there.
  callLuna('luna://some.service/', { ...plain.callbacks, method: 'start', parameters: { a: 1 } });
  const pushes = listener();
  const subscription = callLuna('luna://some.service', {
    ...pushes.callbacks,
    parameters: { subscribe: true },
  });
  expect(calls.map(({ address, request }) => [address, request])).toEqual([
    ['luna://some.service/start', { a: 1 }],
    ['luna://some.service', { subscribe: true }],
  ]);
  for (const call of calls) {
    call.answer({});
    call.answer({});
  }
  expect([plain.names(), calls[0]?.isOpen]).toEqual(['success complete', false]);
  expect([pushes.names(), calls[1]?.isOpen]).toEqual(['success complete success complete', true]);
  subscription.cancel();
  calls[1]?.answer({});
  expect([pushes.heard.length, calls[1]?.isOpen]).toEqual([4, false]);
});

// A numeric code other than 0 outweighs a true `returnValue`, while a code that is text doesn't
// count.
test.each([
  [{ errorCode: 0 }, 'success'],
  [{ errorCode: 'none' }, 'success'],
  [{ returnValue: true, errorCode: 3 }, 'failure'],
  [{ returnValue: false }, 'failure'],
  [null, 'failure'],
] as const)('the answer %j is a %s', (reply, kind) => {
  const [names, calls] = [listener(), startFakeBus()];
  callLuna('luna://some.service', names.callbacks);
  calls[0]?.answer(reply);
  expect(names.names()).toBe(`${kind} complete`);
});

test('a callback that throws keeps neither the next one from running nor the call open', () => {
  const [{ callbacks, names }, calls] = [listener(), startFakeBus()];
  const onSuccess = () => {
    throw new Error('of the caller');
  };
  callLuna('luna://some.service', { ...callbacks, onSuccess });
  // The error still reaches whoever delivers the answer: `finally` blocks run `onComplete` and the
  // cancelling without catching it.
  expect(() => calls[0]?.answer({})).toThrow('of the caller');
  expect([names(), calls[0]?.isOpen]).toEqual(['complete', false]);
});
