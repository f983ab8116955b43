/*
 * Takes one SubtitleSearchOverlay through a whole session: a status line, a list of results, two
 * picks, a new search from the field, and closing. The steps build on one another, so their order
 * matters. Keys go in through handleAction() or as real keydown events, spies record the picks and
 * searches, and fake timers decide when a status line has stood long enough.
 */
import { expect, test, vi } from 'vitest';
import type { OnlineSubtitleResult } from '../../../services/subtitles/online/online-result';
import { SubtitleSearchOverlay } from './subtitle-search-overlay';

/**
 * Only the result with id 1 has downloads, so a count is expected in its row.
 */
const result = (id: string): OnlineSubtitleResult => ({
  ...{ providerId: 'opensubtitles', id, language: 'de', releaseName: `Release ${id}`, fileName: '' },
  ...{ format: 'srt', hearingImpaired: false, downloads: id === '1' ? 48_210 : 0 },
});

test('up goes to the field, back to the list and then out; a line closes by itself', () => {
  vi.useFakeTimers();
  document.body.innerHTML = '<div id="subtitle-search" class="hidden"></div>';
  const handlers = { onOpen() {}, onPick: vi.fn(), onSearch: vi.fn() };
  const overlay = new SubtitleSearchOverlay(document.querySelector('div'), handlers);
  const focused = () => document.querySelector('.focused')?.textContent?.replace(/\s+/g, ' ').trim();
  const press = (keyCode: number) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { keyCode, bubbles: true }));

  overlay.setQuery('The Long Tide');
  overlay.showStatus('Searching…');
  // There is no result to choose yet, so this must not count as a pick; the calls checked below
  // hold only the two later ones.
  overlay.handleAction('select');
  overlay.open([result('1'), result('2')]);
  expect(focused()).toBe('Deutsch 1 Release 1 48,210');
  overlay.handleAction('down');
  // One step more than there are rows: the focus stays on the second result.
  overlay.handleAction('down');
  overlay.handleAction('select');
  document.querySelector<HTMLElement>('.panel-row')!.focus(); // as a press of the mouse does
  document.querySelector<HTMLElement>('.subtitle-release')!.click();
  overlay.showStatus('Downloading…');
  overlay.open([result('1'), result('2')]);
  expect(handlers.onPick.mock.calls).toEqual([[result('2')], [result('1')]]);

  overlay.handleAction('up');
  overlay.handleAction('up');
  const field = document.querySelector('input')!;
  // While the field has the focus, no row is highlighted.
  expect([document.activeElement, field.value, focused()]).toEqual([field, 'The Long Tide', undefined]);
  // The spaces around the word must be gone when the search is called.
  field.value = ' tide ';
  press(13);
  expect(handlers.onSearch.mock.calls).toEqual([['tide']]);
  overlay.handleAction('up');
  // The first back only leaves the field for the list; the second closes the overlay.
  overlay.handleAction('back');
  expect([overlay.visible, focused()]).toEqual([true, 'Deutsch 1 Release 1 48,210']);
  overlay.handleAction('back');
  expect(overlay.visible).toBe(false);

  overlay.showStatus('Download failed', true);
  vi.advanceTimersByTime(2000);
  // A new status ends the countdown of the failed one: 4 seconds after the failure the overlay is
  // still open.
  overlay.showStatus('Searching…');
  vi.advanceTimersByTime(2000);
  expect(overlay.visible).toBe(true);
  overlay.showStatus('Download failed', true);
  vi.advanceTimersByTime(3000);
  expect(overlay.visible).toBe(false);
  vi.useRealTimers();
});
