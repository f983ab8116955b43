/** A list to choose from: one option, or several with a tick each. */

import { translate } from '../../i18n/translate';
import {
  type ChecklistChoice,
  type ChecklistOption,
  type ChecklistRow,
  type ChecklistRules,
  checklistRows,
  isEveryOptionTicked,
  isSameChoice,
  openingChoice,
  openingRow,
  toggleEveryOption,
  toggleValue,
} from './checklist-selection';
import { ChoiceDialog } from './choice-dialog';
import { html, type SafeMarkup } from './html';
import type { KeyAction } from './key-action';
import { dialogMarkup } from './overlay-element';
import { tickBox } from './tick-box';

export type {
  ChecklistChoice,
  ChecklistItem,
  ChecklistOption,
  ChecklistSection,
} from './checklist-selection';

export interface ChecklistConfig extends ChecklistRules {
  title: string;
  hint: string;
  doneLabel: string;
  /** Shows the rank of each ticked option: the order of ticking. */
  ranked?: boolean;
  /** The ticked values in rank order, or null for all; `changed` says whether other ones were ticked at first. */
  onDone: (selection: string[] | null, changed: boolean) => void;
  onSkip?: () => void;
  /** Replaces what Back does otherwise: finish. */
  onBack?: () => void;
}

/**
 * Ranks with a wording of their own, found at rank - 1. Rank 6 finds nothing here and falls back
 * to the numbered message.
 */
const RANKS = [
  'checklist.rank1',
  'checklist.rank2',
  'checklist.rank3',
  'checklist.rank4',
  'checklist.rank5',
] as const;

/**
 * Keeps the choice while the dialog is open and reports it once on finishing. The dialog knows
 * only row numbers; `choices` turns them back into rows, and the selection rules work out each new
 * choice, after which the whole list is drawn again.
 */
export class ChecklistPicker {
  private config: ChecklistConfig | null = null;
  /** The rows of which each does something: all but the headings. */
  private choices: readonly ChecklistRow[] = [];
  private choice: ChecklistChoice = [];
  /**
   * Shares its array with `choice` at first. That holds because a tick replaces the array and
   * never changes it in place.
   */
  private initialChoice: ChecklistChoice = [];
  private readonly dialog = new ChoiceDialog('checklist-picker', {
    onChoose: (row) => this.activate(this.choices[row]),
    onBack: () => this.goBack(),
    // A click beside the dialog finishes even when the configuration has its own `onBack`; only
    // the Back key goes that way.
    onBeside: () => this.finish(),
  });

  get visible(): boolean {
    return this.dialog.visible;
  }

  /** The ticked values in rank order, or null for all. */
  get selection(): string[] | null {
    // Null passes through as it is, while a list is copied, so a caller that changes the result
    // doesn't touch the picker's choice.
    return this.choice && [...this.choice];
  }

  show(config: ChecklistConfig): void {
    this.config = config;
    // The dialog counts only rows that can have the focus, so headings must go for the numbers to
    // agree. With a heading, then options a and b, the choices are done 0, a 1 and b 2.
    this.choices = checklistRows(config).filter(({ kind }) => kind !== 'section');
    this.choice = openingChoice(config);
    this.initialChoice = this.choice;
    this.dialog.show(this.markup(config), openingRow(config, this.choices, this.choice));
  }

  /**
   * Clearing the configuration makes a late `activate` or `finish` do nothing, so a second answer
   * can't follow. The choice itself stays readable through `selection`.
   */
  hide(): void {
    this.dialog.hide();
    this.config = null;
  }

