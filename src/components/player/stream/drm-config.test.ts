/*
 * Feeds playlist properties to the DRM parser and compares the configuration that comes out. The
 * table goes through the plain licence properties, the one-line style and the JSON property, each
 * with good and malformed input. A last test makes sure that key material doesn't end up as the
 * key system's name.
 */
import { expect, test } from 'vitest';
import { drmConfigFromExtras, keySystemNameOf } from './drm-config';

const HEX_ID = '0f1e2d3c4b5a69788796a5b4c3d2e1f0';
const HEX_KEY = '00112233445566778899aabbccddeeff';
/**
 * The same id and key as above in URL-safe base64 without padding; both notations must lead to the
 * same configuration.
 */
const ID = 'Dx4tPEtaaXiHlqW0w9Lh8A';
const KEY = 'ABEiM0RVZneImaq7zN3u_w';
const KEYS = { type: 'clearkey', clearKeys: { [HEX_ID]: HEX_KEY } };
const BAD_KEYS = { type: 'unsupported', value: 'invalid ClearKey license configuration' };

const licensed = (type: string, key = '') => ({ license_type: type, license_key: key });
/**
 * The licence type set beside the JSON must have no effect, so each case built with this also
 * checks that the JSON property wins.
 */
const json = (value: unknown) => ({
  'inputstream.adaptive.drm': JSON.stringify(value),
  license_type: 'ignored',
});

// In the case of stray bits the key's last character changes from w to x. 22 characters carry 132
// bits and a key has 128, so the last four must be zero; x sets one of them. Decoding drops it,
// encoding again gives w, and the mismatch refuses the key.
test.each<[name: string, extras: Record<string, string> | null, expected: object | null]>([
  ['no properties', null, null],
  ['properties about other things', { 'http-user-agent': 'x' }, null],
  [
    'Widevine with headers',
    licensed('com.widevine.alpha', 'https://drm/w|X-Key=a+b%21&Other=|R{SSM}|'),
    {
      type: 'widevine',
      licenseUrl: 'https://drm/w',
      headers: { 'X-Key': 'a b!', Other: '' },
      unsupportedOptions: ['license request/response recipe'],
    },
  ],
  ['ClearKey pairs', licensed('clearkey', `${HEX_ID.toUpperCase()}:${HEX_KEY}`), KEYS],
  ['base64 pairs', licensed('org.w3.clearkey', `${ID}==:${KEY}`), KEYS],
  ['one id with two keys', licensed('clearkey', `${HEX_ID}:${HEX_KEY},${HEX_ID}:${HEX_ID}`), BAD_KEYS],
  ['stray bits in base64', licensed('clearkey', `${ID}:${KEY.slice(0, -1)}x`), BAD_KEYS],
  ['a key address', licensed('clearkey', 'https://drm/k'), { licenseUrl: 'https://drm/k', clearKeys: {} }],
  [
    'keys inside an address',
    licensed('clearkey', `data:application/json;base64,${btoa(JSON.stringify({ [HEX_ID]: HEX_KEY }))}`),
    KEYS,
  ],
  ['a key set', licensed('clearkey', JSON.stringify({ keys: [{ kty: 'oct', kid: ID, k: KEY }] })), KEYS],
  [
    'a key set in hexadecimal',
    licensed('clearkey', JSON.stringify({ keys: [{ kty: 'oct', kid: HEX_ID, k: HEX_KEY }] })),
    BAD_KEYS,
  ],
  ['an unknown key system', licensed('fairplay'), { type: 'unsupported', value: 'fairplay' }],
  [
    'the one-line style',
    { drm_legacy: `clearkey|${HEX_ID}:${HEX_KEY}||x` },
    { ...KEYS, unsupportedOptions: ['license request/response recipe'] },
  ],
  [
    'several key systems: PlayReady wins',
    json({ widevine: {}, playready: { license: { server_url: ' https://p ', req_headers: 'a=b' } }, x: {} }),
    { type: 'playready', licenseUrl: 'https://p', unsupportedOptions: ['license.req_headers'] },
  ],
  [
    'then Widevine',
    json({ clearkey: {}, widevine: { priority: 1, foo: 1 } }),
    { unsupportedOptions: ['foo'] },
  ],
  ['JSON ClearKey', json({ 'org.w3.clearkey': { license: { keyids: { [HEX_ID]: HEX_KEY } } } }), KEYS],
  ['a ClearKey entry of the wrong shape', json({ clearkey: { license: { keyids: 'x' } } }), BAD_KEYS],
  ['a list', json([]), { type: 'unsupported', value: 'invalid inputstream.adaptive.drm' }],
  ['an empty object', json({}), { type: 'unsupported', value: 'empty inputstream.adaptive.drm' }],
])('%s', (_name, extras, expected) => {
  // toMatchObject compares only the properties named in a row, so a row can leave out what it
  // isn't about. Null is no object to match and needs its own check.
  const config = drmConfigFromExtras(extras);
  if (expected) expect(config).toMatchObject(expected);
  else expect(config).toBeNull();
});

test('a configuration without a key system leaves no keys in the log', () => {
  const config = drmConfigFromExtras({ drm_legacy: `|${HEX_ID}:${HEX_KEY}` });
  // The type check also narrows the union for keySystemNameOf; with any other type the expression
  // is false and the test fails.
  expect(config?.type === 'unsupported' && keySystemNameOf(config)).toBe('none');
});
