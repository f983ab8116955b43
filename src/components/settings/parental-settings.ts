/** The Parental lock category: the PIN, and what it keeps out of sight. All of it holds at once. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import { isAdultName, parentalLock } from '../../services/parental/parental-lock';
import { activeXtreamAccount } from '../../services/sources/xtream-accounts';
import type { ChecklistOption } from '../toolkit/checklist-picker';
import { query } from '../toolkit/elements';
import { controlButtonMarkup } from '../toolkit/form-controls';
import { html, type SafeMarkup } from '../toolkit/html';
import type { PinRequest } from '../toolkit/pin-prompt';
import { showToast } from '../toolkit/toast';
import { LOCKABLE, type LockKind } from './lockable-categories';
import { groupMarkup, rowMarkup } from './setting-row';
import { summary } from './settings-page';
import type { SettingsView } from './settings-view';

const KIND_LABELS: Record<LockKind, MessageKey> = {
  live: 'parental.liveCategories',
  movies: 'parental.movieCategories',
  series: 'parental.seriesCategories',
};

/**
 * A press goes from `activate` to an entry of `actions`, through `withPin` where the lock must be
 * open first, and ends in `redraw`. The rows are built anew from the lock's present state each
 * time, so no copy of that state is kept here that could fall behind.
 */
export class ParentalSettings {
  /** By the action that a button names. */
  private readonly actions: Readonly<Record<string, () => void>> = {
    'set-pin': () => this.chooseNewPin(),
    'show-adult': () => this.confirmAdult(),
    'hide-adult': () => this.showAdult(false),
    // Closing the lock needs no PIN, opening it does. Both buttons share the key "toggle", so the
    // focus lands on the one that took the other's place.
    lock: () => {
      parentalLock.lock();
      showToast(translate('parental.lockedHint'));
      this.redraw('toggle');
    },
    unlock: () =>
      this.withPin(() => {
        showToast(translate('parental.unlockedHint'));
        this.redraw('toggle');
      }),
    'change-pin': () => this.withPin(() => this.chooseNewPin()),
    off: () =>
      this.withPin(() => {
        // Without a PIN the rows change to their short form, where "set-pin" is the button to
        // focus.
        parentalLock.clearPin();
        showToast(translate('parental.turnedOff'));
        this.redraw('set-pin');
      }),
    'pick-live': () => this.withPin(() => this.pickLocked('live')),
    'pick-movies': () => this.withPin(() => this.pickLocked('movies')),
    'pick-series': () => this.withPin(() => this.pickLocked('series')),
  };

  constructor(private readonly view: SettingsView) {}

  markup(): SafeMarkup {
    return groupMarkup(parentalRows(), '', 'parental-settings');
  }

  /** After the page was drawn: the categories that are locked bear their names, not their numbers. */
  async showNames(): Promise<void> {
    // Without a PIN the rows list no categories, so no names are needed.
    if (!parentalLock.hasPin) return;
    // The live groups have no `readNames`, hence the optional call. One rejection would skip the
    // redraw below, which is why `readNames` must never fail.
    await Promise.all(Object.values(LOCKABLE).map(({ readNames }) => readNames?.()));
    this.view.redraw('#parental-settings', parentalRows());
  }

  /** False when the element isn't one of this category. */
  activate({ dataset }: HTMLElement): boolean {
    // A missing attribute becomes an empty key, which names no action, so the result is false.
    const action = this.actions[dataset.parental ?? ''];
    action?.();
    return action !== undefined;
  }

  /** @param focus the key of the button that the viewer needs next */
  private redraw(focus: string): void {
    const { nav } = this.view;
    this.view.redraw('#parental-settings', parentalRows());
    // The old buttons are gone after the redraw, so the new one is sought by its key. If the rows
    // in their present form lack it, the first control of the category takes the focus.
    const button = query(`[data-key="parental:${focus}"]`, nav.container);
    nav.focus(button ?? query('#parental-settings [data-focusable]', nav.container));
  }

  /** Goes on once the lock is open. */
  private withPin(goOn: () => void): void {
    // With the lock open, or no lock in force, the step runs at once without a question.
    if (!parentalLock.active) {
      goOn();
      return;
    }
    this.askForPin({
      title: translate('parental.enterPin'),
      check: (pin) => parentalLock.unlock(pin),
      onDone: () => {
        // The rows show the open lock before the next step begins. That step may be a question or
        // a list that the viewer leaves without a change, and then nothing else would redraw them.
        this.view.redraw('#parental-settings', parentalRows());
        goOn();
      },
    });
  }

  private chooseNewPin(message = ''): void {
    // The first PIN lives just in this closure until the second matches. After 1234 and then 1243
    // nothing is stored, and the choice starts over from the first question, with the mismatch as
    // its message.
    const repeat = (pin: string) =>
      this.askForPin({
        title: translate('parental.repeatPin'),
        onDone: (repeated) => {
          if (repeated === pin) this.setPin(pin);
          else this.chooseNewPin(translate('parental.pinMismatch'));
        },
      });
    this.askForPin({ title: translate('parental.choosePin'), message, onDone: repeat });
  }

