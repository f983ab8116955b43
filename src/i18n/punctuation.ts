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

const SECONDS: Partial<Record<LocaleId, string>> = { ru: ' с', uk: ' с', 'zh-CN': '秒' };

const DECIMAL_POINT: readonly LocaleId[] = ['en', 'zh-CN'];

/** Between a label and its value, with the blank that follows. */
export function colon(): string {
  return COLONS[currentLocale()] ?? ': ';
}

/** A number as its language writes it; `decimals` are always there. */
export function decimal(value: number, decimals: number): string {
  return value.toFixed(decimals).replace('.', DECIMAL_POINT.includes(currentLocale()) ? '.' : ',');
}

/** "10 s"; text, where the number has a sign or decimals of its own. */
export function inSeconds(seconds: number | string): string {
  return seconds + (SECONDS[currentLocale()] ?? ' s');
}

/** Names one after another, without an "and". */
export function listed(names: readonly string[]): string {
  return names.join(currentLocale() === 'zh-CN' ? '、' : ', ');
}

export function quoted(text: string): string {
  const [open, close] = QUOTES[currentLocale()] ?? ['“', '”'];
  return open + text + close;
}

export function percentage(percent: number): string {
  return `${percent}${PERCENT_APART.includes(currentLocale()) ? '\u00a0' : ''}%`;
}
