/*
 * Checks how copies are ranked, how well their sound suits the viewer, and what their buttons
 * show. The ranking cases go through rank, which turns short descriptions into full records and
 * gives back names, so each case states only what sets its copies apart. The other tests call the
 * functions directly with small inputs and share no changing state.
 */
import { expect, test } from 'vitest';
import { numberRanges } from '../../toolkit/number-ranges';
import { versionLabel, versionsCollapsed } from './version-buttons';
import { inHeldOrder, languageTier, rankVersions, type VersionInfo } from './version-ranking';
import { copies, facts } from './versions.fixture';

/** Copies by their names, each with what sets it apart. */
function rank(
  versions: Record<string, Partial<VersionInfo>>,
  originalLanguage = '',
  viewerLanguages = ['de', 'en'],
): string[] {
  const names = Object.keys(versions);
  // The defaults describe a copy of which nothing is known, and the case's own values are spread
  // last to win over them. The copies start in the order of the keys, on which the case of equal
  // ones depends.
  const infos = copies(...names).versions.map(
    (entry): VersionInfo => ({
      ...{ entry, facts: null, resolution: '', seasons: null, isUnavailable: false, isUhd: false },
      ...versions[entry.name],
    }),
  );
  return rankVersions(infos, { originalLanguage, viewerLanguages }).map(({ entry }) => entry.name);
}

const [german, english, french, silent] = [facts(['ger']), facts(['eng']), facts(['fre']), facts([])];

// Each row holds a title, the arguments of rank and the names expected, best first. In the HDR
// case, large comes before small by 8294400 pixels to 921600, read from the resolution text.
test.each<[string, Parameters<typeof rank>, string[]]>([
  [
    'the order of the viewer’s languages',
    [{ fr: { facts: french }, en: { facts: english }, de: { facts: german } }],
    ['de', 'en', 'fr'],
  ],
  ['the original one before', [{ de: { facts: german }, en: { facts: english } }, 'en'], ['en', 'de']],
  [
    'what the name says of a silent file',
    [{ 'FR - A': { facts: silent }, 'DE - A': { facts: silent }, fr: { facts: french } }, '', ['de']],
    ['DE - A', 'FR - A', 'fr'],
  ],
  ['one never read before one not understood', [{ fr: { facts: french }, a: {} }], ['a', 'fr']],
  [
    'what is gone last',
    [{ de: { facts: german, isUnavailable: true }, fr: { facts: french } }],
    ['fr', 'de'],
  ],
  [
    'all seasons before the better language, but only what is understood',
    [
      {
        de: { facts: german, seasons: [1] },
        en: { facts: english, seasons: [1, 2] },
        fr: { facts: french, seasons: [1, 2] },
      },
    ],
    ['en', 'de', 'fr'],
  ],
  ['4K while it is wanted', [{ de: { facts: german }, en: { facts: english, isUhd: true } }], ['en', 'de']],
  [
    'HDR, then the larger picture',
    [
      {
        small: { resolution: '1280x720 (720p)' },
        large: { resolution: '3840x2160 (4K)' },
        hdr: { facts: facts(['ger'], { hdr: true }) },
        sdr: { facts: german },
      },
      '',
      [],
    ],
    ['large', 'small', 'hdr', 'sdr'],
  ],
  [
    'by their names while nothing else is known',
    [{ 'AR - A': {}, A: {}, 'EN - A': {}, 'DE - A': {}, 'FR - A': {} }, 'fr'],
    ['FR - A', 'DE - A', 'EN - A', 'A', 'AR - A'],
  ],
  ['equal ones as they are', [{ b: {}, a: {} }], ['b', 'a']],
])('copies are ranked: %s', (_case, given, ranked) => expect(rank(...given)).toEqual(ranked));

// With two languages, an unread file gets 2. The first language gives 2 * 2 - 0 = 4 and the second
// 2 * 2 - 1 = 3, while a silent file named after one gets 2 + 0.5.
test.each([
  [german, '', 4],
  [english, '', 3],
  [french, 'de', -1],
  [null, 'fr', 2],
  [silent, 'de', 2.5],
  [silent, 'fr', 2],
  [silent, '', -1],
])('how well the sound suits', (known, named, tier) =>
  expect(languageTier(known, ['de', 'en'], named)).toBe(tier),
);

test('buttons keep their places, new ones come behind', () => {
  // Only the entry is read here, which is why the cast will do. Held places are 0 for id 3 and 1
  // for id 1; id 2 isn't held and gets 2, the length of the list.
  const infos = copies('a', 'b', 'c').versions.map((entry) => ({ entry }) as VersionInfo);
  expect(inHeldOrder(infos, ['3', '1']).map(({ entry }) => entry.id)).toEqual(['3', '1', '2']);
});

test('what stands on the buttons', () => {
  // A prefix ends at the dash; a name without one is cut after 24 characters.
  expect(['4K-DE - Dune', 'Dune.2021.MULTI.Bluray.REMUX'].map(versionLabel)).toEqual([
    '4K-DE',
    'Dune.2021.MULTI.Bluray.R',
  ]);
  expect([versionsCollapsed(7, false), versionsCollapsed(8, false), versionsCollapsed(8, true)]).toEqual([
    false,
    true,
    false,
  ]);
  expect([numberRanges([1, 2, 3, 5]), numberRanges([10, 2, 1]), numberRanges([])]).toEqual([
    '1–3, 5',
    '1–2, 10',
    '',
  ]);
});
