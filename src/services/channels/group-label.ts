import { translate } from '../../i18n/translate';
import { UNCATEGORIZED_GROUP } from '../playlist/channel';

/** The name of a group as the viewer reads it. */
export function groupDisplayName(group: string): string {
  return group === UNCATEGORIZED_GROUP ? translate('channel.uncategorized') : group;
}
