/*
 * Checks how pointer presses close open boxes and which events still get through to the page. A
 * button stands for the page and records what it hears, in the same array as the closers and the
 * Back handler, so that one list shows both the effect and its order. Box closing is installed
 * before each test and stopped after it. The last test brings in a real prompt to check its
 * closing button.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { installBoxClosing, registerBoxCloser } from './close-box';
import { ConfirmationPrompt } from './confirmation-prompt';

let heard: string[];
let stop: () => void;

beforeEach(() => {
  heard = [];
  document.body.innerHTML = '<button id="page">page</button>';
  for (const name of ['pointerdown', 'mouseup', 'click']) {
    document.getElementById('page')!.addEventListener(name, () => heard.push(name));
  }
  stop = installBoxClosing(() => heard.push('back'));
});

// The document outlives each test, so handlers left installed would act on the clicks of the next
// one.
afterEach(() => stop());

/**
 * Sends the events of one click in the order of a browser. Press and release may lie on different
 * elements, as when the pointer is dragged.
 */
function click(pressed: string, released = pressed): void {
  const send = (selector: string, ...names: string[]) => {
    const target = document.querySelector(selector)!;
    for (const name of names) {
      const event = name.startsWith('pointer') ? PointerEvent : MouseEvent;
      target.dispatchEvent(new event(name, { bubbles: true, cancelable: true }));
    }
  };
  send(pressed, 'pointerdown', 'mousedown');
  send(released, 'pointerup', 'mouseup');
  send(pressed === released ? pressed : 'body', 'click'); // on the nearest element that holds both
}

test('without an open box clicks pass', () => {
  click('#page');
  expect(heard).toEqual(['pointerdown', 'mouseup', 'click']);
});

test('a click beside a box closes the topmost one and reaches nobody else', () => {
  // The closer registered below only records and leaves the box standing, so the inner box is
  // still the topmost one for the second click. The hidden box must not count as open.
  document.body.insertAdjacentHTML(
    'beforeend',
    '<div data-box="outer">o<div data-box="inner"><i>i</i></div></div><div data-box hidden></div>',
  );
  registerBoxCloser('inner', () => heard.push('inner closed'));
  click('#page');
  click('#page', 'i');
  click('i', '#page'); // pressed inside, released outside: closes nothing
  click('i');
  // The two presses on the page close the box and the page hears nothing. The lone 'mouseup' comes
  // from the third, released on the page after a press inside.
  expect(heard).toEqual(['inner closed', 'inner closed', 'mouseup']);
});

test('the X of a prompt acts as Back', () => {
  const prompt = new ConfirmationPrompt();
  const options = { title: '<i>T</i>', message: '', confirmLabel: 'Yes', cancelLabel: 'No' };
  const answers = { onConfirm: () => heard.push('confirmed'), onCancel: () => heard.push('cancelled') };
  prompt.show({ ...options, ...answers });
  // Markup in a title has to appear as plain text.
  expect(document.querySelector('.confirmation-title')!.textContent).toBe('<i>T</i>');
  click('[data-box-close]');
  // The X only reports Back to the installed handler, which merely records it here; the prompt is
  // cancelled once it receives that action itself.
  expect(heard).toEqual(['back']);
  prompt.handleAction('back');
  expect(heard).toEqual(['back', 'cancelled']);
});
