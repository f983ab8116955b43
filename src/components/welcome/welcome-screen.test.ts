/*
 * Drives the whole screen in a real browser page, by clicks, key actions and typed text, with only
 * the account request replaced. Each test gets a new screen in its first step, and the handlers
 * record what reaches the application in `added`, `exits` and `changes`. The tests follow a login
 * to its outcome, then look at kept input, focus, Back and the wall.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import type { XtreamAccountInfo } from '../../services/xtream/xtream-records';
import { WelcomeScreen } from './welcome-screen';

/**
 * `vi.mock` runs before the imports, so the function it hands out must be made by `vi.hoisted` or
 * it wouldn't exist yet.
 */
const { askForAccount } = vi.hoisted(() => ({ askForAccount: vi.fn<() => Promise<unknown>>() }));
vi.mock('../../services/xtream/xtream-client', () => ({ askForAccount }));

type Account = XtreamAccountInfo | null;

/**
 * The casts let each account hold only the fields that the check looks at.
 */
const GOOD = { auth: true, status: 'Active' } as Account;
const ENDED = { auth: true, status: 'Expired' } as Account;
const BANNED = { auth: true, status: 'Banned' } as Account;
const REFUSED = { auth: false } as Account;

let added: PlaylistSource[];
let exits: number;
let changes: number;
let screen: WelcomeScreen;

beforeEach(() => {
  added = [];
  exits = 0;
  changes = 0;
  screen = new WelcomeScreen({
    onSourceAdded: (source) => added.push(source),
    onOpenSettings: () => {},
    onExit: () => exits++,
    onRetry: () => {},
    onChangeDetails: () => changes++,
  });
  screen.show();
});

// The screen appends itself to the body and has no method that removes it; a leftover one would be
// found by the next test's selectors.
afterEach(() => {
  for (const element of document.querySelectorAll('.welcome')) element.remove();
});

function find<T extends HTMLElement>(selector: string): T | null {
  return document.querySelector<T>(`.welcome ${selector}`);
}

function click(action: string): void {
  find(`[data-action="${action}"]`)!.click();
}

function enter(mode: string): void {
  find(`[data-value="${mode}"]`)!.click();
}

function type(values: Record<string, string>): void {
  for (const [name, value] of Object.entries(values)) {
    find<HTMLInputElement>(`[data-field="${name}"]`)!.value = value;
  }
}

/**
 * Spaces stand around all three values, but only those of the password may survive.
 */
function enterLogin(): void {
  click('form');
  type({ url: ' tv.test ', username: ' ann ', password: ' secret ' });
}

test('a login that the provider knows is handed over, the password as it was typed', async () => {
  askForAccount.mockResolvedValue(GOOD);
  enterLogin();
  click('submit');
  await vi.waitFor(() => expect(added).toHaveLength(1));
  expect(added[0]).toMatchObject({
    url: 'http://tv.test',
    xtream: { username: 'ann', password: ' secret ' },
  });
});

// The last column tells whether the login may be used all the same: after a refusal it may not,
// since the provider has said that the credentials are wrong.
test.each([
  ['no answer', null, 'Unable to connect to or verify this account.', true],
  ['a refusal', REFUSED, 'Login failed. Check your credentials.', false],
  ['an ended subscription', ENDED, 'This subscription has ended. Your provider can renew it.', true],
  ['a ban', BANNED, 'Your provider has blocked this account. Only they can open it again.', true],
])('after %s the viewer reads why', async (_, account, text, canUseAnyway) => {
  askForAccount.mockResolvedValue(account);
  enterLogin();
  click('submit');
  await vi.waitFor(() => expect(find('.welcome-status')?.textContent).toBe(text));
  expect(find('[data-action="unchecked"]') !== null).toBe(canUseAnyway);
  // An unchecked submit reaches the handler without awaiting anything, so the source is there
  // right after this click.
  if (canUseAnyway) click('unchecked');
  expect(added).toHaveLength(canUseAnyway ? 1 : 0);
});

