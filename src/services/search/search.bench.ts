import { test } from 'vitest';
import { channelNames } from '../../../tests/bench/channel-names';
import { compare } from '../../../tests/bench/compare';
import type { SearchIndexRequest, SearchQueryRequest } from '../../worker/search-service';
import { holdAppWorker, runWorkerTask } from '../worker/app-worker';

const names = channelNames(100_000);
const index: SearchIndexRequest = { sessionId: 1, reset: true, movies: names };

/** What a viewer types, letter by letter and with slips. */
const QUERIES = ['sky sport', 'premier lge', 'discvery', 'película', 'uk kids', 'канал', 'movies hd'].flatMap(
  (text) => Array.from(text, (_, i) => text.slice(0, i + 1)),
);

test('folding and indexing 100,000 names in the worker', async () => {
  holdAppWorker();
  await compare({
    'lower-casing them on the page': () => names.map((name) => name.toLowerCase().normalize('NFD')),
    'indexing them in the worker': () => runWorkerTask('search.index', index),
  });
});

test('one query over 100,000 names in the worker', async () => {
  holdAppWorker();
  await runWorkerTask('search.index', index);
  const search = (query: string) => {
    const request: SearchQueryRequest = { sessionId: 1, query, limit: 200, includeCatalog: true };
    return runWorkerTask('search.query', request);
  };
  for (const query of QUERIES) await search(query); // the first queries also build the table of words
  const lowerCased = names.map((name) => name.toLowerCase());
  let passes = 0;
  let queries = 0;
  await compare(
    {
      'one plain pass': () => {
        const text = QUERIES[passes++ % QUERIES.length]!;
        return lowerCased.filter((name) => name.includes(text)).length;
      },
      'ranked search': () => search(QUERIES[queries++ % QUERIES.length]!),
    },
    { rounds: 4 * QUERIES.length, atMost: { 'ranked search': 3 } },
  );
});
