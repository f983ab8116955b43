/*
 * Feeds small playlists to the parser and compares the channels, groups, guide addresses and
 * issues that come back. Most tests pass a whole text to `parsePlaylistText`; one also passes
 * bytes, at once and singly through the decoder into an `M3UParser`, and expects equal results.
 * Expected issues are written as codes, some with their line, so the wording of a message can
 * change without breaking a test.
 */
import { expect, test } from 'vitest';
import { type Channel, UNCATEGORIZED_GROUP } from './channel';
import { M3UParser, parsePlaylistBytes, parsePlaylistText } from './m3u-parser';
import { BomTextDecoder } from './playlist-text';

const URL_LINE = 'http://tv.example/live/1.ts';

/**
 * The address goes last because it closes the entry; directives behind it would belong to the next
 * one.
 */
function entry(...lines: string[]): Channel {
  return parsePlaylistText(['#EXTM3U', ...lines, URL_LINE].join('\n')).channels[0]!;
}

// With quotes in quotes, the one before Big is followed by another before any "=" or comma, so it
// belongs to the value; the one after One meets the "=" of tvg-id first and ends it. With the
// forgotten quote, the value ends at the quote behind "tvg-name=", and the name falls back to the
// title. The `__proto__` attribute leaves no entry, since setting that property of a plain object
// to a string does nothing.
test.each<[string, string[], Partial<Channel>]>([
  ['a name before the title', ['#EXTINF:-1 tvg-id="a.de" tvg-name="A",T'], { id: 'a.de', name: 'A' }],
  ['the title without a name', ['#EXTINF:-1 tvg-id="a.de", T '], { id: 'a.de', name: 'T' }],
  ['the id without both', ['#EXTINF:-1 tvg-id="a.de",'], { name: 'a.de' }],
  ['nothing at all', ['#EXTINF:0'], { name: 'Unknown', group: UNCATEGORIZED_GROUP }],
  [
    'commas in quotes',
    ['#EXTINF:-1 group-title="News, World" logo=x.png,One, two'],
    { group: 'News, World', logo: 'x.png', name: 'One, two' },
  ],
  [
    'other ways to write attributes',
    ["#extinf: -1.5 promo tvg-name = 'It\"s' TVG-ID=b ,T"],
    { name: 'It"s', id: 'b' },
  ],
  [
    'quotes in quotes',
    [`#EXTINF:-1 tvg-name="The "Big" One" tvg-id='Bob's',The "Big" One`],
    { name: 'The "Big" One', id: "Bob's" },
  ],
  [
    'a quote that was forgotten',
    ['#EXTINF:-1 group-title="News tvg-name="One" tvg-id="a",T'],
    { group: 'News tvg-name=', id: 'a', name: 'T' }, // the same group for all channels
  ],
  [
    'several groups',
    ['#EXTINF:-1 group-title="News; Sport",T'],
    { group: 'News', sourceGroups: ['News', 'Sport'] },
  ],
  [
    'a group line over the attribute',
    ['#EXTINF:-1 group-title="News;Sport",T', '#EXTGRP: Kids'],
    { group: 'Kids' },
  ],
  [
    'numbers',
    ['#EXTINF:-1 tvg-chno="12abc" tvg-shift="-1.5" tvg-rec="7" radio="1",T'],
    { channelNumber: 12, tvgShift: -1.5, catchupDays: 7, radio: true },
  ],
  [
    'numbers that are none',
    ['#EXTINF:-1 tvg-chno="x" timeshift="" catchup-days="many" radio="yes",T'],
    { catchupDays: 0 },
  ],
  ['unknown attributes', ['#EXTINF:-1 __proto__="a" Rating="PG",T'], { sourceAttributes: { rating: 'PG' } }],
  [
    'player options',
    ['#EXTINF:-1,T', '#EXTVLCOPT:HTTP-User-Agent=Box', '#KODIPROP:drm= key=1 '],
    { extras: { 'http-user-agent': 'Box', drm: 'key=1' }, sourceAttributes: { 'kodiprop:drm': 'key=1' } },
  ],
  [
    'request headers',
    ['#EXTINF:-1,T', '#EXTHTTP:{"User-Agent":"Box","Referrer":"http://r","n":1}'],
    {
      httpHeaders: { 'User-Agent': 'Box', Referrer: 'http://r' },
      extras: { 'http-user-agent': 'Box', 'http-referrer': 'http://r' },
    },
  ],
])('an entry with %s', (_what, lines, fields) => {
  const channel = entry(...lines);
  expect(channel).toMatchObject({ url: URL_LINE, ...fields });
  const optional = ['sourceGroups', 'channelNumber', 'tvgShift', 'radio', 'sourceAttributes'] as const;
  // `toMatchObject` passes over extra fields, so this checks that optional fields a case doesn't
  // list are absent altogether.
  expect(optional.filter((field) => field in channel)).toEqual(optional.filter((field) => field in fields));
});

