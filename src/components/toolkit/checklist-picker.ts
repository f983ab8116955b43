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
import { closeBoxButton } from './close-box';
import { CHECK_ICON } from './glyphs';
import { html, raw, type SafeMarkup } from './html';
import type { KeyAction } from './key-action';
import { isBesideDialog, OverlayElement } from './overlay-element';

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

const RANKS = [
  'checklist.rank1',
  'checklist.rank2',
  'checklist.rank3',
  'checklist.rank4',
  'checklist.rank5',
] as const;

export class ChecklistPicker {
  private config: ChecklistConfig | null = null;
  private rows: readonly ChecklistRow[] = [];
  private choice: ChecklistChoice = [];
  private initialChoice: ChecklistChoice = [];
  private focusIdx = 0;
  private element: HTMLElement | null = null;
  private readonly overlay = new OverlayElement(
    'channel-version-picker checklist-picker',
    (target) => {
      const row = rowAt(target);
      if (row !== null) this.clickRow(row);
      else if (isBesideDialog(target)) this.finish();
    },
    (target) => this.focus(rowAt(target) ?? this.focusIdx),
  );

  get visible(): boolean {
    return this.overlay.visible;
  }

  /** The ticked values in rank order, or null for all. */
  get selection(): string[] | null {
    return this.choice && [...this.choice];
  }

  show(config: ChecklistConfig): void {
    this.config = config;
    this.rows = checklistRows(config);
    this.choice = openingChoice(config);
    this.initialChoice = this.choice;
    this.focusIdx = openingRow(config, this.rows, this.choice);
    this.element = this.overlay.show();
    this.element.querySelector('.channel-version-list')?.scrollTo({ top: 0, behavior: 'instant' });
    this.render();
    this.overlay.revealFocused();
  }

  hide(): void {
    this.overlay.hide();
    this.config = null;
  }

  /** True while the picker is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    if (!this.visible) return false;
    if (action === 'up') this.moveFocus(-1);
    else if (action === 'down') this.moveFocus(1);
    else if (action === 'select') this.activate(this.focusIdx);
    else if (action === 'back') this.goBack();
    return true;
  }

  private goBack(): void {
    const onBack = this.config?.onBack;
    if (!onBack) {
      this.finish();
      return;
    }
    this.hide();
    onBack();
  }

  private moveFocus(delta: number): void {
    const count = this.rows.length;
    let next = this.focusIdx;
    for (let steps = 0; steps < count; steps++) {
      next = (next + delta + count) % count;
      if (this.rows[next]!.kind !== 'section') break;
    }
    this.focus(next);
    this.overlay.revealFocused();
  }

  /** Moves the mark only: drawing hundreds of rows for each key would be slow. */
  private focus(index: number): void {
    if (index === this.focusIdx || this.rows[index]?.kind === 'section') return;
    this.rowElement(this.focusIdx)?.classList.remove('focused');
    this.rowElement(index)?.classList.add('focused');
    this.focusIdx = index;
  }

  private rowElement(index: number): Element | null {
    return this.element?.querySelector(`[data-checklist-idx="${index}"]`) ?? null;
  }

  private clickRow(index: number): void {
    if (this.rows[index]?.kind === 'section') return;
    this.focusIdx = index;
    this.activate(index);
  }

  private activate(index: number): void {
    const { config } = this;
    const row = this.rows[index];
    if (!config || !row) return;
    switch (row.kind) {
      case 'section':
        return;
      case 'done':
        this.finish();
        return;
      case 'skip':
        this.hide();
        config.onSkip?.();
        return;
      case 'all':
        this.choice = null;
        break;
      case 'toggle-all':
        this.choice = toggleEveryOption(this.choice, config);
        break;
      case 'option':
        if (config.single) {
          this.choice = [row.option.value];
          this.finish();
          return;
        }
        this.choice = toggleValue(this.choice, row.option.value, config);
    }
    this.render();
  }

  private finish(): void {
    const { config, selection } = this;
    if (!config) return;
    const changed = !isSameChoice(this.choice, this.initialChoice);
    this.hide();
    config.onDone(selection, changed);
  }

  private render(): void {
    const { config } = this;
    if (!config) return;
    const ranks = new Map(this.choice?.map((value, index) => [value, index + 1]));
    const rows = this.rows.map((row, index) => this.renderRow(config, row, index, ranks));
    this.overlay.draw(html`<div class="channel-version-dialog checklist-picker-dialog ${
      config.single ? 'is-single' : ''
    }" data-box role="dialog">
      ${closeBoxButton()}
      <h2 class="channel-version-title">${config.title}</h2>
      <p class="channel-version-hint">${config.hint}</p>
      <div class="channel-version-list">${rows}</div>
    </div>`);
  }

  private renderRow(
    config: ChecklistConfig,
    row: ChecklistRow,
    index: number,
    ranks: ReadonlyMap<string, number>,
  ): SafeMarkup {
    const focused = index === this.focusIdx ? 'focused' : '';
    const button = (name: string, label: string | undefined) => html`<button type="button"
      class="channel-version-option channel-version-close ${name} ${focused}"
      data-checklist-idx="${index}"><span class="channel-version-label">${label}</span></button>`;
    const tick = (
      isOn: boolean,
      label: string | undefined,
      note: SafeMarkup | null,
    ) => html`<button type="button"
      role="checkbox" aria-checked="${isOn}" data-checklist-idx="${index}"
      class="channel-version-option checklist-picker-option ${isOn ? 'is-on' : ''} ${focused}"><span
      class="checklist-picker-mark">${raw(CHECK_ICON)}</span><span
      class="channel-version-label">${label}</span>${note}</button>`;

    switch (row.kind) {
      case 'section':
        return html`<div class="checklist-picker-section" data-checklist-idx="${index}">${row.section}</div>`;
      case 'done':
        return button('checklist-picker-done', config.doneLabel);
      case 'skip':
        return button('', config.skipLabel);
      case 'toggle-all': {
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
        const note = renderNote(row.option, config.ranked ? rank : undefined);
        return tick(rank !== undefined, row.option.label, note);
      }
    }
  }
}

function rowAt(target: Element): number | null {
  const index = target.closest('[data-checklist-idx]')?.getAttribute('data-checklist-idx');
  return index ? Number(index) : null;
}

function renderNote({ meta }: ChecklistOption, rank: number | undefined): SafeMarkup | null {
  if (rank !== undefined) {
    const key = RANKS[rank - 1];
    const label = key ? translate(key) : translate('checklist.rankN', { n: rank });
    return html`<span class="checklist-picker-meta is-rank">${label}</span>`;
  }
  return meta ? html`<span class="checklist-picker-meta">${meta}</span>` : null;
}
