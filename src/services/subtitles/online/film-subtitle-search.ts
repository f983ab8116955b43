/**
 * Subtitles from the network for the film or episode that plays: offered in the menu and in a list of results, chosen
 * by themselves when the film has none that the viewer reads, and back the next time it plays.
 */

import { translate } from '../../../i18n/translate';
import { readSubtitleCache, writeSubtitleCache } from '../../cache/category-caches';
import type { VodPlayback } from '../../catalog/vod-playback';
import { languageCodes, toIso6391 } from '../../languages/iso-639';
import { languageName } from '../../languages/language-names';
import { createLogger } from '../../log/logger';
import { StorageService } from '../../storage/storage-service';
import type { OnlineSubtitlePick, SubtitlePreference } from '../../storage/user-data-records';
import { preferenceKey } from '../played-item';
import type { SubtitleSidecar } from '../sidecar';
import { formatSubtitleOffset } from '../subtitle-offset';
import { isAssFormat, parseSubtitleText } from '../subtitle-text';
import type { OnlineSubtitles, TrackController, TrackMenuEntry } from '../track-controller';
import {
  type OnlineSubtitleResult,
  onlineResultLabel,
  onlineSidecarId,
  onlineTagLabel,
  parseOnlineSidecarId,
} from './online-result';
import { DownloadLimitError } from './opensubtitles';
import { copyIdentity, lookupSharedOffset, reportSharedOffset } from './shared-timing';
import { buildSubtitleQuery, canonicalSearchTitle } from './subtitle-query';
import type { SubtitleSearch } from './subtitle-search';
import { retimeSubtitle } from './subtitle-speed';

/** The list of results over the picture. */
export interface ResultsWindow {
  /**
   * Also decides where a failed download is told: in the window if it shows.
   */
  readonly visible: boolean;
  setQuery(text: string): void;
  open(results: readonly OnlineSubtitleResult[]): void;
  /** A line instead of the list; with the flag it closes by itself. */
  showStatus(message: string, autoClose?: boolean): void;
  close(): void;
  handleAction(action: string): void;
}

export interface FilmSubtitleSearchHandlers {
  /** A line for the viewer. */
  onMessage(text: string): void;
}

/** Rows of the menu, counted down from these. */
const SEARCH_ONLINE_INDEX = -3;
/**
 * One row for each language of the menu: -100 for the first, -101 for the second.
 */
const SHOW_MORE_BASE = -100;
/**
 * The position in the last results is subtracted: the seventh result, at 6, has the row -1006.
 * Whatever is -1000 or less is read as a result, so the rows above must stay clear of that range.
 */
const ONLINE_RESULT_BASE = -1000;
const MENU_LANGUAGES = 2;
const RESULTS_PER_LANGUAGE = 5;

const log = createLogger('Player');

/** The viewer hears of a used-up quota once in a run, unless they look at the results. */
let isLimitTold = false;

export class FilmSubtitleSearch implements OnlineSubtitles {
  /**
   * Replaced as a whole. The rows of the menu point into it by position, so a row is good for the
   * list it was made from.
   */
  private lastSearchResults: readonly OnlineSubtitleResult[] = [];
  /** Languages whose results the menu lists in full. */
  private readonly expandedOnline = new Set<string>();
  /** Provider and file of those that didn't fit. */
  private readonly triedOnline = new Set<string>();
  /** Files on their way. */
  private readonly loading = new Map<string, Promise<string>>();
  /**
   * Stays after it has ended, whatever came of it, so the menu searches once until `reset`.
   */
  private choicesSearch: Promise<boolean> | null = null;
  private autoSearchAttempted = false;
  /** Ends when the list shall show something else. */
  private searching = new AbortController();
  /** The file that was asked for last; an earlier one that arrives later isn't wanted any more. */
  private wantedFile = '';

  constructor(
    private readonly tracks: TrackController,
    private readonly results: ResultsWindow,
    private readonly search: SubtitleSearch,
    private readonly handlers: FilmSubtitleSearchHandlers,
  ) {}

  /**
   * Doesn't stop what is on its way: a search or download of the former film compares `item` when
   * it arrives and drops out.
   */
  reset(): void {
    this.lastSearchResults = [];
    this.expandedOnline.clear();
    this.triedOnline.clear();
    this.choicesSearch = null;
    this.autoSearchAttempted = false;
  }

  // The menu

