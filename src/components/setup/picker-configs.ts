/** The questions about countries, languages and the start, as checklists. The settings page asks them too. */

import type { MessageKey } from '../../i18n/messages/en';
import { currentLocale, translate, translatePlural } from '../../i18n/translate';
import { channelStore, type LiveRegion } from '../../services/channels/channel-store';
import { homeCountry } from '../../services/channels/countries';
import { regionLabel } from '../../services/channels/group-label';
import { languageLabel } from '../../services/languages/language-names';
import { cachedLanguagePickerOptions, TOP_LANGUAGES } from '../../services/languages/language-picker';
import type { StartupSection } from '../../services/storage/settings/live-settings';
import { StorageService } from '../../services/storage/storage-service';
import type { ChecklistConfig, ChecklistItem, ChecklistOption } from '../toolkit/checklist-picker';

/** The main language of each country, by ISO 3166 alpha-2 code, written as "language: countries". */
const LANGUAGES = `
  da: DK; sv: SE; no: NO; fi: FI; is: IS; de: DE AT CH; fr: FR; nl: BE NL; it: IT;
  es: ES MX AR CO CL PE VE; pt: PT BR; pl: PL; cs: CZ; sk: SK; hu: HU; ro: RO; bg: BG; el: GR CY; tr: TR;
  ru: RU; uk: UA; hr: HR; sr: RS; sl: SI; bs: BA; sq: AL; mk: MK; et: EE; lv: LV; lt: LT;
  en: GB US IE AU NZ CA; ja: JP; ko: KR; he: IL; th: TH; vi: VN; hi: IN; ur: PK; fa: IR;
  zh-CN: CN; zh-TW: TW HK; id: ID; ms: MY; tl: PH; ar: SA AE EG MA DZ TN IQ JO LB KW QA;
  hy: AM; ka: GE; az: AZ; kk: KZ; uz: UZ`;

/**
 * Turned round to look up by country: the row "de: DE AT CH" becomes DE, AT and CH, each pointing
 * to de. A country listed twice would keep its last language.
 */
const COUNTRY_LANGUAGES: ReadonlyMap<string, string> = new Map(
  LANGUAGES.split(';').flatMap((row) => {
    const [language = '', countries = ''] = row.trim().split(': ');
    return countries.split(' ').map((country): [string, string] => [country, language]);
  }),
);

/** A question without what follows from its answer. */
export type PickerConfig = Omit<ChecklistConfig, 'onDone' | 'onSkip' | 'onBack'>;

const POPULAR_COUNTRIES = 10;
/**
 * Cuts the preselection and also goes to the picker as its max, so the two agree.
 */
const MAX_SUBTITLE_LANGUAGES = 5;

const START_SECTION_LABELS: Record<StartupSection, MessageKey> = {
  live: 'nav.live',
  epg: 'nav.epg',
  movies: 'nav.movies',
  series: 'nav.series',
};

/** @param chosen region ids, or null for all */
export function liveCountriesPickerConfig(chosen: readonly string[] | null): PickerConfig {
  // A null gives an empty set, so no country is moved up as a chosen one, while the picker itself
  // still receives the null.
  return {
    title: translate('liveCountries.title'),
    hint: translate('liveCountries.hint'),
    options: countryOptions(new Set(chosen)),
    chosen,
    allLabel: translate('liveCountries.all'),
    doneLabel: translate('liveCountries.done'),
  };
}

/** The languages in the order in which they should be tried. */
export function subtitleLanguagesPickerConfig(): PickerConfig {
  const priority = StorageService.getSubtitleLanguagePriority();
  const home = homeLanguage();
  // A home language that is missing goes to the front, one already listed keeps its rank, and an
  // unknown one ('') changes nothing. With de at home, en and fr become de, en, fr; of five saved
  // languages the last then drops out.
  const chosen = (!home || priority.includes(home) ? priority : [home, ...priority]).slice(
    0,
    MAX_SUBTITLE_LANGUAGES,
  );
  return {
    title: translate('setup.subtitlesTitle'),
    hint: translate('setup.subtitlesHint'),
    options: languageOptions(chosen),
    chosen,
    max: MAX_SUBTITLE_LANGUAGES,
    ranked: true,
    doneLabel: translate('liveCountries.done'),
  };
}

export function audioLanguagesPickerConfig(): PickerConfig {
  // Only a missing audio setting falls back to the subtitle languages; a saved empty list stays
  // empty. Nothing is cut, as this question sets no max.
  const chosen = StorageService.getAudioLanguages() ?? StorageService.getSubtitleLanguagePriority();
  return {
    title: translate('setup.audioTitle'),
    hint: translate('setup.audioHint'),
    options: languageOptions(chosen),
    chosen,
    ranked: true,
    doneLabel: translate('liveCountries.done'),
  };
}

