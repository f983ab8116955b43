import { countryDisplayName } from '../../i18n/country-names';
import { translate } from '../../i18n/translate';
import type { SimpleCategory } from './simple-categories';

/** The text by which screens show an entry of the simple category tree. */
export function regionLabel(category: Pick<SimpleCategory, 'label' | 'labelKey' | 'country'>): string {
  if (category.labelKey) return translate(category.labelKey);
  return category.country ? countryDisplayName(category.country) : category.label;
}
