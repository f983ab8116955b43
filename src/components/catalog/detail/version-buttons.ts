/** The copies of a title as buttons: each says what speaks for it. */

import { CONFIG } from '../../../config/config';
import { countryDisplayName } from '../../../i18n/country-names';
import { listed } from '../../../i18n/punctuation';
import { translate } from '../../../i18n/translate';
import { namePrefix, prefixLanguage } from '../../../services/catalog/title-names';
import { toIso6391 } from '../../../services/languages/iso-639';
import { languageName, languageNameInText } from '../../../services/languages/language-names';
import {
  resolutionClassPart,
  resolutionLabel,
  resolutionSizePart,
} from '../../../services/streams/stream-resolutions';
import { AUDIO_ICON, CHECK_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import { numberRanges } from '../../toolkit/number-ranges';
import type { VersionInfo } from './version-ranking';

export interface VersionLook {
  /** The page shows this copy. */
  isActive: boolean;
  isRecommended: boolean;
  /** Two-letter codes, the preferred one first. */
  viewerLanguages: readonly string[];
  subtitleLanguages: readonly string[];
}

const MAX_LABEL_LENGTH = 24;
const VERSION_AUDIO_SHOWN = 3;
/** Two letters that name a service, a language or a quality here, though they are a country's code too. */
const NOT_REGION_LABELS: readonly string[] = ['NF', 'AR', 'SD'];

/** A list that is only a little too long shows whole: the button for the rest would take the place of one more. */
export function versionsCollapsed(count: number, isExpanded: boolean): boolean {
  return !isExpanded && count > CONFIG.XTREAM.VERSIONS_COLLAPSED_COUNT + 1;
}

/** The code before a copy's name, else the name, so long as it fits. */
export function versionLabel(name: string): string {
  return (namePrefix(name) || name.trim()).slice(0, MAX_LABEL_LENGTH);
}

/** "DE" reads "Germany". */
export function regionLabel(label: string): string {
  const isRegion = /^[A-Z]{2}$/.test(label) && !NOT_REGION_LABELS.includes(label);
  return isRegion ? countryDisplayName(label) : label;
}

/** A name that was cut says so: "Night Desk: Erratum (202" would read like a slip. */
function shownLabel(name: string): string {
  const label = versionLabel(name);
  const isCut = label.length === MAX_LABEL_LENGTH && !namePrefix(name) && name.trim() !== label;
  return isCut ? `${label.replace(/[\s([]+\w*$/, '')}…` : regionLabel(label);
}

export function versionButton(version: VersionInfo, look: VersionLook): SafeMarkup {
  const { entry, facts, seasons, isUnavailable } = version;
  const { isActive, isRecommended } = look;
  const label = shownLabel(entry.name);
  const picture = versionDetailMarkup(version);
  const states = [
    isActive && 'is-active',
    isRecommended && 'is-recommended',
    isUnavailable && 'is-unavailable',
  ];
  return html`<button type="button" class="detail-version ${states.filter(Boolean).join(' ')}"
    data-key="ver:${entry.id}" data-version-id="${entry.id}" aria-pressed="${isActive}" data-focusable>
    ${isRecommended ? html`<span class="detail-version-badge">${raw(CHECK_ICON)}${translate('catalog.recommendedVersion')}</span>` : null}
    <span class="detail-version-line">
      <span class="detail-version-name" dir="auto">${(facts && picture) ?? label}</span>
      <span class="detail-version-tags">
        ${facts?.hdr ? html`<span class="detail-version-tag">${translate('catalog.hdr')}</span>` : null}
        ${picture && html`<span class="detail-version-tag" dir="auto">${label}</span>`}
      </span>
    </span>
    <span class="detail-version-line">
      ${facts ? audioMarkup(version, look) : picture && html`<span>${picture}</span>`}
      ${isUnavailable ? html`<span class="detail-version-gone">${translate('catalog.versionUnavailable')}</span>` : null}
    </span>
    ${seasons?.length ? html`<span class="detail-version-line">${translate('catalog.versionSeasons', { list: numberRanges(seasons) })}</span>` : null}
  </button>`;
}

/** The names of the languages heard in a copy, those of the viewer's subtitles first. */
function audioNames(
  { entry, facts }: Pick<VersionInfo, 'entry' | 'facts'>,
  { viewerLanguages, subtitleLanguages }: Pick<VersionLook, 'viewerLanguages' | 'subtitleLanguages'>,
): string[] {
  const heard = facts?.audioLanguages.filter((language) => language !== 'und') ?? [];
  const named = prefixLanguage(entry.name);
  if (heard.length === 0 && viewerLanguages.includes(named)) {
    return [translate('catalog.audioProbably', { language: languageNameInText(named, named) })];
  }
  const placeOf = (language: string) => {
    const place = subtitleLanguages.indexOf(toIso6391(language));
    return place < 0 ? subtitleLanguages.length : place;
  };
  return heard.toSorted((a, b) => placeOf(a) - placeOf(b)).map(languageName);
}

function audioMarkup(version: VersionInfo, look: VersionLook): SafeMarkup {
  const names = audioNames(version, look);
  const more = names.length - VERSION_AUDIO_SHOWN;
  const shown = listed(names.slice(0, VERSION_AUDIO_SHOWN)) || translate('catalog.audioUnknown');
  const rest = more > 0 ? ` ${translate('catalog.moreLanguages', { count: more })}` : '';
  return html`<span class="detail-version-audio"><span role="img" aria-label="${translate('catalog.audioLanguages')}">${raw(
    AUDIO_ICON,
  )}</span>${shown}${rest}</span>`;
}

/** "4K (3840x2160)", as the copy last played or as its file says; null when neither is known. */
function versionDetailMarkup({ resolution, facts }: VersionInfo): SafeMarkup | null {
  const label = resolution || resolutionLabel(facts && { ...facts, measuredAt: facts.probedAt });
  if (!label) return null;
  const size = resolutionSizePart(label);
  return html`${resolutionClassPart(label)}${size && html` <span class="detail-version-size">(${size})</span>`}`;
}
