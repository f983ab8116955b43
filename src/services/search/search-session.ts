/**
 * One search over everything: live channels, the programmes of the guides, and an account's films and series. It keeps
 * what is searched in step with what the viewer may see, and asks for the typed text again whenever more is there.
 */
import { CONFIG } from '../../config/config';
import { currentLocale } from '../../i18n/translate';
import type { ListName } from '../../worker/search-service';
import type { CatalogKind } from '../catalog/catalog-entry';
import { onCatalogIndexBuilt } from '../catalog/catalog-index';
import { visibilityKey } from '../catalog/visible-index';
import { channelStore } from '../channels/channel-store';
import { epgStore } from '../guide/epg-store';
import { createLogger } from '../log/logger';
import type { Channel } from '../playlist/channel';
import type { PlaylistSource } from '../sources/playlist-source';
import { onStationsChange, shownVersion } from '../stations/stations';
import { NO_RESULTS, resultsOf, type SearchResults } from './search-results';
import { SearchedLists, type SearchLists } from './searched-lists';
import { readSearchedProgrammes } from './searched-programmes';
import { readSearchedTitles } from './searched-titles';

export interface SearchSessionHandlers {
  /**
   * Other results are there, or what the viewer waits for has changed.
   * @param isNew they answer another text than those before
   */
  onChange(isNew: boolean): void;
}

/** What a list was made from: it is read again when that is something else. */
interface Reading {
  madeFrom: readonly unknown[];
  wanted: AbortController;
  isPending: boolean;
}

const KINDS: readonly CatalogKind[] = ['movies', 'series'];
/** How the log calls the lists. */
const LOGGED_NAMES: Record<ListName, string> = {
  channels: 'Channel',
  programmes: 'Programme',
  movies: 'Movie',
  series: 'Series',
};
/** What is searched is kept this long after the viewer has left. */
const SEARCH_CATALOG_RELEASE_MS = 60_000;
const { SEARCH_INITIAL_RESULTS, SEARCH_EXPANSION_FACTOR, SEARCH_RESULT_CAP } = CONFIG.XTREAM;

const log = createLogger('Search');

