/*
 * Drives GenreHome with keys, wheel turns and new catalogues in a real page, and checks what has
 * the focus and which handlers ran. The stylesheets are loaded because the checks depend on
 * layout: visibility, positions on the screen and text that is cut to fit. Each test calls open(),
 * which draws a first catalogue and returns helpers bound to that home. Time stands still unless a
 * test advances it, so keys pressed in a row count as one quick burst.
 */
import '../../../../css/tokens.css';
import '../../../../css/catalog-home.css';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { platform } from '../../../platform/platform';
import type { CatalogRow } from '../../../services/catalog/rows/catalog-row';
import { groupTitlesSync, type TitleGroup } from '../../../services/catalog/title-group';
import type { KeyAction } from '../../toolkit/key-action';
import { GenreHome, type GenreHomeHandlers } from './genre-home';

/**
 * Every title gets its own id and dedupKey, so that grouping keeps them apart: films(3, 'Film')
 * gives Film 0 to Film 2. The facts are written onto the finished groups, the same for all of
 * them.
 */
const films = (count: number, name: string, facts: Partial<TitleGroup> = {}): TitleGroup[] =>
  groupTitlesSync(
    Array.from({ length: count }, (_, i) => ({
      ...{ id: `${name}${i}`, name: `${name} ${i}`, dedupKey: `${name}${i}` },
      ...{ categoryId: '', tmdbId: '', icon: '', ext: '', addedAt: 0 },
    })),
  ).map((title) => Object.assign(title, facts));
/**
 * The titles are named after their row, so the text of the focused card also tells which row it is
 * in.
 */
const row = (id: number, name: string, titles = films(45, name)): CatalogRow => ({ id, name, titles });

const container = document.createElement('div');
/**
 * Joins everything visible that is marked as focused, so a second mark left behind shows up as "A
 * and B" and fails the comparison. Without a mark it is empty.
 */
const focused = () =>
  [...container.querySelectorAll('.focused')]
    .filter((element) => element.checkVisibility())
    .map((element) => element.querySelector('.title-card-name, .view-all-label') ?? element)
    .map(({ textContent }) => textContent.replace(/\s+/g, ' ').trim())
    .join(' and ');

/**
 * The handlers write into one list, done, which therefore also shows their order. Those in more
 * come last and replace the defaults.
 */
function open(rows: readonly CatalogRow[], more: Partial<GenreHomeHandlers> = {}) {
  const done: string[] = [];
  const home = new GenreHome(container, {
    onRevealTabBar: () => done.push('tab bar'),
    onBack: () => done.push('back'),
    onBrowseCategories: () => done.push('categories'),
    onOpenTitle: ({ displayName }) => done.push(displayName),
    onResume: ({ position }, { displayName }) => done.push(`${displayName} from ${position}`),
    resolutionFor: () => '',
    ...more,
  });
  const show = (next: readonly CatalogRow[]) => {
    const groups = next.flatMap(({ titles }) => titles);
    home.setCatalog({ kind: 'movies', rows: next, groups, resolvedCount: 0, tmdbIds: [] });
  };
  // A number repeats the key before it: press('down', 2, 'right', 12) is two downs and twelve
  // rights. Returns what has the focus after the last one.
  const press = (...keys: (KeyAction | number)[]) => {
    for (const [i, key] of keys.entries()) {
      const times = keys[i + 1];
      if (typeof key === 'number') continue;
      for (let n = typeof times === 'number' ? times : 1; n > 0; n--) home.handleAction(key);
    }
    return focused();
  };
  show(rows);
  return { home, show, press, done };
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  // Replaces the whole inline style, so a font size set by one test is gone in the next. The fixed
  // size keeps rows and columns the same everywhere.
  container.style.cssText = 'position:relative;width:1920px;height:984px;line-height:24px';
  document.body.append(container);
});

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

// The row itself ends after 30 titles with the "View all" card, so 40 steps to the right are more
// than enough. In the grid, one down and one right lead from 0 to 9, as a line there holds eight.
test('a long row ends with all its titles, and Back leads to the same card', () => {
  const { press, done } = open([row(28, 'Action'), row(35, 'Comedy')]);
  expect(focused()).toBe('Play');
  expect(press('down')).toBe('Action 0');
  expect(container.querySelectorAll('[data-genre-row="0"] .title-card')).toHaveLength(15);
  expect(press('right', 40)).toBe('View all 45');
  expect(press('select')).toBe('Action 0');
  expect(press('down', 'right', 'select')).toBe('Action 9');
  expect(done).toEqual(['Action 9']);
  expect(press('back')).toBe('View all 45');
});

