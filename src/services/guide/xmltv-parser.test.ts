/*
 * Feeds small guides to `XMLTVParser` and looks at the finished guide and its counts. Times are
 * written as hours from a fixed `NOW`, which the parser gets as its clock, so the results don't
 * depend on the day of the run. `read` sends the XML through in one piece or in many, and `starts`
 * turns the kept programmes back into hours, so that input and expectation can be compared
 * directly.
 */
import { expect, test } from 'vitest';
import { channelXml } from './guide.fixture';
import type { GuideData } from './guide-types';
import { parseXmltvDate } from './xmltv-date';
import { XMLTVParser, type XMLTVParserOptions } from './xmltv-parser';

const NOW = Date.parse('2026-03-01T12:00Z');
const HOUR = 3_600_000;

const stamp = (hours: number) =>
  `${new Date(NOW + hours * HOUR).toISOString().replace(/\D/g, '').slice(0, 14)} +0000`;

/** Hours from now on. */
const programme = (id: string, from: number, to: number, body = '') =>
  `<programme start="${stamp(from)}" stop="${stamp(to)}" channel="${id}">${body}</programme>`;

function read(xml: string, options: XMLTVParserOptions = {}, pieceLength = xml.length) {
  const parser = new XMLTVParser({ nowMs: NOW, ...options });
  for (let at = 0; at < xml.length; at += pieceLength) parser.write(xml.slice(at, at + pieceLength));
  const data = parser.finish();
  return { data, stats: parser.stats, parser };
}

/**
 * Undefined, not an empty list, when the guide has no programmes under that id.
 */
const starts = ({ programmes }: GuideData, id: string) =>
  programmes[id]?.map(({ start }) => (start - NOW) / HOUR);

test('any cut between pieces gives the same guide', () => {
  // Holds what is easily misread: a channel inside a comment, a ">" inside quotes in the DOCTYPE,
  // an empty second name, and a `description` that must not pass for `desc`. References within
  // CDATA stay as written, and so do `&nbsp;` and `&#0;`, while `&AMP;` is decoded.
  const xml = `<?xml version="1.0"?><!DOCTYPE tv [<!ENTITY a "<b>">]><!-- <channel id="no"> -->
    <tv source-info-name="" generator-info-name=" Feed ">
    <channel id='a&amp;b'><display-name lang="en">A &#x26; B</display-name><display-name/><icon src="a.png" /></channel>
    ${programme(
      'a&amp;b',
      -1,
      1,
      '<description>x</description><title>T > 1</title><desc>— <![CDATA[R&amp;D]]> &AMP; <b>more</b>&nbsp;&#0;</desc><category>News</category>',
    )}
    <programme start="x" stop="y" channel="a"/>
    ${programme('a&amp;b', 1, 2, "<title>It's 5 o'clock</title>")}</tv>`;
  const whole = read(xml);
  expect(whole.data.channels).toEqual({ 'a&b': { name: 'A & B', icon: 'a.png' } });
  expect(whole.data.sourceName).toBe('Feed');
  expect(whole.data.programmes['a&b']).toMatchObject([
    { title: 'T > 1', description: 'R&amp;D & more&nbsp;&#0;', category: 'News', icon: '' },
    { title: "It's 5 o'clock" },
  ]);
  // Pieces of one character put a cut at every possible place; the longer ones also leave some
  // tags whole.
  for (const length of [1, 7, 50]) {
    const { data, stats } = read(xml, {}, length);
    expect({ data, stats }).toEqual({ data: whole.data, stats: whole.stats });
  }
});

test.each([
  ['20240229120000 +0100', '2024-02-29T11:00Z', 60],
  ['20240229120000-0430', '2024-02-29T16:30Z', -270],
  [' 20240229120000 ', '2024-02-29T12:00Z', null],
  ['20230229120000 +0000', null, null],
  ['21000229120000 +0000', null, null],
  ['202402291200', null, null],
  ['20240229240000', null, null],
  ['20240229120000 +01:00', null, null],
  ['20240229120000 CET', null, null],
])('date %s', (text, time, offsetMinutes) => {
  // Rows without a time expect null for the whole result, not an object with a null time.
  expect(parseXmltvDate(text)).toEqual(time && { time: Date.parse(time), offsetMinutes });
});

test('of the past only what can still be watched is kept, of the future as much as fits', () => {
  // Each lasts an hour. With a day of archive, -30 is too old and -5 stays; the plain channel goes
  // back two hours and keeps only -1. The limit of 3 counts 0, 1 and 2 but not the past, so 3 is
  // dropped in both channels. 60 lies beyond two days. That makes 9 kept, 5 out of range and 2
  // dropped.
  const hours = [-30, -5, -1, 0, 1, 2, 3, 60];
  const guide = (id: string) => hours.map((hour) => programme(id, hour, hour + 1)).join('');
  const { data, stats } = read(guide('archive') + guide('plain'), {
    retainPastDays: 1,
    retainFutureDays: 2,
    recentPastMs: 2 * HOUR,
    archiveChannelIds: new Set(['archive']),
    maxProgrammesPerChannel: 3,
    maxProgrammes: 9,
  });
  expect(starts(data, 'archive')).toEqual([-5, -1, 0, 1, 2]);
  expect(starts(data, 'plain')).toEqual([-1, 0, 1, 2]);
  expect(stats).toMatchObject({ programmesKept: 9, skippedRange: 5, droppedPerChannel: 2, droppedBudget: 0 });
  // No range is set here, so all 16 programmes reach the budget of 2, and 14 are dropped.
  expect(read(guide('a') + guide('b'), { maxProgrammes: 2 }).stats.droppedBudget).toBe(14);
});

