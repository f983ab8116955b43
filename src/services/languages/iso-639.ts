/** ISO 639 language codes: the two-letter ones, and the three-letter ones that media carry instead. */
import ISO6391 from 'iso-639-1';

/** Each bibliographic three-letter code with its two-letter one. */
const BIBLIOGRAPHIC = `
  aar:aa abk:ab ave:ae afr:af aka:ak amh:am arg:an ara:ar asm:as ava:av aym:ay aze:az
  bak:ba bel:be bul:bg bih:bh bis:bi bam:bm ben:bn tib:bo bre:br bos:bs cat:ca che:ce
  cha:ch cos:co cre:cr cze:cs chu:cu chv:cv wel:cy dan:da ger:de div:dv dzo:dz ewe:ee
  gre:el eng:en epo:eo spa:es est:et baq:eu per:fa ful:ff fin:fi fij:fj fao:fo fre:fr
  fry:fy gle:ga gla:gd glg:gl grn:gn guj:gu glv:gv hau:ha heb:he hin:hi hmo:ho hrv:hr
  hat:ht hun:hu arm:hy her:hz ina:ia ind:id ile:ie ibo:ig iii:ii ipk:ik ido:io ice:is
  ita:it iku:iu jpn:ja jav:jv geo:ka kon:kg kik:ki kua:kj kaz:kk kal:kl khm:km kan:kn
  kor:ko kau:kr kas:ks kur:ku kom:kv cor:kw kir:ky lat:la ltz:lb lug:lg lim:li lin:ln
  lao:lo lit:lt lub:lu lav:lv mlg:mg mah:mh mao:mi mac:mk mal:ml mon:mn mar:mr may:ms
  mlt:mt bur:my nau:na nob:nb nde:nd nep:ne ndo:ng dut:nl nno:nn nor:no nbl:nr nav:nv
  nya:ny oci:oc oji:oj orm:om ori:or oss:os pan:pa pli:pi pol:pl pus:ps por:pt que:qu
  roh:rm run:rn rum:ro rus:ru kin:rw san:sa srd:sc snd:sd sme:se sag:sg sin:si slo:sk
  slv:sl smo:sm sna:sn som:so alb:sq srp:sr ssw:ss sot:st sun:su swe:sv swa:sw tam:ta
  tel:te tgk:tg tha:th tir:ti tuk:tk tgl:tl tsn:tn ton:to tur:tr tso:ts tat:tt twi:tw
  tah:ty uig:ug ukr:uk urd:ur uzb:uz ven:ve vie:vi vol:vo wln:wa wol:wo xho:xh yid:yi
  yor:yo zha:za chi:zh zul:zu`;

/** The terminological codes where they differ. */
const TERMINOLOGICAL = `
  sqi:sq hye:hy eus:eu mya:my zho:zh ces:cs nld:nl fra:fr kat:ka deu:de
  ell:el isl:is mkd:mk mri:mi msa:ms fas:fa ron:ro slk:sk bod:bo cym:cy`;

const ISO_639_2_TO_1 = new Map(
  `${BIBLIOGRAPHIC} ${TERMINOLOGICAL}`
    .trim()
    .split(/\s+/)
    .map((row) => row.split(':') as [string, string]),
);

/** All two-letter codes, in alphabetical order. */
export const ISO_639_1_CODES: readonly string[] = ISO6391.getAllCodes();

/** A code's name in English, or ''. */
export function englishLanguageName(code: string): string {
  return ISO6391.getName(code);
}

/** A code's name in the language itself, or ''. */
export function nativeLanguageName(code: string): string {
  return ISO6391.getNativeName(code);
}

/** The two-letter code of a language tag in any usual form ("ger", "pt-BR", "EN"), or ''. */
export function toIso6391(tag: string): string {
  const code = tag.toLowerCase().trim().split(/[-_]/, 1)[0] ?? '';
  return code.length === 2 ? code : (ISO_639_2_TO_1.get(code) ?? '');
}

/** The two-letter codes of language tags, each once; what is no language is left out. */
export function languageCodes(tags: readonly string[]): string[] {
  return [...new Set(tags.map(toIso6391).filter(Boolean))];
}

/** The film database's own code for Chinese is "cn"; every other code stays. */
export function canonicalLanguage(code: string): string {
  return code === 'cn' ? 'zh' : code;
}