export class SearchSession {
  results: SearchResults = NO_RESULTS;
  private text = '';
  private limit = SEARCH_INITIAL_RESULTS;
  /** What `results` answer. */
  private answered = { text: '', limit: 0 };
  private account: PlaylistSource | null = null;
  private readonly lists = new SearchedLists();
  private readonly readings = new Map<ListName, Reading>();
  /** How many times the worker is being asked for, or given, what it may have lost: until then it finds too little. */
  private holding = 0;
  /** Ends when something else is asked. */
  private asking = new AbortController();
  private running: Promise<unknown> = Promise.resolve();
  private following: readonly (() => void)[] = [];
  private releaseTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly handlers: SearchSessionHandlers) {
    onCatalogIndexBuilt((accountId, kind) => this.readTitlesAnew(accountId, kind));
  }

  // Opening and leaving

  /**
   * Also when it is open: what the viewer may see can have changed.
   * @param account whose films and series are searched, too
   */
  open(account: PlaylistSource | null): void {
    clearTimeout(this.releaseTimer);
    this.account = account;
    void this.holdLists();
    if (!this.isOpen) {
      this.following = [
        channelStore.onChange(() => this.followLive()),
        epgStore.onChange(() => this.followLive()),
        onStationsChange(() => void this.ask()),
      ];
    }
    this.followLive();
    for (const kind of KINDS) this.followTitles(kind);
  }

  close(): void {
    clearTimeout(this.releaseTimer);
    for (const unfollow of this.following) unfollow();
    this.following = [];
    this.asking.abort();
    for (const [name, { wanted, isPending }] of this.readings) {
      wanted.abort();
      if (isPending) this.readings.delete(name);
    }
    this.lists.release();
    this.releaseTimer = setTimeout(() => {
      this.readings.clear();
      this.lists.clear();
      this.results = NO_RESULTS;
      this.answered = { text: '', limit: 0 };
    }, SEARCH_CATALOG_RELEASE_MS);
  }

  private get isOpen(): boolean {
    return this.following.length > 0;
  }

  // What is searched

  /** More may be found in a moment. */
  get isLoadingLibrary(): boolean {
    return this.holding > 0 || [...this.readings.values()].some(({ isPending }) => isPending);
  }

  private async holdLists(): Promise<void> {
    this.holding++;
    const isSentAnew = await this.lists.hold();
    if (isSentAnew) await this.ask();
    this.holding--;
    if (this.isOpen) this.handlers.onChange(false);
  }

  private followLive(): void {
    const { channels } = channelStore;
    void this.read('channels', [channels], async () => channels);
    void this.read('programmes', [channels, epgStore.programmes], readSearchedProgrammes);
  }

  private followTitles(kind: CatalogKind): void {
    const { account } = this;
    const madeFrom = account ? [account.id, visibilityKey(account.id, kind), currentLocale()] : [];
    if (isMadeFrom(this.readings.get(kind), madeFrom)) return;
    this.forget(kind);
    if (account) this.readTitles(account, kind, madeFrom);
  }

  private readTitles(account: PlaylistSource, kind: CatalogKind, madeFrom: readonly unknown[]): void {
    void this.read(kind, madeFrom, (signal) => readSearchedTitles(account, kind, signal));
  }

  /** The provider has other films now. Until they can be searched, those before are. */
  private readTitlesAnew(accountId: string, kind: CatalogKind): void {
    const { account } = this;
    const earlier = this.readings.get(kind);
    if (!earlier || account?.id !== accountId) return;
    earlier.wanted.abort();
    this.readings.delete(kind);
    if (this.isOpen) this.readTitles(account, kind, earlier.madeFrom);
  }

  private forget(kind: CatalogKind): void {
    this.readings.get(kind)?.wanted.abort();
    this.readings.delete(kind);
    this.lists.forget(kind);
    this.results = { ...this.results, [kind]: NO_RESULTS[kind] };
  }

  /** @param read answers null, or fails, when its list isn't wanted any more */
  private async read<Name extends ListName>(
    name: Name,
    madeFrom: readonly unknown[],
    read: (signal: AbortSignal) => Promise<SearchLists[Name] | null>,
  ): Promise<void> {
    const earlier = this.readings.get(name);
    if (isMadeFrom(earlier, madeFrom)) return;
    earlier?.wanted.abort();
    const reading: Reading = { madeFrom, wanted: new AbortController(), isPending: true };
    const { signal } = reading.wanted;
    this.readings.set(name, reading);
    try {
      const list = await read(signal);
      if (list && !signal.aborted) await this.lists.set(name, list);
    } catch (error) {
      if (signal.aborted) return;
      const text = `${LOGGED_NAMES[name]} search catalog load failed`;
      log.error(text, 'event=xtream.search.load.failed', `resource=${name}`, error);
      this.readings.delete(name); // the next opening tries again
    }
    if (signal.aborted) return;
    await this.ask();
    reading.isPending = false; // not before: what was found without this list looks like all there is
    this.handlers.onChange(false);
  }

  // Asking

  /** The answer to the typed text is on its way. */
  get isSearching(): boolean {
    return this.hasText && this.text !== this.answered.text;
  }

  /** Completes when its results are there, or the viewer has typed on. */
  search(text: string): Promise<void> {
    this.text = text;
    this.limit = SEARCH_INITIAL_RESULTS;
    if (this.hasText) return this.ask();
    this.asking.abort();
    this.results = NO_RESULTS;
    this.answered = { text: '', limit: 0 };
    this.handlers.onChange(true);
    return Promise.resolve();
  }

  /** Asks for more results of the same text; false when there are none. */
  expand(): boolean {
    const hasMore = Object.values(this.results).some((list) => list.hasMore);
    if (!hasMore || this.limit >= SEARCH_RESULT_CAP) return false;
    if (this.answered.limit === this.limit) {
      this.limit = Math.min(SEARCH_RESULT_CAP, this.limit * SEARCH_EXPANSION_FACTOR);
      void this.ask();
    }
    return true;
  }

  private get hasText(): boolean {
    return this.text.trim() !== '';
  }

  private async ask(): Promise<void> {
    if (!this.hasText || !this.isOpen) return;
    const { text, limit, account } = this;
    this.asking.abort();
    this.asking = new AbortController();
    const { signal } = this.asking;
    await this.running; // one at a time: who types quickly would leave the worker a row of questions
    if (signal.aborted) return;
    const finding = this.lists.find({ text, limit, includeCatalog: account !== null }, signal);
    this.running = finding.catch(() => {});
    try {
      const hits = await finding;
      if (!hits || signal.aborted) return;
      this.results = resultsOf(hits, stationChannel);
      const isNew = text !== this.answered.text;
      this.answered = { text, limit };
      this.handlers.onChange(isNew);
    } catch (error) {
      log.error('Search result update failed', 'event=search.results.update.failed', error);
    }
  }
}

function isMadeFrom(reading: Reading | undefined, madeFrom: readonly unknown[]): boolean {
  const made = reading?.madeFrom ?? [];
  return made.length === madeFrom.length && made.every((part, i) => part === madeFrom[i]);
}

/** The version of a channel's station that plays in every list; null when the channel is gone. */
function stationChannel(channel: Channel): Channel | null {
  return channelStore.getByIndex(shownVersion(channelStore.indexOf(channel)));
}
