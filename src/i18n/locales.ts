/** The languages of the interface, and which of them a viewer gets. */

import { MESSAGES_EN, type MessageTable } from './messages/en';

export interface LocaleEntry {
  readonly messages: MessageTable;
  /** The language's name in itself. */
  readonly displayName: string;
  /** Device languages, in lower case: matched whole, or also as the beginning of a longer tag. */
  readonly systemExact: readonly string[];
  readonly systemPrefixes: readonly string[];
}

/** In the order of the language picker, which is also the order in which device languages are matched. */
const ENTRIES = {
  en: { messages: MESSAGES_EN, displayName: 'English', systemExact: [], systemPrefixes: [] },
} satisfies Record<string, LocaleEntry>;

export type LocaleId = keyof typeof ENTRIES;
export type LocalePreference = LocaleId | 'system';

export const LOCALES: Readonly<Record<LocaleId, LocaleEntry>> = ENTRIES;
export const DEFAULT_LOCALE: LocaleId = 'en';

const localeIds = Object.keys(LOCALES) as LocaleId[];

export function isLocalePreference(value: unknown): value is LocalePreference {
  return value === 'system' || localeIds.some((id) => id === value);
}

export function localeOptions(): { value: LocaleId; label: string }[] {
  return localeIds.map((id) => ({ value: id, label: LOCALES[id].displayName }));
}

/** The locale that a preference means on a device with this language. */
export function resolveLocale(
  preference: LocalePreference,
  deviceLanguage: string = globalThis.navigator?.language ?? DEFAULT_LOCALE,
): LocaleId {
  return preference === 'system' ? matchLocale(deviceLanguage, LOCALES, DEFAULT_LOCALE) : preference;
}

/** The first locale that claims the device's language. */
export function matchLocale<Id extends string>(
  deviceLanguage: string,
  locales: Readonly<Record<Id, Pick<LocaleEntry, 'systemExact' | 'systemPrefixes'>>>,
  fallback: Id,
): Id {
  const tag = deviceLanguage.toLowerCase();
  const ids = Object.keys(locales) as Id[];
  const claims = ({ systemExact, systemPrefixes }: Pick<LocaleEntry, 'systemExact' | 'systemPrefixes'>) =>
    systemExact.includes(tag) ||
    systemPrefixes.some((prefix) => tag === prefix || tag.startsWith(`${prefix}-`));
  return ids.find((id) => claims(locales[id])) ?? fallback;
}
