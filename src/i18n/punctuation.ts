/** Signs between texts that no message holds, as each language writes them. */

import type { LocaleId } from './locales';
import { currentLocale } from './translate';

const COLONS: Partial<Record<LocaleId, string>> = { fr: '\u00a0: ', 'zh-CN': '：' };

const QUOTES: Partial<Record<LocaleId, readonly [string, string]>> = {
  de: ['„', '“'],
  es: ['"', '"'],
  fr: ['«\u00a0', '\u00a0»'],
  ru: ['«', '»'],
  uk: ['«', '»'],
};

/** These set the sign apart from its number. */
const PERCENT_APART: readonly LocaleId[] = ['de', 'es', 'fr', 'ru', 'uk'];

const DECIMAL_POINT: readonly LocaleId[] = ['en', 'zh-CN'];

/** Between a label and its value, with the blank that follows. */
export function colon(): string {
  return COLONS[currentLocale()] ?? ': ';
}

/** Between a number and its tenths. */
export function decimalSign(): string {
  return DECIMAL_POINT.includes(currentLocale()) ? '.' : ',';
}

export function quoted(text: string): string {
  const [open, close] = QUOTES[currentLocale()] ?? ['“', '”'];
  return open + text + close;
}

export function percentage(percent: number): string {
  return `${percent}${PERCENT_APART.includes(currentLocale()) ? '\u00a0' : ''}%`;
}
