/** What a provider's channel name says: the station, and which version of it this is. */
import { COUNTRY_NAMES } from '../../config/country-names';

export interface ChannelNameParts {
  /** The name without country prefix and quality words. */
  displayName: string;
  /** What all versions of one station share: market and compact name; '' for a name without letters and digits. */
  groupKey: string;
  /** Short text that tells the version apart; never empty. */
  versionLabel: string;
  prefix: string;
  /** Two lower-case letters of the country package, or ''. */
  market: string;
  /** The words of the name behind `groupKey`, separated by spaces. */
  keyWords: string;
}

export const MAX_VERSION_LABEL = 28;

const SUPERSCRIPTS = 'ᴬᴮᶜᴰᴱꜰᴳᴴᴵᴶᴷᴸᴹᴺᴼᴾꟴᴿꜱᵀᵁⱽᵂᵃᵇᵈᵉᶠᵍʰⁱʲᵏˡᵐⁿᵒᵖʳˢᵗᵘᵛʷˣʸᶻ⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁄';
const SUPERSCRIPT_LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWabdefghijklmnoprstuvwxyz0123456789+-/';
const SUPERSCRIPT_FOLDS = new Map(
  [...SUPERSCRIPTS].map((letter, i) => [letter, SUPERSCRIPT_LETTERS.charAt(i)]),
);
const SUPERSCRIPT = new RegExp(`[${SUPERSCRIPTS}]`, 'g');

const CHANNEL_QUALITY_TAGS = new Set(
  (
    'HD FHD SD UHD 4K 8K RAW ULTRA VIP IP SYN HEVC HDR H265 H264 DOLBY AUDIO PLUS LQ HQ SQ NM BR BAJA ONLY LIVE ' +
    'PPV PREMIUM PLAY'
  ).split(' '),
);

/** Quality words that are also a part of names, as in "Rai Premium". */
const NAME_WORDS = new Set(['PLUS', 'PREMIUM', 'PLAY', 'LIVE']);

/** As in "UK: BBC One" and "UK : BBC One"; the colon of "STVR :24" belongs to the name. */
const NAME_PREFIX = /^([A-Za-z0-9+]{1,12})(?::|\s+:\s)\s*/;
/** As in "UK| BBC One" and "|UK| BBC One"; only for country codes. */
const BAR_PREFIX = /^\s*\|?\s*([A-Za-z]{2,3})\s*\|\s*/;
/** What public lists say about a stream, and not about the station: in brackets, or by circled letters. */
const STREAM_NOTE = /[[(]\s*(?:not 24\/7|geo-?blocked)\s*[\])]|[Ⓐ-ⓩ]+/gi;
const PICTURE_SIZE = /[[(]\s*([0-9]{3,4}[pi])\s*[\])]/gi;
const DECORATIONS = '#=*~_-★●▬━─';
const SHORT_NUMBER = /^[0-9]{1,4}$/;

/** ASCII without bars, in words with one space between them: most names, which need no work. */
const PLAIN_TEXT = /^[!-{}~]+(?: [!-{}~]+)*$/;

/** Plain letters for superscript ones, and spaces for bars and bullets. */
export function normalizeChannelText(text: string): string {
  if (PLAIN_TEXT.test(text)) return text;
  return text
    .replace(SUPERSCRIPT, (letter) => SUPERSCRIPT_FOLDS.get(letter) ?? letter)
    .replace(/[|·•◉\s]+/g, ' ')
    .trim();
}

/** True for a decorated heading such as "#### SPORT ####" that providers put between their channels. */
export function isSeparatorName(name: string): boolean {
  const text = name.trim();
  const decoration = text.charAt(0).repeat(2);
  return (
    DECORATIONS.includes(text.charAt(0)) &&
    text.startsWith(decoration) &&
    text.endsWith(decoration) &&
    text.slice(2, -2).trim() !== ''
  );
}

