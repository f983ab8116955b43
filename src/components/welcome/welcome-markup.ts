/** What each step of the Welcome screen shows. */

import { CONFIG } from '../../config/config';
import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import type { PairingState } from '../../services/pairing/pairing-session';
import { pairingPanelMarkup } from '../setup/pairing-panel';
import {
  type ControlOption,
  controlButtonMarkup,
  type TextFieldOptions,
  textFieldMarkup,
  toggleGroupMarkup,
} from '../toolkit/form-controls';
import { CHECK_ICON, EDIT_ICON, PLAY_ICON, SETTINGS_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import type { EnteredValues, EntryMode } from './entered-source';

/**
 * Each name is a key of `STEPS`, so a new step doesn't compile until it has a function there.
 */
export type WelcomeStep = 'choose' | 'form' | 'loading' | 'failed' | 'backdrop';

/** What a button does; its `data-action`. */
export type WelcomeAction =
  'form' | 'demo' | 'settings' | 'submit' | 'unchecked' | 'back' | 'retry' | 'change';

/** The line under the form. */
export interface FormStatus {
  text: string;
  /**
   * Becomes the class `is-busy` or `is-error` of the status line.
   */
  kind: 'busy' | 'error';
}

export interface WelcomeState {
  step: WelcomeStep;
  /**
   * Decides which fields the form draws and which toggle stands as chosen.
   */
  mode: EntryMode;
  status: FormStatus | null;
  /** The login could not be checked; the viewer may use it all the same. */
  offerUnchecked: boolean;
  /** The provider has answered the load. */
  connected: boolean;
  /** Why there are no channels. */
  failure: MessageKey;
  /** Typing is one of several ways in. */
  offerForm: boolean;
  /**
   * Takes the default focus in the first step when the form isn't offered.
   */
  offerDemo: boolean;
  /** Null where no phone can send a source. */
  pairing: PairingState | null;
}

/** Marks what has the focus when a step opens. */
const DEFAULT = raw('data-welcome-default');

/**
 * Builds the markup from the state alone and keeps nothing between calls, so whatever a step is to
 * show must be in `WelcomeState`. Typed text isn't part of it: the screen writes that into the
 * fields after drawing.
 */
export function welcomeMarkup(state: WelcomeState): SafeMarkup {
  return html`<img class="welcome-wordmark" src="./logo/orvu-wordmark.svg" alt="${CONFIG.APP_NAME}">
    <section class="welcome-step" data-key="${state.step}">${STEPS[state.step](state)}</section>`;
}

/**
 * The table can name the step functions before they appear because function declarations are
 * hoisted; as constants they would fail when the module loads.
 */
const STEPS: Record<WelcomeStep, (state: WelcomeState) => SafeMarkup | null> = {
  choose: chooseStep,
  form: formStep,
  loading: loadingStep,
  failed: failedStep,
  // Leaves the section empty; the wordmark is still drawn.
  backdrop: () => null,
};

/**
 * At most one option is the default: the form if it is offered, else the demo. With neither,
 * nothing is marked and the screen focuses the first control it finds. The phone panel is drawn
 * only with a pairing state.
 */
function chooseStep({ offerForm, offerDemo, pairing }: WelcomeState): SafeMarkup {
  return html`<h1 class="welcome-title">${translate('welcome.title', { name: CONFIG.APP_NAME })}</h1>
    <p class="welcome-line">${translate('welcome.intro')}</p>
    <div class="welcome-options">
      ${offerForm ? option('form', EDIT_ICON, 'welcome.enterOnTv', 'welcome.enterOnTvHint', true) : null}
      ${offerDemo ? option('demo', PLAY_ICON, 'settings.tryDemo', 'settings.tryDemoHint', !offerForm) : null}
    </div>
    <div class="welcome-buttons">${settingsButton()}</div>
    ${
      pairing &&
      html`<aside class="welcome-phone" data-key="phone" data-nav-container>
        <h2 class="welcome-phone-title">${translate('pairing.title')}</h2>${pairingPanelMarkup(pairing)}
      </aside>`
    }`;
}

function formStep({ mode, status, offerUnchecked }: WelcomeState): SafeMarkup {
  // The first field of either mode carries the default mark, so opening the form puts the focus
  // there.
  const fields =
    mode === 'xtream'
      ? [
          textField('url', 'settings.serverUrl', { placeholder: 'http://host:port' }, DEFAULT),
          textField('username', 'settings.username'),
          textField('password', 'settings.password', { type: 'password' }),
        ]
      : [textField('playlistUrl', 'welcome.playlist', { placeholder: 'https://...m3u' }, DEFAULT)];
  // The screen reads the chosen value back from the button and casts it to `EntryMode` without a
  // check, so this type is what keeps the values to the two modes.
  const modes: (ControlOption & { value: EntryMode })[] = [
    { value: 'xtream', label: translate('welcome.xtream') },
    { value: 'playlist', label: translate('welcome.playlist') },
  ];
  // The status paragraph is drawn even when empty: screen readers announce text that changes
  // inside a live region better than a region that appears with its text.
  return html`<h1 class="welcome-title">${translate('welcome.formTitle')}</h1>
    <div class="welcome-modes" data-nav-container>${toggleGroupMarkup('welcome-mode', modes, mode)}</div>
    <div class="welcome-fields" data-nav-container>${fields}</div>
    <p class="welcome-status ${status ? `is-${status.kind}` : ''}" role="status">${status?.text}</p>
    <div class="welcome-buttons" data-nav-container>
      ${button('submit', 'setup.continue', 'is-main')}
      ${offerUnchecked ? button('unchecked', 'welcome.useAnyway') : null}
      ${button('back', 'common.back')}
    </div>`;
}

/**
 * Both lines hang on one flag: before the provider answers they are busy and idle, afterwards done
 * and busy. The second line never reaches done here, as loading ends with the change to another
 * step.
 */
function loadingStep({ connected }: WelcomeState): SafeMarkup {
  return html`<h1 class="welcome-title">${translate('welcome.loadingTitle')}</h1>
    <ol class="welcome-progress">
      ${progressLine('welcome.connecting', connected ? 'done' : 'busy')}
      ${progressLine('welcome.loadingChannels', connected ? 'busy' : 'idle')}
    </ol>`;
}

/**
 * The reason is a message key, translated at each drawing. Retry has the default focus, so a
 * single press tries again.
 */
function failedStep({ failure }: WelcomeState): SafeMarkup {
  return html`<h1 class="welcome-title">${translate('welcome.failedTitle')}</h1>
    <p class="welcome-line">${translate(failure)}</p>
    <div class="welcome-buttons">
      ${button('retry', 'welcome.tryAgain', 'is-main', true)}
      ${button('change', 'welcome.changeDetails')}
      ${settingsButton()}
    </div>`;
}

/**
 * The action is written twice, as `data-key` and as `data-action`; the screen reads the latter to
 * know what to perform. The icon goes in as raw markup, so it must be one of the program's own
 * glyphs and no typed or received text.
 */
function option(
  action: WelcomeAction,
  icon: string,
  label: MessageKey,
  hint: MessageKey,
  isDefault: boolean,
): SafeMarkup {
  return html`<button type="button" class="welcome-option" data-key="${action}" data-action="${action}"
    data-focusable ${isDefault ? DEFAULT : null}><span class="welcome-option-icon">${raw(icon)}</span><span
    class="welcome-option-text"><span class="welcome-option-label">${translate(label)}</span><span
    class="welcome-option-hint">${translate(hint)}</span></span></button>`;
}

function button(
  action: WelcomeAction,
  label: MessageKey,
  look: '' | 'is-main' = '',
  isDefault = false,
): SafeMarkup {
  // The screen focuses the first marked element it finds, so no step should mark two.
  const attributes = html`data-key="${action}" data-action="${action}" ${isDefault ? DEFAULT : null}`;
  return controlButtonMarkup(attributes, translate(label), look);
}

/**
 * `button` takes just a message key as its label; an icon beside the text needs this direct call.
 */
function settingsButton(): SafeMarkup {
  const label = html`${raw(SETTINGS_ICON)}${translate('common.settings')}`;
  return controlButtonMarkup(html`data-key="settings" data-action="settings"`, label);
}

/**
 * The name goes on the input as `data-field`, under which the screen files what was typed and
 * finds what to write back. The mark goes on the input too, not on the label, because the input is
 * what takes the focus.
 */
function textField(
  name: keyof EnteredValues,
  label: MessageKey,
  options: TextFieldOptions = {},
  mark: SafeMarkup | null = null,
): SafeMarkup {
  return html`<label class="welcome-field" data-key="${name}"><span class="welcome-field-label">${translate(
    label,
  )}</span>${textFieldMarkup(html`data-field="${name}" ${mark}`, options)}</label>`;
}

/**
 * The state becomes a class, and only a line that is done gets the check mark.
 */
function progressLine(label: MessageKey, state: 'idle' | 'busy' | 'done'): SafeMarkup {
  return html`<li class="welcome-progress-line is-${state}"><span class="welcome-progress-mark">${
    state === 'done' ? raw(CHECK_ICON) : null
  }</span>${translate(label)}</li>`;
}
