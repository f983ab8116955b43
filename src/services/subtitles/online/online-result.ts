/** One subtitle that the online search found: what is known of it, and what it is called. */

import { currentLocale, translate } from '../../../i18n/translate';
import { languageName } from '../../languages/language-names';

export interface OnlineSubtitleResult {
  providerId: string;
  /** The file's number at its provider. */
  id: string;
  /** As the provider writes it; may be empty. */
  language: string;
  /** The copy of the film that it was made for. */
  releaseName: string;
  fileName: string;
  format: string;
  hearingImpaired: boolean;
  downloads: number;
  /** It was made for exactly this file. */
  hashMatch?: true;
  fps?: number;
  /** Its times have to be stretched by this; absent for 1. */
  speedFactor?: number;
}

/** By id. Files found with the last two are still known, though nobody searches there any more. */
export const SUBTITLE_PROVIDER_NAMES: Readonly<Record<string, string>> = {
  opensubtitles: 'OpenSubtitles',
  subdl: 'SubDL',
  assrt: 'Assrt',
};

/** Names the file among the subtitles beside a film, in the cache and for shared timing. */
export function onlineSidecarId(providerId: string, fileId: string, speedFactor = 1): string {
  const file = `${providerId}:${fileId}`;
  return speedFactor === 1 ? file : `${file}:x${speedFactor.toFixed(5)}`;
}

/** Provider and file of such an id; null for any other subtitle. */
export function parseOnlineSidecarId(sidecarId: string): { providerId: string; fileId: string } | null {
  const [providerId = '', fileId = ''] = sidecarId.split(':');
  return Object.hasOwn(SUBTITLE_PROVIDER_NAMES, providerId) && fileId ? { providerId, fileId } : null;
}

/** The language, with a number where there are several; "HI" is written for the hard of hearing. */
export function onlineResultLabel(
  results: readonly OnlineSubtitleResult[],
  result: OnlineSubtitleResult,
): string {
  const { language, providerId, id, hearingImpaired } = result;
  const same = results.filter((other) => other.language === language);
  const position = same.findIndex((other) => other.providerId === providerId && other.id === id);
  const name = language ? languageName(language) : translate('common.off');
  return `${name}${same.length > 1 ? ` ${position + 1}` : ''}${hearingImpaired ? ' · HI' : ''}`;
}

/** Tells it from the subtitles that came with the film. */
export function onlineTagLabel(label: string): string {
  return label && `${label} · ${translate('subtitle.onlineTag')}`;
}

/** "12,345", as the interface's language groups it. */
export function formatDownloadCount(count: number): string {
  return count.toLocaleString(currentLocale());
}
