/** The menu of groups under the guide's group button. */

import { currentLocale, translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { Memo } from '../../services/memo';
import { SIMPLE_GROUP_PREFIX } from '../../services/playlist/channel';
import { countInGroup, simpleStationCount } from '../../services/stations/category-stations';
import type { ChannelSelection } from '../../services/stations/channel-selection';
import { StorageService } from '../../services/storage/storage-service';
import { builtinEntries, flatCategoryEntries, type GroupEntry } from '../channels/group-entries';
import { closeBoxButton } from '../toolkit/close-box';
import { html, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { isKeyHeld } from '../toolkit/key-input';
import { LongList } from '../toolkit/long-list';
import { MarkedItem } from './marked-item';

/** A 56 px row and a gap. */
const OPTION_STRIDE = 60;

/**
 * `choose` calls `onChoose` before `onToggle`. By the time `onToggle` runs, `isOpen` already has
 * its new value, so the handler can read it and draw.
 */
export interface GroupMenuHandlers {
  onChoose(id: string): void;
  /** It is open or closed now. */
  onToggle(): void;
}

/**
 * Holds whether the menu is open and where its focus is, and turns both into markup.
 * `beforeDrawing` has to run ahead of `markup`, so that the list knows which option to keep to.
 */
export class GroupMenu {
  isOpen = false;
  readonly list: LongList;
  /** The option with the focus. */
  readonly mark: MarkedItem;
  /**
   * A position in `options`, not an id. `open` sets it, and after that the callback of `mark`
   * does.
   */
  private focusIdx = 0;
  private readonly optionsMemo = new Memo<readonly GroupEntry[]>();

  constructor(
    container: HTMLElement,
    private readonly selection: ChannelSelection,
    private readonly handlers: GroupMenuHandlers,
  ) {
    // The selector finds the row that `optionMarkup` gave the class `focused`, and the index is
    // read from the attribute that the list below names as its `position`. These names have to
    // change together.
    this.mark = new MarkedItem(container, '.epg-group-option.focused', (option) => {
      this.focusIdx = Number(option.dataset.groupIndex);
    });
    this.list = new LongList({
      root: () => container,
      key: 'epg-group-spacer',
      position: 'data-group-index',
      pitch: OPTION_STRIDE,
      assumedSize: 600,
      overscan: 8,
      count: () => this.options.length,
      items: () => (position, place) => this.optionMarkup(this.options[position]!, position, place),
      // Keys are group ids, the same that `optionMarkup` writes into `data-key` and
      // `beforeDrawing` hands over.
      positionOfKey: (key) => this.options.findIndex(({ id }) => id === key),
      focus: this.mark,
    });
  }

  /**
   * The array lists what the entries depend on. `view` is not passed to either function and stands
   * only there; a further input of the entries belongs there too, or the memo can't notice that it
   * changed.
   */
  get options(): readonly GroupEntry[] {
    const { source } = this.selection;
    const view = StorageService.getLiveCategoryView();
    const { channels, groupsRevision } = channelStore;
    return this.optionsMemo.get([channels, groupsRevision, source, currentLocale(), view], () => [
      ...builtinEntries(false).filter(({ builtin }) => builtin !== 'recently-watched'),
      ...flatCategoryEntries(source),
    ]);
  }

  /** The name of the selected group. */
  get label(): string {
    return this.options.find(({ id }) => id === this.selection.group)?.label ?? translate('common.all');
  }

  open(): void {
    this.isOpen = true;
    // The selected group may be missing from the options, as with "recently-watched", which is
    // filtered out. Then `findIndex` gives -1 and the focus starts at 0.
    this.focusIdx = Math.max(
      0,
      this.options.findIndex(({ id }) => id === this.selection.group),
    );
    this.list.restart();
    this.list.center(this.focusIdx);
    this.handlers.onToggle();
  }

  /** Left opens the menu and closes it again: a held one does only the first of both. */
  openByLeft(): void {
    if (!isKeyHeld()) this.open();
  }

  /**
   * Closing a closed menu tells nobody, so callers needn't check first.
   */
  close(): void {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.handlers.onToggle();
  }

  /** The open menu takes every key but the one for the search. */
  handleAction(action: KeyAction): void {
    // `focusIdx` is not written here: the list moves the mark, whose callback notes the new
    // position.
    if (action === 'up' || action === 'down') this.list.focus(this.list.adjacent(this.focusIdx, action));
    else if (action === 'select') this.choose(this.focusIdx);
    else if (action === 'back' || (action === 'left' && !isKeyHeld())) this.close();
  }

  /**
   * A position without an option chooses nothing but still closes the menu. While `onChoose` runs,
   * `isOpen` is still true.
   */
  choose(position: number): void {
    const option = this.options[position];
    if (option) this.handlers.onChoose(option.id);
    this.isOpen = false;
    this.handlers.onToggle();
  }

  markup(): SafeMarkup | null {
    if (!this.isOpen) return null;
    return html`<div class="epg-group-menu" data-key="epg-group-menu" data-box role="dialog">
      ${closeBoxButton()}
      <h2 class="epg-group-title">${translate('common.groups')}</h2>
      <div class="epg-group-options" data-key="epg-group-options">${this.list.markup()}</div>
    </div>`;
  }

  /**
   * Hands over the id rather than the position, because options can come and go between two
   * drawings. Without options it is undefined.
   */
  beforeDrawing(): void {
    if (this.isOpen) this.list.beforeDrawing(this.options[this.focusIdx]?.id);
  }

  private optionMarkup({ id, label, depth }: GroupEntry, position: number, place: SafeMarkup): SafeMarkup {
    // The selected group and the focused option are independent: a row can be both, one of them or
    // neither. A `depth` of 0 or none leaves the row unindented by class.
    const states = [
      id === this.selection.group ? 'active' : '',
      position === this.focusIdx ? 'focused' : '',
      depth ? 'epg-group-option-nested' : '',
    ];
    return html`<div class="epg-group-option ${states.join(' ')}" data-key="${id}" data-focusable
      data-epg-group="${id}" ${place}>
      <span class="epg-group-name" dir="auto">${label}</span>
      <span class="group-count">${this.countOf(id)}</span>
    </div>`;
  }

  /** Channels of a provider's group, stations of a simple category. */
  private countOf(id: string): number {
    // The prefix of the id alone decides which count is asked for; both are limited to the
    // selected source.
    const { source } = this.selection;
    return id.startsWith(SIMPLE_GROUP_PREFIX) ? simpleStationCount(id, source) : countInGroup(id, source);
  }
}
