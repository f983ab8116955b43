/** Shifts of guide times as the viewer reads them. Minutes. */

import { translate } from '../../i18n/translate';
import { twoDigits } from './guide-clock';

/** "+1 h 30 min", "-45 min". */
export function formatEpgOffset(offset: number): string {
  if (!offset) return translate('settings.offsetZero');
  const hours = Math.floor(Math.abs(offset) / 60);
  const minutes = Math.abs(offset) % 60;
  const parts = [
    ...(hours ? [`${hours} ${translate('settings.offsetHours')}`] : []),
    ...(minutes ? [`${minutes} ${translate('settings.offsetMinutes')}`] : []),
  ];
  return `${offset < 0 ? '-' : '+'}${parts.join(' ')}`;
}

/** "UTC+05:30" */
export function formatUtcOffset(offset: number): string {
  return offset === 0 ? 'UTC' : `UTC${offset < 0 ? '-' : '+'}${formatHours(Math.abs(offset))}`;
}

/** Minutes since midnight as "05:30". */
export function formatHours(minutes: number): string {
  return `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;
}