  /** The pointer may have opened the question, which then took the mark away from the button. */
  private askForPin(request: PinRequest): void {
    this.view.pinPrompt.show({ ...request, onCancel: () => this.view.restoreFocusRing() });
  }

  private setPin(pin: string): void {
    parentalLock.setPin(pin);
    showToast(translate('parental.pinSet'));
    // Choosing what to lock is the next step, and the live row is there with or without an
    // account.
    this.redraw('pick-live');
  }

  private confirmAdult(): void {
    this.view.confirmationPrompt.show({
      title: translate('parental.ageQuestion'),
      message: translate('parental.ageMessage'),
      confirmLabel: translate('common.yes'),
      cancelLabel: translate('common.no'),
      // Showing adult content needs a Yes; hiding it again goes straight to `showAdult`.
      onConfirm: () => this.showAdult(true),
      onCancel: () => {},
    });
  }

  private showAdult(shown: boolean): void {
    parentalLock.setAdultShown(shown);
    // The show and hide buttons share this key, so the focus stays on the spot although the button
    // is another.
    this.redraw('adult');
  }

  private async pickLocked(kind: LockKind): Promise<void> {
    // A list that can't be had counts as empty, and the picker then doesn't open.
    const options = await LOCKABLE[kind].list().catch((): ChecklistOption[] => []);
    // The list may have come late: from elsewhere, or behind a lock that has closed, nothing is unlocked.
    const isWanted = this.view.container.checkVisibility() && !this.view.isPromptVisible;
    if (!options.length || !isWanted || parentalLock.active) return;
    const locked = LOCKABLE[kind].lockedIds();
    // Suggestions are made just while nothing is locked, so they never add to a choice the viewer
    // has made. They come ticked but aren't locked until the picker is done.
    const suggested = locked.length ? [] : options.filter(({ label }) => isAdultName(label));
    this.view.lockPicker.show({
      title: translate('parental.chooseLocked'),
      hint: suggested.length ? translate('parental.chooseLockedHint') : '',
      options,
      chosen: locked.length ? locked : suggested.map(({ value }) => value),
      doneLabel: translate('liveCountries.done'),
      onDone: (chosen) => {
        // With A, B and C offered, A and X locked, and B and C ticked at the end, A, B and C have
        // changed: B and C get locked and A unlocked. X wasn't offered, so it is in neither list.
        const ticked = new Set(chosen);
        // What wasn't offered stays as it is: the groups of a source that is off, for example.
        const changed = options
          .map(({ value }) => value)
          .filter((id) => ticked.has(id) !== locked.includes(id));
        LOCKABLE[kind].change(
          changed.filter((id) => !locked.includes(id)),
          changed.filter((id) => locked.includes(id)),
        );
        this.redraw(`pick-${kind}`);
      },
    });
  }
}

/**
 * Without a PIN there is an offer to set one and the switch for adult content; with one come the
 * lock's state, a row for each kind, and the buttons to change or drop the PIN.
 */
function parentalRows(): SafeMarkup {
  if (!parentalLock.hasPin) {
    const { hidesAdult } = parentalLock;
    return rowMarkup(
      {
        title: translate(hidesAdult ? 'parental.adultHidden' : 'parental.adultShown'),
        hint: translate('parental.intro'),
      },
      html`${button('set-pin', translate('parental.setPin'))}${
        hidesAdult
          ? button('show-adult', translate('parental.showAdult'), 'adult')
          : button('hide-adult', translate('parental.hideAdult'), 'adult')
      }`,
    );
  }
  const { active } = parentalLock;
  // Films and series are locked per account, so without an active one just the live groups remain.
  const kinds: LockKind[] = activeXtreamAccount() ? ['live', 'movies', 'series'] : ['live'];
  return html`${rowMarkup(
    {
      title: translate(active ? 'parental.locked' : 'parental.unlockedHint'),
      hint: translate(active ? 'parental.lockedHint' : 'parental.intro'),
    },
    active
      ? button('unlock', translate('parental.unlock'), 'toggle')
      : button('lock', translate('parental.lockNow'), 'toggle'),
  )}
    ${kinds.map((kind) =>
      rowMarkup({ title: translate(KIND_LABELS[kind]) }, button(`pick-${kind}`, lockedSummary(kind))),
    )}
    ${rowMarkup(
      { title: '' },
      html`${button('change-pin', translate('parental.changePin'))}${button('off', translate('parental.turnOff'))}`,
    )}`;
}

function lockedSummary(kind: LockKind): string {
  // Both are taken off their object and called without it, so an entry of `LOCKABLE` must not rely
  // on `this` in them.
  const { lockedIds, nameOf } = LOCKABLE[kind];
  return summary(lockedIds().map(nameOf)) || translate('parental.noneLocked');
}

/**
 * `activate` reads the action and `redraw` seeks the key. They differ where two buttons take turns
 * in one place: "lock" and "unlock" both have the key "toggle".
 */
function button(action: string, label: string, key = action): SafeMarkup {
  return controlButtonMarkup(html`data-key="parental:${key}" data-parental="${action}"`, label);
}
