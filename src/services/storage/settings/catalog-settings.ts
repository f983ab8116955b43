/** Films and series. */

import { translate } from '../../../i18n/translate';
import { asRecord, entriesOf, isRecord, isString, isText, textsOf } from '../../json-values';
import type { SettingsStore } from '../settings-store';
import { choice, type Setting, text } from './setting';

export type CatalogHomeMode = 'genres' | 'categories';
export type ResolutionFilter = 'all' | '4k';

/** Shows only the titles of some languages, or all but those. */
export type CatalogLanguageFilter =
  { only: string[]; except?: undefined } | { except: string[]; only?: undefined };

/** Like or dislike. */
export type TitleOpinion = 1 | -1;
/** Title key to the viewer's opinion. */
export type TitleOpinions = Record<string, TitleOpinion>;

/** Null for all languages. Earlier versions stored the bare list of shown ones. */
const languageFilter: Setting<CatalogLanguageFilter | null> = {
  key: 'catalog_languages',
  default: null,
  read: (stored) => {
    if (isTextList(stored)) return { only: stored };
    if (!isRecord(stored)) return null;
    if (isTextList(stored.only)) return { only: stored.only };
    return isTextList(stored.except) ? { except: stored.except } : null;
  },
  write: (filter) => ((filter?.only ?? filter?.except)?.length ? filter : null),
};

const resolutions = choice<ResolutionFilter>('catalog_resolution_filter', ['all', '4k'], 'all');

export const CATALOG_SETTINGS = {
  CatalogHomeMode: choice<CatalogHomeMode>('catalog_home_mode', ['genres', 'categories'], 'genres', {
    category: 'data',
    control: 'catalog-home',
    label: 'settings.homeScreen',
    choiceLabel: (mode) =>
      translate(mode === 'categories' ? 'settings.homeCategories' : 'settings.homeGenres'),
  }),
  CatalogResolutionFilter: {
    ...resolutions,
    read: (stored: unknown) => resolutions.read(stored === '4k-original' ? '4k' : stored),
  },
  CatalogLanguages: languageFilter,
  /** The viewer's own key for title data, written by hand. */
  TmdbApiKey: text('tmdb_api_key'),
};

/** What the viewer thinks of single titles and versions. */
export function titleChoices(store: SettingsStore) {
  const getTitleOpinions = (accountId: string, kind: string): TitleOpinions => {
    const scopes = asRecord(store.get('title_opinions', {}));
    const scope = `${accountId}|${kind}`;
    return Object.hasOwn(scopes, scope) ? entriesOf(scopes[scope], isOpinion) : {};
  };

  return {
    /** Upper-case tags of copies that are not offered. */
    getHiddenVersionTags(accountId: string): string[] {
      const accounts = asRecord(store.get('hidden_version_tags', {}));
      return Object.hasOwn(accounts, accountId) ? textsOf(accounts[accountId]) : [];
    },
    setHiddenVersionTags(accountId: string, tags: readonly string[]): void {
      const unique = [...new Set(tags.map((tag) => tag.toUpperCase()).filter(isText))];
      store.set('hidden_version_tags', withEntry(store.get('hidden_version_tags', {}), accountId, unique));
    },

    getTitleOpinions,
    /** 0 takes the opinion back. */
    setTitleOpinion(accountId: string, kind: string, titleKey: string, opinion: TitleOpinion | 0): void {
      const { [titleKey]: _former, ...others } = getTitleOpinions(accountId, kind);
      const opinions = opinion ? { ...others, [titleKey]: opinion } : others;
      store.set(
        'title_opinions',
        withEntry(store.get('title_opinions', {}), `${accountId}|${kind}`, opinions),
      );
    },
  };
}

function isOpinion(value: unknown): value is TitleOpinion {
  return value === 1 || value === -1;
}

function isTextList(value: unknown): value is string[] {
  return Array.isArray(value) && value.length > 0 && value.every(isString);
}

/** A copy of the stored record with one list or record set, or without it when that is empty. */
function withEntry(stored: unknown, key: string, value: object): Record<string, unknown> {
  const { [key]: _former, ...others } = asRecord(stored);
  return Object.keys(value).length ? { ...others, [key]: value } : others;
}