/** @param areNamed words such as "Premium" belong to the station's name here */
export function parseChannelName(name: string, group = '', areNamed = false): ChannelNameParts {
  const { prefixName, body, text } = splitPrefix(name);
  const sizes: string[] = [];
  const words = tokenizeChannelName(/[[(Ⓐ-ⓩ]/.test(body) ? takeNotes(body, sizes) : body);
  const version = [...takeVersionWords(words, areNamed), ...sizes].join(' ');
  const displayName = joinCallSigns(words);
  const keywords = channelKeywords(words);
  const fallbackName = text || name.trim();
  const compactKey = displayName ? keywords.join('') : plainLetters(fallbackName);
  const market = channelMarket(prefixName, group);
  return {
    displayName: displayName || fallbackName,
    groupKey: market && compactKey ? `${market}:${compactKey}` : compactKey,
    versionLabel: versionLabel(prefixName, version),
    prefix: prefixName,
    market,
    keyWords: keywords.join(' '),
  };
}

function splitPrefix(name: string): { prefixName: string; body: string; text: string } {
  const [bar = '', country = ''] = (name.includes('|') && BAR_PREFIX.exec(name)) || [];
  if (country && isCountryCode(country.toUpperCase()) && bar.length < name.length) {
    const body = normalizeChannelText(name.slice(bar.length));
    return { prefixName: country.toUpperCase(), body, text: body };
  }
  const text = normalizeChannelText(name);
  const [prefix = '', prefixName = ''] = NAME_PREFIX.exec(text) ?? [];
  return { prefixName: prefixName.toUpperCase(), body: text.slice(prefix.length), text };
}

function isCountryCode(code: string): boolean {
  return code === 'UK' || code === 'USA' || Object.hasOwn(COUNTRY_NAMES, code);
}

/** The name without what it says about the stream; the picture sizes go to `sizes`. */
function takeNotes(name: string, sizes: string[]): string {
  return name.replace(STREAM_NOTE, ' ').replace(PICTURE_SIZE, (_, size: string) => {
    sizes.push(size.toUpperCase());
    return ' ';
  });
}

/** The words of a name in the form in which different spellings agree. */
function channelKeywords(words: readonly string[]): string[] {
  return words.map((word) => word.split('+').map(keywordPart).join('plus')).filter((word) => word !== '');
}

/** Letters and digits of every script in lower case, Latin ones without accents. */
function plainLetters(text: string): string {
  const lower = text.toLowerCase();
  if (!/[^\0-\x7f]/.test(lower)) return lower.replace(/[^a-z0-9]+/g, '');
  return lower
    .normalize('NFD')
    .replace(/([a-z0-9])\p{M}+/gu, '$1')
    .normalize('NFC')
    .replace(/[^\p{L}\p{M}\p{N}]\p{M}*|^\p{M}+/gu, '');
}

/** True when the label of a version has a word that may be a part of the station's name instead. */
export function hasNameWord(label: string): boolean {
  return /PL|PR|LI/.test(label) && label.split(' ').some((word) => NAME_WORDS.has(word));
}

function isChannelQualityTag(word: string): boolean {
  return CHANNEL_QUALITY_TAGS.has(word.toUpperCase()) || /^(?:[0-9]{3,4}p|(?:[0-9]{2,3})?fps)$/i.test(word);
}

/** Drops the plural, so that "Sports" and "Sport" are one. */
function keywordPart(part: string): string {
  const word = plainLetters(part);
  return /^[a-z]{2,}[a-rt-z]s$/.test(word) ? word.slice(0, -1) : word;
}

function tokenizeChannelName(text: string): string[] {
  return text.split(/[\s_/\-·•|()[\]{}]+/).filter((word) => word !== '');
}

/** Removes the quality words at the end of a name and returns them. The first word is never one of them. */
function takeVersionWords(words: string[], areNamed: boolean): string[] {
  // "50 fps" is quality as a whole.
  const isTag = (word: string) =>
    isChannelQualityTag(word) && !(areNamed && NAME_WORDS.has(word.toUpperCase()));
  const isQuality = (at: number) =>
    isTag(words[at]!) || (/^[0-9]{2,3}$/.test(words[at]!) && /^fps$/i.test(words[at + 1] ?? ''));
  const isNumber = (at: number) => SHORT_NUMBER.test(words[at]!) && !isQuality(at);

  let start = words.length;
  while (start > 1 && (isQuality(start - 1) || isNumber(start - 1) || words[start - 1] === '&')) start--;
  while (start < words.length && isNumber(start)) start++; // the number of "Sky Sports 1 HD" is its name's
  const hasQuality = words.slice(start).some(isTag);
  if (!hasQuality) return [];
  return words
    .splice(start)
    .filter((word) => word !== '&')
    .map((word) => word.toUpperCase());
}

/** The words as one text, with short call signs and their number in one piece: "TF 1" is "TF1". */
function joinCallSigns(words: readonly string[]): string {
  const joined: string[] = [];
  let previous = '';
  for (const word of words) {
    if (/^[0-9]+[A-Za-z]?$/.test(word) && /^[A-Za-z]{1,3}$/.test(previous))
      joined.push(`${joined.pop()}${word}`);
    else joined.push(word);
    previous = word;
  }
  return joined.join(' ');
}

/** The country package, by a prefix of the name or of the group. */
function channelMarket(prefix: string, group: string): string {
  if (/^[A-Z]{2}$/.test(prefix)) return prefix.toLowerCase();
  return /^([A-Za-z]{2})\s*\|/.exec(group.trim())?.[1]?.toLowerCase() ?? '';
}

/** A package such as "VIP" tells versions apart, a country doesn't. */
function versionLabel(prefix: string, version: string): string {
  const isCountry = /^[A-Z]{2}$/.test(prefix);
  const label = version && isCountry ? version : [prefix, version].filter(Boolean).join(' ');
  return (label || 'Default').slice(0, MAX_VERSION_LABEL);
}
