/** A subtitle file offered beside a film: the provider's own, one read out of a Matroska copy, or one found online. */

import { toIso6391 } from '../languages/iso-639';
import { fetchBytes } from '../net/fetch-text';
import { isAssSubtitleUrl } from './subtitle-text';

export interface SubtitleSidecar {
  /** The provider's; "mkv:" and the language; or the online search's. */
  id: string;
  /** May be empty, as the language. */
  name: string;
  lang: string;
  /** Empty when the text is given. */
  url: string;
  text?: string;
}

const TIMEOUT_MS = 30_000;
/** Far more than the lines of the longest film; a larger file is something else, and would hold up the picture. */
const MAX_TEXT_BYTES = 4 * 1024 * 1024;
/** ASS files may bring their fonts along. */
const MAX_ASS_BYTES = 64 * 1024 * 1024;

/** How old files write the letters of these languages; all others share one way. */
const OLD_ENCODINGS: Readonly<Record<string, string>> = {
  'windows-1250': 'bs cs hr hu pl ro sk sl sq',
  'windows-1251': 'be bg mk ru sr uk',
  'windows-1253': 'el',
  'windows-1254': 'tr',
  'windows-1255': 'he',
  'windows-1256': 'ar fa ur',
  'windows-1257': 'et lt lv',
  'windows-1258': 'vi',
  'windows-874': 'th',
  gb18030: 'zh',
  shift_jis: 'ja',
  'euc-kr': 'ko',
};

export async function sidecarText(
  { text, url, lang }: SubtitleSidecar,
  signal?: AbortSignal,
): Promise<string> {
  const maxBytes = isAssSubtitleUrl(url) ? MAX_ASS_BYTES : MAX_TEXT_BYTES;
  return text ?? decodeSubtitle(await fetchBytes(url, maxBytes, TIMEOUT_MS, signal), lang);
}

/** Files don't tell their encoding: what isn't Unicode is read as the language's old one. */
export function decodeSubtitle(bytes: ArrayBuffer, lang: string): string {
  const [first, second] = new Uint8Array(bytes);
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const code = toIso6391(lang);
    const old = Object.entries(OLD_ENCODINGS).find(([, languages]) => code && languages.includes(code));
    return new TextDecoder(old?.[0] ?? 'windows-1252').decode(bytes);
  }
}
