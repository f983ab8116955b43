/*
 * Runs CategoryItems against a host whose loadItems is a mock, checking which categories are asked
 * for and which titles come out. The tests share that host and mock, so storage and recorded calls
 * are cleared before each.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { StorageService } from '../../../services/storage/storage-service';
import type { CatalogHost, CatalogItem } from '../catalog-host';
import { CategoryItems } from './category-items';

const categories = Array.from({ length: 9 }, (_, id) => ({ id: `${id}`, name: `Category ${id}` }));
const films = ['EN - Dune', 'DE - Dune'].map((name, id) => ({ streamId: `${id}`, name }) as CatalogItem);
const loadItems = vi.fn(async (_account: unknown, _id: string) => films);
const host = {
  account: { id: 'a' },
  kind: { catalogKind: 'movies', loadItems },
  requestSignal: new AbortController().signal,
} as unknown as CatalogHost;

beforeEach(() => {
  localStorage.clear();
  loadItems.mockClear();
});

test('the first lists are read one after the other, also when one of them is on its way already', async () => {
  const items = new CategoryItems(host, { onChange: () => {} });
  // Not awaited, so preload() meets category 0 still running and waits for it: its id appears
  // once, and six of the nine are read.
  void items.load(categories[0]!);
  await items.preload(categories);
  expect(loadItems.mock.calls.map(([, id]) => id)).toEqual(['0', '1', '2', '3', '4', '5']);
});

test('copies of a kind that the viewer hides are left out until it is shown again', async () => {
  const items = new CategoryItems(host, { onChange: () => {} });
  await items.load(categories[0]!);
  StorageService.setHiddenVersionTags('a', ['DE']);
  // The stored list stays whole and is filtered on reading, so showing the tag again needs no
  // second load.
  expect(items.of('0')).toEqual([films[0]]);
  StorageService.setHiddenVersionTags('a', []);
  expect(items.of('0')).toEqual(films);
});