  entries(): TrackMenuEntry[] {
    // The position of the language goes along as `group`, from which `select` finds the language
    // again.
    const found = menuLanguages().flatMap((language, group) => this.resultEntries(language, group));
    return [...found, menuEntry(SEARCH_ONLINE_INDEX, translate('player.searchOnline'))];
  }

  async loadEntries(): Promise<boolean> {
    const item = this.item;
    // False means that the menu has nothing new to list, also when results are already there.
    if (!item || menuLanguages().length === 0 || this.lastSearchResults.length > 0) return false;
    this.choicesSearch ??= this.findEntries(item);
    return this.choicesSearch;
  }

  /**
   * True for "Show more", which changes the rows of the menu and shows no other subtitles. The
   * other rows start work that goes on after the return.
   */
  select(index: number): boolean {
    if (index === SEARCH_ONLINE_INDEX) {
      void this.openResults();
    } else if (index <= ONLINE_RESULT_BASE) {
      // The reverse of `resultEntries`: -1000 - (-1006) = 6.
      const result = this.lastSearchResults[ONLINE_RESULT_BASE - index];
      if (result) {
        this.handlers.onMessage(translate('subtitle.downloading'));
        void this.apply(result);
      }
    } else {
      const language = menuLanguages()[SHOW_MORE_BASE - index];
      if (language) this.expandedOnline.add(language);
      return true;
    }
    return false;
  }

  /** The results of one language that aren't among the film's subtitles yet. */
  private resultEntries(language: string, group: number): TrackMenuEntry[] {
    const results = this.lastSearchResults;
    // Compared without the speed, so a file that was stretched for this film also hides its
    // result.
    const applied = new Set(Array.from(this.tracks.subtitleFiles.values(), ({ id }) => fileOf(id)));
    const offered = results.filter(
      (result) => toIso6391(result.language) === language && !applied.has(keyOf(result)),
    );
    const listed = this.expandedOnline.has(language) ? offered : offered.slice(0, RESULTS_PER_LANGUAGE);
    // The position is that in the whole list and not among those offered, because `select` looks
    // it up there.
    const entries = listed.map((result) => ({
      ...menuEntry(ONLINE_RESULT_BASE - results.indexOf(result), onlineResultLabel(results, result)),
      lang: result.language,
    }));
    if (listed.length === offered.length) return entries;
    return [...entries, { ...menuEntry(SHOW_MORE_BASE - group, translate('player.showMore')), more: true }];
  }

  private async findEntries(item: VodPlayback): Promise<boolean> {
    const results = await this.find(item);
    // The window of results or the search by itself may have filled the list in the meantime; the
    // rows made from it must not change their meaning.
    if (this.item !== item || this.lastSearchResults.length > 0 || !results?.length) return false;
    this.lastSearchResults = results;
    return true;
  }

  // The list of results

  handleAction(action: string): boolean {
    // False when the window isn't open, so the caller can use the action for something else.
    if (!this.results.visible) return false;
    this.results.handleAction(action);
    return true;
  }

  closeResults(): void {
    this.results.close();
  }

  /** What the viewer typed; without it, the film is searched for. */
  async showResults(typed?: string): Promise<void> {
    const item = this.item;
    if (!item) return;
    // The signal isn't handed to the search: the earlier request runs on, and its answer is
    // dropped below.
    this.searching.abort();
    this.searching = new AbortController();
    const { signal } = this.searching;
    this.results.showStatus(translate('subtitle.searching'));
    const results = await this.find(item, typed);
    // The viewer may have searched for other words, changed the film or closed the window during
    // the wait.
    if (signal.aborted || this.item !== item || !this.results.visible) return;
    if (!results) {
      this.results.showStatus(translate('subtitle.searchFailed'));
      return;
    }
    if (results.length === 0) {
      this.results.showStatus(translate('subtitle.noneFound'));
      return;
    }
    // The menu reads the same list, so it offers from now on what the window shows.
    this.lastSearchResults = results;
    this.results.open(results);
  }

  /** Null when it fails. */
  private async find(item: VodPlayback, typed?: string): Promise<OnlineSubtitleResult[] | null> {
    try {
      const query = await buildSubtitleQuery(item);
      // Typed words are added to the film's query and don't replace the rest of it.
      const results = await this.search.search(typed ? { ...query, manualQuery: typed } : query);
      // An empty list counts as "none found" if somebody answered, and as a failure if nobody did.
      return results.length === 0 && this.search.isUnanswered ? null : results;
    } catch (error) {
      log.warn('subtitle search failed:', error);
      return null;
    }
  }

