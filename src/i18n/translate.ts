/** The texts of the interface in its current language. */

import { DEFAULT_LOCALE, LOCALES, type LocaleId, type LocalePreference, resolveLocale } from './locales';
import {
  MESSAGES_EN,
  type MessageKey,
  type MessageTable,
  type PluralMessage,
  type PluralMessageKey,
} from './messages/en';
import { isPseudoLocale, pseudoLocalize } from './pseudo-locale';

export type MessageParams = Readonly<Record<string, string | number>>;

const PSEUDO_LANGUAGE_TAG = 'en-XA';

let locale: LocaleId = DEFAULT_LOCALE;
let messages: MessageTable = MESSAGES_EN;
const pluralRules = new Map<LocaleId, Intl.PluralRules>();

export function currentLocale(): LocaleId {
  return locale;
}

/** The interface keeps its language when the texts of the new one can't be read. */
export async function setLocale(id: LocaleId): Promise<void> {
  const table = await LOCALES[id].loadMessages().catch(() => null);
  if (!table) return;
  locale = id;
  messages = isPseudoLocale() ? MESSAGES_EN : table;
  document.documentElement.lang = isPseudoLocale() ? PSEUDO_LANGUAGE_TAG : id;
}

export function applyLocalePreference(preference: LocalePreference): Promise<void> {
  return setLocale(resolveLocale(preference));
}

/** Without parameters the text comes back as it is, placeholders included. */
export function translate(key: MessageKey, params?: MessageParams): string {
  const text: string | undefined = messages[key];
  const template = asShown(text ?? key);
  return params ? formatMessage(template, params) : template;
}

/** The form for `count`, which is also a parameter of the text. */
export function translatePlural(key: PluralMessageKey, count: number, params?: MessageParams): string {
  const message: PluralMessage | undefined = messages[key];
  const form = message
    ? pluralForm(message, pluralRulesOf(isPseudoLocale() ? DEFAULT_LOCALE : locale).select(count))
    : key;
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
