/** Films and series. */

import type { SettingsStore } from '../settings-store';
import { asRecord, asText, entriesOf, isRecord, isText, textsOf } from './stored-values';

export type CatalogHomeMode = 'genres' | 'categories';
export type ResolutionFilter = 'all' | '4k';

/** Shows only the titles of some languages, or all but those. */
export type CatalogLanguageFilter =
  { only: string[]; except?: undefined } | { except: string[]; only?: undefined };

/** Like or dislike. */
export type TitleOpinion = 1 | -1;
/** Title key to the viewer's opinion. */
export type TitleOpinions = Record<string, TitleOpinion>;

export function catalogSettings(store: SettingsStore) {
  const getTitleOpinions = (accountId: string, kind: string): TitleOpinions => {
    const scopes = asRecord(store.get('title_opinions', {}));
    const scope = `${accountId}|${kind}`;
    return Object.hasOwn(scopes, scope) ? entriesOf(scopes[scope], isOpinion) : {};
  };

  return {
    getCatalogHomeMode: (): CatalogHomeMode =>
      store.get<unknown>('catalog_home_mode', 'genres') === 'categories' ? 'categories' : 'genres',
    setCatalogHomeMode(mode: CatalogHomeMode): void {
      store.set('catalog_home_mode', mode);
    },

    getCatalogResolutionFilter(): ResolutionFilter {
      const filter = store.get<unknown>('catalog_resolution_filter', 'all');
      return filter === '4k' || filter === '4k-original' ? '4k' : 'all';
    },
    setCatalogResolutionFilter(filter: ResolutionFilter): void {
      store.set('catalog_resolution_filter', filter);
    },

    /** Null for all languages. Earlier versions stored the bare list of shown ones. */
    getCatalogLanguages(): CatalogLanguageFilter | null {
      const stored = store.get<unknown>('catalog_languages', null);
      if (isTextList(stored)) return { only: stored };
      if (!isRecord(stored)) return null;
      if (isTextList(stored.only)) return { only: stored.only };
      return isTextList(stored.except) ? { except: stored.except } : null;
    },
    setCatalogLanguages(filter: CatalogLanguageFilter | null): void {
      const languages = filter?.only ?? filter?.except;
      store.set('catalog_languages', languages?.length ? filter : null);
    },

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

    /** The viewer's own key for title data; written by hand, so there is no setter. */
    getTmdbApiKey: (): string => asText(store.get('tmdb_api_key', '')),
  };
}

function isOpinion(value: unknown): value is TitleOpinion {
  return value === 1 || value === -1;
}

function isTextList(value: unknown): value is string[] {
  return Array.isArray(value) && value.length > 0 && value.every((entry) => typeof entry === 'string');
}

/** A copy of the stored record with one list or record set, or without it when that is empty. */
function withEntry(stored: unknown, key: string, value: object): Record<string, unknown> {
  const { [key]: _former, ...others } = asRecord(stored);
  return Object.keys(value).length ? { ...others, [key]: value } : others;
}
