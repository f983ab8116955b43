/*
 * Exercises the payload parser, the sealed box and the session that fetches it from a relay. The
 * seal helper plays the phone: its result goes straight to openPairingBox, or through send to the
 * sample provider, which acts as the relay. Sessions from openSession poll every 10 ms and record
 * their states and sources in arrays. Since a session works in the background, the tests wait on
 * those arrays or on the count of fetch calls before they go on.
 */
import { box, randomBytes } from 'tweetnacl';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { provider } from '../../../tests/provider/in-pages';
import { newPairingKeys, openPairingBox, type PairingPayload, parsePairingPayload } from './pairing-box';
import { PairingSession, type PairingState } from './pairing-session';

const LINK = { type: 'playlist', url: 'http://tv.example/list.m3u' };
/**
 * The blanks around the password must survive parsing, while the name is trimmed. The phone says
 * "server" where the parsed payload says "serverUrl".
 */
const LOGIN = { type: 'xtream', server: 'http://tv.example', username: 'ann', password: ' p ' };

const base64 = (bytes: Uint8Array): string => btoa(String.fromCharCode(...bytes));
const bytes = (text: string): Uint8Array => Uint8Array.from(atob(text), (char) => char.charCodeAt(0));

/** As the phone's page does. */
function seal(publicKey: string, text: string) {
  const phone = box.keyPair();
  const nonce = randomBytes(box.nonceLength);
  const sealed = box(new TextEncoder().encode(text), nonce, bytes(publicKey), phone.secretKey);
  return { sealed: base64(sealed), nonce: base64(nonce), senderPublicKey: base64(phone.publicKey) };
}

// Limits are tried on both sides or just past them: 4096 characters of address pass and 4097 fail,
// 121 are too many for a name, 257 for a user name. An expected object may list only some of the
// fields.
test.each([
  ['a link', { ...LINK, name: ' ' }, LINK],
  [
    'a login',
    { ...LOGIN, name: ' Mine ' },
    { type: 'xtream', serverUrl: LOGIN.server, username: 'ann', password: ' p ', name: 'Mine' },
  ],
  ['the longest address', { ...LINK, url: LINK.url.padEnd(4096, 'x') }, { url: LINK.url.padEnd(4096, 'x') }],
  ['a longer one', { ...LINK, url: LINK.url.padEnd(4097, 'x') }, null],
  ['another scheme', { ...LOGIN, server: 'ftp://tv.example' }, null],
  ['a name that is too long', { ...LINK, name: 'x'.repeat(121) }, null],
  ['a name that is no text', { ...LINK, name: 5 }, null],
  ['no password', { ...LOGIN, password: '' }, null],
  ['a user name that is too long', { ...LOGIN, username: 'x'.repeat(257) }, null],
  ['another type', { ...LINK, type: 'file' }, null],
  ['nothing', null, null],
])('%s in a box', (_, sent, expected) => {
  const payload = parsePairingPayload(sent);
  if (expected) expect(payload).toMatchObject(expected);
  else expect(payload).toBeNull();
});

test('a box opens for its own key only, and only as it was sealed', () => {
  const keys = newPairingKeys();
  const sealed = seal(keys.publicKey, JSON.stringify(LINK));
  expect(openPairingBox(sealed, keys.secretKey)).toEqual(LINK);
  const changed = bytes(sealed.sealed);
  // Flips one bit behind the 16-byte authenticator that opens the sealed bytes, so the text itself
  // is changed and authentication has to fail.
  changed[20]! ^= 1;
  // Each case ends at another step: authentication, the nonce's length (23 instead of 24), base64
  // decoding, missing fields, JSON parsing, and a foreign key. All must give null, not throw.
  const boxes = [
    { ...sealed, sealed: base64(changed) },
    { ...sealed, nonce: base64(randomBytes(23)) },
    { ...sealed, senderPublicKey: 'no base64!' },
    { sealed: sealed.sealed },
    seal(keys.publicKey, 'no JSON'),
    seal(newPairingKeys().publicKey, JSON.stringify(LINK)),
  ];
  for (const refused of boxes) expect(openPairingBox(refused, keys.secretKey)).toBeNull();
});

// The session, with the sample provider as its relay