test('the focus stays on its title when other rows come', () => {
  const [action, comedy, drama] = [row(28, 'Action'), row(35, 'Comedy'), row(18, 'Drama')];
  const { show, press } = open([action, comedy, drama]);
  expect(press('down', 2, 'right', 12)).toBe('Comedy 12');
  // Comedy moves from the second row to the third and loses its first three titles, so the focus
  // has to go from card 12 to card 9 to stay on the same title.
  show([drama, action, { ...comedy, titles: comedy.titles.slice(3) }]);
  expect(focused()).toBe('Comedy 12');
  // Its row is gone, but the title is also in Popular, at index 5.
  show([drama, row(-1, 'Popular', [...action.titles.slice(0, 3), ...comedy.titles.slice(10, 15)])]);
  expect(focused()).toBe('Comedy 12');
  // Now the title is nowhere. The focus keeps its place as far as it can: index 5 is past the end
  // of four titles, so it lands on the last, 3.
  show([drama, row(-1, 'Popular', films(4, 'Other'))]);
  expect(focused()).toBe('Other 3');
  show([]);
  expect(focused()).toBe('Play');
});

test('rows that come or go above the focus leave it where the viewer looks', () => {
  const rows = [1, 2, 3, 4, 5, 6].map((id) => row(id, `Row ${id}`));
  const { show, press } = open(rows);
  press('down', 4);
  vi.advanceTimersByTime(300); // the key was let go
  // Both the title and its height on the screen are compared: the right card in another place
  // would still be a jump for the viewer.
  const place = () => [focused(), container.querySelector('.focused')!.getBoundingClientRect().top];
  const before = place();
  show([row(-5, 'Continue'), ...rows]);
  expect(place()).toEqual(before);
  show(rows.slice(1));
  expect(place()).toEqual(before);
});

test("the focus stays on a row's last card when rows come before it", () => {
  const comedy = row(35, 'Comedy');
  const { show, press } = open([row(28, 'Action'), comedy]);
  expect(press('down', 2, 'right', 40)).toBe('View all 45');
  show([row(-5, 'Continue'), row(28, 'Action'), comedy]);
  // "View all 45" reads the same in both rows. Only the step back to the last title before it
  // proves that the focus stayed in Comedy.
  expect(press('left')).toBe('Comedy 29');
});

test('the column takes the focus and gives it back; the tab bar leaves no mark behind', () => {
  let isAtTabBar = false;
  const { home, show, press, done } = open([row(28, 'Action')], { tabBarFocused: () => isAtTabBar });
  expect(press('down', 'right', 'left', 2)).toBe('Back to top');
  expect(press('right')).toBe('Action 0');
  // The mark is removed before the tab bar is asked for, so nothing is focused here although the
  // home still knows its button.
  expect(press('left', 'up')).toBe('');
  expect(done).toEqual(['tab bar']);
  isAtTabBar = true;
  // Drawing again must not bring the mark back while the tab bar has the focus.
  show([row(28, 'Action')]);
  expect(focused()).toBe('');
  isAtTabBar = false;
  home.resumeFocusRing();
  expect(focused()).toBe('Back to top');
  home.clearFocusRing(); // and another section is opened
  home.goToTop(); // until a click on the tab leads back
  expect(focused()).toBe('Play');
});

test('a button of the column and a genre keep the focus when others come before them', () => {
  const [comedy, action] = [row(35, 'Comedy'), row(28, 'Action')];
  const { show, press } = open([row(-1, 'Popular')]);
  expect(press('left', 'down', 2)).toBe('Browse by category');
  show([comedy]);
  expect(focused()).toBe('Browse by category');
  // The button above opens the list of genres, which came with the Comedy row.
  expect(press('up', 'select')).toBe('Comedy');
  show([action, comedy]);
  expect(focused()).toBe('Comedy');
});

test('what was begun goes on, and the large picture remembers it', () => {
  const titles = films(3, 'Film');
  const point = { kind: 'vod', name: '', position: 60, duration: 0 };
  const resumeEntries = new Map([[titles[1]!.key, [point]]]) as unknown as CatalogRow['resumeEntries'];
  const { press, done } = open([row(28, 'Action'), { ...row(-5, 'Continue', titles), resumeEntries }]);
  press('down', 2, 'right', 'select');
  // The duration is 0 here, and the bar must still get a valid width.
  expect(container.querySelector<HTMLElement>('.progress-bar > span')?.style.width).toBe('0%');
  // Up keeps the column, so this opens Action 1. Its row holds no resume points, hence no "from
  // 60" in the list below.
  expect(press('up', 'select', 'up')).toBe('Play');
  expect(done).toEqual(['Film 1 from 60', 'Action 1']);
});

