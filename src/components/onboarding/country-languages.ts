/** The main language of each country, by ISO 3166 alpha-2 code. */

/** "language: countries" */
const TABLE = `
  da: DK; sv: SE; no: NO; fi: FI; is: IS; de: DE AT CH; fr: FR; nl: BE NL; it: IT;
  es: ES MX AR CO CL PE VE; pt: PT BR; pl: PL; cs: CZ; sk: SK; hu: HU; ro: RO; bg: BG; el: GR CY; tr: TR;
  ru: RU; uk: UA; hr: HR; sr: RS; sl: SI; bs: BA; sq: AL; mk: MK; et: EE; lv: LV; lt: LT;
  en: GB US IE AU NZ CA; ja: JP; ko: KR; he: IL; th: TH; vi: VN; hi: IN; ur: PK; fa: IR;
  zh-CN: CN; zh-TW: TW HK; id: ID; ms: MY; tl: PH; ar: SA AE EG MA DZ TN IQ JO LB KW QA;
  hy: AM; ka: GE; az: AZ; kk: KZ; uz: UZ`;

/**
 * Turns the table round, from languages to countries: "de: DE AT CH" yields DE, AT and CH, each
 * paired with "de". A country written twice would keep its last language, and one not listed gives
 * undefined.
 */
export const COUNTRY_LANGUAGES: ReadonlyMap<string, string> = new Map(
  TABLE.split(';').flatMap((row) => {
    // Trimming removes the line breaks and indents around rows.
    const [language = '', countries = ''] = row.trim().split(': ');
    return countries.split(' ').map((country): [string, string] => [country, language]);
  }),
);