function openSession(more: { now?: () => number } = {}) {
  const states: PairingState[] = [];
  const sources: PairingPayload[] = [];
  const session = new PairingSession({
    onChange: (state) => states.push(state),
    onSource: (payload) => sources.push(payload),
    relayUrl: provider,
    siteUrl: 'http://tv.example/add',
    pollMs: 10,
    ...more,
  });
  // Runs after a failed test too; otherwise the session would keep polling into the next ones.
  onTestFinished(() => session.stop());
  // Waits for the count-th code since the session was opened, so a test that expects a restart
  // asks for the second.
  const ready = async (count = 1): Promise<string> => {
    const codes = () => states.flatMap((state) => (state.state === 'ready' ? [state.code] : []));
    await expect.poll(() => codes().length).toBe(count);
    return codes()[count - 1]!;
  };
  return { session, states, sources, ready };
}

/**
 * The change is applied after sealing, so it can damage a box that was valid.
 */
async function send(code: string, change = (box: object) => box): Promise<void> {
  const { publicKey } = await (await fetch(`${provider}/v1/pair/${code}/key`)).json();
  const body = JSON.stringify(change(seal(publicKey, JSON.stringify(LINK))));
  await fetch(`${provider}/v1/pair/${code}/box`, { method: 'POST', body });
}

const answerOf = (pattern: string, answer: object | null) =>
  fetch(`${provider}/control/answers`, { method: 'PUT', body: JSON.stringify({ pattern, answer }) });

afterEach(() => vi.restoreAllMocks());

test('a source arrives; a box that was changed on its way only leads to a new code', async () => {
  const { session, states, sources, ready } = openSession();
  session.start();
  const first = await ready();
  expect(session.view).toEqual({ state: 'ready', code: first, link: `http://tv.example/add#${first}` });
  // A random nonce of the right length passes the length check and fails only on opening. The
  // session then restarts with new keys and a new code.
  await send(first, (box) => ({ ...box, nonce: base64(randomBytes(24)) }));
  const second = await ready(2);
  expect(second).not.toBe(first);
  expect(sources).toEqual([]);
  await send(second);
  await expect.poll(() => sources).toEqual([LINK]);
  expect(session.active).toBe(false);
  // Receiving a source adds no state: the session just stops. The second "starting" comes from the
  // restart.
  expect(states.map(({ state }) => state)).toEqual(['starting', 'ready', 'starting', 'ready']);
});

test('a code is asked for until 30 seconds past its end', async () => {
  let now = 0;
  const { session, ready, states } = openSession({ now: () => now });
  const fetching = vi.spyOn(window, 'fetch');
  session.start();
  await ready();
  // For a code that lasts 600 seconds from clock 0, the last poll is at 600,000 + 30,000 = 630,000
  // ms. That moment still counts; one millisecond later the code has expired.
  now = 630_000;
  const before = fetching.mock.calls.length;
  // Two more requests are needed: the second is sent only after the first one's answer was judged
  // by the new clock.
  await expect.poll(() => fetching.mock.calls.length).toBeGreaterThan(before + 1);
  expect(session.active).toBe(true);
  now++;
  await expect.poll(() => states.at(-1)).toEqual({ state: 'expired' });
  expect(session.active).toBe(false);
});

test('without a relay it says so; what is answered after a stop is dropped', async () => {
  await answerOf('/v1/pair', { status: 503, times: 1 });
  const { session, states } = openSession();
  session.start();
  await expect.poll(() => states.at(-1)).toEqual({ state: 'unavailable' });

  // The delay leaves time to stop the session while its request is under way.
  await answerOf('/v1/pair', { delayMs: 300, times: 1 });
  const fetching = vi.spyOn(window, 'fetch');
  session.restart();
  await expect.poll(() => fetching.mock.calls.length).toBe(1);
  session.stop();
  // Settles whether the request was answered or aborted. Stopping shows no state itself, so
  // "starting" stays the last one.
  await fetching.mock.results[0]!.value.catch(() => {});
  expect(states.at(-1)).toEqual({ state: 'starting' });
});

test('a build that names no relay or no page starts nothing', () => {
  // Without addresses in the options the session takes those of CONFIG, and start returns before
  // it creates a run if either is empty.
  const session = new PairingSession({ onChange: vi.fn(), onSource: vi.fn() });
  session.start();
  expect(session.active).toBe(false);
});