test('an overview that is too long can be unfolded; one that fits takes no focus', () => {
  const overview = 'word '.repeat(600).trim();
  const [long, short] = [films(1, 'Long', { overview }), films(1, 'Short', { overview: 'word' })];
  const { home, press, done } = open([row(28, 'Action', [...long, ...short])]);
  // Whether the overview fits is measured a little later; until then it can't take the focus.
  vi.advanceTimersByTime(150);
  expect(press('up')).toMatch(/^word.*word \(\.\.\.\)$/);
  expect(press('select')).toBe(overview);
  expect(press('select', 'down')).toBe('Play');
  document.documentElement.dataset.textSize = '150'; // in the settings
  container.style.fontSize = '24px';
  home.resumeFocusRing();
  const cut = container.querySelector('.gh-hero-plot')!;
  // With another text size the old cut no longer holds, so the whole text stands there until it is
  // measured again.
  expect(cut.textContent).toBe(overview);
  vi.advanceTimersByTime(150);
  expect(cut.textContent).toMatch(/word \(\.\.\.\)$/);
  // Set on the document's root, which afterEach doesn't reset.
  delete document.documentElement.dataset.textSize;
  press('down', 'right');
  vi.advanceTimersByTime(1000);
  expect(press('up')).toBe('Play');
  expect(done).toEqual([]);
  press('up');
  expect(done).toEqual(['tab bar']);
});

test('in watchlist mode OK adds and removes, in a grid too, until Back', () => {
  const onToggleWatchlist = vi.fn(() => true);
  const { press, done } = open([row(28, 'Action', films(45, 'Action', { genres: [28] }))], {
    onToggleWatchlist,
    // The column offers its watchlist buttons only if this handler is there as well as the one
    // that toggles.
    watchlistTitles: () => [],
  });
  press('left');
  expect(press('down')).toBe('Add to Watchlist');
  expect(press('select')).toBe('Action 0');
  press('select', 'left', 'down', 2);
  expect(press('select')).toBe('Action');
  // The first OK opens the genre's grid, the second toggles a title. Back then ends the mode only
  // and leaves the grid open, so the next OK opens the title.
  expect(press('select', 'select', 'back')).toBe('Action 0');
  expect(onToggleWatchlist).toHaveBeenCalledTimes(2);
  expect(press('select', 'back')).toBe('Action');
  press('yellow', 'back');
  expect(press('red')).toBe('By genre'); // nothing is on the list
  expect(done).toEqual(['Action 0']);
});

/** False when the home has taken it. */
const turnWheel = (deltaY: number) =>
  container.querySelector('.gh-rows')!.dispatchEvent(
    new CustomEvent('nav:wheel', {
      ...{ bubbles: true, cancelable: true, detail: { deltaX: 0, deltaY, deltaMode: 0 } },
    }),
  );

test('the wheel moves by a screenful at a time; what comes too fast is dropped', () => {
  open([1, 2, 3, 4, 5, 6, 7].map((id) => row(id, `Row ${id}`)));
  vi.advanceTimersByTime(1000);
  // The first turn acts at once, the second waits for its turn and the third is dropped, yet all
  // three count as taken.
  expect([turnWheel(100), turnWheel(100), turnWheel(100)]).toEqual([false, false, false]);
  expect(focused()).toBe('Row 2 0');
  vi.advanceTimersByTime(160);
  expect(focused()).toBe('Row 4 0');
  vi.advanceTimersByTime(1000);
  expect(focused()).toBe('Row 4 0');
});

test("a remote's wheel moves the focus by a row, and never on from the large title upwards", () => {
  Object.assign(platform, { pointer: false });
  // The platform object is shared by all tests, so this is put back even if an expectation fails.
  onTestFinished(() => void Object.assign(platform, { pointer: true }));
  const { done } = open([row(1, 'One'), row(2, 'Two')]);
  const turn = (...deltas: number[]) => {
    vi.advanceTimersByTime(1000);
    for (const delta of deltas) turnWheel(delta);
    return focused();
  };
  // However far one burst goes, it is one step: 120 in all moves by a single row.
  expect(turn(30, 30, 30, 30)).toBe('One 0');
  // A change of direction starts the count again, so 30 is never exceeded and nothing moves.
  expect(turn(30, -30, 30)).toBe('One 0');
  expect(turn(30, 10)).toBe('Two 0');
  // From the large title, up would lead on to the overview or the tab bar; the wheel sends it only
  // while the focus is in the rows.
  expect([turn(-40), turn(-40), turn(-40)]).toEqual(['One 0', 'Play', 'Play']);
  expect(done).toEqual([]);
});

test('a held key opens no larger card; a rest does', () => {
  const { press } = open([row(1, 'One'), row(2, 'Two'), row(3, 'Three')]);
  press('down', 3);
  expect(container.querySelector('.gh-holding')).not.toBeNull();
  vi.advanceTimersByTime(900);
  expect(container.querySelector('.gh-holding, .gh-peek')).toBeNull();
  vi.advanceTimersByTime(100);
  expect(container.querySelector('.gh-peek')?.textContent).toContain('Three 0');
});

// Both rows hold the very same titles, so the title's key alone can't tell whether the larger card
// still belongs to the focused one.
test('the larger card stays with its card, even if the next row has the same title', () => {
  const titles = films(3, 'Same');
  const { press } = open([row(1, 'One', titles), row(2, 'Two', titles)]);
  press('down');
  vi.advanceTimersByTime(1000);
  expect(container.querySelector('.gh-peek')).not.toBeNull();
  press('down');
  expect(container.querySelector('.gh-peek')).toBeNull();
});
