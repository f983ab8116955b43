/*
 * Checks the window's rules by calling them directly, without opening a window. In the key tables
 * a row names only what differs from the defaults: no modifier pressed, no Mac, not packaged, no
 * text field in use. `MediaAccounts` keeps state between calls, so the order of the calls in its
 * test matters.
 */
import { expect, test } from 'vitest';
import { ENDPOINTS } from '../src/config/endpoints.ts';
import {
  externalLink,
  fitScale,
  hostKey,
  isBrowserKey,
  MediaAccounts,
  mayNavigate,
  withOwnUserAgent,
} from './window-rules.ts';

// The tighter side decides: 1920 x 800 gives min(1, 800 / 1080). A scale of 0 and NaN both fail
// the test for more than 0 and become null.
test.each([
  [1920, 1080, 1],
  [1280, 720, 2 / 3],
  [1920, 800, 800 / 1080],
  [0, 0, null],
  [Number.NaN, 720, null],
])('a window of %i x %i draws the page at %f', (width, height, scale) => {
  expect(fitScale(width, height)).toBe(scale);
});

const plain = { control: false, meta: false, shift: false, alt: false };
const control = { ...plain, control: true };

// The capital `F` without shift is what Caps Lock gives, so the letter is compared in lower case,
// while a pressed shift rules the key out.
test.each([
  ['F11', plain, {}, 'full-screen'],
  ['F11', plain, { isMac: true }, 'full-screen'],
  ['F', control, {}, 'full-screen'],
  ['f', { ...control, shift: true }, {}, null],
  ['f', control, { isMac: true }, null],
  ['f', plain, {}, null],
  ['F12', plain, {}, 'developer-tools'],
  ['F12', plain, { isPackaged: true }, null],
] as const)('key %s with %o on %o: %s', (key, modifiers, host, use) => {
  expect(hostKey({ key, ...modifiers }, { isMac: false, isPackaged: false, ...host })).toBe(use);
});

const alt = { ...plain, alt: true };
const mac = { isMac: true };
const field = { inTextField: true };

// The same key can change sides with the text field: `c` with Control copies inside one and is
// withheld from the browser outside. `v` is decided before the field is looked at. With shift,
// only v, z, arrows, Home and End count as editing, so Delete falls to the browser.
test.each([
  ['n', control, {}, true],
  ['Delete', { ...control, shift: true }, field, true], // clears the browser's data
  ['F7', plain, field, true],
  ['F4', alt, {}, false],
  ['w', control, field, false],
  ['ArrowLeft', alt, field, true], // goes back
  ['Escape', { ...plain, shift: true }, {}, true], // the task manager
  ['Escape', plain, {}, false],
  ['v', control, field, false],
  ['v', control, {}, false], // a field may be marked and open with it
  ['c', control, {}, true],
  ['ArrowLeft', { ...control, shift: true }, field, false],
  ['@', { ...control, alt: true }, field, false], // AltGr
  ['n', { ...plain, meta: true }, mac, true],
  ['q', { ...plain, meta: true }, mac, false],
  ['@', alt, { ...mac, ...field }, false],
] as const)('the browser would use %s with %o (%o) for itself: %s', (key, modifiers, host, isBrowsers) => {
  expect(isBrowserKey({ key, ...modifiers }, { isMac: false, inTextField: false, ...host })).toBe(isBrowsers);
});

const TRAILER = `${ENDPOINTS.trailerUrl}/embed/abcdefghijk`;

// The origin is compared together with a slash and from the start of the address, so neither a
// longer host name nor an origin inside a query passes.
test.each([
  ['app://orvu/index.html', 'the page', true],
  ['app://orvu.example.com/', 'the page', false],
  ['https://example.com/?app://orvu/', 'the page', false],
  [TRAILER, 'the page', false],
  [TRAILER, 'a frame in it', true],
  [TRAILER.replace('/embed', '.example.com/embed'), 'a frame in it', false],
  ['https://example.com/', 'a frame in it', false],
])('%s in %s: %s', (url, place, allowed) => {
  expect(mayNavigate(url, 'app://orvu', place !== 'the page')).toBe(allowed);
});

test.each([
  ['https://example.com/help', 'https://example.com/help'],
  ['mailto:someone@example.com', null],
  ['file:///etc/passwd', null],
  ['no address', null],
])('%s opens %s outside', (url, link) => {
  expect(externalLink(url)).toBe(link);
});

test('a marked request gets the user agent that it names', () => {
  const headers = { 'User-Agent': 'Browser', Range: 'bytes=0-' };
  expect(withOwnUserAgent(headers)).toBeNull();
  // `toEqual` also shows that the mark and the browser's own user agent are gone, not just that
  // the new one was added.
  expect(withOwnUserAgent({ ...headers, 'X-Orvu-User-Agent': 'Old Box' })).toEqual({
    Range: 'bytes=0-',
    'User-Agent': 'Old Box',
  });
});

test('a media element gets the account that the page used with the same server, and no other server does', () => {
  const accounts = new MediaAccounts();
  expect(accounts.lend('http://tv.test/film.mp4', true, {})).toBeNull();
  expect(accounts.lend('http://tv.test/list', false, { authorization: 'Basic YTpi' })).toBeNull();
  expect(accounts.lend('http://tv.test/film.mp4', true, { Range: 'bytes=0-' })).toEqual({
    Range: 'bytes=0-',
    Authorization: 'Basic YTpi',
  });
  // The port is part of the origin under which an account is kept, so 8080 finds none. The last
  // call finds one, but isn't for media.
  expect(accounts.lend('http://tv.test:8080/film.mp4', true, {})).toBeNull();
  expect(accounts.lend('http://tv.test/list', false, {})).toBeNull();
});
