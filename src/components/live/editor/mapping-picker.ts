/** Lets the viewer choose the guide channel whose programmes a channel shows. There may be tens of thousands. */

import { translate } from '../../../i18n/translate';
import { channelCustomization } from '../../../services/channels/channel-customization';
import { parseChannelName } from '../../../services/channels/channel-name';
import { epgStore } from '../../../services/guide/epg-store';
import { createLogger } from '../../../services/log/logger';
import type { Channel } from '../../../services/playlist/channel';
import { MappingSearchClient } from '../../../services/search/mapping-search-client';
import { streamKey } from '../../../services/sources/stream-keys';
import type { MappingCandidate, MappingSearchEntry } from '../../../worker/mapping-search';
import { query } from '../../toolkit/elements';
import { textFieldMarkup } from '../../toolkit/form-controls';
import { SEARCH_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { type FocusHolder, LongList } from '../../toolkit/long-list';
import { dialogMarkup, isBesideDialog, OverlayElement } from '../../toolkit/overlay-element';
import { fieldExit, onScreenKeyboard } from '../../toolkit/panel-field';
import { backHint } from './hint-bar';

const ROW_HEIGHT = 72;
/** Of the row after the last one in sight: there are more. */
const PEEK = ROW_HEIGHT / 2;
/**
 * Eight rows and half of a ninth: 8 × 72 + 36 = 612.
 */
const LIST_HEIGHT = 8 * ROW_HEIGHT + PEEK;
/** Stands before the candidates. */
const AUTOMATIC = 0;

const logger = createLogger('ChannelEditor');

export interface MappingPickerHandlers {
  /** @param id of the guide channel; '' to find it automatically */
  onChoose(channelKey: string, id: string): void;
}

/**
 * show() takes the guide's entries, search() asks the worker for candidates and draw() writes the
 * dialog, once while waiting and once with the answer. Rows are counted with the automatic choice
 * at 0, so candidate i stands at position i + 1; the search field counts as -1.
 */
export class MappingPicker implements FocusHolder {
  /** The search field or a row. */
  focused: HTMLElement | null = null;
  /**
   * Null while the picker is closed. Key actions, typed text, drawing and guide changes are all
   * ignored then.
   */
  private channel: Channel | null = null;
  private text = '';
  /** By the viewer; else it is the channel's name. */
  private isTyped = false;
  private entries: readonly MappingSearchEntry[] = [];
  private candidates: readonly MappingCandidate[] = [];
  /** Of the guides, when the entries were taken from them. */
  private revision = -1;
  /** The search under way. */
  private searching: AbortController | null = null;
  /** Arrows pressed meanwhile: they mean rows of its answer. */
  private pendingMoves = 0;
  /**
   * Kept after hide(), which tells show() that the listeners are already in place.
   */
  private element: HTMLElement | null = null;
  private readonly client = new MappingSearchClient('epg-mapping');
  private readonly overlay = new OverlayElement('channel-version-picker', (target) => {
    const row = target.closest<HTMLElement>('[data-epg-channel]');
    if (row) this.choose(row);
    else if (target.closest('.mapping-search')) this.focus(this.field);
    else if (isBesideDialog(target)) this.hide();
  });
  private readonly list = new LongList({
    root: () => this.element,
    key: 'epg-list-spacer',
    position: 'data-epg-position',
    pitch: ROW_HEIGHT,
    assumedSize: LIST_HEIGHT,
    fade: PEEK,
    overscan: 3,
    count: () => this.candidates.length + 1,
    // The present choice is looked up once for a batch of rows, not again for each of them.
    items: () => {
      const chosen = this.chosenId;
      return (position, place) => this.rowMarkup(position, place, chosen);
    },
    positionOfKey: (key) => this.positionOfKey(key),
    focus: this,
  });

  constructor(private readonly handlers: MappingPickerHandlers) {
    // This subscription lasts as long as the picker. A closed picker ignores changes, as show()
    // reads the guides afresh anyway; an open one reads them again only if the revision differs
    // from the one it has.
    epgStore.onChange(() => {
      if (this.channel && this.revision !== epgStore.mappingRevision) void this.readGuides(this.channel);
    });
  }

  show(channel: Channel): void {
    this.channel = channel;
    this.text = channel.sourceName ?? channel.name;
    this.isTyped = false;
    const element = this.overlay.show();
    // Only at the first opening: a second set of listeners would act twice on each key.
    if (!this.element) this.listen(element);
    this.element = element;
    element.replaceChildren(); // the text typed last time
    this.list.restart();
    void this.readGuides(channel);
    // Has to follow readGuides(), which draws the dialog before it first waits. Earlier there
    // would be no field to focus, because the element has just been emptied.
    this.focus(this.field);
  }

  /** Lets go of everything that a search needs. */
  hide(): void {
    if (!this.channel) return;
    // Marks the search under way as outdated, so that a late answer doesn't fill the candidates
    // again after they are cleared below.
    this.searching?.abort();
    this.searching = null;
    this.focus(null);
    this.overlay.hide();
    this.client.release();
    this.channel = null;
    this.entries = [];
    this.candidates = [];
  }

  /** True while the picker is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    if (!this.channel) return false;
    if (action === 'up') this.move(-1);
    else if (action === 'down') this.move(1);
    else if (action === 'select' && this.focused) this.choose(this.focused);
    else if (action === 'back') this.hide();
    return true;
  }

  /** Only the search field gets the keyboard. */
  focus(element: HTMLElement | null): void {
    const { field } = this;
    this.focused?.classList.remove('focused');
    // Set before the field gets the keyboard: focus() fires focusin at once, and the listener
    // there would call back into this method if the field weren't the focused element yet. A field
    // that already has the keyboard is left alone, so text being typed doesn't get selected.
    this.focused = element;
    element?.classList.add('focused');
    if (!element || element !== field) field?.blur();
    else if (element !== document.activeElement) {
      field.focus({ preventScroll: true });
      field.select(); // what is typed next is another search
    }
  }

  // Searching

  /** A new list, which the worker indexes anew. */
  private readGuides(channel: Channel): Promise<void> {
    this.entries = epgStore.getMappingSearchEntries(channel);
    this.revision = epgStore.mappingRevision;
    // The old candidates belong to the former entries and must not be shown or chosen while the
    // new ones are searched.
    this.candidates = [];
    return this.search(channel);
  }

  /**
   * Only the latest call may show its answer. Each call aborts the one before and checks its own
   * signal after waiting, since answers can arrive after the viewer has typed on. Until then the
   * former candidates stay on screen.
   */
  private async search(channel: Channel): Promise<void> {
    this.searching?.abort();
    const search = new AbortController();
    this.searching = search;
    // Steps pressed during the former search meant its answer, so they are dropped.
    this.pendingMoves = 0;
    this.draw();
    const name = this.text;
    let found = await this.find(channel, name, search.signal);
    // every() is also true for an empty answer, so this covers both nothing found and nothing but
    // the present choice. Then "UK: Station 7 HD" is searched again as "Station 7". Text typed by
    // the viewer is never shortened.
    if (!this.isTyped && !search.signal.aborted && found.every(({ id }) => id === this.chosenId)) {
      this.text = parseChannelName(name).displayName; // guides seldom say "HD"
      if (this.text !== name) found = await this.find(channel, this.text, search.signal);
    }
    if (search.signal.aborted) return;
    // Cleared before drawing, which then shows the text as answered, and before move(), which
    // would otherwise just put the steps aside again.
    this.searching = null;
    this.candidates = found;
    this.draw();
    // The field now holds the shortened name; it is selected again so that typing replaces it.
    if (this.text !== name && this.focused === this.field) this.field?.select();
    if (this.pendingMoves !== 0) this.move(this.pendingMoves);
  }

  private find(channel: Channel, text: string, signal: AbortSignal): Promise<readonly MappingCandidate[]> {
    // The present choice goes along with the query because it has to be among the candidates even
    // when the text doesn't fit it.
    return this.client.query(this.entries, text, this.chosenId).catch((error: unknown) => {
      // An outdated search needs neither a log entry nor a second search on the main thread;
      // search() drops its answer anyway.
      if (signal.aborted) return [];
      logger.error(
        'Worker search failed; using main-thread fallback',
        'event=search.worker.fallback.used',
        'scope=mapping',
        `owner=${this.client.owner}`,
        error,
      );
      return epgStore.getLocalMappingCandidates(channel, text);
    });
  }

  private onText(text: string): void {
    if (!this.channel) return;
    this.text = text;
    // From now on the text is the viewer's, and search() takes it literally even if nothing is
    // found.
    this.isTyped = true;
    this.list.restart();
    void this.search(this.channel);
  }

  // Moving and choosing

  private positionOfKey(key: string): number {
    if (key === 'epg:auto') return AUTOMATIC;
    const position = key.startsWith('epg:')
      ? this.candidates.findIndex(({ id }) => id === key.slice('epg:'.length))
      : -1;
    // A candidate at index 1 stands at position 2. A key that is no row's, or whose candidate is
    // gone, gives -1.
    return position < 0 ? -1 : position + 1;
  }

  /**
   * With 3 candidates the rows are 0 to 3: five steps down from the field give -1 + 5 = 4, held at
   * 3, and one step up from row 0 gives -1, the field again. During a search the steps are only
   * added up, and search() makes them in one go.
   */
  private move(steps: number): void {
    if (this.searching) {
      this.pendingMoves += steps;
      return;
    }
    const position = this.list.focused + steps; // the search field stands before the first row, at -1
    if (position < 0) this.focus(this.field);
    else this.list.focus(Math.min(position, this.candidates.length));
  }

  private choose({ dataset }: HTMLElement): void {
    const { channel } = this;
    // Compared with undefined because '' is a valid id, that of the automatic row. The search
    // field has no such attribute, so OK does nothing there.
    if (!channel || dataset.epgChannel === undefined) return;
    // Closes before the handler runs. hide() clears this.channel, which is why the channel was
    // taken out first.
    this.hide();
    this.handlers.onChoose(streamKey(channel), dataset.epgChannel);
  }

  private get chosenId(): string {
    const override = this.channel && channelCustomization.overrideFor(streamKey(this.channel));
    // Without an override this is '', the same id as the automatic row's, so that row is marked as
    // the present choice.
    return override?.epgChannelId ?? '';
  }

  private get field(): HTMLInputElement | null {
    return this.element && query<HTMLInputElement>('[data-key="epg-search"]', this.element);
  }

  /**
   * Listens on the lasting element, not on the field, because show() throws the old content away.
   */
  private listen(element: HTMLElement): void {
    element.addEventListener('input', ({ target }) => this.onText((target as HTMLInputElement).value));
    // Scroll events don't bubble, so the list's are caught in the capture phase.
    element.addEventListener('scroll', ({ target }) => this.list.onScroll(target), true);
    // Covers a field that got the keyboard by itself, by a click for instance, so that the marked
    // element and the one with the keyboard agree.
    element.addEventListener('focusin', ({ target }) => {
      if (target === this.field && this.focused !== target) this.focus(this.field);
    });
    element.addEventListener('keydown', (event) => {
      const exit = fieldExit(event);
      // Any exit other than 'back' leads down into the rows.
      if (exit === 'back') this.hide();
      else if (exit) this.move(1);
    });
    onScreenKeyboard((visible) => element.classList.toggle('keyboard-visible', visible));
  }

  // Drawing

  private draw(): void {
    const { channel, text, searching, candidates, list } = this;
    if (!channel) return;
    // The list needs to be called on both sides of the drawing: here before its markup is made,
    // and again once the new rows are in the document.
    list.beforeDrawing();
    const content = html`<label class="mapping-search">${textFieldMarkup(
      html`data-key="epg-search" data-search-pending="${searching !== null}" data-search-query="${searching ? '' : text}"`,
      { value: text, placeholder: translate('channel.editEpgSearch') },
    )}${raw(SEARCH_ICON)}</label>
      <div class="mapping-list" data-key="epg-list">${list.markup()}</div>
      ${candidates.length || searching ? null : html`<p class="mapping-empty" data-key="epg-empty">${translate('channel.editEpgEmpty')}</p>`}
      ${backHint()}`;
    const title = translate('channel.editEpgTitle', { name: channel.name });
    this.overlay.draw(dialogMarkup(title, content, 'mapping-dialog'));
    list.afterDrawing();
    this.focused?.classList.add('focused'); // the drawing knows nothing of it
  }

  private rowMarkup(position: number, place: SafeMarkup, chosenId: string): SafeMarkup {
    // At position 0 this reads index -1, which is undefined and makes the automatic row; position
    // 3 shows candidates[2].
    const candidate = this.candidates[position - 1];
    const id = candidate?.id ?? '';
    return html`<button type="button" class="mapping-row ${id === chosenId ? 'active' : ''}" data-focusable tabindex="-1"
      data-key="epg:${candidate ? id : 'auto'}" data-epg-channel="${id}" ${place}>
      <span class="mapping-name" dir="auto">${candidate ? candidate.name : translate('channel.editEpgAutomatic')}</span>
      ${candidate && html`<span class="mapping-source" dir="auto">${candidate.channelId} - ${candidate.sourceName}</span>`}
    </button>`;
  }
}
