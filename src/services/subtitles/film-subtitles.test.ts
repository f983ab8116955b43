/*
 * Runs the film's subtitles on a real video element, with files from the test provider whose
 * answers can be delayed, refused or left hanging. Its request log shows how often a file was
 * really loaded. The later tests go below that to the ASS renderer: which letters need other
 * fonts, and what a font name may do to the page's styles.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { provider, readLog, setAnswer } from '../../../tests/provider/in-pages';
import { createAssRenderer, hasForeignLetters, withCleanFontNames } from './ass-renderer';
import { AssSubs } from './ass-subs';
import { FilmSubtitles } from './film-subtitles';

const file = (name: string, lang = '') => ({
  id: name,
  name: '',
  lang,
  url: `${provider}/subtitles/${name}`,
});
/**
 * Text files are numbered from 2000 in the order they are attached, ASS files from 1000. These are
 * thus the first and second text file of whichever test uses them.
 */
const [ENGLISH, GERMAN] = [2000, 2001];

// Answers are set at the provider, outside the page's objects, so a delay or stall would otherwise
// reach the next test.
afterEach(() => setAnswer('/subtitles/*', null));

function filmWith(...files: ReturnType<typeof file>[]) {
  const video = document.createElement('video');
  document.body.replaceChildren(video);
  const film = new FilmSubtitles();
  film.attach(files);
  const active = () => film.options(video).filter((option) => option.active);
  return { film, video, active };
}

test('of two quick choices only the second shows, and each file is loaded once', async () => {
  const { film, video, active } = filmWith(file('english.srt', 'en'), file('german.srt', 'de'));
  // Holds the first file back, so that it arrives after the second choice was made and could
  // wrongly take its place.
  await setAnswer('/subtitles/english.srt', { delayMs: 300 });
  const before = (await readLog(provider)).entries.length;
  await Promise.all([film.show(ENGLISH, video), film.show(GERMAN, video)]);
  await film.show(ENGLISH, video);
  await film.show(GERMAN, video);
  expect(active().map(({ lang }) => lang)).toEqual(['de']);
  expect(film.activeCues[0]?.text).toBe('Um vier kommt die Flut zurück.');
  expect(video.textTracks).toHaveLength(1);
  const loaded = (await readLog(provider)).entries.slice(before).map(({ path }) => path);
  // Four calls of show, but one load for each of the two files.
  expect(loaded.filter((path) => path.startsWith('/subtitles/'))).toHaveLength(2);
  await film.show(-1, video);
  expect(active()).toEqual([]);
  expect(video.textTracks[0]?.mode).toBe('disabled');
});

test('an ASS file that is shown again is not loaded again', async () => {
  const { video } = filmWith();
  const createAssRenderer = vi.fn(async () => ({ setDelay() {}, destroy() {} }));
  const subs = new AssSubs(async () => ({ createAssRenderer, hasForeignLetters, withCleanFontNames }));
  subs.attach([file('signs.ass', 'en')]);
  const before = (await readLog(provider)).entries.length;
  // Shown, hidden and shown again: the second showing needs a new renderer but takes the text that
  // was loaded before.
  for (const index of [0, -1, 0]) await subs.show(index, video);
  expect(createAssRenderer).toHaveBeenCalledTimes(2);
  const loaded = (await readLog(provider)).entries.slice(before).map(({ path }) => path);
  expect(loaded.filter((path) => path === '/subtitles/signs.ass')).toHaveLength(1);
});

test('what can’t be had is offered no longer', async () => {
  const { film, video } = filmWith(
    file('damaged.srt', 'en'),
    file('german.srt', 'de'),
    file('gone.ass', 'fr'),
  );
  await setAnswer('/subtitles/german.srt', { status: 403 });
  expect(film.options(video).map(({ lang }) => lang)).toEqual(['en', 'de', 'fr']);
  // The damaged file has the first text index, 2000, and the ASS file has 1000. Removing one entry
  // doesn't renumber the others, so the indexes stay valid through the loop.
  for (const index of [ENGLISH, GERMAN, 1000]) expect(await film.show(index, video)).toBe(false);
  expect(film.options(video)).toEqual([]);
});

