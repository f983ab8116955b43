/**
 * The subtitles of the film or episode that a title's page is about to play. The player can't show texts inside a
 * Matroska file, so the page copies them out beforehand: by itself, where the files offer a language at least as good as
 * the online search. It says what will show, and lets the viewer choose another language.
 */

import { translate } from '../../../i18n/translate';
import { languageName, translateWithLanguage } from '../../../services/languages/language-names';
import { createLogger } from '../../../services/log/logger';
import { StorageService } from '../../../services/storage/storage-service';
import {
  type EmbeddedSubtitle,
  type EmbeddedSubtitleProgress,
  extractEmbeddedSubtitle,
  readCachedEmbeddedSubtitle,
} from '../../../services/subtitles/embedded-subtitles';
import { buildSubtitleQuery, type QueriedTitle } from '../../../services/subtitles/online/subtitle-query';
import { subtitleSearch } from '../../../services/subtitles/online/subtitle-search';
import {
  audioCoversSubtitles,
  rememberTitleSubtitleLanguage,
  titleSubtitleLanguage,
} from '../../../services/subtitles/title-languages';
import { ActionMenu } from '../../toolkit/action-menu';
import { SUBTITLES_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import {
  type SubtitleReadProgress,
  subtitleReadingText,
  subtitleReadProgress,
  subtitleWaitText,
} from './subtitle-progress';
import {
  askedLanguages,
  bestPlace,
  bestPossibleRank,
  byLanguage,
  fileLanguages,
  isComplete,
  languageChoices,
  type SubtitledTitle,
  unaskedLanguages,
} from './subtitled-title';
import { titleButton } from './title-frame';

export interface TitleSubtitlesHandlers {
  /** The page has to be drawn. */
  onChange(): void;
  /** How far a read is, for who waits. */
  onProgress(text: string): void;
  /** A read has come to its end, whatever came of it. One that was stopped doesn't say so. */
  onReadEnd(): void;
}

const log = createLogger('Catalog');

export class TitleSubtitles {
  readonly menu = new ActionMenu();
  private reading: AbortController | null = null;
  private progress: SubtitleReadProgress | null = null;
  /** What is known of the texts in the files. */
  private fileText = '';
  private hasFailed = false;
  /** Texts of the file are there or on their way: the online ones come second. */
  private fileWins = false;
  /** No read begins unasked any more. */
  private wasTried = false;
  private onlineText = '';
  /** Null until the search has answered, empty when it found nothing. */
  private onlineLanguage: string | null = null;
  /** The search that wasn't needed when it was its turn: a look into the files may tell that it is. */
  private leftOut: (() => void) | null = null;

  /** @param title null when the page shows none that could be played */
  constructor(
    private readonly container: HTMLElement,
    private readonly title: () => SubtitledTitle | null,
    private readonly handlers: TitleSubtitlesHandlers,
  ) {}

  get isReading(): boolean {
    return this.reading !== null;
  }

  /** For who waits. */
  get waitText(): string {
    return this.progress ? subtitleWaitText(this.progress) : this.fileText;
  }

  /** False when the viewer understands the title without them. */
  get areWanted(): boolean {
    const title = this.title();
    return title !== null && unaskedLanguages(title).length > 0;
  }

  /** Another film or episode: nothing of the last one holds. */
  forget(): void {
    this.stop();
    this.fileText = '';
    this.fileWins = false;
    this.menu.hide();
    this.hasFailed = false;
    this.wasTried = false;
  }

  /** Ends a read. It may begin anew when the page is back. */
  stop(): void {
    if (!this.reading) return; // what has been read stays
    this.reading.abort();
    this.reading = null;
    this.progress = null;
    this.fileText = '';
    this.fileWins = false;
    this.wasTried = false;
  }

  // What others offer

  /** Before anything is asked. Another copy of the same title keeps its line until the search begins. */
  announceOnline(isSameTitle: boolean): void {
    this.onlineLanguage = null;
    this.leftOut = null;
    if (!isSameTitle || !this.searchesOnline) this.onlineText = this.checkingText;
  }

  /** @param searched null when there is nothing to search for */
  async checkOnline(searched: QueriedTitle | null, signal: AbortSignal): Promise<void> {
    this.onlineText = searched ? this.checkingText : '';
    if (!searched || !this.searchesOnline) {
      this.onlineLanguage = '';
      this.leftOut = searched && (() => void this.checkOnline(searched, signal));
    } else {
      this.handlers.onChange();
      try {
        const [best] = await subtitleSearch.search(await buildSubtitleQuery(searched));
        if (signal.aborted) return;
        if (!best && subtitleSearch.isUnanswered) throw new Error('nobody answered');
        this.onlineLanguage = best?.language ?? '';
        this.onlineText = best
          ? translateWithLanguage('catalog.onlineSubtitlesAvailable', best.language)
          : translate('catalog.onlineSubtitlesNotFound');
      } catch (error) {
        if (signal.aborted) return;
        log.warn('online subtitle availability check failed:', error);
        this.onlineLanguage = '';
        this.onlineText = translate('catalog.onlineSubtitlesUnavailable');
      }
    }
    this.handlers.onChange();
    this.readWhenAsGood();
  }

  private get searchesOnline(): boolean {
    return this.areWanted && subtitleSearch.isAvailable;
  }

  private get checkingText(): string {
    return this.searchesOnline ? translate('catalog.onlineSubtitlesChecking') : '';
  }

  // What the files have

  /** Reads unasked when a file's language is as good as the one found online. Ask again whenever more is known. */
  readWhenAsGood(): void {
    if (this.leftOut && this.searchesOnline) {
      const search = this.leftOut;
      this.leftOut = null;
      search();
      return;
    }
    const title = this.title();
    if (!title || this.wasTried || this.reading || this.onlineLanguage === null) return;
    const wanted = unaskedLanguages(title);
    const fromFile = bestPlace(wanted, fileLanguages(title));
    if (fromFile === Infinity || fromFile > bestPlace(wanted, [this.onlineLanguage])) return;
    this.wasTried = true;
    const languages = [`file=${wanted[fromFile]}`, `online=${this.onlineLanguage || 'none'}`];
    log.info('Reading subtitles from the file unasked', 'event=subtitle.mkv.auto', ...languages);
    void this.read();
  }

  /** The viewer asked for it. */
  async readNow(): Promise<void> {
    this.wasTried = true;
    await this.read();
  }

  private async read(): Promise<void> {
    const title = this.title();
    if (!title || this.reading) return;
    const wanted = askedLanguages(title);
    const copies = byLanguage(title.copies, wanted);
    if (copies.length === 0) {
      if (title.noneText) this.tell(title, title.noneText);
      return;
    }
    const reading = new AbortController();
    this.reading = reading;
    this.hasFailed = false;
    this.fileWins = true;

    let subtitle: EmbeddedSubtitle | null = null;
    let failure: unknown = null;
    try {
      subtitle = await readCachedEmbeddedSubtitle(title.key, wanted);
      if (reading.signal.aborted) return;
      if (!subtitle) {
        this.tell(title, translate('catalog.subtitlesReading'));
        subtitle = await extractEmbeddedSubtitle(title.key, copies, wanted, {
          signal: reading.signal,
          bestPossibleRank: bestPossibleRank(title, wanted),
          onCopyFailed: (error) => {
            failure = error;
          },
          onProgress: (report) => {
            if (!reading.signal.aborted) this.follow(title, report);
          },
        });
      }
    } catch (error) {
      failure = error;
    }
    if (reading.signal.aborted) return;
    this.reading = null;
    this.progress = null;
    this.fileWins = subtitle !== null;
    this.hasFailed = subtitle === null && failure !== null;
    this.tell(title, this.outcome(title, subtitle, failure));
    this.handlers.onReadEnd();
  }

  /** Also stored, for who looks for a fault. */
  private outcome(title: SubtitledTitle, subtitle: EmbeddedSubtitle | null, failure: unknown): string {
    if (subtitle) {
      StorageService.setSubtitleExtractionStatus(`${subtitle.lang} from ${subtitle.source}`);
      return translateWithLanguage('catalog.subtitlesReady', subtitle.lang);
    }
    if (failure !== null) {
      log.warn('embedded subtitle read failed:', failure);
      const message = failure instanceof Error ? failure.message : String(failure);
      StorageService.setSubtitleExtractionStatus(`failed: ${message}`);
      return translate('catalog.subtitlesReadFailed');
    }
    StorageService.setSubtitleExtractionStatus('no copy carried a preferred language');
    return title.noneText ?? '';
  }

  /** Changes the one line in its place: reports come often. */
  private follow(title: SubtitledTitle, report: EmbeddedSubtitleProgress): void {
    this.progress = subtitleReadProgress(report, this.progress);
    const text = this.progress
      ? subtitleReadingText(this.progress)
      : translate('catalog.subtitlesSearchingFile');
    this.fileText = (title.lead ?? '') + text;
    const line = this.container.querySelector('[data-file-subtitles]');
    if (line) line.textContent = this.fileText;
    this.handlers.onProgress(this.waitText);
  }

  private tell(title: SubtitledTitle, text: string): void {
    this.fileText = text && (title.lead ?? '') + text;
    this.handlers.onChange();
  }

  // On the page

  /** Null when there is nothing to say. */
  box(): SafeMarkup | null {
    const title = this.title();
    const online = title ? this.onlineLine(title) : '';
    const button =
      title && !this.reading && languageChoices(title).length > 1
        ? titleButton({ key: 'subs-language', label: translate('catalog.subtitlesChangeLanguage') })
        : null;
    if (!online && !this.fileText && !button) return null;
    return html`<section class="title-subtitles" data-key="subtitles">
      <h2 class="title-subtitles-name">${raw(SUBTITLES_ICON)}${translate('catalog.subtitlesBoxTitle')}</h2>
      <div class="title-subtitles-lines" role="status">
        <p data-key="online">${online}</p>
        <p data-key="file" data-file-subtitles>${this.fileText}</p>
      </div>
      ${button}
    </section>`;
  }

  /** Only after a read that failed and may do better. */
  retryButton(suffix = ''): SafeMarkup | null {
    const title = this.title();
    if (!title || !this.hasFailed || title.copies.length === 0) return null;
    const wanted = unaskedLanguages(title);
    const mayHave = !isComplete(title) || bestPlace(wanted, fileLanguages(title)) < Infinity;
    if (wanted.length === 0 || !mayHave) return null;
    const label = translate('catalog.subtitlesRetry') + suffix;
    return titleButton({ key: 'embedded-subs', icon: SUBTITLES_ICON, label });
  }

  /** True when the element is one of these and was acted on. */
  select({ dataset }: HTMLElement): boolean {
    if (dataset.action === 'embedded-subs') void this.readNow();
    else if (dataset.action === 'subs-language') this.openLanguageMenu();
    else return false;
    return true;
  }

  private onlineLine(title: SubtitledTitle): string {
    const { heardLanguage, languageKey } = title;
    if (audioCoversSubtitles(languageKey, heardLanguage)) {
      return translateWithLanguage('catalog.subtitlesNotNeeded', heardLanguage);
    }
    return this.fileWins && this.onlineLanguage
      ? translateWithLanguage('catalog.onlineSubtitlesAlso', this.onlineLanguage)
      : this.onlineText;
  }

  private openLanguageMenu(): void {
    const title = this.title();
    const choices = title ? languageChoices(title) : [];
    if (!title || choices.length < 2) return;
    const remembered = titleSubtitleLanguage(title.languageKey);
    const current = choices.includes(remembered) ? remembered : choices[0]!;
    const entries = choices.map((id) => ({ id, label: languageName(id) + (id === current ? ' ✓' : '') }));
    this.menu.show(translate('catalog.subtitlesFromVideoTitle'), entries, (chosen) => {
      if (chosen === current) return;
      rememberTitleSubtitleLanguage(title.languageKey, chosen === choices[0] ? '' : chosen);
      this.stop(); // one in another language may have begun meanwhile
      this.fileWins = false;
      this.fileText = '';
      if (this.areWanted) void this.readNow();
      else this.handlers.onChange();
    });
  }
}