  private async openResults(): Promise<void> {
    const item = this.item;
    if (!item) return;
    // Emptied at once, as the title may take a while and the words of an earlier search would
    // stand there until then.
    this.results.setQuery('');
    const shown = this.showResults();
    // Must come after the call above: that runs up to its first wait straight away, and has by
    // then put a new controller in place. Read earlier, the signal would be the one it aborts.
    const { signal } = this.searching;
    const title = await canonicalSearchTitle(item);
    // A newer search aborts the signal, so the title doesn't overwrite what the viewer has typed
    // since.
    if (!signal.aborted && this.item === item) this.results.setQuery(title);
    await shown;
  }

  // One result

  /**
   * Shows it and remembers it for the title. False when it can't be had: what showed before goes on, in its own time.
   * `isReplacement` says that the timing was set for another file, and starts anew.
   */
  async apply(
    result: OnlineSubtitleResult,
    results = this.lastSearchResults,
    isReplacement = false,
  ): Promise<boolean> {
    const item = this.item;
    if (!item) return false;
    const id = onlineSidecarId(result.providerId, result.id, result.speedFactor);
    // The number in a label comes from the place in a list. Without a list the result is numbered
    // on its own.
    const label = onlineResultLabel(results.length > 0 ? results : [result], result);
    const name = onlineTagLabel(label);
    this.wantedFile = id;
    const known = this.indexOf(id);
    // Already among the film's files, for instance when the viewer returns to an earlier choice:
    // no download, and no wait in which something could change.
    if (known !== undefined) {
      this.remember(item, result, name);
      if (isReplacement) this.tracks.setSubtitleOffset(0);
      this.tracks.selectSubtitleTrack(known);
      this.results.close();
      return true;
    }
    if (this.results.visible) this.results.showStatus(translate('subtitle.downloading'));
    const choice = this.viewersChoice();
    try {
      const text = await this.load(result);
      // Three reasons to drop a file that has arrived: another film plays, another file was asked
      // for later, or the viewer has changed the subtitle preference.
      if (this.item !== item || this.wantedFile !== id || this.viewersChoice() !== choice) return false;
      this.remember(item, result, name);
      // Not before the file is there: if the download fails, the old file goes on and needs its
      // offset.
      if (isReplacement) this.tracks.setSubtitleOffset(0);
      const sidecar = { id, name, lang: result.language, url: '', text };
      this.results.close();
      const isShown = await this.tracks.chooseSubtitles(this.tracks.addSubtitleFile(sidecar, result.format));
      // Not waited for, so that the answer to the caller doesn't hang on a lookup over the
      // network.
      void this.adoptSharedOffset(item, id);
      return isShown;
    } catch (error) {
      log.warn('online subtitle download failed:', error);
      if (this.item === item) this.tellFailure(error);
      return false;
    }
  }

  /**
   * A failure goes to the log alone, since the viewer has asked for nothing at this point.
   */
  restore(item: VodPlayback): void {
    const { accountId, kind, itemId } = item;
    const pick = StorageService.getPickedOnlineSub(accountId, kind, itemId);
    if (!pick) return;
    this.restorePick(item, pick).catch((error: unknown) => {
      log.warn('restore online subtitle failed:', error);
    });
  }

  /**
   * Searches once for a film, and only when no track was chosen by default, the viewer hasn't
   * switched subtitles off and there is a language to look for.
   */
  noteDefault(choice: number, saved: SubtitlePreference | null, languages: readonly string[]): void {
    const item = this.item;
    if (!item || choice >= 0 || saved?.off || languages.length === 0 || this.autoSearchAttempted) return;
    if (StorageService.getPickedOnlineSub(item.accountId, item.kind, item.itemId)) return; // it comes back
    this.autoSearchAttempted = true;
    void this.findByItself(item, languages);
  }

  private async findByItself(item: VodPlayback, languages: readonly string[]): Promise<void> {
    // Taken before the first wait, so that a change at any time during the lookup and the search
    // counts.
    const choice = this.viewersChoice();
    if ((await this.tracks.embeddedLookup) || this.item !== item) return;
    const results = await this.find(item);
    if (this.item !== item || !results?.length) return;
    // Kept even if nothing matches below, so the menu has them without another search.
    this.lastSearchResults = results;
    const codes = languages.map(toIso6391);
    // The order of the results decides, not that of the languages: with German and English wanted,
    // an English result that stands first is taken.
    const match = results.find(({ language }) => language && codes.includes(toIso6391(language)));
    if (!match || this.viewersChoice() !== choice) return;
    log.info('subtitle: auto-search matched', 'event=subtitle.autosearch.match', ...describe(match));
    await this.apply(match);
  }

