/*
 * Checks which nodes survive when markup is drawn over an existing tree. The tests draw a first
 * state, then a second, and compare node identity or the resulting markup. The root is attached to
 * the document, since an element outside it can't take the focus.
 */
import { beforeEach, expect, test } from 'vitest';
import { html } from './html';
import { morph } from './morph';

let root: HTMLElement;

beforeEach(() => {
  root = document.createElement('div');
  document.body.replaceChildren(root);
});

const keys = () => [...root.children].map((child) => child.getAttribute('data-key'));

test('removing an earlier sibling leaves focus and scroll offset of the rest alone', () => {
  const kept = html`<div data-key="b"><input><div class="box" style="height: 50px; overflow: auto"><p
    style="height: 900px"></p></div></div>`;
  morph(root, html`<div data-key="a"></div>${kept}`);
  const input = root.querySelector('input')!;
  const scroller = root.querySelector('.box')!;
  input.focus();
  scroller.scrollTop = 300;

  // With `a` removed first, `b` is already in its place and isn't moved; reinserting it could lose
  // the focus and the offset.
  morph(root, kept);
  expect(keys()).toEqual(['b']);
  expect(document.activeElement).toBe(input);
  expect(scroller.scrollTop).toBe(300);
});

test('keyed elements keep their identity in any order, unkeyed nodes pair up in order', () => {
  const list = (...names: string[]) =>
    html`head ${names.map((name) => html`<p data-key="${name}">${name}</p>,`)}`;
  morph(root, list('a', 'b', 'c', 'd'));
  const before = new Map([...root.children].map((child) => [child.getAttribute('data-key'), child]));
  const text = root.firstChild;

  // Here `c` goes, `x` is new and the others change places, while "head " and the commas have no
  // key.
  morph(root, list('d', 'x', 'b', 'a'));
  expect(root.textContent).toBe('head d,x,b,a,');
  expect(root.firstChild).toBe(text);
  for (const key of ['a', 'b', 'd']) expect(root.querySelector(`[data-key=${key}]`)).toBe(before.get(key));
});

test('an element whose key comes back with another tag is replaced', () => {
  morph(root, html`<p data-key="a">1</p><i>2</i>`);
  // The key matches but the tag names differ, so the old `p` is removed and a new `b` inserted.
  morph(root, html`<b data-key="a">1</b><i>2</i>`);
  expect(root.innerHTML).toBe('<b data-key="a">1</b><i>2</i>');
});

test('a preserved slot keeps what other code put into it', () => {
  morph(root, html`<div class="off" data-morph-preserve></div>`);
  root.firstElementChild!.append('video');
  morph(root, html`<div class="on" title="t" data-morph-preserve></div>`);
  // `title` stands last because the old element already had the other two attributes.
  expect(root.innerHTML).toBe('<div class="on" data-morph-preserve="" title="t">video</div>');
});

test('duplicate keys are drawn all the same', () => {
  const twice = html`<p data-key="a">1</p><p data-key="a">2</p>`;
  morph(root, twice);
  morph(root, html`${twice}<p data-key="b">3</p>`);
  expect(root.textContent).toBe('123');
});
