/** What can be ticked in a checklist, and what a tick does to the choice. */

export interface ChecklistOption {
  value: string;
  label: string;
  /** Shown at the end of the row. */
  meta?: string;
}

export interface ChecklistSection {
  section: string;
}

export type ChecklistItem = ChecklistOption | ChecklistSection;

/** The ticked values in the order of ticking; null means all, an empty list none. */
export type ChecklistChoice = readonly string[] | null;

/** The part of a checklist's configuration that these rules depend on. */
export interface ChecklistRules {
  options: readonly ChecklistItem[];
  /** Ticked at the start, in rank order. */
  chosen?: ChecklistChoice;
  /** One choice; choosing finishes. */
  single?: boolean;
  /** Adds the row for all; an empty choice then means all. */
  allLabel?: string;
  skipLabel?: string;
  toggleAll?: { select: string; deselect: string };
  /** Most options that can be ticked. */
  max?: number;
  /** Opens on the done row when something is chosen already. */
  focusDoneWhenChosen?: boolean;
}

export type ChecklistRow =
  | { kind: 'done' | 'skip' | 'all' | 'toggle-all' }
  | { kind: 'section'; section: string }
  | { kind: 'option'; option: ChecklistOption };

export function checklistRows(rules: ChecklistRules): ChecklistRow[] {
  const items = rules.options.map(
    (item): ChecklistRow =>
      'value' in item ? { kind: 'option', option: item } : { kind: 'section', section: item.section },
  );
  const skip: ChecklistRow[] = rules.skipLabel ? [{ kind: 'skip' }] : [];
  if (rules.single) return [...items, ...skip];
  const all: ChecklistRow[] = rules.allLabel ? [{ kind: 'all' }] : [];
  const toggleAll: ChecklistRow[] = rules.toggleAll ? [{ kind: 'toggle-all' }] : [];
  return [{ kind: 'done' }, ...skip, ...all, ...toggleAll, ...items];
}

/** The choice that a checklist opens with: values that aren't offered are left out. */
export function openingChoice({ options, chosen, allLabel }: ChecklistRules): ChecklistChoice {
  const offered = new Set(optionValues(options));
  const kept = [...new Set(chosen)].filter((value) => offered.has(value));
  return kept.length === 0 && allLabel ? null : kept;
}

/** The row that a checklist opens on. */
export function openingRow(
  rules: ChecklistRules,
  rows: readonly ChecklistRow[],
  choice: ChecklistChoice,
): number {
  const first = choice?.[0];
  if (rules.single && first !== undefined) {
    return rows.findIndex((row) => row.kind === 'option' && row.option.value === first);
  }
  if (!rules.single && rules.focusDoneWhenChosen && first !== undefined) return 0;
  const isChoice = ({ kind }: ChecklistRow) => kind === 'all' || kind === 'toggle-all' || kind === 'option';
  return Math.max(0, rows.findIndex(isChoice));
}

/** Two choices are the same when they tick the same values in whatever order. */
export function isSameChoice(a: ChecklistChoice, b: ChecklistChoice): boolean {
  if (a === null || b === null) return a === b;
  const values = new Set(a);
  return a.length === b.length && b.every((value) => values.has(value));
}

export function toggleValue(choice: ChecklistChoice, value: string, rules: ChecklistRules): ChecklistChoice {
  if (choice === null) return [value];
  if (choice.includes(value)) {
    const rest = choice.filter((other) => other !== value);
    return rest.length === 0 && rules.allLabel ? null : rest;
  }
  return rules.max !== undefined && choice.length >= rules.max ? choice : [...choice, value];
}

export function isEveryOptionTicked(choice: ChecklistChoice, { options }: ChecklistRules): boolean {
  const ticked = new Set(choice);
  return choice !== null && optionValues(options).every((value) => ticked.has(value));
}

export function toggleEveryOption(choice: ChecklistChoice, rules: ChecklistRules): ChecklistChoice {
  return isEveryOptionTicked(choice, rules) ? [] : [...new Set(optionValues(rules.options))];
}

function optionValues(options: readonly ChecklistItem[]): string[] {
  return options.flatMap((item) => ('value' in item ? [item.value] : []));
}
