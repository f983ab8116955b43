/** The viewer's subtitle languages, most wanted first: one dropdown for each. */

import { translate } from '../../i18n/translate';
import { clamp } from '../../services/clamp';
import { cachedLanguagePickerOptions } from '../../services/languages/language-picker';
import { StorageService } from '../../services/storage/storage-service';
import { query, queryAll } from '../toolkit/elements';
import { controlButtonMarkup, dropdownMarkup } from '../toolkit/form-controls';
import { html, type SafeMarkup } from '../toolkit/html';
import type { SpatialNavigator } from '../toolkit/spatial-navigator';
import { buttonMarkup, groupMarkup, rowContentMarkup } from './setting-row';

const MAX_SLOTS = 5;
const MIN_SHOWN = 2;

/**
 * A slot's position is its priority, and the choices live in the dropdowns on the page. Storage is
 * read when the rows are drawn; adding and removing touch the DOM alone, and read() collects the
 * result from there.
 */
export class SubtitleSlots {
  constructor(private readonly nav: SpatialNavigator) {}

  markup(): SafeMarkup {
    return groupMarkup(this.rows(), translate('settings.subtitleLanguagePriority'), 'sub-lang-section');
  }

  /** The languages as they are stored. */
  rows(): SafeMarkup {
    const languages = StorageService.getSubtitleLanguagePriority();
    // With nothing stored there are still two slots, both empty; with seven languages stored only
    // the first five are drawn.
    const count = clamp(languages.length, MIN_SHOWN, MAX_SLOTS);
    const slots = Array.from({ length: count }, (_, index) => slotMarkup(index, languages[index] ?? ''));
    return html`${slots}${count < MAX_SLOTS ? addMarkup() : null}`;
  }

  /** The chosen languages, each once; null when the page shows no slots. */
  read(): string[] | null {
    // Null is kept apart from an empty list, which means that the slots are there but no language
    // is chosen.
    if (!this.section) return null;
    const languages = this.slots.map((slot) => query('.dropdown', slot)?.dataset.value ?? '');
    // A Set keeps the first place of a repeated value, so "de", "", "en", "de" becomes "de", "en"
    // and the order of priority survives.
    return [...new Set(languages.filter((language) => language !== ''))];
  }

  activate(element: HTMLElement): boolean {
    if (element.id === 'add-sub-lang') this.add();
    else if (element.hasAttribute('data-remove-sub-lang')) this.remove(element);
    else return false;
    return true;
  }

  private get section(): HTMLElement | null {
    return query('#sub-lang-section', this.nav.container);
  }

  private get slots(): HTMLElement[] {
    return this.section ? queryAll('.sub-lang-slot', this.section) : [];
  }

  private add(): void {
    const count = this.slots.length;
    const row = query('.sub-lang-add', this.section!);
    if (count >= MAX_SLOTS || !row) return;
    // The count serves as the new slot's zero-based index: with two slots there, the new one gets
    // index 2. It goes in before the add row, which thus stays last.
    row.insertAdjacentHTML('beforebegin', slotMarkup(count, '').value);
    // The focus goes to the new slot first, because the add row with the pressed button disappears
    // once the fifth slot is in.
    this.nav.focus(query('.dropdown-trigger', this.slots.at(-1)));
    if (count + 1 === MAX_SLOTS) row.remove();
  }

  private remove(button: HTMLElement): void {
    const index = this.slots.findIndex((slot) => slot.contains(button));
    this.slots[index]?.remove();
    const { slots } = this;
    // The titles tell the position, so the slots that moved up need new ones: when the second
    // goes, the third becomes the first fallback.
    for (const [position, slot] of slots.entries()) {
      query('.settings-row-title', slot)!.textContent = subtitleSlotTitle(position);
    }
    if (!query('.sub-lang-add', this.section!)) {
      this.section!.insertAdjacentHTML('beforeend', addMarkup().value);
    }
    // The slot that moved up into the gap takes the focus, or the last one if there is none:
    // removing index 2 of three gives min(2, 1) = 1.
    this.nav.focus(query('.dropdown-trigger', slots[Math.min(index, slots.length - 1)]));
  }
}

/**
 * The number shown is the index itself, as the first slot isn't a fallback: index 2 is fallback
 * number 2.
 */
function subtitleSlotTitle(index: number): string {
  if (index === 0) return translate('settings.subtitleLanguageFirst');
  if (index === 1) return translate('settings.subtitleLanguageFallback');
  return translate('settings.subtitleLanguageFallbackN', { number: index });
}

function slotMarkup(index: number, language: string): SafeMarkup {
  const titles = { top: translate('settings.languagesTop'), az: translate('settings.languagesAZ') };
  // The empty value stands for "any"; read() leaves it out.
  const options = [{ value: '', label: translate('settings.any') }, ...cachedLanguagePickerOptions(titles)];
  // The first slot gets no remove button, so at least one slot remains.
  const remove =
    index > 0 ? controlButtonMarkup(html`data-remove-sub-lang`, translate('common.remove')) : null;
  const controls = html`${dropdownMarkup(`sub-lang-${index + 1}`, options, language)}${remove}`;
  return html`<div class="settings-row sub-lang-slot">${rowContentMarkup({ title: subtitleSlotTitle(index) }, controls)}</div>`;
}

function addMarkup(): SafeMarkup {
  return html`<div class="settings-row sub-lang-add">${buttonMarkup(
    'add-sub-lang',
    translate('settings.subtitleLanguageAdd'),
  )}</div>`;
}