test('entries keep their own attributes when the next ones have others', () => {
  // The second line has the layout of the first and is read by its ready pattern. The third has
  // another order and no group, so it needs a layout of its own and must not inherit "B". The
  // fourth names tvg-id twice, and the last value, 5, counts.
  const lines = [
    '#EXTINF:-1 tvg-id="1" tvg-logo="a.png" group-title="A",One',
    '#EXTINF:-1 tvg-id="2" tvg-logo="b.png" group-title="B",Two',
    '#EXTINF:-1 tvg-logo="c.png" tvg-id="3",Three',
    '#EXTINF:-1 tvg-id="4" tvg-logo="d.png" group-title="D" tvg-id="5",Four',
  ];
  const { channels } = parsePlaylistText(lines.flatMap((line) => [line, URL_LINE]).join('\n'));
  expect(channels.map(({ id, logo, group, name }) => [id, logo, group, name])).toEqual([
    ['1', 'a.png', 'A', 'One'],
    ['2', 'b.png', 'B', 'Two'],
    ['3', 'c.png', UNCATEGORIZED_GROUP, 'Three'],
    ['5', 'd.png', 'D', 'Four'],
  ]);
});

/**
 * Packs many cases into eleven lines: guide addresses named twice, letters of several scripts, an
 * emoji, two entries without an address, headers that are no JSON object, and an address without
 * an entry line.
 */
const SAMPLE = [
  '#EXTM3U url-tvg="a.xml, b.xml" x-tvg-url="b.xml" max-conn="2"',
  '#PLAYLIST: Télé',
  '#EXTINF:-1 tvg-id="один" group-title="Новости;Sport",Первый',
  'http://tv.example/1.ts',
  '#EXTINF:-1,lost',
  '',
  '#EXTINF:-1 group-title="Κανάλια",ΕΡΤ 😀',
  '#EXTHTTP:[]',
  'http://tv.example/2.ts',
  'http://tv.example/live/News%20One.m3u8',
  '#EXTINF:-1,last',
].join('\n');

/**
 * Each UTF-16 unit is copied as it is, so the emoji stays a surrogate pair. The bytes have the
 * platform's order, which the decoder can tell from the mark in front.
 */
function utf16(text: string): Uint8Array {
  const marked = `\uFEFF${text}`;
  const units = Uint16Array.from({ length: marked.length }, (_, index) => marked.charCodeAt(index));
  return new Uint8Array(units.buffer);
}

test('a line with thousands of attributes costs one channel at most', () => {
  // The joined names have about 129,000 letters, far above the 10,000 that a layout may have. The
  // entry therefore gets a layout without attributes and keeps just its title; the next line
  // doesn't fit that layout and is read afresh.
  const attributes = Array.from({ length: 20_000 }, (_, i) => `a${i}="x"`).join(' ');
  const lines = ['#EXTM3U', `#EXTINF:-1 ${attributes},Odd`, URL_LINE, '#EXTINF:-1 tvg-id="b",Next', URL_LINE];
  const { channels } = parsePlaylistText(lines.join('\n'));
  expect(channels.map(({ name, id }) => [name, id])).toEqual([
    ['Odd', ''],
    ['Next', 'b'],
  ]);
});

test('encoding, line breaks and the size of the pieces make no difference', () => {
  const expected = parsePlaylistBytes(new TextEncoder().encode(SAMPLE));
  expect(expected).toMatchObject({
    groups: ['Новости', 'Sport', 'Κανάλια', UNCATEGORIZED_GROUP],
    epgUrls: ['a.xml', 'b.xml'],
    epgUrl: 'a.xml',
    maxConnections: 2,
    name: 'Télé',
    format: 'extended-m3u',
  });
  expect(expected.channels.map(({ name }) => name)).toEqual(['Первый', 'ΕΡΤ 😀', 'News One']);
  expect(expected.issues.map(({ code, line }) => [code, line])).toEqual([
    ['orphan-extinf', 6],
    ['bad-exthttp', 8],
    ['orphan-extinf', 11],
  ]);

  const parser = new M3UParser();
  const decoder = new BomTextDecoder((text) => parser.write(text));
  // Single bytes split every character and every "\r\n" between writes. The pair must still count
  // as one line break, or the lines of the issues would differ.
  for (const byte of utf16(SAMPLE.replaceAll('\n', '\r\n'))) decoder.write(Uint8Array.of(byte));
  decoder.finish();
  expect(parser.finish()).toEqual(expected);
  expect(parsePlaylistText(SAMPLE.replaceAll('\n', '\r'))).toEqual(expected);
});

