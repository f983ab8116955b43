/** The one way to subtitles from the network: asks every provider, and puts what fits the film and the viewer first. */

import { CONFIG } from '../../../config/config';
import { ENDPOINTS } from '../../../config/endpoints';
import { languageCodes } from '../../languages/iso-639';
import { createLogger } from '../../log/logger';
import { StorageService } from '../../storage/storage-service';
import { answerWithin } from '../../timing/waiting';
import type { OnlineSubtitleResult } from './online-result';
import { openSubtitlesProvider, type SubtitleDownload, type SubtitleProvider } from './opensubtitles';
import type { SubtitleQuery } from './subtitle-query';
import { dominantFrameRateFamily, releaseRank, speedFactorFor } from './subtitle-speed';

const {
  SUBTITLE_SEARCH_TIMEOUT: TIMEOUT_MS,
  SUBTITLE_PROVIDER_COOLDOWN: COOLDOWN_MS,
  SUBTITLE_SEARCH_CACHE_TTL: LIFETIME_MS,
} = CONFIG.PLAYER;

const log = createLogger('SubSearch');

/**
 * Holds two memories for as long as the object lives: which providers are in cooldown, and the
 * ranked results of earlier searches. `search` checks the cache, asks the remaining providers at
 * once, ranks what they found and stores it.
 */
export class SubtitleSearch {
  /** By provider id: until then it isn't asked. */
  private readonly unhealthyUntil = new Map<string, number>();
  private readonly searchCache = new Map<string, { expiresAt: number; results: OnlineSubtitleResult[] }>();

  /** Of two equal results the earlier provider's comes first. */
  constructor(private readonly providers: readonly SubtitleProvider[]) {}

  /**
   * Worked out on each access, so a provider whose configuration changes is picked up by the next
   * search.
   */
  get configured(): SubtitleProvider[] {
    return this.providers.filter((provider) => provider.isConfigured());
  }

  get isAvailable(): boolean {
    return this.configured.length > 0;
  }

  /** Nobody answered the last search: there may well be subtitles. */
  get isUnanswered(): boolean {
    // One provider that answered is enough to make this false, even if it found nothing. With no
    // provider configured it is true, as `every` is for an empty list.
    return this.configured.every((provider) => provider.hasFailed || this.isLeftAlone(provider));
  }

  /** Empty when the viewer has none. */
  get preferredLanguage(): string {
    return StorageService.getSubtitleLanguagePriority()[0] ?? '';
  }

  /** The best first. Never fails. */
  async search(query: SubtitleQuery): Promise<OnlineSubtitleResult[]> {
    const { configured } = this;
    if (configured.length === 0) {
      log.info('online search skipped — no providers configured');
      return [];
    }
    const languages = StorageService.getSubtitleLanguagePriority();
    // Built from the languages as they are now: a changed preference leads to another key, not to
    // results ranked for the old one.
    const key = cacheKey(query, languages, configured);
    const known = this.searchCache.get(key);
    if (known && known.expiresAt > Date.now()) {
      log.info('online search cache hit');
      // A copy of the list, so a caller may reorder it without disturbing the cache. The result
      // objects themselves are shared.
      return [...known.results];
    }
    this.searchCache.delete(key);

    const asked = configured.filter((provider) => !this.isLeftAlone(provider));
    const skipped = configured.length - asked.length;
    if (skipped > 0) log.info(skipped, 'provider(s) skipped — still in their failure cooldown');
    if (asked.length === 0) return [];
    // `ask` catches failures, so one provider can't make `Promise.all` reject. The lists keep the
    // order of the providers, and as the sort is stable, that order decides between equal results.
    const found = (await Promise.all(asked.map((provider) => this.ask(provider, query)))).flat();
    const results = this.rank(found, languages, query.copyFrameRate);
    // Read only after the providers were asked, since asking changes their state. An empty list is
    // stored too if somebody answered; otherwise the next search has to ask again.
    if (!this.isUnanswered) this.searchCache.set(key, { expiresAt: Date.now() + LIFETIME_MS, results });
    const counts = [
      results.length,
      'result(s) from',
      asked.length,
      'provider(s),',
      found.length - results.length,
    ];
    log.info('online search:', ...counts, 'filtered out by language');
    return [...results];
  }