  private async restorePick(item: VodPlayback, pick: OnlineSubtitlePick): Promise<void> {
    const { providerId, id: fileId, lang, format, speedFactor } = pick;
    const id = onlineSidecarId(providerId, fileId, speedFactor);
    const name = pick.name || onlineTagLabel(languageName(lang));
    // A result made up from what was stored, enough to download the file again if the cache no
    // longer has it.
    const text = await this.load({
      ...{ providerId, id: fileId, language: lang, releaseName: name, fileName: name, format },
      ...{ hearingImpaired: false, downloads: 0, speedFactor },
    });
    // The viewer may have chosen the same file while it loaded; it must not be added twice.
    if (this.item !== item || this.indexOf(id) !== undefined) return;
    this.tracks.restoreSubtitleFile({ id, name, lang, url: '', text }, format);
    await this.adoptSharedOffset(item, id);
  }

  /** The file at the film's speed. Each is downloaded once: a day's downloads are few. */
  private load(result: OnlineSubtitleResult): Promise<string> {
    // The speed is part of the key, because the cached text has already been stretched to it.
    const file = onlineSidecarId(result.providerId, result.id, result.speedFactor);
    const running = this.loading.get(file);
    if (running) return running;
    const text = readSubtitleCache(file).then((stored) => stored ?? this.download(result, file));
    this.loading.set(file, text);
    // Removed after a failure too, so that the next try downloads again instead of getting the old
    // error.
    return text.finally(() => this.loading.delete(file));
  }

  /** Kept for the next time. Fails for a file without lines. */
  private async download(result: OnlineSubtitleResult, file: string): Promise<string> {
    const { fps, speedFactor = 1 } = result;
    const { text: original, format } = await this.search.download(result);
    // Files with styles are checked for a line that begins with "Dialogue:", the others by parsing
    // them.
    const hasLines = isAssFormat(format)
      ? /^Dialogue:/m.test(original)
      : parseSubtitleText(original).length > 0;
    // Thrown before the cache is written, so a page with an error message isn't kept as the
    // subtitle.
    if (!hasLines) throw new Error('no subtitle lines');
    const text = retimeSubtitle(original, format, speedFactor);
    if (speedFactor !== 1) {
      const fields = [`factor=${speedFactor.toFixed(5)}`, `fps=${fps ?? '?'}`];
      log.info('subtitle: stretched for another speed', 'event=subtitle.timing.scaled', ...fields);
    }
    // Waited for, so that `load` forgets the running promise after the text is stored. A call in
    // between finds one or the other.
    await writeSubtitleCache(file, text);
    return text;
  }

  private remember(item: VodPlayback, result: OnlineSubtitleResult, name: string): void {
    const { providerId, id, language: lang, format, speedFactor } = result;
    // The factor is left out when there is none. With it, `restorePick` arrives at the same id as
    // `apply` did.
    const pick = { providerId, id, name, lang, format, ...(speedFactor && { speedFactor }) };
    StorageService.setPickedOnlineSub(item.accountId, item.kind, item.itemId, pick);
  }

  private tellFailure(error: unknown): void {
    const isLimit = error instanceof DownloadLimitError;
    const message = translate(isLimit ? 'subtitle.downloadLimit' : 'subtitle.downloadFailed');
    // The window tells of both kinds of failure. Without it, the viewer hears of the quota alone,
    // and once; other failures are just in the log.
    if (this.results.visible) {
      this.results.showStatus(message, true);
    } else if (isLimit && !isLimitTold) {
      isLimitTold = true;
      this.handlers.onMessage(message);
    }
  }

  // Another file, and its timing

  canTryAnother(): boolean {
    return this.activeOnlinePick() !== null;
  }