export function startSectionPickerConfig(sections: readonly StartupSection[]): PickerConfig {
  return {
    title: translate('settings.startupSection'),
    hint: translate('setup.startHint'),
    options: sections.map((value) => ({ value, label: translate(START_SECTION_LABELS[value]) })),
    chosen: [StorageService.getStartupSection()],
    single: true,
    doneLabel: translate('liveCountries.done'),
  };
}

/** The languages a viewer is likely to want, the chosen ones first; then all of them by letter. */
export function languageOptions(chosen: readonly string[]): ChecklistItem[] {
  // A Set keeps the first place of a repeated value, so the order of the sources is the ranking:
  // with fr chosen and de at home, fr comes before de, and neither is repeated further down this
  // part.
  const top = new Set([...chosen, homeLanguage(), ...liveCountryLanguages(), ...TOP_LANGUAGES]);
  // Comes from a home country or region without a known language, and would become a row of its
  // own.
  top.delete('');
  const titles = { top: translate('settings.languagesTop'), az: translate('settings.languagesAZ') };
  const rows = cachedLanguagePickerOptions(titles);
  // The heading is found by its text, so it must be the title passed in above. What stands before
  // it is replaced by the part built here; slice copies, which leaves the cached rows untouched.
  const az = rows.findIndex((row) => 'section' in row && row.section === titles.az);
  return [
    { section: titles.top },
    ...[...top].map((value) => ({ value, label: languageLabel(value) })),
    ...rows.slice(az),
  ];
}

function homeLanguage(): string {
  return COUNTRY_LANGUAGES.get(homeCountry()) ?? '';
}

/**
 * The setting holds region ids, so each goes through the store's regions to a country and then to
 * a language. A region that is gone or has no country gives '', and two regions may give the same
 * language; languageOptions drops blanks and repeats.
 */
function liveCountryLanguages(): string[] {
  const regions = new Map(channelStore.getLiveRegions().map(({ region, country }) => [region, country]));
  const chosen = StorageService.getLiveCountries() ?? [];
  return chosen.map((region) => COUNTRY_LANGUAGES.get(regions.get(region) ?? '') ?? '');
}

interface CountryRow extends ChecklistOption {
  country: string;
  channels: number;
}

function countryOptions(chosen: ReadonlySet<string>): ChecklistItem[] {
  const home = homeCountry();
  const rows = channelStore.getLiveRegions(home).map(countryRow);
  const countries = rows.filter(({ country }) => country);
  const others = rows.filter(({ country }) => !country);

  const isNear = ({ country, value }: CountryRow) => country === home || chosen.has(value);
  const near = countries.filter(isNear);
  const bySize = countries.filter((row) => !isNear(row)).sort((a, b) => b.channels - a.channels);
  // With 3 near countries the 7 largest others are added; with 12 near ones all 12 stay and none
  // is added. Without Math.max the end would be -2, and slice would take all but the last two.
  const popular = [...near, ...bySize.slice(0, Math.max(0, POPULAR_COUNTRIES - near.length))];

  const options: ChecklistItem[] = [];
  // The short list appears only if it leaves some country out. Its rows are repeated in the list
  // by letter, which is complete either way.
  if (countries.length > popular.length) {
    options.push({ section: translate('liveCountries.popular') }, ...popular.map(optionOf));
    options.push({ section: translate('liveCountries.az') });
  }
  options.push(...byLetter(countries));
  if (others.length > 0) {
    options.push({ section: translate('liveCountries.other') }, ...others.map(optionOf));
  }
  return options;
}

function countryRow(region: LiveRegion): CountryRow {
  return {
    value: region.region,
    label: regionLabel(region),
    meta: translatePlural('channel.count', region.channelCount),
    country: region.country,
    channels: region.channelCount,
  };
}

function byLetter(rows: readonly CountryRow[]): ChecklistItem[] {
  const items: ChecklistItem[] = [];
  let letter = '';
  for (const row of [...rows].sort((a, b) => a.label.localeCompare(b.label, currentLocale()))) {
    const first = headingLetter(row.label);
    if (first && first !== letter) items.push({ section: first });
    // A row without a heading letter resets this, so the row after it gets a heading even if that
    // letter had one before.
    letter = first;
    items.push(optionOf(row));
  }
  return items;
}

/** Österreich stands among the O where the language sorts it there. Empty in a writing without letters. */
function headingLetter(name: string): string {
  const first = name.charAt(0).toUpperCase();
  // Decomposed, Ö is an O followed by a combining mark, so the first unit is the plain letter.
  const plain = first.normalize('NFD').charAt(0);
  // At base sensitivity German treats Ö as O and puts it under O; Swedish keeps them apart, and Ö
  // gets its own heading.
  const isSame = first.localeCompare(plain, currentLocale(), { sensitivity: 'base' }) === 0;
  // Digits and writings without capitals are the same in both cases and give no heading.
  return first === first.toLowerCase() ? '' : isSame ? plain : first;
}

function optionOf({ value, label, meta }: CountryRow): ChecklistOption {
  return { value, label, meta };
}
