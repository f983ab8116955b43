/*
 * Checks searches that run as tasks of the app worker, from indexing a list to the order of the
 * hits. The first tests go through ListSearchClient, which indexes by itself; the last two send
 * the worker's tasks directly and so choose their own session ids. Indexing has to come before a
 * query of the same session, and a newer session ends the older one.
 */
import { afterEach, expect, test } from 'vitest';
import { hasAppWorker, runWorkerTask, terminateAppWorker } from '../worker/app-worker';
import { ListSearchClient } from './list-search-client';

const channels = [{ name: 'Sky News' }, { name: 'Sport 1' }, { name: 'News' }];

const sidebar = () => new ListSearchClient<{ name: string }>('sidebar', 'fields', ({ name }) => [name]);

// The worker keeps indexes between tasks, so each test starts without those of the one before.
afterEach(() => terminateAppWorker());

test('answers with the items of the list, best first', async () => {
  const client = sidebar();
  expect(await client.query(channels, 'news')).toEqual([channels[2], channels[0]]);
  const others = [{ name: 'Newsroom' }];
  expect(await client.query(others, 'news')).toEqual(others);
});

test('a long list is searched to its end', async () => {
  // Only the last item holds 11999, so an index that stopped early would find nothing.
  const long = Array.from({ length: 12_000 }, (_, i) => ({ name: `Film ${i}` }));
  const [found] = await sidebar().query(long, '11999');
  expect(found).toBe(long.at(-1));
});

test('indexes the list again after the worker was lost', async () => {
  const client = sidebar();
  await client.query(channels, 'sport');
  // The list object stays the same, so its identity alone must not pass for an index that still
  // exists.
  terminateAppWorker();
  expect(await client.query(channels, 'sport')).toEqual([channels[1]]);
});

test('a query that a newer list overtakes fails, and the newer one is answered', async () => {
  const client = sidebar();
  // The expectation is attached before the second query, so the rejection has a handler when it
  // comes.
  const overtaken = expect(client.query(channels, 'news')).rejects.toThrow('rejected');
  const newer = [{ name: 'World News' }];
  expect(await client.query(newer, 'news')).toEqual(newer);
  await overtaken;
});

test('the guide editor finds the selected guide channel first, then by guide and by fit', async () => {
  const entry = (id: string, name: string, sourceIndex: number) => ({
    id,
    channelId: id,
    name,
    fields: [name.toLowerCase()],
    sourceName: '',
    sourceIndex,
  });
  const documents = [
    entry('a', 'Arte', 1),
    entry('b', 'Parte', 0),
    entry('c', 'Arte', 0),
    entry('d', 'Das Erste', 0),
    entry('e', 'ZDF', 0),
  ];
  const session = { owner: 'epg-mapping', sessionId: 1 } as const;
  await runWorkerTask('mapping-search.index', { ...session, documents });
  const ask = (query: string) =>
    runWorkerTask('mapping-search.query', { ...session, query, selectedId: 'd' });
  // The selected d leads without matching. Source 0 then comes before source 1, so even Parte (1)
  // precedes the exact Arte of the other guide (0).
  expect(await ask(' ARTE ')).toEqual({ indices: [3, 2, 1, 0], hasMore: false });
  expect(await ask('')).toEqual({ indices: [3, 2, 1, 4, 0], hasMore: false });
  expect(
    await runWorkerTask('mapping-search.query', { ...session, sessionId: 2, query: '', selectedId: '' }),
  ).toBeNull();
});

test('the search screen gets no answer for a session that is over', async () => {
  const names = Array.from({ length: 9000 }, (_, i) => `Film ${i}`);
  // Not awaited, so that session 2 begins while these names are still being indexed.
  const late = runWorkerTask('search.index', { sessionId: 1, reset: true, movies: names });
  await runWorkerTask('search.index', { sessionId: 2, reset: true, channels: [['News']] });
  expect(await late).toEqual({ accepted: false });
  const query = { query: 'news', limit: 5, includeCatalog: true };
  expect(await runWorkerTask('search.query', { ...query, sessionId: 1 })).toBeNull();
  expect(await runWorkerTask('search.query', { ...query, sessionId: 2 })).toMatchObject({
    channels: { indices: [0], hasMore: false },
    movies: { indices: [] },
  });
  expect(hasAppWorker()).toBe(true);
});