  async tryAnother(): Promise<boolean> {
    const item = this.item;
    const active = this.activeOnlinePick();
    if (!item || !active) return false;
    // The file on screen is noted before the search, so it can't be offered as its own
    // replacement.
    this.triedOnline.add(fileOf(active.id));
    const results = await this.find(item);
    if (this.item !== item) return false;
    if (!results) {
      this.handlers.onMessage(translate('subtitle.searchFailed'));
      return false;
    }
    const language = toIso6391(active.lang);
    // The first in the same language that hasn't been tried. After 1, with 2 already tried, that
    // is 3.
    const next = results.find(
      (result) => toIso6391(result.language) === language && !this.triedOnline.has(keyOf(result)),
    );
    if (!next) {
      this.handlers.onMessage(translate('subtitle.noOtherSubtitle'));
      return false;
    }
    // Noted before the download, so a file that can't be had is skipped the next time.
    this.triedOnline.add(keyOf(next));
    log.info('subtitle: trying another file', 'event=subtitle.another', ...describe(next));
    // The new list goes along for the number in the label, and the flag resets the offset, which
    // belonged to the former file.
    return this.apply(next, results, true);
  }

  noteTiming(offsetBefore: number): void {
    const item = this.item;
    const active = this.activeOnlinePick();
    const offset = this.tracks.subtitleOffset;
    // Reports a changed offset and not an unchanged one. Going back from -1.5 to 0 is a change as
    // well.
    if (!item || !active || offset === offsetBefore) return;
    void copyIdentity(item).then((copy) => {
      if (copy) void reportSharedOffset(active.id, copy, offset);
    });
  }

  /** The viewer's own timing for the title wins. */
  private async adoptSharedOffset(item: VodPlayback, file: string): Promise<void> {
    // Asked again after the lookups: in the meantime the viewer may have set a timing or chosen
    // another file, and neither may be overruled.
    const isWanted = () =>
      this.item === item && this.tracks.subtitleOffset === 0 && this.activeOnlinePick()?.id === file;
    if (this.tracks.subtitleOffset !== 0) return;
    const copy = await copyIdentity(item);
    const offset = copy && this.item === item ? await lookupSharedOffset(file, copy) : null;
    // No entry and an offset of 0 are the same here: nothing to move and nothing to tell.
    if (!offset || !isWanted()) return;
    this.tracks.setSubtitleOffset(offset);
    const applied = formatSubtitleOffset(this.tracks.subtitleOffset);
    this.handlers.onMessage(translate('subtitle.sharedSyncApplied', { offset: applied }));
  }

  /** The text file from the network that shows. Files with their own styles can't be moved to a line. */
  private activeOnlinePick(): SubtitleSidecar | null {
    // A file that came with the film has an id that doesn't parse as an online one, and gives
    // null.
    const file = this.item && this.tracks.activeSubtitleFile;
    const isText = this.tracks.activeSubtitleCues.length > 0;
    return file && isText && parseOnlineSidecarId(file.id) ? file : null;
  }

  /** Compared after a wait: who has switched subtitles off, or chosen others, doesn't want these any more. */
  private viewersChoice(): string {
    // As a string, because two readings of the same preference may be different objects. The
    // string is equal when the content is.
    return JSON.stringify(StorageService.getSubtitlePref(preferenceKey(this.tracks.played), ''));
  }

  /** Compared after every wait: the viewer may have moved on. */
  private get item(): VodPlayback | null {
    // Compared by reference: a new object for the same film counts as another item, and work begun
    // for the old one is dropped.
    return this.tracks.played.getVod();
  }

  private indexOf(sidecarId: string): number | undefined {
    // The key in the controller's map is the track index that `selectSubtitleTrack` takes.
    // Undefined, not -1, when the file isn't there, since -1 stands for no subtitles.
    return [...this.tracks.subtitleFiles].find(([, { id }]) => id === sidecarId)?.[0];
  }
}

/** The first languages that the viewer reads. */
function menuLanguages(): string[] {
  return languageCodes(StorageService.getSubtitleLanguagePriority()).slice(0, MENU_LANGUAGES);
}

function menuEntry(index: number, label: string): TrackMenuEntry {
  // Not marked active: a result that is shown has become one of the film's files and is listed
  // there.
  return { index, label, lang: '', active: false, available: true, online: true };
}

/**
 * Without the speed, to be compared with what `fileOf` returns.
 */
function keyOf({ providerId, id }: OnlineSubtitleResult): string {
  return onlineSidecarId(providerId, id);
}

/** Whatever speed it was stretched to. */
function fileOf(sidecarId: string): string {
  // "opensubtitles:1:x1.25" becomes "opensubtitles:1"; an id without such an ending stays as it
  // is.
  return sidecarId.replace(/:x[\d.]+$/, '');
}

function describe({ language, releaseName, fileName }: OnlineSubtitleResult): string[] {
  return [`lang=${language}`, releaseName || fileName];
}
