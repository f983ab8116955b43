import { expect, test } from 'vitest';
import { redactLogValue, redactSecrets, scrubReportText } from './redaction';

test.each([
  [
    'http://tv.example/get.php?username=alice&password=s3cret&type=m3u_plus',
    'http://tv.example/get.php?username=***&password=***&type=m3u_plus',
  ],
  ['see "http://tv.example/?API_KEY=abc#top"', 'see "http://tv.example/?API_KEY=***#top"'],
  ['password=kept without a separator', 'password=kept without a separator'],
  ['http://alice:s3cret@tv.example/list.m3u', 'http://***:***@tv.example/list.m3u'],
  ['http://tv.example/LIVE/alice/s3cret/101.ts', 'http://tv.example/LIVE/***/***/101.ts'],
  ['http://tv.example:8080/alice/s3cret/101.ts?x=1', 'http://tv.example:8080/***/***/101.ts?x=1'],
  ['http://tv.example/alice/s3cret/101', 'http://tv.example/***/***/101'],
  ['http://tv.example/playlist/alice/s3cret/m3u_plus', 'http://tv.example/***/***/***/m3u_plus'],
  ['"http://tv.example/epg/alice/s3cret.xml"', '"http://tv.example/***/***/***.xml"'],
  ['http://tv.example/alice/s3cret/mono.m3u8?a=/b/c', 'http://tv.example/***/***/mono.m3u8?a=/b/c'],
  ['no "http%3A%2F%2Ftv.example%2Fepg%3Fpassword%3Ds3cret::news" here', 'no "***" here'],
  [`${location.origin}/src/services/log/logger.ts:5:1`, `${location.origin}/src/services/log/logger.ts:5:1`],
  ['https://image.tmdb.org/t/p/w500/a.jpg', 'https://image.tmdb.org/t/p/w500/a.jpg'],
])('a log line with %s', (text, masked) => {
  expect(redactSecrets(text)).toBe(masked);
});

test('reports mask everything that logs do, with their own sign', () => {
  expect(scrubReportText('password=s3cret at http://a:b@tv.example/x?user=alice')).toBe(
    'password=… at http://…@tv.example/x?user=…',
  );
  expect(scrubReportText('Failed to load http://tv.example:8080/alice/s3cret/101.ts')).toBe(
    'Failed to load http://tv.example:8080/…/…/101.ts',
  );
});

test('records and lists are masked at any depth, in a copy', () => {
  const source = { name: 'Guide', urls: ['http://tv.example/?token=abc', 'http://tv.example/'] };
  const record = { count: 2, sources: [source] };
  expect(redactLogValue(record)).toEqual({
    count: 2,
    sources: [{ name: 'Guide', urls: ['http://tv.example/?token=***', 'http://tv.example/'] }],
  });
  expect(source.urls[0]).toBe('http://tv.example/?token=abc');
});

test('a clean value is handed on as it is', () => {
  const clean = [new Error('no answer'), { list: ['a'] }, new Map([['a', '?token=abc']]), 5, null];
  for (const value of clean) expect(redactLogValue(value)).toBe(value);
  const circular: Record<string, unknown> = { name: 'loop' };
  circular.self = circular;
  expect(redactLogValue(circular)).toBe(circular);
});

test('an error with a credential is written as masked text', () => {
  const written = redactLogValue(new Error('No answer from http://alice:s3cret@tv.example'));
  expect(written).toContain('http://***:***@tv.example');
  expect(written).not.toContain('s3cret');
});
