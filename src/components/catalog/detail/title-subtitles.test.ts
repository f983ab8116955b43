/*
 * Checks when a title's page copies subtitles out of the video files, what the page then says, and
 * what pressing Play does while such a read goes on. The file readers are replaced: no cached text
 * is found, and each extraction hangs as an entry in `reads` until a test ends it. openPage()
 * joins a real TitleSubtitles to a real PlayStart and redraws a container on every reported
 * change, so tests can check its text. An extraction starts some awaits after it is asked for, so
 * tests wait for `reads` to grow before they end one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { StorageService } from '../../../services/storage/storage-service';
import * as embedded from '../../../services/subtitles/embedded-subtitles';
import { subtitleSearch } from '../../../services/subtitles/online/subtitle-search';
import { titleSubtitleLanguage } from '../../../services/subtitles/title-languages';
import { morph } from '../../toolkit/morph';
import { PlayStart } from './play-start';
import { PreviewPrefetch } from './preview-prefetch';
import type { SubtitledTitle } from './subtitled-title';
import { TitleSubtitles } from './title-subtitles';

vi.mock('../../../services/subtitles/embedded-subtitles', { spy: true });

type Read = Parameters<typeof embedded.extractEmbeddedSubtitle>;

const film = { kind: 'vod', title: 'Dune' } as const;
const { signal } = new AbortController();

/** Reads of files that have begun; each ends when the test says so. */
let reads: { wanted: Read[2]; copies: Read[1]; options: Read[3]; end(language?: string): void }[];

beforeEach(() => {
  reads = [];
  vi.mocked(embedded.readCachedEmbeddedSubtitle).mockResolvedValue(null);
  vi.mocked(embedded.extractEmbeddedSubtitle).mockImplementation(
    (_key, copies, wanted, options) =>
      new Promise((resolve) => {
        // Without a language, or with an empty one, the read ends in null: no error, but no text
        // either.
        const end = (lang?: string) =>
          resolve(lang ? { text: '1', format: 'srt', lang, name: lang, source: 'EN' } : null);
        reads.push({ wanted, copies, options, end });
      }),
  );
});

afterEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
  document.body.replaceChildren();
});

/** The page of a film with these languages in its copies; null for a copy that nobody has looked into. */
function openPage({ files = [['en']] as (string[] | null)[], online = '', heardLanguage = 'ja' }) {
  vi.spyOn(subtitleSearch, 'isAvailable', 'get').mockReturnValue(true);
  const found = { providerId: 'a', id: '1', language: online } as never;
  vi.spyOn(subtitleSearch, 'search').mockResolvedValue(online ? [found] : []);
  const copies = files.map((languages, index) => ({
    url: `http://tv/${index}.mkv`,
    label: `${index}`,
    languages,
  }));
  const title: SubtitledTitle = { key: 'mkv:tmdb:1', languageKey: 'mkv:tmdb:1', heardLanguage, copies };
  const container = document.createElement('div');
  document.body.append(container);
  // Names `subtitles` before its declaration, which works because nothing calls this until a
  // change is reported, when the object exists. The same holds for `start` in the handlers below.
  const draw = () => {
    const [box, retry] = [subtitles.box(), subtitles.retryButton()];
    morph(container, { value: `${box ?? ''}${retry ?? ''}` } as never);
  };
  const subtitles: TitleSubtitles = new TitleSubtitles(container, () => title, {
    onChange: draw,
    onProgress: (text) => start.prompt.setProgress(text),
    onReadEnd: () => start.subtitlesEnded(),
  });
  const start = new PlayStart(subtitles, new PreviewPrefetch(), {
    endReads: () => subtitles.stop(),
    resumePreviews: () => {},
  });
  return { subtitles, start, container, title };
}