  /** True while the picker is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    return this.dialog.handleAction(action);
  }

  private goBack(): void {
    const onBack = this.config?.onBack;
    if (!onBack) {
      this.finish();
      return;
    }
    // Hidden first, so that the callback may show this picker again. The ticks made so far are not
    // reported.
    this.hide();
    onBack();
  }

  /**
   * Leaving the switch with `break` means that the choice may have changed and the list is drawn
   * again; the cases that return have closed the picker.
   */
  private activate(row: ChecklistRow | undefined): void {
    const { config } = this;
    if (!config || !row) return;
    switch (row.kind) {
      case 'done':
        this.finish();
        return;
      case 'skip':
        this.hide();
        config.onSkip?.();
        return;
      case 'all':
        // Row 0 is Done here, because the row for all exists only in lists that aren't single, and
        // those begin with Done.
        if (this.choice === null) this.dialog.reveal(0); // it held already: OK leads on, to Done
        this.choice = null;
        break;
      case 'toggle-all':
        this.choice = toggleEveryOption(this.choice, config);
        break;
      case 'option':
        if (config.single) {
          // Replaces the earlier value instead of toggling it, so choosing the value that was
          // ticked at first finishes with `changed` false.
          this.choice = [row.option.value];
          this.finish();
          return;
        }
        this.choice = toggleValue(this.choice, row.option.value, config);
    }
    // The rows stay the same in number and order while the configuration does, so the dialog can
    // put the focus mark back on the same row number.
    this.dialog.draw(this.markup(config));
  }

  private finish(): void {
    // Both are read before `hide()` drops the configuration, and `onDone` runs last so that it may
    // open the picker anew.
    const { config, selection } = this;
    if (!config) return;
    const changed = !isSameChoice(this.choice, this.initialChoice);
    this.hide();
    config.onDone(selection, changed);
  }

  private markup(config: ChecklistConfig): SafeMarkup {
    // Ranks count from 1: the choice ['c', 'a'] gives c 1 and a 2. When all is chosen the map is
    // empty, so no single option looks ticked beside the row for all.
    const ranks = new Map(this.choice?.map((value, index) => [value, index + 1]));
    const rows = checklistRows(config).map((row, index) => this.renderRow(config, row, index, ranks));
    return dialogMarkup(
      config.title,
      html`<p class="channel-version-hint">${config.hint}</p><div class="channel-version-list">${rows}</div>`,
      `checklist-picker-dialog ${config.single ? 'is-single' : ''}`,
    );
  }

  /**
   * `index` counts headings too, so `data-checklist-idx` can be higher than the row number that
   * the dialog hands to `activate`.
   */
  private renderRow(
    config: ChecklistConfig,
    row: ChecklistRow,
    index: number,
    ranks: ReadonlyMap<string, number>,
  ): SafeMarkup {
    const button = (name: string, label: string | undefined) => html`<button type="button"
      class="channel-version-option channel-version-close ${name}"
      data-checklist-idx="${index}"><span class="channel-version-label">${label}</span></button>`;
    const tick = (
      isOn: boolean,
      label: string | undefined,
      note: SafeMarkup | null,
    ) => html`<button type="button"
      role="checkbox" aria-checked="${isOn}" data-checklist-idx="${index}"
      class="channel-version-option checklist-picker-option ${isOn ? 'is-on' : ''}">${tickBox(isOn, 'checklist-picker-mark')}<span
      class="channel-version-label">${label}</span>${note}</button>`;

    switch (row.kind) {
      case 'section':
        return html`<div class="checklist-picker-section" data-checklist-idx="${index}">${row.section}</div>`;
      case 'done':
        return button('checklist-picker-done', config.doneLabel);
      case 'skip':
        return button('', config.skipLabel);
      case 'toggle-all': {
        // Worked out anew at each drawing, so the label turns as soon as the last option is ticked
        // by hand. A choice of null doesn't count as full.
        const isFull = isEveryOptionTicked(this.choice, config);
        return button(
          'checklist-picker-toggle-all',
          isFull ? config.toggleAll?.deselect : config.toggleAll?.select,
        );
      }
      case 'all':
        return tick(this.choice === null, config.allLabel, null);
      case 'option': {
        const rank = ranks.get(row.option.value);
        // The rank goes to the note only in ranked lists, whereas the tick below depends on it in
        // every list.
        const note = renderNote(row.option, config.ranked ? rank : undefined);
        return tick(rank !== undefined, row.option.label, note);
      }
    }
  }
}

/**
 * A rank takes the place of the option's own note, which returns once the option is unticked.
 */
function renderNote({ meta }: ChecklistOption, rank: number | undefined): SafeMarkup | null {
  if (rank !== undefined) {
    const key = RANKS[rank - 1];
    const label = key ? translate(key) : translate('checklist.rankN', { n: rank });
    return html`<span class="checklist-picker-meta is-rank">${label}</span>`;
  }
  return meta ? html`<span class="checklist-picker-meta">${meta}</span>` : null;
}