// Each way out aborts the check under way, and the late answer must then be ignored.
test.each<[string, () => void]>([
  ['the other form', () => enter('playlist')],
  ['the step before', () => screen.handleAction('back')],
  ['a closed screen', () => screen.hide()],
])('the answer to a login check finds %s and changes nothing', async (_, leave) => {
  let answer = (_account: Account) => {};
  askForAccount.mockReturnValue(
    new Promise((resolve) => {
      // The promise runs its function at once, so `answer` is already the real resolver when the
      // form is submitted.
      answer = resolve;
    }),
  );
  enterLogin();
  click('submit');
  leave();
  answer(GOOD);
  // A timer fires after all waiting promise steps, so a source added by mistake would be in the
  // list by now.
  await new Promise((resolve) => setTimeout(resolve));
  expect(added).toEqual([]);
});

test('what was typed is still there after changing the form, the step and a failed load', () => {
  enterLogin();
  enter('playlist');
  type({ playlistUrl: 'http://tv.test/a.m3u' });
  // A plain link has no login to check and is handed over at once; the calls below play the
  // application's part.
  click('submit');
  screen.showLoading();
  screen.showFailed();
  screen.showForm();
  expect(find<HTMLInputElement>('[data-field="playlistUrl"]')?.value).toBe('http://tv.test/a.m3u');
  enter('xtream');
  expect(find<HTMLInputElement>('[data-field="password"]')?.value).toBe(' secret ');
});

test('the pointer that has passed other controls leaves the keys to the field that is written in', async () => {
  click('form');
  await userEvent.click(find('[data-field="username"]')!);
  // Passing over another control must not take the keyboard: the text still has to arrive in the
  // field clicked before.
  find('[data-action="submit"]')!.dispatchEvent(new CustomEvent('nav:hover', { bubbles: true }));
  await userEvent.keyboard('ann{Tab}secret');
  expect(find<HTMLInputElement>('[data-field="username"]')?.value).toBe('ann');
  expect(find<HTMLInputElement>('[data-field="password"]')?.value).toBe('secret');
});

test('Left and Right lead to the neighbour at every moment of the step that slides in', () => {
  click('form');
  const login = find('[data-value="xtream"]')!;
  const link = find('[data-value="playlist"]')!;
  login.parentElement!.style.display = 'flex';
  // The form opens on its first field; Up leads to the toggles above it.
  screen.handleAction('up');
  // Steps of 0.37 pixels give 87 positions with changing fractions, at which the touching edges of
  // the two buttons may be rounded apart or into each other.
  for (let shift = 0; shift < 32; shift += 0.37) {
    find('.welcome-content')!.style.transform = `translateX(${shift}px)`;
    screen.handleAction('right');
    expect(link.matches('.focused'), `${shift}px`).toBe(true);
    screen.handleAction('left');
    expect(login.matches('.focused'), `${shift}px`).toBe(true);
  }
});

test('Back leaves a field, the form and the application; from a load it leads to what was typed', () => {
  click('form');
  find('[data-field="url"]')!.click();
  expect(document.activeElement).toBe(find('[data-field="url"]'));
  // The first Back only takes the keyboard from the field, so the step is still the form; the
  // second leaves the form.
  for (const step of ['form', 'choose']) {
    screen.handleAction('back');
    expect(document.querySelector<HTMLElement>('.welcome')?.dataset.step).toBe(step);
  }
  screen.handleAction('back');
  expect(exits).toBe(1);
  screen.showLoading();
  screen.handleAction('back');
  // Back from a load asks for the details to be changed and doesn't count as another exit.
  expect([exits, changes]).toEqual([1, 1]);
});

test('each row of the wall begins five posters later', () => {
  const rows = [...document.querySelectorAll('.welcome-wall-row')];
  const first = rows.map((row) => row.querySelector('img')?.getAttribute('src'));
  // With 18 posters and an offset of five, the rows begin at indexes 0, 5, 10 and 15.
  expect(first).toEqual([
    './welcome/caminandes-llamigos-night.jpg',
    './welcome/sintel-still-3.jpg',
    './welcome/caminandes-llamigos.jpg',
    './welcome/charge-movie-poster.jpg',
  ]);
});
