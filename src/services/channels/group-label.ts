/** Groups and categories as the viewer reads them. */
import { countryDisplayName } from '../../i18n/country-names';
import { translate } from '../../i18n/translate';
import { UNCATEGORIZED_GROUP } from '../playlist/channel';
import type { SimpleCategory } from './simple-categories';

export function groupDisplayName(group: string): string {
  return group === UNCATEGORIZED_GROUP ? translate('channel.uncategorized') : group;
}

/** An entry of the simple category tree. */
export function regionLabel(category: Pick<SimpleCategory, 'label' | 'labelKey' | 'country'>): string {
  if (category.labelKey) return translate(category.labelKey);
  return category.country ? countryDisplayName(category.country) : groupDisplayName(category.label);
}