test('a file without end is given up at once, and one that never comes when the film is left', async () => {
  const { film, video } = filmWith(file('english.srt', 'en'), file('german.srt', 'de'));
  // The answer never ends by itself, so show can settle only if the loading gives up.
  await setAnswer('/subtitles/english.srt', { endless: true, body: ' '.repeat(1_000_000) });
  expect(await film.show(ENGLISH, video)).toBe(false);
  await setAnswer('/subtitles/german.srt', { stall: 'headers' });
  const showing = film.show(GERMAN, video);
  film.clear(video);
  // True although nothing shows: leaving the film isn't a failure of the file.
  expect(await showing).toBe(true);
  expect(film.options(video)).toEqual([]);
});

test('tracks that an earlier stream left on the element are not the film’s', () => {
  const { film, video } = filmWith();
  // A script can't take such a track off the element again, so clear has to disable it and
  // remember it as an earlier one.
  const left = video.addTextTrack('subtitles', 'English', 'en');
  left.mode = 'showing';
  film.clear(video);
  expect(left.mode).toBe('disabled');
  video.addTextTrack('subtitles', 'Its own', 'en');
  expect(film.options(video).map(({ name }) => name)).toEqual(['Its own']);
});

// Greek, Cyrillic and Hebrew don't count as foreign, Japanese and Arabic do. The last case has
// such letters in a style's name, which is never drawn.
test.each([
  ['Dialogue: 0,0:00:00.00,0:00:01.00,Speech,,0,0,0,,Grüße, Ελλάδα, Привет, שלום ♪', false],
  ['Dialogue: 0,0:00:00.00,0:00:01.00,Speech,,0,0,0,,四時に', true],
  ['Dialogue: 0,0:00:00.00,0:00:01.00,Speech,,0,0,0,,مرحبا', true],
  ['Style: 黒体,Arial', false],
])('%s: letters of other fonts %s', (line, isForeign) => {
  expect(hasForeignLetters(`[Events]\n${line}\n`)).toBe(isForeign);
});

/**
 * Ways to end a quoted font name and append a style: a quote, a tag left unclosed, and a real form
 * feed or carriage return, which end a CSS string too. In the raw strings the backslash stands as
 * written; in the others it is doubled.
 */
const ATTACKS = [
  String.raw`{\fnx";background:url(ADDRESS);"}`,
  String.raw`{\fnx";background:url(ADDRESS);"`,
  `{\\fnx\f;background:url(ADDRESS);}`,
  `{\\fnx\r;background:url(ADDRESS);}`,
];

test('font names in a stranger’s file can’t make the page load anything', async () => {
  const { video } = filmWith();
  const overlay = document.createElement('div');
  document.body.append(overlay);
  const address = `${provider}/poster/2001.svg`;
  // The second style's name ends in a backslash, which would escape the closing quote put after
  // it.
  const styles = `Style: Bad,x";background:url(${address});",40,&H00FFFFFF,&H0,&H0,&H0,0,0,0,0,100,100,0,0,1,1,0,2,0,0,0,1
Style: Worse,x\\,40,&H00FFFFFF,&H0,&H0,&H0,0,0,0,0,100,100,0,0,1,1,0,2,0,0,0,1`;
  const lines = [...ATTACKS, '{\\rBad}', '{\\rWorse}'].map(
    (tags) => `Dialogue: 0,0:00:00.00,0:01:00.00,Bad,,0,0,0,,${tags.replace('ADDRESS', address)}四時 "so"`,
  );
  const format =
    'Format: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, Bold, Italic, Underline, StrikeOut, ScaleX, ScaleY, Spacing, Angle, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV, Encoding';
  const text = `[Script Info]\nPlayResX: 640\nPlayResY: 360\n[V4+ Styles]\n${format}\n${styles}\n[Events]
Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text\n${lines.join('\n')}\n`;
  const renderer = await createAssRenderer(text, video, overlay);
  const drawn = [...overlay.querySelectorAll<HTMLElement>('*')];
  // Text may be drawn as content or from a data attribute, so both are read. Without this check
  // the next one would pass on an empty overlay.
  expect(overlay.textContent + drawn.map(({ dataset }) => dataset.text ?? '').join('')).toContain('四時');
  expect(drawn.filter((element) => getComputedStyle(element).backgroundImage !== 'none')).toEqual([]);
  // Quotes in spoken text must survive; the cleaning is for font names.
  expect(withCleanFontNames(text)).toContain('四時 "so"');
  renderer.destroy();
  expect(overlay.querySelector('.ASS-dialogue')).toBeNull();
});
