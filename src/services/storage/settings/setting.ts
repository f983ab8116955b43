/**
 * A setting is described once: its key, what it may be, its default, and how the settings page shows it. Reading,
 * checking, the row on the page and saving come from that.
 */

import type { MessageKey } from '../../../i18n/messages/en';
import { translate } from '../../../i18n/translate';
import { asText, isFiniteNumber, isText, textsOf } from '../../json-values';
import type { SettingsStore } from '../settings-store';

export interface Setting<T> {
  /** Names its JSON text in the string store. */
  readonly key: string;
  readonly default: T;
  /** What a stored value means; undefined for one that the setting can't have, which reads as the default. */
  read(stored: unknown): T | undefined;
  /** What is stored for a value, unless that is the value itself; undefined refuses it. */
  write?(value: T): unknown;
  /** All values, in the order in which they are offered; without them the viewer types a text. */
  readonly choices?: readonly T[];
  /** Settings that the viewer changes elsewhere have none. */
  readonly row?: SettingRow<T>;
}

/** How the settings page shows a setting. */
export interface SettingRow<T> {
  readonly category: 'general' | 'sources' | 'guide' | 'appearance' | 'playback' | 'subtitles' | 'data';
  /** Element id of the control. */
  readonly control: string;
  readonly label: MessageKey;
  readonly hint?: MessageKey;
  choiceLabel?(value: T): string;
  /** Choices stand side by side unless there are too many for that. */
  readonly look?: 'dropdown' | 'swatches';
  readonly follows?: SettingConsequence;
}

/**
 * What follows when another value is saved: the sources and guides are loaded anew, the channel list is made anew
 * from what is loaded, usage data that waits to be sent goes. Everything else is read when it is needed.
 */
export type SettingConsequence = 'reload' | 'channels' | 'usage';

export type SettingTable = Readonly<Record<string, Setting<unknown>>>;
export type SettingValue<S> = S extends Setting<infer T> ? T : never;

/** `getTheme()` and `setTheme(id)` for a setting that the table calls `Theme`. */
export type SettingAccess<Table extends SettingTable> = {
  [Name in keyof Table & string as `get${Name}`]: () => SettingValue<Table[Name]>;
} & {
  /** False when the value was refused or could not be stored. */
  [Name in keyof Table & string as `set${Name}`]: (value: Readonly<SettingValue<Table[Name]>>) => boolean;
};

export function settingAccess<Table extends SettingTable>(
  store: SettingsStore,
  table: Table,
): SettingAccess<Table> {
  const access: Record<string, unknown> = {};
  for (const [name, setting] of Object.entries(table)) {
    access[`get${name}`] = () => readSetting(store, setting);
    access[`set${name}`] = (value: unknown) => writeSetting(store, setting, value);
  }
  return access as SettingAccess<Table>;
}

export function readSetting<T>(store: Pick<SettingsStore, 'get'>, setting: Setting<T>): T {
  return setting.read(store.get<unknown>(setting.key, null)) ?? setting.default;
}

export function writeSetting<T>(store: Pick<SettingsStore, 'set'>, setting: Setting<T>, value: T): boolean {
  const stored = setting.write ? setting.write(value) : value;
  return stored !== undefined && store.set(setting.key, stored);
}

// Kinds of settings

export function toggle(
  key: string,
  byDefault: boolean,
  row?: Omit<SettingRow<boolean>, 'choiceLabel'>,
): Setting<boolean> {
  return {
    key,
    default: byDefault,
    read: (stored) => (typeof stored === 'boolean' ? stored : undefined),
    choices: [true, false],
    row: row && { ...row, choiceLabel: (on) => translate(on ? 'settings.on' : 'settings.off') },
  };
}

export function choice<T extends string | number>(
  key: string,
  choices: readonly T[],
  byDefault: T,
  row?: SettingRow<T>,
): Setting<T> {
  const find = (value: unknown) => choices.find((option) => option === value);
  return { key, default: byDefault, read: find, write: find, choices, row };
}

export function text(key: string, row?: SettingRow<string>): Setting<string> {
  return { key, default: '', read: asText, row };
}

/** An id, or null for none. */
export function textOrNull(key: string): Setting<string | null> {
  return { key, default: null, read: (stored) => (isText(stored) ? stored : null) };
}

/** Texts in the viewer's order, or null for no choice. */
export function listOrNull(key: string): Setting<string[] | null> {
  const filled = (value: unknown) => {
    const texts = textsOf(value);
    return texts.length > 0 ? texts : null;
  };
  return { key, default: null, read: filled, write: filled };
}

export function number<T extends number | null>(key: string, byDefault: T): Setting<number | T> {
  return { key, default: byDefault, read: (stored) => (isFiniteNumber(stored) ? stored : undefined) };
}
