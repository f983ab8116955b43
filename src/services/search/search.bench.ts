/*
 * Measures the worker's search on lists of a large playlist's size, each time beside a simple pass
 * over the names on the page. The first test covers building an index, the second a query over
 * channels, films and programmes together. The lists go straight to the worker's tasks, without
 * SearchedLists in between.
 */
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

test('one query over 100,000 channels, 200,000 films and 300,000 programmes', async () => {
  holdAppWorker();
  // The years run from 1950 to 2025 and then start over: film 76 gets 1950 again.
  const films = channelNames(200_000).map((name, i) => `${name} (${1950 + (i % 76)})`);
  const titles = channelNames(300_000).map((name) => name.slice(4));
  const channels = names.map((name, i) => [name, `UK| GROUP ${i % 400}`, 'My provider']);
  // The fields have the order that `programmeSearchFields` gives them: title, category, channel
  // name, group. The 300,000 programmes fall on the first 20,000 channels, 15 on each.
  const programmes = titles.map((title, i) => [title, 'Series', ...channels[i % 20_000]!.slice(0, 2)]);
  await runWorkerTask('search.index', { sessionId: 1, reset: true, channels });
  // Only the first request resets the session; this one and the next add their lists to it.
  await runWorkerTask('search.index', { sessionId: 1, programmes });
  await runWorkerTask('search.index', { sessionId: 1, movies: films });
  const search = (query: string) => {
    const request: SearchQueryRequest = { sessionId: 1, query, limit: 200, includeCatalog: true };
    return runWorkerTask('search.query', request);
  };
  const lowerCased = [...names, ...films, ...titles].map((name) => name.toLowerCase());
  // Each side has its own counter, so both go through the same queries in the same order.
  let passes = 0;
  let queries = 0;
  await compare(
    {
      'one plain pass over their names': () => {
        const text = QUERIES[passes++ % QUERIES.length]!;
        return lowerCased.filter((name) => name.includes(text)).length;
      },
      'the whole search': () => search(QUERIES[queries++ % QUERIES.length]!),
    },
    { rounds: 2 * QUERIES.length, atMost: { 'the whole search': 5 } },
  );
});
