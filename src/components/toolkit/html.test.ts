/*
 * Checks that inserted values are escaped as markup, and that an address put into a style stays
 * inside its `url(...)`.
 */
import { expect, test } from 'vitest';
import { cssUrl, html, raw } from './html';

test.each([
  [`<b a="1">&'`, '&lt;b a=&quot;1&quot;&gt;&amp;&#39;'],
  [raw('<svg/>'), '<svg/>'],
  [[html`<i>${'<'}</i>`, [html`<b/>`, 2]], '<i>&lt;</i><b/>2'],
  [null, ''],
  [undefined, ''],
  [false, 'false'],
])('inserts %s as %s', (value, expected) => {
  expect(html`(${value})`.value).toBe(`(${expected})`);
});

test('an address cannot leave its place in a style', () => {
  const address = 'http://host/a"); background: red; x: url("b\\c).png';
  const element = document.createElement('div');
  element.innerHTML = html`<p style="background-image: ${cssUrl(address)}"></p>`.value;
  const style = (element.firstElementChild as HTMLElement).style;
  // A quote that ended the string early would let `background: red` through as a declaration of
  // its own; one property shows that it stayed text.
  expect(style.length).toBe(1);
  expect(style.backgroundImage).toMatch(/^url\("http:\/\/host\/a\\"\); background: red; .*\)$/);
});
