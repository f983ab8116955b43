/** The subtitles that were found online, over the playing picture: a field for other words, and the list to choose from. */

import { translate } from '../../../i18n/translate';
import { clamp } from '../../../services/clamp';
import type { ResultsWindow } from '../../../services/subtitles/online/film-subtitle-search';
import {
  formatDownloadCount,
  type OnlineSubtitleResult,
  onlineResultLabel,
  SUBTITLE_PROVIDER_NAMES,
} from '../../../services/subtitles/online/online-result';
import { closeBoxButton, markBox } from '../../toolkit/close-box';
import { hideElement, showElement } from '../../toolkit/elements';
import { DOWNLOAD_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';
import { fieldExit } from '../../toolkit/panel-field';
import { rowAt } from '../panel-rows';

/**
 * onOpen follows a hidden overlay becoming visible and is not repeated when an open one changes
 * its content. onPick comes from a click or from "select" on the highlighted row. onSearch gets
 * trimmed text that is never blank.
 */
export interface SubtitleSearchHandlers {
  onOpen(): void;
  onPick(result: OnlineSubtitleResult): void;
  onSearch(text: string): void;
}

/**
 * rowMarkup writes this attribute out literally as data-result-row, so the two have to change
 * together, or clicks and hovering no longer find their row.
 */
const ROW = 'data-result-row';
const AUTO_CLOSE_MS = 3000;

/**
 * Draws either a status line or the result list into the element it is given, and redraws all of
 * it from the fields on each change. Keys reach it by two ways: handleAction for the overlay as a
 * whole, handleFieldKey for events that rise from the text field.
 */
export class SubtitleSearchOverlay implements ResultsWindow {
  private isVisible = false;
  private query = '';
  private results: readonly OnlineSubtitleResult[] = [];
  private focusIdx = 0;
  /** Stands in the list's place. */
  private statusMessage = '';
  private statusTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly element: HTMLElement | null,
    private readonly handlers: SubtitleSearchHandlers,
  ) {
    // The listeners sit on the container, so they also serve rows that are drawn later.
    element?.addEventListener('keydown', (event) => this.handleFieldKey(event));
    for (const change of ['focusin', 'focusout']) {
      element?.addEventListener(change, ({ target }) => {
        // The highlight depends on whether the field has focus, so gaining or losing it needs a
        // redraw.
        if (target instanceof HTMLInputElement) this.render(); // a clicked row loses it while the list is drawn
      });
    }
    element?.addEventListener('nav:hover', ({ target }) => {
      const index = rowAt(target, ROW);
      // No scrolling here: the row is already under the pointer, and moving the list would slide
      // another one beneath it.
      if (index >= 0) this.moveFocus(index, false);
    });
    element?.addEventListener('click', ({ target }) => {
      const result = this.results[rowAt(target, ROW)];
      if (result) this.handlers.onPick(result);
    });
  }

  get visible(): boolean {
    return this.isVisible;
  }

  /**
   * The text is kept in any case, but written to the field only while nobody types there, so a
   * late call can't overwrite half-typed words.
   */
  setQuery(text: string): void {
    this.query = text;
    const field = this.field;
    if (field && !this.isTyping) field.value = text;
  }

  open(results: readonly OnlineSubtitleResult[]): void {
    this.results = results;
    this.focusIdx = 0;
    this.show('');
  }

  /**
   * The timer is set after show(), because show() clears the timer of an earlier status.
   */
  showStatus(message: string, autoClose = false): void {
    this.show(message);
    if (autoClose) this.statusTimer = setTimeout(() => this.close(), AUTO_CLOSE_MS);
  }

  /**
   * The query outlives closing: show() writes it back into the field at the next opening.
   */
  close(): void {
    if (!this.isVisible) return;
    clearTimeout(this.statusTimer);
    this.field?.blur();
    this.isVisible = false;
    this.results = [];
    this.statusMessage = '';
    hideElement(this.element);
    markBox(this.element, false);
  }

  /**
   * While the field has focus, "back" returns to the list, and a second "back" closes. "Up" enters
   * the field from row 0, or from anywhere when no list is shown; from row 2 it goes to row 1.
   */
  handleAction(action: KeyAction): void {
    if (action === 'back') {
      if (this.isTyping) this.leaveField();
      else this.close();
    } else if (action === 'up' && (this.focusIdx === 0 || !this.hasList)) {
      this.field?.focus();
      this.field?.select();
    } else if (this.hasList) {
      if (action === 'up') this.moveFocus(this.focusIdx - 1);
      else if (action === 'down') this.moveFocus(this.focusIdx + 1);
      else if (action === 'select') this.handlers.onPick(this.results[this.focusIdx]!);
    }
  }

  private get field(): HTMLInputElement | null {
    return this.element?.querySelector('input') ?? null;
  }

  private get isTyping(): boolean {
    return this.field !== null && document.activeElement === this.field;
  }

  /**
   * A status hides the results without dropping them, so both are checked before a row may be
   * moved to or picked.
   */
  private get hasList(): boolean {
    return this.statusMessage === '' && this.results.length > 0;
  }

  private show(status: string): void {
    if (!this.element) return;
    // Otherwise the auto-close of an earlier status would shut the content shown now.
    clearTimeout(this.statusTimer);
    this.statusMessage = status;
    const isOpening = !this.isVisible;
    // Set before render(), which does nothing while the overlay is hidden. setQuery() comes after
    // it, since the field exists only once it has been drawn.
    this.isVisible = true;
    this.render();
    showElement(this.element);
    markBox(this.element, true);
    if (!isOpening) return;
    this.setQuery(this.query);
    this.handlers.onOpen();
  }

  private moveFocus(index: number, scrolls = true): void {
    // Movement stops at both ends: with 5 results, 5 becomes 4.
    this.focusIdx = clamp(index, 0, this.results.length - 1);
    this.render();
    if (scrolls) this.element?.querySelector('.focused')?.scrollIntoView({ block: 'nearest' });
  }

  private leaveField(): void {
    // Back to the first row, from which one "up" leads into the field again.
    this.focusIdx = 0;
    this.field?.blur();
    this.render();
  }

  /**
   * Any exit key leaves the field, but only Enter with text that isn't blank starts a search. The
   * value is read before the field is left.
   */
  private handleFieldKey(event: KeyboardEvent): void {
    const exit = fieldExit(event);
    if (!exit) return;
    const text = this.field!.value.trim();
    this.leaveField();
    if (exit !== 'enter' || !text) return;
    this.query = text;
    this.handlers.onSearch(text);
  }

  /**
   * The markup gives the input no value; its text is set through the property in setQuery(), apart
   * from the drawing.
   */
  private render(): void {
    if (!this.element || !this.isVisible) return;
    const list = html`<div class="subtitle-results" data-key="results">${this.results.map((result, index) =>
      this.rowMarkup(result, index),
    )}</div>`;
    morph(
      this.element,
      html`${closeBoxButton()}
        <h2 class="panel-title">${translate('subtitle.online')}</h2>
        <input type="text" class="text-field" data-key="query" tabindex="-1" spellcheck="false" autocomplete="off"
          placeholder="${translate('subtitle.searchTitle')}" aria-label="${translate('subtitle.searchAria')}">
        ${this.statusMessage ? html`<p class="subtitle-status" data-key="status" role="status">${this.statusMessage}</p>` : list}`,
    );
  }

  private rowMarkup(result: OnlineSubtitleResult, index: number): SafeMarkup {
    const { providerId, id, releaseName, downloads } = result;
    const isFocused = index === this.focusIdx && !this.isTyping;
    const provider = SUBTITLE_PROVIDER_NAMES[providerId] ?? providerId;
    // The index is part of the key, so a result listed twice under the same provider and id still
    // has two distinct keys.
    return html`<button type="button" tabindex="-1" data-focusable data-key="${providerId}:${id}:${index}"
      data-result-row="${index}" class="panel-row ${isFocused ? 'focused' : ''}" title="${provider} · ${releaseName}">
      <span class="panel-label" dir="auto">${onlineResultLabel(this.results, result)}
        <span class="subtitle-release">${releaseName}</span></span>
      ${
        downloads > 0
          ? html`<span class="subtitle-downloads" title="${translate('subtitle.downloads')}">${raw(DOWNLOAD_ICON)}
              ${formatDownloadCount(downloads)}</span>`
          : null
      }
    </button>`;
  }
}
