/*
 * Drives a whole `SeriesView` in a small document and checks what its page does while episodes
 * load, fail or arrive late. Each test decides how `cachedSeriesInfo` answers, opens a group of
 * copies and then reads the text, the focus or the calls of `onPlayVod`. The view, its container
 * and the empty tab bar are made anew before each test, as focus and classes live in them. Calls
 * to open a group aren't awaited, since the tests look at the states in between.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { cachedSeriesInfo } from '../../services/catalog/xtream-lists';
import { parentalLock } from '../../services/parental/parental-lock';
import { StorageService } from '../../services/storage/storage-service';
import { XtreamRequestError } from '../../services/xtream/xtream-client';
import { account, copies } from '../catalog/detail/versions.fixture';
import { setTabBarBackdrop } from '../toolkit/bar-backdrop';
import { SeriesView } from './series-view';

vi.mock('../../services/catalog/xtream-lists', { spy: true });

const first = { id: 'e1', title: 'The Bet', season: 1, episode: 1, durationSecs: 0, subtitles: [] };
const episode = { ...first, plot: '', poster: '', containerExtension: 'mp4' };
const about = { plot: '', genre: '', releaseDate: '', cast: '', director: '', tmdbId: '' };
const info = { seasons: [1], episodesBySeason: new Map([[1, [episode]]]), about };

const onPlayVod = vi.fn();

let view: SeriesView;
let container: HTMLElement;

// Storage has to be ready before the view is made. `onPlayVod` is shared by the tests, so its
// calls are cleared here, or the counts at the end would add up.
beforeEach(async () => {
  await StorageService.init();
  parentalLock.setAdultShown(true);
  onPlayVod.mockClear();
  document.body.innerHTML = '<div class="tab-bar"></div><div class="view"></div>';
  container = document.querySelector<HTMLElement>('.view')!;
  view = new SeriesView(container, {
    ...{ onRevealTabBar: () => {}, tabBarFocused: () => false, onBack: () => {} },
    ...{ onPlayVod, onOpenCatalogTitle: () => {}, onPlayTrailer: () => {} },
  });
});

test.each([
  ['come by themselves once the provider is back', false],
  ['can be asked for again', true],
])('episodes that could not be read %s', async (_what, byHand) => {
  // Only the first read is refused; the next one, whether by key or by the `online` event, gets
  // the episodes.
  vi.mocked(cachedSeriesInfo)
    .mockRejectedValueOnce(new XtreamRequestError('refused', '', 403))
    .mockResolvedValue(info);

  void view.openGroupItem(account, copies('EN - Show'), () => {});
  await expect.poll(() => container.textContent).toContain('Unable to load episodes.');
  // The focus must already be on the button, as the `select` below goes to whatever has it.
  expect(view.nav.focused?.textContent).toContain('Try again');
  if (byHand) view.handleAction('select');
  else dispatchEvent(new Event('online'));
  await expect.poll(() => view.nav.focused?.textContent).toContain('Play S1 · E1');
});

// The first series is left with an episode row focused. The next one must not take that place
// over, though both pages are drawn in the same container.
test('a series has the focus on Play at once, though an episode of the last one had it', async () => {
  vi.mocked(cachedSeriesInfo).mockResolvedValue(info);
  void view.openGroupItem(account, copies('EN - Show'), () => {
    container.textContent = '';
  });
  await expect.poll(() => container.querySelector('.episode-row')).not.toBeNull();
  view.nav.focusBySelector('.episode-row');
  view.handleAction('back');

  // A promise that never settles holds the second series in its loading state while the page is
  // checked.
  vi.mocked(cachedSeriesInfo).mockReturnValue(new Promise(() => {}));
  void view.versions.openGroup({ ...copies('EN - Other'), key: 'other' });
  expect(container.textContent).toContain('Loading');
  expect(container.querySelector('.focused')?.textContent).toBe('Play');
});

test.each([
  ['plays once the episodes are known', false],
  ['changes nothing where the viewer has gone since', true],
])('Play, pressed while a series loads, %s', async (_what, hasLeft) => {
  // `answer` is replaced by the promise's own `resolve`, so the test chooses the moment the
  // episodes arrive, after Play was pressed.
  let answer = (_info: typeof info) => {};
  const asked = new Promise<typeof info>((resolve) => {
    answer = resolve;
  });
  vi.mocked(cachedSeriesInfo).mockReturnValue(asked);
  void view.openGroupItem(account, copies('EN - Show'), () => {});
  view.handleAction('select');
  // Hiding the container stands for the viewer having left; the page asks `checkVisibility` before
  // it plays.
  container.hidden = hasLeft;
  if (hasLeft) setTabBarBackdrop(''); // as every view without a picture does
  answer(info);
  // The page is drawn in both cases, even hidden. Only then does the count of calls tell anything,
  // as 0 would also hold before the answer.
  await expect.poll(() => container.textContent).toContain('Play S1 · E1');
  await vi.waitFor(() => expect(onPlayVod).toHaveBeenCalledTimes(hasLeft ? 0 : 1));
  const bar = document.querySelector('.tab-bar')!;
  // A page drawn late, behind another view, must not put its picture style back on the tab bar.
  expect(bar.classList.contains('tab-bar--on-picture')).toBe(!hasLeft);
});
