/** Which country a text, a code or a locale names, and which one the viewer is in. Codes are alpha-2. */
import { COUNTRY_NAMES } from '../../config/country-names';
import { platform } from '../../platform/platform';

/** Names in other languages and spellings, in upper case. */
const COUNTRY_ALIASES: Readonly<Record<string, string>> = {
  UK: 'GB',
  'GREAT BRITAIN': 'GB',
  ENGLAND: 'GB',
  USA: 'US',
  AMERICA: 'US',
  'CZECH REPUBLIC': 'CZ',
  BOSNIA: 'BA',
  HOLLAND: 'NL',
  NEDERLAND: 'NL',
  DEUTSCHLAND: 'DE',
  DANMARK: 'DK',
  SVERIGE: 'SE',
  NORGE: 'NO',
  SUOMI: 'FI',
  ESPAÑA: 'ES',
  ESPANA: 'ES',
  ITALIA: 'IT',
  POLSKA: 'PL',
  TURKEY: 'TR',
  TÜRKIYE: 'TR',
  TURKIYE: 'TR',
  KOREA: 'KR',
  HONGKONG: 'HK',
  MACEDONIA: 'MK',
  ÖSTERREICH: 'AT',
  SCHWEIZ: 'CH',
  SUISSE: 'CH',
  BELGIQUE: 'BE',
  BRASIL: 'BR',
  MÉXICO: 'MX',
  ΕΛΛΑΔΑ: 'GR',
  ΕΛΛΗΝΙΚΑ: 'GR',
  HRVATSKA: 'HR',
  SRBIJA: 'RS',
  ROMÂNIA: 'RO',
  MAGYARORSZÁG: 'HU',
  PHILIPINES: 'PH',
  KAZACHSTAN: 'KZ',
};

/** The home of each language that has one. */
const LANGUAGE_COUNTRIES: Readonly<Record<string, string>> = {
  da: 'DK',
  sv: 'SE',
  nb: 'NO',
  nn: 'NO',
  no: 'NO',
  fi: 'FI',
  is: 'IS',
  de: 'DE',
  fr: 'FR',
  it: 'IT',
  es: 'ES',
  pt: 'PT',
  nl: 'NL',
  pl: 'PL',
  cs: 'CZ',
  sk: 'SK',
  hu: 'HU',
  ro: 'RO',
  bg: 'BG',
  el: 'GR',
  tr: 'TR',
  ru: 'RU',
  uk: 'UA',
  hr: 'HR',
  sr: 'RS',
  sl: 'SI',
  et: 'EE',
  lv: 'LV',
  lt: 'LT',
  ja: 'JP',
  ko: 'KR',
  he: 'IL',
  th: 'TH',
  vi: 'VN',
};

const ALPHA_3 = `
  AND:AD ARE:AE AFG:AF ALB:AL ARM:AM AGO:AO ARG:AR AUT:AT AUS:AU AZE:AZ BIH:BA BGD:BD BEL:BE BGR:BG BHR:BH
  BOL:BO BRA:BR BLR:BY CAN:CA CHE:CH CHL:CL CHN:CN COL:CO CRI:CR CUB:CU CYP:CY CZE:CZ DEU:DE DNK:DK DOM:DO
  DZA:DZ ECU:EC EST:EE EGY:EG ESP:ES ETH:ET FIN:FI FRA:FR GBR:GB GEO:GE GHA:GH GRC:GR GTM:GT HKG:HK HND:HN
  HRV:HR HTI:HT HUN:HU IDN:ID IRL:IE ISR:IL IND:IN IRQ:IQ IRN:IR ISL:IS ITA:IT JAM:JM JOR:JO JPN:JP KEN:KE
  KOR:KR KWT:KW KAZ:KZ LBN:LB LKA:LK LTU:LT LUX:LU LVA:LV LBY:LY MAR:MA MDA:MD MNE:ME MKD:MK MLT:MT MEX:MX
  MYS:MY NGA:NG NIC:NI NLD:NL NOR:NO NPL:NP NZL:NZ OMN:OM PAN:PA PER:PE PHL:PH PAK:PK POL:PL PRI:PR PSE:PS
  PRT:PT PRY:PY QAT:QA ROU:RO SRB:RS RUS:RU SAU:SA SWE:SE SGP:SG SVN:SI SVK:SK SEN:SN SOM:SO SUR:SR SLV:SV
  SYR:SY THA:TH TUN:TN TUR:TR TWN:TW TZA:TZ UKR:UA UGA:UG USA:US URY:UY UZB:UZ VEN:VE VNM:VN YEM:YE ZAF:ZA`;

