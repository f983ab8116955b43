/*
 * Drives a real `KeyInput` with synthetic DOM events and compares what its handler receives,
 * written as strings into `reported`. Each test starts with a fresh instance, an empty body and
 * fake timers, so the waits for digits, clicks and the wheel pass only when a test advances them.
 * Hover and wheel tests also listen for the `nav:` events or look at whether the browser's default
 * was cancelled.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { KEY_CODES } from '../../platform/key-codes';
import { desktopPlatform, type PlatformProfile } from '../../platform/profiles';
import { KeyInput } from './key-input';

/**
 * Does nothing at first, so that `start` can call it before any instance exists.
 */
let stop = () => {};
let reported: string[];
let keys: KeyInput;

function start(host: PlatformProfile = desktopPlatform): void {
  // Ends the listeners of the instance before, as a test may call `start` again with another host;
  // otherwise both would hear the same events.
  stop();
  reported = [];
  keys = new KeyInput(host);
  keys.setHandler((action, detail) => {
    // Leaves out only undefined parts, so a zero stays visible: the first digit of "007" gives
    // "number_input 0 0".
    reported.push([action, detail?.number, detail?.digits].filter((part) => part !== undefined).join(' '));
  });
  stop = keys.init();
}

function press(...codes: number[]): void {
  // Keys go to the focused element, as in a browser, and bubble up to the listeners on the
  // document.
  const target = document.activeElement ?? document.body;
  for (const keyCode of codes) {
    target.dispatchEvent(new KeyboardEvent('keydown', { keyCode, bubbles: true, cancelable: true }));
  }
}

const digits = (text: string) => [...text].map((digit) => KEY_CODES.NUM_0 + Number(digit));

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = '';
  // The `keys-active` and `key-held` classes live on the root element and would carry over into
  // the next test.
  document.documentElement.className = '';
  start();
});

afterEach(() => {
  stop();
  vi.useRealTimers();
});

describe('digits', () => {
  test('become a channel number after a wait', () => {
    press(...digits('007'));
    // The wait runs from the last digit, so the number is still open after 1199 ms and is
    // committed at 1200.
    vi.advanceTimersByTime(1199);
    expect(reported).toEqual(['number_input 0 0', 'number_input 0 00', 'number_input 7 007']);
    vi.advanceTimersByTime(1);
    expect(reported.at(-1)).toBe('number 7');
  });

  test('beyond the highest channel number are dropped and don’t restart the wait', () => {
    // A count of 56 has two digits, which makes two the limit for an entry.
    keys.setChannelCount(() => 56);
    press(...digits('12'));
    vi.advanceTimersByTime(1000);
    press(...digits('3'));
    // 1000 + 200 ms reaches the 1200 counted from the "2"; had the dropped "3" restarted the wait,
    // nothing would be committed yet.
    vi.advanceTimersByTime(200);
    expect(reported).toEqual(['number_input 1 1', 'number_input 12 12', 'number 12']);
  });

  test('are given up by any other key', () => {
    // The last code maps to no action, yet it cancels the entry as well; it just reports nothing
    // after `number_cancel`.
    press(...digits('1'), KEY_CODES.UP, ...digits('2'), 16);
    vi.advanceTimersByTime(5000);
    expect(reported).toEqual([
      'number_input 1 1',
      'number_cancel',
      'up',
      'number_input 2 2',
      'number_cancel',
    ]);
  });
});

test('a text field keeps its keys, and what is typed stays out of the log', () => {
  const lines = vi.spyOn(console, 'log');
  document.body.innerHTML = '<input>';
  document.querySelector('input')!.focus();
  // None of these is a pass key on this host, so the field keeps them all, even those that mean
  // "back" or "left" elsewhere.
  press(KEY_CODES.BACKSPACE, KEY_CODES.ESC, KEY_CODES.LEFT, KEY_CODES.PLAY_PAUSE, ...digits('4'), 65);
  expect(reported).toEqual([]);
  press(KEY_CODES.CH_DOWN, KEY_CODES.BACK);
  expect(reported).toEqual(['channel_down', 'back']);
  const log = lines.mock.calls.flat().join('\n');
  expect(log).toContain('code=hidden');
  // Play/pause shares its code with the space on this host, so it counts as typed and is hidden
  // like the digit and the letter.
  expect(log).not.toMatch(/code=(32|52|65)/);
});

test('only arrows, channel and seek keys go on while they are held', () => {
  const { BACK, ENTER, RED, PLAY_PAUSE, NUM_9, DOWN, CH_UP, FORWARD } = KEY_CODES;
  for (const keyCode of [BACK, ENTER, RED, PLAY_PAUSE, NUM_9, DOWN, CH_UP, FORWARD]) {
    const init = { keyCode, bubbles: true, cancelable: true };
    document.body.dispatchEvent(new KeyboardEvent('keydown', { ...init, repeat: true }));
  }
  expect(reported).toEqual(['down', 'channel_up', 'fast_forward']);
});

test('shortcuts of the browser and the system do nothing here', () => {
  for (const held of ['ctrlKey', 'altKey', 'metaKey']) {
    for (const keyCode of [KEY_CODES.LEFT, KEY_CODES.NUM_0 + 1]) {
      document.body.dispatchEvent(new KeyboardEvent('keydown', { keyCode, [held]: true, bubbles: true }));
    }
  }
  expect(reported).toEqual([]);
  // The class matters too: a shortcut must not make the page act as if keys were in use.
  expect(document.documentElement.className).toBe('');
});