test.each([
  [
    'an HLS playlist',
    '#EXTM3U\n#EXT-X-TARGETDURATION:6\n#EXTINF:6,\na.ts',
    'http://h/a/Eins.m3u8',
    ['Eins'],
    '',
  ],
  ['HLS from nowhere', '#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=1\na.m3u8', '', [], 'hls-without-source'],
  ['a DASH manifest', '<?xml version="1.0"?><MPD>', 'http://h/a.mpd', ['a'], ''],
  ['a guide', '<?xml version="1.0"?>\n<!DOCTYPE tv SYSTEM "x">\n<tv>', 'http://h/', [], 'wrong-format'],
  ['a web page', '<!doctype html><p>http://h/1.ts', 'http://h/', [], 'wrong-format'],
  ['an error record', '{"error":"#EXTINF:"}', 'http://h/', [], 'wrong-format'],
  ['a header alone', '#EXTM3U', '', [], 'no-channels'],
  ['bare addresses', 'http://h/1.ts\nhttp://h/2.ts', '', ['1', '2'], 'missing-extm3u'],
  ['a broken escape', '#EXTM3U\nhttp://h/%E0.ts', '', ['Stream'], ''],
])('%s', (_what, text, sourceUrl, names, issue) => {
  // A stream manifest becomes one channel named after its source address, so without an address
  // there is none. Web pages, guides and JSON yield nothing even when an address or "#EXTINF:"
  // stands in them. "%E0" is an incomplete UTF-8 sequence that can't be decoded, hence the name
  // "Stream".
  const { channels, issues } = parsePlaylistText(text, sourceUrl);
  expect(channels.map(({ name }) => name)).toEqual(names);
  expect(issues.map(({ code }) => code)).toEqual(issue ? [issue] : []);
});

test.each([
  ['1.ts', 'http://nas/tv/1.ts'],
  ['../films/2.ts?a=b', 'http://nas/films/2.ts?a=b'],
  ['http://h/News one.ts|UA=x', 'http://h/News one.ts|UA=x'],
  ['udp://@239.0.0.1:1234', 'udp://@239.0.0.1:1234'],
])('the stream %s of a playlist lies at %s', (line, url) => {
  // Relative addresses are resolved against the folder of the list, "/tv/". Absolute ones must
  // stay as written, with their space and the options behind "|", because the channel's identity
  // rests on them.
  const { channels } = parsePlaylistText(`#EXTM3U\n#EXTINF:-1,T\n${line}`, 'http://nas/tv/list.m3u');
  expect(channels[0]?.url).toBe(url);
});

test('an archive of type "xc" is found through the address of its stream', () => {
  // The type is recognized in either case, but an archive address can be built only from a path
  // with account, password and id. "/7.ts" has none of the first two, so the type stays as written
  // and the source empty.
  const archived = (url: string) =>
    parsePlaylistText(`#EXTM3U\n#EXTINF:-1 catchup="XC",T\n${url}`).channels[0]!;
  expect(archived('http://h:8080/live/me/pass/7.m3u8')).toMatchObject({
    catchup: 'xtream',
    catchupStreamId: '7',
    catchupSource: 'http://h:8080/timeshift/me/pass/{duration}/{start}/7.m3u8',
  });
  expect(archived('http://h/7.ts')).toMatchObject({ catchup: 'XC', catchupSource: '' });
});

test('a hopeless document costs a limited number of issues', () => {
  const { issues } = parsePlaylistText('plain words\n'.repeat(600));
  // 600 bad lines give 500 issues, and nothing is added at the end, not even the one for a
  // document without channels.
  expect(issues).toHaveLength(500);
  expect(new Set(issues.map(({ code }) => code))).toEqual(new Set(['unrecognized-line']));
});

test('batches, filter and limit', () => {
  const text = Array.from({ length: 10 }, (_, index) => `http://h/${index}.ts`).join('\n');
  const batches: string[][] = [];
  const result = parsePlaylistText(text, '', {
    channelBatchSize: 2,
    maxChannels: 5,
    acceptChannel: ({ name }) => name !== '1',
    onChannelBatch: (channels) => batches.push(channels.map(({ name }) => name)),
  });
  expect(batches).toEqual([['0', '2'], ['3', '4'], ['5']]);
  // Channels handed over in batches are not returned a second time.
  expect(result.channels).toEqual([]);
  expect(result.issues).toContainEqual(expect.objectContaining({ code: 'channel-limit', line: 6 }));
});