/** Every upper-case name of a country with its code, the longest first. */
const COUNTRY_WORDS: readonly (readonly [name: string, code: string])[] = [
  ...Object.entries(COUNTRY_NAMES).map(([code, name]) => [name.toUpperCase(), code] as const),
  ...Object.entries(COUNTRY_ALIASES),
].sort(([a], [b]) => b.length - a.length);

const COUNTRY_BY_NAME = new Map(COUNTRY_WORDS);
/** Of the longest name: "UNITED ARAB EMIRATES". */
const MAX_NAME_WORDS = 3;

/** Up to this length a name may as well be something else. */
const MAX_DOUBTFUL_NAME = 3;

/** The countries an upper-case group name speaks of, the one with the longest name first. */
export function countriesInText(text: string): string[] {
  const words = text.split(/[\s\d/|&+_.,:;!?()[\]{}'"#*~@^%=<>\\-]+/);
  const named = new Set<string>();
  for (let start = 0; start < words.length; start++) {
    for (let end = start + 1; end <= start + MAX_NAME_WORDS; end++) {
      const name = words.slice(start, end).join(' ');
      if (COUNTRY_BY_NAME.has(name)) named.add(name);
    }
  }
  if (!named.size) return []; // as for most groups
  return [...new Set(COUNTRY_WORDS.flatMap(([name, code]) => (named.has(name) ? code : [])))];
}

/** The country an upper-case group name is the name of, or ''. */
export function countryOfWholeName(name: string): string {
  return name.length > MAX_DOUBTFUL_NAME ? (COUNTRY_BY_NAME.get(name) ?? '') : '';
}

/** The country whose English or own name a text is, of all there are; or ''. Both together are "日本 / Japan". */
export function countryOfPlainName(text: string): string {
  const name = text
    .replace(/^[^/a-z]+\/|\/[^/a-z]+$/i, '')
    .trim()
    .toUpperCase();
  return COUNTRY_BY_NAME.get(name) ?? allCountries().get(name) ?? '';
}

let everyCountry: Map<string, string> | null = null;

function allCountries(): Map<string, string> {
  if (everyCountry) return everyCountry;
  everyCountry = new Map();
  const names = new Intl.DisplayNames(['en'], { type: 'region', fallback: 'none' });
  const letters = Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZ');
  for (const code of letters.flatMap((first) => letters.map((second) => first + second))) {
    const name = names.of(code);
    if (name) everyCountry.set(name.toUpperCase(), code);
  }
  return everyCountry;
}

/** True when an upper-case text is one of the country's names. */
export function isNameOfCountry(name: string, code: string): boolean {
  return code !== '' && COUNTRY_BY_NAME.get(name) === code;
}

/** The country of a locale tag: its region, else the home of its language, else ''. */
export function countryFromLocale(tag: string): string {
  const [language = '', ...subtags] = tag.split(/[-_]/);
  const region = subtags.find((subtag) => /^[A-Za-z]{2}$/.test(subtag));
  return region?.toUpperCase() ?? LANGUAGE_COUNTRIES[language.toLowerCase()] ?? '';
}

export function alpha2FromAlpha3(code: string): string {
  const at = code.length === 3 ? ALPHA_3.indexOf(`${code.toUpperCase()}:`) : -1;
  return at < 0 ? '' : ALPHA_3.slice(at + 4, at + 6);
}

/** The viewer's country by the host, else by the interface language; '' when neither tells. */
export function homeCountry(): string {
  return alpha2FromAlpha3(platform.countryAlpha3()) || countryFromLocale(navigator.language);
}