// The columns are the viewer's priority, the languages per copy, the language found online and the
// one a read should be for, empty for no read. A lower place in the priority wins and a tie goes
// to the file: with fr, en wanted, a French file (0) beats English online (1), while an English
// file (1) loses to French online (0).
test.each([
  ['a better language than online', ['fr', 'en'], [['fr']], 'en', 'fr'],
  ['the same language as online', ['fr', 'en'], [['en']], 'en', 'en'],
  ['any wanted language, when there is none online', ['fr', 'en'], [['de'], ['en']], '', 'en'],
  ['a worse language than online', ['fr', 'en'], [['en']], 'fr', ''],
  ['no wanted language', ['fr', 'en'], [['de']], '', ''],
  ['the language that the viewer hears', ['ja', 'en'], [['ja', 'en']], '', ''],
])('a file with %s', async (_case, priority, files, online, chosen) => {
  StorageService.setSubtitleLanguagePriority(priority);
  const { subtitles, container } = openPage({ files, online });
  // Sets the online answer back to unknown, which holds back unasked reads until checkOnline() has
  // its answer and calls readWhenAsGood() itself.
  subtitles.announceOnline(false);
  await subtitles.checkOnline(film, signal);
  await vi.waitFor(() => expect(reads).toHaveLength(chosen ? 1 : 0));
  if (!chosen) return;
  // Labels are indexes into `files`, so this proves that the copy with the chosen language is
  // handed over first: with [['de'], ['en']] and en chosen, it is "1".
  expect(reads[0]!.copies[0]!.label).toBe(String(files.findIndex((languages) => languages.includes(chosen))));
  subtitles.stop(); // the viewer looks at the guide for a moment
  subtitles.readWhenAsGood();
  await vi.waitFor(() => expect(reads).toHaveLength(2));
  reads[1]!.end(chosen);
  await vi.waitFor(() => expect(subtitles.isReading).toBe(false));
  // A finished read still counts as tried, so asking again starts nothing. `isReading` would turn
  // true before the first await, so no waiting is needed here.
  subtitles.readWhenAsGood();
  expect(subtitles.isReading).toBe(false);
  subtitles.stop(); // it played, and its page is back
  expect(container.textContent).toContain('subtitles are ready');
  expect(String(subtitles.box())).not.toMatch(/Online \w+ subtitles will be used/);
  subtitles.forget(); // another film
  // forget() reports no change, so the container still has the old text; the box has to be asked
  // for anew.
  expect(String(subtitles.box())).not.toContain('subtitles are ready');
});

test('a look into the file tells that another language is heard: the page follows', async () => {
  StorageService.setSubtitleLanguagePriority(['en']);
  // The heard language is the wanted one, so checkOnline() skips the search but keeps it for
  // later. The copy has no languages, so no file read can get in the way.
  const { subtitles, container, title } = openPage({ online: 'en', files: [[]], heardLanguage: 'en' });
  subtitles.announceOnline(false);
  await subtitles.checkOnline(film, signal);
  expect(container.textContent).toContain("It's in English, so no subtitles turn on");
  // TitleSubtitles asks for the title through a function each time, so changing the object is
  // enough. The next readWhenAsGood() finds subtitles wanted now and runs the search that was
  // kept.
  title.heardLanguage = 'de';
  subtitles.readWhenAsGood();
  await vi.waitFor(() => expect(container.textContent).toContain('Online English subtitles will be used.'));
});

test('a read that failed says so and can be tried again', async () => {
  StorageService.setSubtitleLanguagePriority(['en']);
  const { subtitles, container } = openPage({ files: [null, ['de'], ['en']] });
  void subtitles.readNow();
  await vi.waitFor(() => expect(reads).toHaveLength(1));
  // The copy known to have English comes first, then the one nobody has looked into, which might
  // have it. The German one is left out.
  expect(reads[0]!.copies.map(({ label }) => label)).toEqual(['2', '0']);
  // The reported error is what makes this a failure: a read that ends in null without one shows no
  // failure text and offers no retry.
  reads[0]!.options?.onCopyFailed?.(new Error('The connection ended'));
  reads[0]!.end();
  await vi.waitFor(() => expect(container.textContent).toContain('Could not read subtitles from the file.'));
  subtitles.select(container.querySelector<HTMLElement>('[data-action="embedded-subs"]')!);
  await vi.waitFor(() => expect(reads).toHaveLength(2));
  // A new read clears the failure and redraws before it starts extracting, so the button is
  // already gone once the second read shows up.
  expect(container.querySelector('[data-action="embedded-subs"]')).toBeNull();
});