test('Tab leaves the keys where they are', () => {
  const tab = new KeyboardEvent('keydown', { key: 'Tab', keyCode: 9, bubbles: true, cancelable: true });
  document.body.dispatchEvent(tab);
  expect(tab.defaultPrevented).toBe(true);
});

test('play/pause depends on what plays', () => {
  press(KEY_CODES.PLAY_PAUSE);
  const video = document.body.appendChild(document.createElement('video'));
  // An own property hides the element's `paused` getter, so the video counts as playing without
  // any media.
  Object.defineProperty(video, 'paused', { value: false });
  press(KEY_CODES.PLAY_PAUSE);
  expect(reported).toEqual(['play', 'pause']);
});

test('a click moves the focus first and selects one turn later', () => {
  document.body.innerHTML =
    '<p data-focusable><b></b></p><div data-self-activate><p data-focusable></p></div>';
  document.body.addEventListener('nav:hover', () => reported.push('hover'), { once: true });
  // The click on `b` resolves to the focusable paragraph around it; the second click falls inside
  // `data-self-activate` and must add neither a hover nor a select.
  for (const element of document.querySelectorAll<HTMLElement>('b, div p')) element.click();
  expect(reported).toEqual(['hover']);
  vi.runAllTimers();
  expect(reported).toEqual(['hover', 'select']);
});

test('what comes to lie under a resting pointer takes the focus only when the wheel brought it there', () => {
  document.body.innerHTML = '<p data-focusable>1</p><p data-focusable>2</p>';
  const hovered: (string | null)[] = [];
  document.body.addEventListener('nav:hover', ({ target }) => hovered.push((target as Element).textContent));
  const [first, second] = document.querySelectorAll('p');
  const send = (element: Element | undefined, event: Event) => element!.dispatchEvent(event);
  const move = () => new MouseEvent('mousemove', { bubbles: true });
  const comeToLie = () => new PointerEvent('pointerover', { bubbles: true });
  send(first, move());
  // No wheel has turned since the last move, so the element arriving under the pointer is ignored.
  send(second, comeToLie());
  expect(hovered).toEqual(['1']);
  send(second, move());
  expect(hovered).toEqual(['1', '2']);
  // The key marks the keys as active, so the next move reports the same element again although the
  // pointer never left it.
  press(KEY_CODES.UP);
  send(second, move());
  expect(hovered).toEqual(['1', '2', '2']);
  // From here on, arriving elements take the focus, until a move, a click or a mapped key ends it.
  send(second, new WheelEvent('wheel', { deltaY: 100, bubbles: true }));
  send(first, comeToLie());
  expect(hovered).toEqual(['1', '2', '2', '1']);
  press(KEY_CODES.DOWN);
  send(second, comeToLie());
  expect(hovered).toEqual(['1', '2', '2', '1']);
});

describe('the wheel', () => {
  const turn = (target: Element, deltaY: number) =>
    target.dispatchEvent(new WheelEvent('wheel', { deltaY, bubbles: true, cancelable: true }));

  test('scrolls where something can scroll, unless the element takes the turn', () => {
    document.body.innerHTML =
      '<div style="height: 9px; overflow: auto"><p style="height: 99px"></p></div><i></i>';
    const inside = document.querySelector('p')!;
    // `dispatchEvent` gives true when nothing cancelled the event, which leaves the scrolling to
    // the browser; false means `KeyInput` took the turn over.
    expect(turn(inside, 100)).toBe(true);
    expect(turn(document.querySelector('i')!, 100)).toBe(false);
    inside.addEventListener('nav:wheel', (event) => {
      // Cancels only the larger turn, so the 200 below is taken by the element although its parent
      // could scroll.
      if (event.detail.deltaY > 100) event.preventDefault();
    });
    expect(turn(inside, 200)).toBe(false);
    expect(reported).toEqual([]);
  });

  test('moves a row of tabs, whichever way the mouse can turn', () => {
    document.body.innerHTML =
      '<div style="width: 9px; overflow: auto hidden"><p style="width: 500px; height: 9px"></p></div>';
    const row = document.querySelector('div')!;
    // The row can't scroll vertically, so the turn is cancelled and its 100 pixels move the row
    // sideways instead.
    expect(turn(row.firstElementChild!, 100)).toBe(false);
    expect(row.scrollLeft).toBe(100);
    const sideways = new WheelEvent('wheel', { deltaX: 100, bubbles: true, cancelable: true });
    // A turn that is already sideways is left to the browser, which scrolls the row itself.
    expect(row.dispatchEvent(sideways)).toBe(true);
  });

  test('switches channels on a host without a pointer, once it is awake', () => {
    start({ ...desktopPlatform, pointer: false });
    turn(document.body, -1);
    // After this long without a turn the wheel is asleep: the next turn only wakes it, and the one
    // after that reports `channel_down`.
    vi.advanceTimersByTime(5000);
    turn(document.body, 1);
    turn(document.body, 1);
    expect(reported).toEqual(['channel_up', 'channel_down']);
  });
});
