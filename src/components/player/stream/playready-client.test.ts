import { expect, test, vi } from 'vitest';
import type { LunaReply } from '../../../platform/luna-bridge';
import { type BusCall, startFakeBus } from '../../../platform/luna-bridge.fixture';
import { PlayReadyClient } from './playready-client';

const LICENSE = { licenseUrl: 'https://keys.example/a?b=1&c="2"', customData: '' };

/** A DRM service that numbers its clients and messages. */
function startDrmService(differently: (call: BusCall) => LunaReply | undefined = () => undefined) {
  let clients = 0;
  let messages = 0;
  const calls = startFakeBus((call) => {
    const answer = differently(call);
    if (answer) return answer;
    if (call.method === 'load') return { clientId: `client${++clients}` };
    if (call.method === 'sendDrmMessage') return { msgId: `message${++messages}`, resultCode: 0 };
    return call.method === 'unload' ? {} : undefined;
  });
  return { calls, methods: () => calls.map(({ method, request }) => `${method} ${request.clientId ?? ''}`) };
}

test('a client is told the licence server, then the custom data, and hears of errors of its own messages', async () => {
  const { calls, methods } = startDrmService();
  const onRightsError = vi.fn();
  const client = new PlayReadyClient();
  expect(await client.prepare({ ...LICENSE, customData: '<me>' }, onRightsError)).toBe('client1');
  expect(methods()).toEqual([
    'load ',
    'getRightsError client1',
    'sendDrmMessage client1',
    'sendDrmMessage client1',
  ]);
  const sent = calls.slice(2).map(({ request }) => String(request.msg));
  expect(sent[0]).toContain('<LA_URL>https://keys.example/a?b=1&amp;c=&quot;2&quot;</LA_URL>');
  expect(sent[1]).toContain('<SetCustomData><CustomData>&lt;me&gt;</CustomData></SetCustomData>');

  const errors = calls[1]!;
  errors.answer({ errorState: 1, contentId: 'of another stream' });
  errors.answer({ contentId: 'message1' });
  errors.answer({ errorState: 0, contentId: 'message2' });
  expect(onRightsError.mock.calls).toEqual([[{ errorState: 0, contentId: 'message2' }]]);

  client.release();
  expect([methods().at(-1), errors.isOpen]).toEqual(['unload client1', false]);
});

test('of two requests only the newer one has a client; the other is unloaded as soon as it is known', async () => {
  const { methods } = startDrmService();
  const client = new PlayReadyClient();
  const first = client.prepare(LICENSE, () => {});
  await Promise.resolve(); // asked the service
  const second = client.prepare(LICENSE, () => {});
  expect(await Promise.all([first, second])).toEqual([null, 'client2']);
  expect(methods().filter((call) => call.startsWith('unload'))).toEqual(['unload client1']);
  expect(methods()).not.toContain('sendDrmMessage client1');
});

test('released between two messages, it sends no more', async () => {
  const client = new PlayReadyClient();
  const { methods } = startDrmService(({ method }) => {
    if (method === 'sendDrmMessage') client.release();
    return undefined;
  });
  expect(await client.prepare({ ...LICENSE, customData: 'x' }, () => {})).toBeNull();
  expect(methods().slice(2)).toEqual(['sendDrmMessage client1', 'unload client1']);
});

test.each([
  ['load', {}, 'DRM service returned no clientId', []],
  ['load', { returnValue: false }, 'load failed', []],
  ['load', { errorCode: 7, errorText: 'no memory' }, 'no memory', []],
  ['sendDrmMessage', { resultCode: 3 }, 'PlayReady message failed with result 3', ['unload client1']],
] as const)('%s answers %j', async (method, reply, message, unloaded) => {
  const { methods } = startDrmService((call) => (call.method === method ? reply : undefined));
  await expect(new PlayReadyClient().prepare(LICENSE, () => {})).rejects.toThrow(message);
  expect(methods().filter((call) => call.startsWith('unload'))).toEqual(unloaded);
});