test('a programme that is never on hides none that is', () => {
  // All three start at 1, but they end at 1, 0 and 2. The first two never run and are counted as
  // skipped; they must not take the place of the third.
  const { data, stats } = read([0, -1, 1].map((hours) => programme('a', 1, 1 + hours)).join(''));
  expect([starts(data, 'a'), stats.skippedDate]).toEqual([[1], 2]);
});

test('programmes out of order are put in order', () => {
  const { data } = read([3, 1, 2].map((hour) => programme('a', hour, hour + 1)).join(''));
  expect(starts(data, 'a')).toEqual([1, 2, 3]);
});

test('channels are wanted by id or by any name; a name that comes too late asks for a second reading', () => {
  // Channel 2 is wanted only by its name, which isn't known yet when this programme comes. It is
  // lost in this reading, so only the start at 1 is found below, and the parser asks for another
  // pass.
  const late = programme('2', 0, 1);
  const channels = channelXml('1', 'One') + channelXml('2', 'X', 'TWO') + channelXml('3', 'Three');
  const programmes = ['1', '2', '3'].map((id) => programme(id, 1, 2)).join('');
  const options = { channelIds: new Set(['1']), channelNames: new Set(['two']) };
  const { data, parser } = read(late + channels + programmes, { ...options, retainChannelCatalog: true });
  expect([starts(data, '1'), starts(data, '2'), starts(data, '3')]).toEqual([[1], [1], undefined]);
  expect(Object.keys(data.channels)).toEqual(['1', '2', '3']);
  expect([parser.needsOrderRetry, [...parser.acceptedChannelIds]]).toEqual([true, ['1', '2']]);
  // With the channels first no retry is needed, and without the catalogue channel 3 is left out.
  const ordered = read(channels + late + programmes, options);
  expect([ordered.parser.needsOrderRetry, Object.keys(ordered.data.channels)]).toEqual([false, ['1', '2']]);
});

test('names beyond the fourth are kept when a channel of the viewer has them', () => {
  // "a" becomes the name and "b" to "d" the aliases. "e" is one too many, while "F" is kept
  // because "f" is wanted, and keeps its capital. Channel 2 has no name and takes its id.
  const names = ['a', 'b', 'c', 'd', 'e', 'F'];
  const { data } = read(channelXml('1', ...names) + channelXml('2'), {
    channelNames: new Set(['f']),
    channelIds: new Set(['2']),
  });
  expect(data.channels).toEqual({
    1: { name: 'a', icon: '', aliases: ['b', 'c', 'd', 'F'] },
    2: { name: '2', icon: '' },
  });
});

// The mark counts towards the limit of 40: in the second row 10 + 1 + 28 characters and "…" make
// exactly 40.
test.each([
  ['at a late space', `${'x'.repeat(30)} ${'y'.repeat(30)}`, `${'x'.repeat(30)}…`],
  [
    'anywhere when the last space comes early',
    `${'x'.repeat(10)} ${'y'.repeat(50)}`,
    `${'x'.repeat(10)} ${'y'.repeat(28)}…`,
  ],
  ['not at all when it fits', 'x'.repeat(40), 'x'.repeat(40)],
])('descriptions are cut %s', (_, text, cut) => {
  // The "- " in front is removed before measuring, or the 40 characters of the last row wouldn't
  // fit.
  const { data } = read(programme('a', 0, 1, `<desc>- ${text}</desc>`), { maxDescriptionChars: 40 });
  expect(data.programmes.a![0]!.description).toBe(cut);
});

// `replace` takes out only the first quote, the one that opens `start`. From there the quotes pair
// up wrongly, so the programme behind it is lost as well, and both count as one malformed.
test.each([
  ['a guide that ends in the middle', `${programme('a', 2, 3).slice(0, -4)}`, 1],
  ['a lost quote', `${programme('a', 2, 3).replace('"', '')}${programme('a', 3, 4)}`, 1],
  ['a programme of no channel', programme('', 2, 3), 1],
  ['an end without a beginning', '</programme>', 0],
])('%s costs nothing that stands before it', (_, end, malformed) => {
  const { data, stats } = read(programme('a', 0, 1) + programme('a', 1, 2) + end);
  expect([starts(data, 'a'), stats.malformed]).toEqual([[0, 1], malformed]);
});

test('a quote lost in the middle of a large guide does not hold the worker up', () => {
  const piece = programme('a', 0, 1, `<desc>${'x'.repeat(400)}</desc>`).repeat(120);
  const parser = new XMLTVParser({ nowMs: NOW });
  parser.write(piece);
  // Five quotes leave one open at the ">". Each programme that follows has six, so every later ">"
  // falls inside quotes too and the tag never ends.
  parser.write('<programme start="x stop="y" channel="a">');
  // Sorted, the one at place 350 of 400 is checked, so the 49 slowest writes may take longer.
  const times: number[] = [];
  for (let i = 0; i < 400; i++) {
    const start = performance.now();
    parser.write(piece);
    times.push(performance.now() - start);
  }
  // It was many seconds for each of the later pieces. A busy machine holds up one or two.
  expect(times.sort((a, b) => a - b)[350]).toBeLessThan(1000);
  // These are the programmes of the first piece, written before the quote was lost; the 400 later
  // pieces add none.
  expect(parser.finish().programmes.a).toHaveLength(120);
});