  /**
   * Has neither a timeout nor a cooldown of its own, and errors such as `DownloadLimitError` reach
   * the caller. It looks through all providers, not just the configured ones.
   */
  async download(result: OnlineSubtitleResult): Promise<SubtitleDownload> {
    const { providerId, language } = result;
    log.info('downloading subtitle from', providerId, '|', language || '?');
    const provider = this.providers.find(({ id }) => id === providerId);
    if (!provider) throw new Error(`no provider ${providerId}`);
    return provider.download(result);
  }

  private isLeftAlone({ id }: SubtitleProvider): boolean {
    return (this.unhealthyUntil.get(id) ?? 0) > Date.now();
  }

  /** A provider that is silent or fails gives nothing, and is left alone for a while. */
  private async ask(provider: SubtitleProvider, query: SubtitleQuery): Promise<OnlineSubtitleResult[]> {
    const { id } = provider;
    try {
      // The fallback is null because an empty list is a proper answer: it is truthy, and so ends
      // the cooldown rather than starting one.
      const results = await answerWithin(TIMEOUT_MS, provider.search(query), null);
      if (results) {
        this.unhealthyUntil.delete(id);
        return results;
      }
      log.warn(id, 'search timed out after', TIMEOUT_MS, 'ms');
    } catch (error) {
      log.warn(id, 'search failed:', error);
    }
    // Reached after a timeout and after a rejection alike. A provider that catches its own error
    // and returns an empty list doesn't get here.
    this.unhealthyUntil.set(id, Date.now() + COOLDOWN_MS);
    return [];
  }

  private rank(
    found: readonly OnlineSubtitleResult[],
    languages: readonly string[],
    copyFrameRate: number | undefined,
  ): OnlineSubtitleResult[] {
    // With no preferred languages each result gets index 0 below, and nothing is filtered out.
    const wanted = languages.map(baseLanguage);
    // Taken from everything found, before the language filter: results in languages that the
    // viewer doesn't read still help to tell the film's speed.
    const dominant = dominantFrameRateFamily(found);
    const rows = found.map((result) => ({
      result,
      language: wanted.length > 0 ? wanted.indexOf(baseLanguage(result.language)) : 0,
      match: result.hashMatch ? 0 : 1,
      release: result.hashMatch ? 0 : releaseRank(result, dominant),
    }));
    // An index of -1 means an unwanted language. Later keys count only when the earlier ones are
    // equal: a German result with 5 downloads stays ahead of an English one with 900 if German is
    // preferred.
    return rows
      .filter(({ language }) => language >= 0)
      .sort(
        (a, b) =>
          a.language - b.language ||
          a.match - b.match ||
          a.release - b.release ||
          b.result.downloads - a.result.downloads,
      )
      .map(({ result }) => {
        // A hash match was made for this very file, so its times stay as they are. Otherwise a
        // copy of the result carries the factor, and the provider's own object isn't changed.
        const speedFactor = result.hashMatch ? 1 : speedFactorFor(result, dominant, copyFrameRate);
        return speedFactor === 1 ? result : { ...result, speedFactor };
      });
  }
}

/** The application's own. Without a key from the build there is no online search. */
export const subtitleSearch = new SubtitleSearch([
  openSubtitlesProvider(
    {
      baseUrl: ENDPOINTS.subtitlesUrl,
      apiKey: ENDPOINTS.subtitlesKey,
      userAgent: `Orvu IPTV v${CONFIG.VERSION}`,
    },
    () => languageCodes(StorageService.getSubtitleLanguagePriority()),
  ),
]);

/**
 * "de-DE" and "DE" both give "de", so regional variants count as the same language when ranking.
 */
function baseLanguage(tag: string): string {
  return tag.split('-', 1)[0]!.toLowerCase();
}

/**
 * The languages go in unsorted because their order decides the ranking, and the frame rate because
 * it decides the speed factor. The provider ids keep results apart when another set is configured.
 */
function cacheKey(
  query: SubtitleQuery,
  languages: readonly string[],
  providers: readonly SubtitleProvider[],
): string {
  const { type, imdbId, tmdbId, title, year, season, episode, manualQuery, movieHash, copyFrameRate } = query;
  const asked = [type, imdbId, tmdbId, title, year, season, episode, manualQuery, movieHash, copyFrameRate];
  return [...asked.map((part) => part || ''), languages.join(), providers.map(({ id }) => id).join()].join(
    '\n',
  );
}
