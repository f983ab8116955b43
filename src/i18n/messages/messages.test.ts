/** The rules of all tables. */

import { expect, test } from 'vitest';
import { LOCALES, type LocaleId } from '../locales';
import { MESSAGES_EN, type MessageKey, type MessageTable, type PluralMessage } from './en';

interface Never {
  readonly pattern: RegExp;
  /**
   * Keys excused from this one pattern; the others still apply to them.
   */
  readonly except?: readonly MessageKey[];
}

interface Typography {
  /** How many texts rightly read as in English; one more was forgotten. */
  readonly asInEnglish: number;
  /**
   * Tested in addition to `EVERYWHERE`.
   */
  readonly never: readonly Never[];
}

/**
 * Refuses "50 %", for languages that write "50%".
 */
const PERCENT_APART: Never = { pattern: / %/ };
/**
 * The reverse: refuses "50%" and also "{n}%", since any character but a plain space before the
 * sign matches.
 */
const PERCENT_TIGHT: Never = { pattern: /[^ ]%/ };
const DASH: Never = { pattern: /[–—]/ };
const DASH_BUT_IN_RANGE: Never = { pattern: /[–—]/, except: ['liveCountries.az'] };
const WAITING: readonly MessageKey[] = [
  'catalog.subtitlesWaitProgress',
  'catalog.subtitlesWaitProgressNoTime',
];
const READING: readonly MessageKey[] = [
  'catalog.subtitlesReadingProgress',
  'catalog.subtitlesReadingProgressNoTime',
];

/**
 * These hold for English too. The first also refuses an empty text, the second wants the single
 * character … for three dots, and the third finds the start of a tag.
 */
const EVERYWHERE: readonly Never[] = [
  { pattern: /^$|^\s|\s$|[^\S ]| {2}/ }, // blanks at the ends, in pairs, or other than the plain one
  { pattern: /\.{3}/ },
  { pattern: /<\w/ },
];

/**
 * The type demands an entry for each new locale but English. Some patterns look for a missing
 * partner: the German one finds „ without a later “, and the Spanish one a question mark with no ¿
 * since the start or the previous question mark, as the second in "¿Salir? ¡Seguro?".
 */
