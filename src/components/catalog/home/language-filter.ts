/** The home can leave out titles by the language they were first made in. */

import { listed } from '../../../i18n/punctuation';
import { currentLocale, translate } from '../../../i18n/translate';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { languageNameInText, localizedLanguageName } from '../../../services/languages/language-names';
import type { CatalogLanguageFilter } from '../../../services/storage/settings/catalog-settings';
import type { ChecklistConfig, ChecklistOption } from '../../toolkit/checklist-picker';

/** Titles without a known language always show. */
export function showsLanguage(choice: CatalogLanguageFilter, language: string): boolean {
  if (!language) return true;
  return choice.only ? choice.only.includes(language) : !choice.except.includes(language);
}

/** The shorter list is stored. Null, all languages, when none is ticked or all are. */
export function languageChoiceFromPicks(
  picked: readonly string[],
  offered: readonly string[],
): CatalogLanguageFilter | null {
  const except = offered.filter((language) => !picked.includes(language));
  if (picked.length === 0 || except.length === 0) return null;
  return picked.length > except.length ? { except } : { only: [...picked] };
}

/** "Languages: German, French", or empty while all show. */
export function languageChoiceLabel(choice: CatalogLanguageFilter | null): string {
  if (!choice) return '';
  const locale = currentLocale();
  const names = (choice.only ?? choice.except).map((language) => languageNameInText(language, locale));
  return translate(choice.only ? 'genre.languagesOn' : 'genre.languagesExcept', { languages: listed(names) });
}

/** A checklist of the languages that these titles have, the most frequent first. */
export function languageChecklist(
  titles: readonly TitleGroup[],
  choice: CatalogLanguageFilter | null,
  onChoose: (choice: CatalogLanguageFilter | null) => void,
): ChecklistConfig {
  const options = languageOptions(titles);
  const offered = options.map(({ value }) => value);
  return {
    title: translate('genre.languagesTitle'),
    hint: translate('genre.languagesHint'),
    doneLabel: translate('liveCountries.done'),
    toggleAll: {
      select: translate('genre.languagesSelectAll'),
      deselect: translate('genre.languagesDeselectAll'),
    },
    options,
    chosen: choice ? offered.filter((language) => showsLanguage(choice, language)) : offered,
    onDone(picked, isChanged) {
      if (isChanged) onChoose(languageChoiceFromPicks(picked ?? [], offered));
    },
  };
}

function languageOptions(titles: readonly TitleGroup[]): ChecklistOption[] {
  const locale = currentLocale();
  const counts = new Map<string, number>();
  for (const { originalLanguage } of titles) {
    if (originalLanguage) counts.set(originalLanguage, (counts.get(originalLanguage) ?? 0) + 1);
  }
  return [...counts]
    .sort(([, a], [, b]) => b - a)
    .map(([value, count]) => ({
      value,
      label: localizedLanguageName(value, locale),
      meta: count.toLocaleString(locale),
    }));
}
