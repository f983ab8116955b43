/** The texts of the interface in its current language. */

import { DEFAULT_LOCALE, LOCALES, type LocaleId, type LocalePreference, resolveLocale } from './locales';
import type { MessageKey, PluralMessage, PluralMessageKey } from './messages/en';
import { isPseudoLocale, pseudoLocalize } from './pseudo-locale';

export type MessageParams = Readonly<Record<string, string | number>>;

const PSEUDO_LANGUAGE_TAG = 'en-XA';

let locale: LocaleId = DEFAULT_LOCALE;
const pluralRules = new Map<LocaleId, Intl.PluralRules>();

export function currentLocale(): LocaleId {
  return locale;
}

export function setLocale(id: LocaleId): void {
  locale = id;
  document.documentElement.lang = isPseudoLocale() ? PSEUDO_LANGUAGE_TAG : id;
}

export function applyLocalePreference(preference: LocalePreference): void {
  setLocale(resolveLocale(preference));
}

/** Without parameters the text comes back as it is, placeholders included. */
export function translate(key: MessageKey, params?: MessageParams): string {
  const text: string | undefined = LOCALES[textLocale()].messages[key];
  const template = asShown(text ?? key);
  return params ? formatMessage(template, params) : template;
}

/** The form for `count`, which is also a parameter of the text. */
export function translatePlural(key: PluralMessageKey, count: number, params?: MessageParams): string {
  const message: PluralMessage | undefined = LOCALES[textLocale()].messages[key];
  const form = message ? pluralForm(message, pluralRulesOf(textLocale()).select(count)) : key;
  return formatMessage(asShown(form), { ...params, count });
}

/** Fills "{name}" placeholders in one pass: what is inserted is never filled again, unknown names stay. */
export function formatMessage(template: string, params: MessageParams): string {
  return template.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(params, name) ? String(params[name]) : placeholder,
  );
}

export function pluralForm(message: PluralMessage, category: Intl.LDMLPluralRule): string {
  const forms: Partial<Record<Intl.LDMLPluralRule, string>> = message;
  return forms[category] ?? message.other;
}

/** The pseudo-locale is made from English, whatever the language. */
function textLocale(): LocaleId {
  return isPseudoLocale() ? DEFAULT_LOCALE : locale;
}

function asShown(template: string): string {
  return isPseudoLocale() ? pseudoLocalize(template) : template;
}

function pluralRulesOf(id: LocaleId): Intl.PluralRules {
  const known = pluralRules.get(id);
  if (known) return known;
  const rules = new Intl.PluralRules(id);
  pluralRules.set(id, rules);
  return rules;
}