const TYPOGRAPHY: Readonly<Record<Exclude<LocaleId, 'en'>, Typography>> = {
  de: {
    asInEnglish: 22,
    never: [{ pattern: /["”'’‚‘«»]|„[^“]*$/ }, PERCENT_TIGHT, DASH_BUT_IN_RANGE],
  },
  es: {
    asInEnglish: 21,
    never: [
      { pattern: /[„“”'’‘&]/ },
      { pattern: /[«»]/, except: ['genre.watchlistEmpty'] },
      { pattern: /(?:^|\?)[^¿?]*\?/ },
      PERCENT_TIGHT,
      DASH,
    ],
  },
  fr: {
    asInEnglish: 28,
    never: [
      { pattern: /["„“”&]|«(?! )|(?<! )»/ },
      { pattern: /[^ \d][:?!;](?!\/)/, except: ['live.idleFeeds', 'reminder.message', 'reminder.toast'] },
      {
        pattern: /'/,
        except: [
          'channel.sourceFailed',
          'channel.versionFailed',
          'epg.outdated',
          'catalog.like',
          'catalog.dislike',
          'catalog.disliked',
          'catalog.subtitlesNotNeeded',
          'subtitle.syncEarly',
          'subtitle.syncLate',
          'settings.tryDemoHint',
          'settings.aboutSubtitles',
          'settings.aboutWelcome',
          'settings.lastLoadFailed',
        ],
      },
      PERCENT_TIGHT,
      DASH,
    ],
  },
  it: {
    asInEnglish: 26,
    never: [
      { pattern: /["„&]| [:?!;]/ },
      { pattern: /[«»]/, except: ['genre.watchlistEmpty'] },
      {
        pattern: /'/,
        except: [
          'channel.versionFailed',
          'player.buttonRestart',
          'player.refusedVod',
          'settings.tryDemoHint',
          'settings.subtitleLanguageAdd',
          'parental.unlockedHint',
          'settings.lastLoadFailed',
          'catalog.hideVersionsHint',
        ],
      },
      { ...PERCENT_APART, except: READING },
      DASH,
    ],
  },
  'pt-BR': {
    asInEnglish: 19,
    never: [{ pattern: /["„'’‘«»]/ }, PERCENT_APART, DASH],
  },
  ru: {
    asInEnglish: 5,
    never: [
      { pattern: /["”'’‘іїєґ]/i },
      { pattern: /[„“]/, except: ['genre.watchlistEmpty'] },
      { ...PERCENT_TIGHT, except: WAITING },
      DASH_BUT_IN_RANGE,
    ],
  },
  uk: {
    asInEnglish: 5,
    never: [
      { pattern: /["”‘ыэъё]/i },
      { pattern: /[„“]/, except: ['genre.watchlistEmpty'] },
      { pattern: /'/, except: ['checklist.rank5', 'settings.cannotReach'] },
      { ...PERCENT_TIGHT, except: WAITING },
      DASH_BUT_IN_RANGE,
    ],
  },
  'zh-CN': {
    asInEnglish: 2,
    never: [
      { pattern: /"/, except: ['settings.channelCycleModeHint'] },
      { pattern: /['’„«»]/ },
      { pattern: /\p{Script=Han}[,.:;?!()]|[,;?!()]\p{Script=Han}/u },
      PERCENT_APART,
    ],
  },
};

const locales = Object.keys(LOCALES) as LocaleId[];
const keys = Object.keys(MESSAGES_EN) as (keyof MessageTable)[];

/**
 * A plural message counts as several texts, so each of its forms is checked.
 */
const formsOf = (message: string | PluralMessage): string[] =>
  typeof message === 'string' ? [message] : Object.values(message);
/**
 * Sorted, because a translation may put placeholders in another order. Repeated ones stay, so
 * using one twice where English has it once fails.
 */
const placeholdersOf = (text: string) => (text.match(/\{\w+\}/g) ?? []).sort();
/**
 * A key is listed once even if several forms match. Patterns must not have the g flag: `test`
 * would then start the next text where the last match ended and could miss one.
 */
const keysWith = (table: MessageTable, pattern: RegExp) =>
  keys.filter((key) => formsOf(table[key]).some((text) => pattern.test(text)));

// Every form is held against the first English form, so all forms of a plural, the English ones
// included, must have the same placeholders.
test.each(locales)('%s says with every text what English says', async (id) => {
  const table = await LOCALES[id].loadMessages();
  for (const key of keys) {
    for (const text of formsOf(table[key])) {
      expect(placeholdersOf(text), key).toEqual(placeholdersOf(formsOf(MESSAGES_EN[key])[0]!));
    }
  }
  // The same keys must have the ellipsis and the spaced dot as in English, in at least one form.
  expect(keysWith(table, /…/)).toEqual(keysWith(MESSAGES_EN, /…/));
  expect(keysWith(table, / · /)).toEqual(keysWith(MESSAGES_EN, / · /));
});

test.each(locales)('%s has a form for every number', async (id) => {
  const rules = new Intl.PluralRules(id);
  // Collects the categories of 0 to 199. Russian gives one, few and many there; 'other', which it
  // uses for fractions, has to be added by hand.
  const forms = new Set([...Array(200).keys()].map((count) => rules.select(count))).add('other');
  const table = await LOCALES[id].loadMessages();
  for (const key of keys) {
    const message = table[key];
    // The sets must be equal, so a form too many fails like a missing one.
    if (typeof message !== 'string') expect(Object.keys(message).sort(), key).toEqual([...forms].sort());
  }
});

test.each(locales)('%s is written as its readers write', async (id) => {
  const table = await LOCALES[id].loadMessages();
  // English is compared with itself below, hence all its keys count as the same, and it has no
  // patterns of its own.
  const { asInEnglish, never } = id === 'en' ? { asInEnglish: keys.length, never: [] } : TYPOGRAPHY[id];
  for (const { pattern, except = [] } of [...EVERYWHERE, ...never]) {
    const wrong = keysWith(table, pattern).filter((key) => !except.some((one) => one === key));
    expect(wrong, String(pattern)).toEqual([]);
  }
  // Serialised so that plural objects compare by content; their forms must stand in the same order
  // to count as equal.
  const same = keys.filter((key) => JSON.stringify(table[key]) === JSON.stringify(MESSAGES_EN[key]));
  // The count is exact: translating a text that used to match English fails as well, until
  // `asInEnglish` is lowered.
  expect(same).toHaveLength(asInEnglish);
});
