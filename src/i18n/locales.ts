/** The languages of the interface, and which of them a viewer gets. */

import { MESSAGES_EN, type MessageTable } from './messages/en';

export interface LocaleEntry {
  /** The language's name in itself. */
  readonly displayName: string;
  /** Device languages, in lower case: matched whole, or also as the beginning of a longer tag. */
  readonly systemExact: readonly string[];
  readonly systemPrefixes: readonly string[];
  /** The page begins with English alone: every other table is read when its language is shown. */
  readonly loadMessages: () => Promise<MessageTable>;
}

export type LocaleId = 'en' | 'de' | 'es' | 'fr' | 'it' | 'pt-BR' | 'ru' | 'uk' | 'zh-CN';
export type LocalePreference = LocaleId | 'system';

/** In the order of the language picker, which is also the order in which device languages are matched. */
export const LOCALES: Readonly<Record<LocaleId, LocaleEntry>> = {
  en: {
    displayName: 'English',
    systemExact: [],
    systemPrefixes: [],
    loadMessages: async () => MESSAGES_EN,
  },
  de: {
    displayName: 'Deutsch',
    systemExact: [],
    systemPrefixes: ['de'],
    loadMessages: async () => (await import('./messages/de')).MESSAGES_DE,
  },
  es: {
    displayName: 'Español',
    systemExact: [],
    systemPrefixes: ['es'],
    loadMessages: async () => (await import('./messages/es')).MESSAGES_ES,
  },
  fr: {
    displayName: 'Français',
    systemExact: [],
    systemPrefixes: ['fr'],
    loadMessages: async () => (await import('./messages/fr')).MESSAGES_FR,
  },
  it: {
    displayName: 'Italiano',
    systemExact: [],
    systemPrefixes: ['it'],
    loadMessages: async () => (await import('./messages/it')).MESSAGES_IT,
  },
  'pt-BR': {
    displayName: 'Português (Brasil)',
    systemExact: [],
    systemPrefixes: ['pt'],
    loadMessages: async () => (await import('./messages/pt-BR')).MESSAGES_PT_BR,
  },
  ru: {
    displayName: 'Русский',
    systemExact: [],
    systemPrefixes: ['ru'],
    loadMessages: async () => (await import('./messages/ru')).MESSAGES_RU,
  },
  uk: {
    displayName: 'Українська',
    systemExact: [],
    systemPrefixes: ['uk'],
    loadMessages: async () => (await import('./messages/uk')).MESSAGES_UK,
  },
  'zh-CN': {
    displayName: '简体中文',
    systemExact: ['zh'],
    systemPrefixes: ['zh-cn', 'zh-sg', 'zh-hans'],
    loadMessages: async () => (await import('./messages/zh-CN')).MESSAGES_ZH_CN,
  },
};

export const DEFAULT_LOCALE: LocaleId = 'en';

const ids = Object.keys(LOCALES) as LocaleId[];

export function isLocalePreference(value: unknown): value is LocalePreference {
  return value === 'system' || ids.some((id) => id === value);
}

export function localeOptions(): { value: LocaleId; label: string }[] {
  return ids.map((id) => ({ value: id, label: LOCALES[id].displayName }));
}

/** The locale that a preference means on a device with this language: the first that claims it, or English. */
export function resolveLocale(
  preference: LocalePreference,
  deviceLanguage: string = globalThis.navigator?.language ?? DEFAULT_LOCALE,
): LocaleId {
  if (preference !== 'system') return preference;
  const tag = deviceLanguage.toLowerCase();
  const claims = ({ systemExact, systemPrefixes }: LocaleEntry) =>
    systemExact.includes(tag) ||
    systemPrefixes.some((prefix) => tag === prefix || tag.startsWith(`${prefix}-`));
  return ids.find((id) => claims(LOCALES[id])) ?? DEFAULT_LOCALE;
}
