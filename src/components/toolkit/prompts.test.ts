/*
 * Drives the prompts, the menu and the toast as a viewer would and checks what they answer or
 * show. Confirmation and menu are handed actions directly, whereas the PIN prompt gets real key
 * events, because it listens on the window itself. Callbacks push their results to `answers`,
 * which is emptied before each test, so its content shows both which callback ran and how often.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { KEY_CODES } from '../../platform/key-codes';
import { ActionMenu } from './action-menu';
import { ConfirmationPrompt } from './confirmation-prompt';
import type { KeyAction } from './key-action';
import { PinPrompt } from './pin-prompt';
import { showToast } from './toast';

let answers: string[];

beforeEach(() => {
  answers = [];
  // Removes elements left by earlier tests, which the selectors below would find first. Listeners
  // on the window aren't affected by this.
  document.body.innerHTML = '';
});

describe('a confirmation', () => {
  const options = {
    title: 'Sure?',
    message: '',
    confirmLabel: 'Yes',
    cancelLabel: 'No',
    onConfirm: () => answers.push('yes'),
    onCancel: () => answers.push('no'),
  };

  // The focus starts on the button that says no, so yes takes a step to the left first. Actions
  // without a meaning are used up too, but leave the question open.
  test.each<[KeyAction[], string[]]>([
    [['select'], ['no']],
    [['left', 'select'], ['yes']],
    [['left', 'right', 'select'], ['no']],
    [['left', 'back'], ['no']],
    [['up', 'number', 'red'], []],
  ])('%j answers %j', (actions, expected) => {
    const prompt = new ConfirmationPrompt();
    // While closed, the prompt leaves actions to others.
    expect(prompt.handleAction('select')).toBe(false);
    prompt.show(options);
    for (const action of actions) expect(prompt.handleAction(action)).toBe(true);
    expect(answers).toEqual(expected);
    expect(prompt.visible).toBe(expected.length === 0);
  });

  test('can ask the next question from its answer', () => {
    const prompt = new ConfirmationPrompt();
    // The second question opens inside the first one's callback, so the prompt must have closed
    // before it answers; closing afterwards would hide the new question.
    prompt.show({ ...options, onCancel: () => prompt.show({ ...options, title: 'Really?' }) });
    prompt.cancel();
    expect(prompt.visible).toBe(true);
    expect(document.querySelector('h2')?.textContent).toBe('Really?');
  });
});

// The focus starts on `a` and wraps at both ends: up leads to `c`, and three times down returns to
// `a`. A colour key chooses its item wherever the focus is, here `a` while `b` has it.
test.each<[KeyAction[], string[]]>([
  [['up', 'select'], ['c']],
  [['down', 'down', 'down', 'select'], ['a']],
  [['down', 'green'], ['a']],
  [['red', 'channel_up'], []],
  [['back'], ['cancelled']],
])('in a menu of a, b and c %j chooses %j', (actions, expected) => {
  const menu = new ActionMenu();
  const items = [
    { id: 'a', label: 'A', key: 'green' } as const,
    { id: 'b', label: 'B' },
    { id: 'c', label: 'C' },
  ];
  menu.show(
    'Menu',
    items,
    (id) => answers.push(id),
    () => answers.push('cancelled'),
  );
  for (const action of actions) menu.handleAction(action);
  expect(answers).toEqual(expected);
});

describe('the PIN prompt', () => {
  const { UP, DOWN, LEFT, RIGHT, ENTER, BACKSPACE, ESC } = KEY_CODES;
  const press = (...codes: number[]) => {
    for (const keyCode of codes) {
      // Dispatched on the body, the event passes the window and then the document on its way down.
      document.body.dispatchEvent(new KeyboardEvent('keydown', { keyCode, bubbles: true, cancelable: true }));
    }
  };
  const focusedKey = () => document.querySelector('.pin-key.focused')?.getAttribute('data-pin-key');
  const show = (check?: (pin: string) => boolean) => {
    const prompt = new PinPrompt();
    prompt.show({
      title: 'PIN',
      check,
      onDone: (pin) => answers.push(pin),
      onCancel: () => answers.push('no'),
    });
    return prompt;
  };

  test('takes digits of both rows, and lets no key out while it is open', () => {
    const outside = vi.fn();
    // Also a capturing listener, and added before the prompt's, yet the prompt's runs first
    // because the window comes before the document.
    document.addEventListener('keydown', outside, { capture: true });
    show();
    // 1 and 5 are typed and deleted, and the third backspace finds nothing to delete. Then come 5
    // and 0, 65 is no digit and is ignored, and 0 and 9 complete "5009".
    press(49, 101, BACKSPACE, BACKSPACE, BACKSPACE, 101, 48, 65, 48, 57);
    expect(answers).toEqual(['5009']);
    expect(outside).not.toHaveBeenCalled();
    // The fourth digit closed the prompt, so this key gets through.
    press(49);
    expect(outside).toHaveBeenCalledOnce();
    document.removeEventListener('keydown', outside, { capture: true });
  });

  test('refuses a wrong PIN and asks again', () => {
    show((pin) => pin === '0000');
    press(49, 50, 51, 52);
    expect(document.querySelector('.is-refused')?.textContent).toBe('Wrong PIN');
    press(48);
    expect(document.querySelector('.is-refused')).toBeNull();
    press(48, 48, 48);
    expect(answers).toEqual(['0000']);
  });

  // Left from "4" would change the row and does nothing. The fourth down from "1" would leave the
  // keypad, so the focus stays on "delete". In the last case it goes from "delete" to "0", can't
  // go lower, and moves up to "8".
  test.each([
    [[DOWN, LEFT], '4'],
    [[RIGHT, RIGHT, RIGHT], '3'],
    [[DOWN, DOWN, DOWN, DOWN], 'delete'],
    [[DOWN, DOWN, DOWN, RIGHT, DOWN, UP], '8'],
  ])('arrows %j lead to %s', (codes, key) => {
    const prompt = show();
    press(...codes);
    expect(focusedKey()).toBe(key);
    // Without this the listener would stay on the window and swallow the keys of the next test.
    prompt.hide();
  });

  test('types with OK and cancels with Escape', () => {
    show();
    // OK presses "1" three times and, after a step to the right, "2"; the fourth digit closes this
    // prompt before the next one opens.
    press(ENTER, ENTER, ENTER, RIGHT, ENTER);
    show();
    press(ESC);
    expect(answers).toEqual(['1112', 'no']);
  });
});

test('a notice stays for as long as it takes to read', () => {
  vi.useFakeTimers();
  const isVisible = () => document.querySelector('.toast')?.classList.contains('visible');
  for (const [text, time] of [
    ['41 channels loaded', 3000],
    ['Your provider refused this video. '.repeat(5), 11_000],
  ] as const) {
    showToast(text);
    // One millisecond before its time the notice must still be there, and 2000 ms later it must be
    // gone, so the end is checked only roughly.
    vi.advanceTimersByTime(time - 1);
    expect(isVisible()).toBe(true);
    vi.advanceTimersByTime(2000);
    expect(isVisible()).toBe(false);
  }
  vi.useRealTimers();
});