test('another language of the files is remembered for the title, and forgotten for the first one', async () => {
  StorageService.setSubtitleLanguagePriority(['fr', 'en']);
  const { subtitles, container } = openPage({ files: [['en', 'fr']] });
  void subtitles.readNow();
  // Place 0 in the menu is French, the first choice, and is stored as an empty string so that the
  // whole priority applies again; place 1 pins English alone.
  for (const [place, remembered, wanted] of [
    [1, 'en', ['en']],
    [0, '', ['fr', 'en']],
  ] as const) {
    const button = () => container.querySelector<HTMLElement>('[data-action="subs-language"]');
    // Two rather than three on the second round: the read begun just before the choice is stopped
    // while it still looks in the cache, so it never reaches the extraction.
    await vi.waitFor(() => expect(reads).toHaveLength(place ? 1 : 2));
    expect(button()).toBeNull();
    reads.at(-1)!.end('fr');
    await vi.waitFor(() => expect(button()).not.toBeNull());
    subtitles.select(button()!);
    if (place === 1) void subtitles.readNow(); // as a page does by itself when more is known
    subtitles.menu.choose(place);
    expect(titleSubtitleLanguage('mkv:tmdb:1')).toBe(remembered);
    await vi.waitFor(() => expect(reads.at(-1)!.wanted).toEqual(wanted));
  }
});

async function playWhileReading() {
  StorageService.setSubtitleLanguagePriority(['en']);
  const page = openPage({});
  void page.subtitles.readNow();
  await vi.waitFor(() => expect(reads).toHaveLength(1));
  const play = vi.fn();
  page.start.play(play);
  return { ...page, play };
}

// The columns are the keys sent to the prompt, the language the read ends with, how often playback
// starts in the end, and whether the read survives the keys.
test.each([
  ['waits, and it plays when they are there', ['right', 'select'], 'en', 1, true],
  ['waits, and it plays when there are none', ['right', 'select'], '', 1, true],
  ['has not answered yet when they are there', [], 'en', 1, true],
  ['waits, then gives up', ['right', 'select', 'right', 'select'], 'en', 0, true],
  ['goes back', ['back'], 'en', 0, true],
  ['plays at once', ['select'], 'en', 1, false],
] as const)(
  'Play is pressed while subtitles are read; the viewer %s',
  async (_case, keys, language, plays, goesOn) => {
    const { subtitles, start, play } = await playWhileReading();
    expect(start.prompt.visible).toBe(true);
    for (const key of keys) start.prompt.handleAction(key);
    expect(subtitles.isReading).toBe(goesOn);
    if (goesOn) expect(play).not.toHaveBeenCalled();
    // Where the viewer played at once, this read was already stopped. Its late end must not report
    // anything, or playback would start a second time.
    reads[0]!.end(language);
    await vi.waitFor(() => expect(subtitles.isReading).toBe(false));
    await vi.waitFor(() => expect(play).toHaveBeenCalledTimes(plays));
    expect(start.prompt.visible).toBe(false);
  },
);

test('what waits for subtitles does not play over what the viewer has gone to meanwhile', async () => {
  const { subtitles, start, play } = await playWhileReading();
  start.prompt.hide();
  reads[0]!.end('en');
  await vi.waitFor(() => expect(subtitles.isReading).toBe(false));
  // The end of a read is reported in the same step that clears `isReading`, so a wrong start of
  // playback would have happened by now.
  expect(play).not.toHaveBeenCalled();
});
