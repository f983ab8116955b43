/*
 * Drives a real picker through key actions and clicks in the document and compares what its
 * callbacks report. Each test opens a picker on the same small list, with some settings replaced,
 * and the answers gather in a shared array that is emptied before each test. The table covers
 * sequences that end in one answer; the tests after it look at the drawn labels and notes, and at
 * the ways out that bypass `onDone`.
 */
import { beforeEach, expect, test } from 'vitest';
import { type ChecklistConfig, ChecklistPicker } from './checklist-picker';
import type { KeyAction } from './key-action';

/**
 * The heading can't have the focus, so without extra rows the numbers are Done 0, a 1, b 2 and c
 * 3.
 */
const options = [
  { section: 'Letters' },
  { value: 'a', label: 'A' },
  { value: 'b', label: 'B', meta: 'second' },
  { value: 'c', label: 'C' },
];

/**
 * An `onDone` call adds its arguments as one array, [selection, changed]; skipping and Back add
 * plain strings.
 */
let answers: unknown[];

beforeEach(() => {
  answers = [];
  document.body.innerHTML = '';
});

function open(config: Partial<ChecklistConfig>): ChecklistPicker {
  const picker = new ChecklistPicker();
  const onDone = (...answer: unknown[]) => answers.push(answer);
  // `config` is spread last, so a test can replace any of the defaults.
  picker.show({ title: 'T', hint: 'H', options, doneLabel: 'Done', onDone, ...config });
  return picker;
}

// Each entry holds a name, the settings, the keys pressed and the expected `onDone` arguments. In
// the heading case the focus starts on row 1 and four steps down visit 2, 3, 0 and 1, so a is
// ticked. In the order case a is unticked and ticked again, which turns ['a', 'b'] into ['b', 'a']
// and still counts as unchanged.
test.each<[string, Partial<ChecklistConfig>, KeyAction[], unknown[]]>([
  ['opens on the first option', {}, ['select', 'back'], [['a'], true]],
  ['passes section headings', {}, ['down', 'down', 'down', 'down', 'select', 'back'], [['a'], true]],
  ['ignores values that aren’t offered', { chosen: ['x', 'c'] }, ['back'], [['c'], false]],
  [
    'calls another order no change',
    { chosen: ['a', 'b'] },
    ['select', 'select', 'back'],
    [['b', 'a'], false],
  ],
  ['starts with all', { allLabel: 'All' }, ['back'], [null, false]],
  ['leads on from all, which is ticked, to Done', { allLabel: 'All' }, ['select', 'select'], [null, false]],
  ['lets a tick replace all', { allLabel: 'All' }, ['down', 'select', 'back'], [['a'], true]],
  ['returns to all', { allLabel: 'All', chosen: ['a'] }, ['down', 'select', 'back'], [null, true]],
  ['ticks no more than allowed', { max: 2, chosen: ['b', 'c'] }, ['select', 'back'], [['b', 'c'], false]],
  ['ends on a single choice', { single: true, chosen: ['b'] }, ['down', 'select'], [['c'], true]],
  ['opens on Done', { chosen: ['b'], focusDoneWhenChosen: true }, ['select'], [['b'], false]],
])('%s', (_, config, actions, answer) => {
  const picker = open(config);
  for (const action of actions) expect(picker.handleAction(action)).toBe(true);
  // Exactly one answer: a picker that finished twice would fail here.
  expect(answers).toEqual([answer]);
  // Once closed, the picker must leave keys to others.
  expect(picker.handleAction('select')).toBe(false);
});

test('ticks and unticks every option', () => {
  const picker = open({ toggleAll: { select: 'Select all', deselect: 'Deselect all' }, chosen: ['b'] });
  const row = () => document.querySelector('.checklist-picker-toggle-all')?.textContent;
  expect(row()).toBe('Select all');
  // The picker opens on the row that ticks everything, just below Done, and redrawing keeps the
  // focus there, so the same key works both ways.
  picker.handleAction('select');
  expect([row(), picker.selection]).toEqual(['Deselect all', ['a', 'b', 'c']]);
  picker.handleAction('select');
  picker.handleAction('back');
  // Without a row for all, nothing ticked is reported as an empty list, not as null.
  expect(answers).toEqual([[[], true]]);
});

test('ranks follow the order of ticking', () => {
  const picker = open({ ranked: true, chosen: ['c', 'a', 'b'] });
  const notes = () =>
    [...document.querySelectorAll('.checklist-picker-meta')].map((note) => note.textContent);
  // Notes come in row order a, b, c, while the ranks follow the choice c, a, b. The rank also
  // hides the note 'second' of b.
  expect(notes()).toEqual(['Second choice', 'Third choice', 'First choice']);
  picker.handleAction('select');
  // The first key unticks a, which has no note of its own; b moves up from third to second.
  expect(notes()).toEqual(['Second choice', 'First choice']);
});

test('skipping and an own way back answer nothing', () => {
  const picker = open({
    skipLabel: 'Skip',
    onSkip: () => answers.push('skip'),
    onBack: () => answers.push('back'),
  });
  picker.handleAction('back');
  expect(picker.visible).toBe(false);
  open({ skipLabel: 'Skip', onSkip: () => answers.push('skip') });
  // The hidden first picker still has its Done and Skip buttons in the document, so the fourth
  // match is Skip of the second picker.
  document.querySelectorAll<HTMLElement>('.channel-version-close')[3]!.click();
  expect(answers).toEqual(['back', 'skip']);
});
